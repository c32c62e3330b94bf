#pragma once

namespace platform {

// Days since 30 December 1899 on the local wall clock; the fraction is the time of day.
using DateTime = double;

} // namespace platform
