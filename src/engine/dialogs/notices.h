#pragma once

#include "engine/base/events/notices.h"

namespace engine::dialogs {

using base::inform;
using base::warn;
using base::warnIfFailed;

} // namespace engine::dialogs
