#pragma once

namespace chamber {

// What EVHub holds while it starts controllers, or tells why it can't.
inline constexpr char startingLock[] = "TREVIK_EV_HUB_STARTS";

} // namespace chamber
