#pragma once

#include "engine/base/state/channelnumbers.h"

namespace engine::dialogs {

using base::shownNumber;

} // namespace engine::dialogs
