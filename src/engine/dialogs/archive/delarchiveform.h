#pragma once

#include "engine/base/unit.h"

// "Delete Archive Files", behind the exports DelArchive and DelArchiveVisible.
namespace engine::dialogs {

Unit &delArchiveUnit();

} // namespace engine::dialogs
