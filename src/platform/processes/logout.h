#pragma once

namespace platform {

// GNOME shows its "Log Out" as soon as all programs have answered, and a minute later that ends the session,
// whoever refuses meanwhile. From now on it waits up to a second for this program to refuse.
void delayLogout();

} // namespace platform
