#pragma once

#include <QString>

#include <stop_token>

namespace platform {

// Keeps the user's desktop from darkening and locking the screen for as long as it lives. A thread of its own
// asks until the desktop answers, which may come up later or start anew, so nobody waits for it.
class ScreenSaverInhibitor
{
public:
    // The desktop may show `who` and `why`.
    ScreenSaverInhibitor(const QString &who, const QString &why);
    ~ScreenSaverInhibitor() { m_end.request_stop(); }
    Q_DISABLE_COPY_MOVE(ScreenSaverInhibitor)

private:
    std::stop_source m_end;
};

} // namespace platform
