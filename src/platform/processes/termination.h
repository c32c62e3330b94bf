#pragma once

#include <functional>
#include <memory>

namespace platform {

// What reads our messages, or shows our windows, may be gone long before this program. From now on writing to
// it fails, where it would end the program.
void outliveReaders();

// To call once there is an application. With the theme of many desktops Qt loads GTK, which would end the
// program without exit(): what is left to do then, such as stopping cells, would not be done.
void exitWhenScreenIsLost();

// The system asks a program to end before it switches the computer off, when its service is stopped, and when
// its terminal is closed, unless it was started to outlive that.
// While this lives, the program doesn't end at once but has `onAsked` called on the UI thread. One at a time.
class TerminationListener
{
public:
    explicit TerminationListener(std::function<void()> onAsked);

private:
    std::shared_ptr<void> m_watch;
};

} // namespace platform
