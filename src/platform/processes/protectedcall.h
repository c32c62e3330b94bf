#pragma once

#include <chrono>
#include <functional>
#include <span>

#include <QtGlobal>

// Calls into other people's code inside this process, on any thread and nested. Where one doesn't return, the
// destructors of whatever it had made are skipped.
namespace platform {

enum class CallEnd {
    Returned,
    Crashed = 1, // by a bad address, instruction or division or a stack overflow, or it has thrown
    Left,        // since it aborted, or took too long
};

// When a call is left that does neither return nor crash.
struct CallLimits {
    // The library's own code. Only there a call that takes too long is left: others hold locks that we all
    // need. What merely waits is left after 30 seconds. A look for a computer's name, which holds a lock,
    // takes 20 at most.
    std::span<const std::byte> code; // without it, no call is left
    std::chrono::seconds patience{}; // 0: only what aborts is left
};

// On the thread of its caller, since a library may need that very one.
CallEnd callProtected(const std::function<void()> &call, const CallLimits &limits = {});

// Our own code while a library calls it. The call is left only behind it, and the time of a slow one doesn't
// count. Stands first in its function: what that makes before is not destroyed then.
class LibraryService
{
public:
    LibraryService();
    ~LibraryService();
    Q_DISABLE_COPY_MOVE(LibraryService)

private:
    const qint64 m_start;
};

} // namespace platform
