#pragma once

#include "platform/time/moment.h"

#include <QtGlobal>

namespace platform {

// Also where the clock has been put forward or back for the summer since. Below 0 for a moment that is still
// to come.
qint64 msSince(DateTime moment);

} // namespace platform
