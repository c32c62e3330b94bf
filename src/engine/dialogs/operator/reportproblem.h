#pragma once

#include "engine/base/unit.h"

// The start of the problem report program, behind the exports ReportProblem and ReportProblemVisible.
namespace engine::dialogs {

Unit &reportProblemUnit();

} // namespace engine::dialogs
