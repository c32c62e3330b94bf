#pragma once

#include "platform/result.h"

#include <functional>

// Other people's code inside this process.
namespace platform {

// False when `call` threw, or crashed with a bad address, instruction or division or a stack overflow.
// A crash skips the destructors of whatever `call` had made. On any thread, and nested.
bool callProtected(const std::function<void()> &call);

// Somebody else's library, whose file may be replaced at any time: every load runs the file's present code
// with global data of its own.
class Plugin
{
public:
    enum class Lifetime { UntilUnloaded, ForGood };

    Plugin() = default;
    ~Plugin() { (void)unload(); }
    Q_DISABLE_COPY_MOVE(Plugin)

    // Needs to write in the file's folder. What crashes or hangs meanwhile does so in another program.
    Result<void> load(const QString &path, Lifetime lifetime = Lifetime::UntilUnloaded);
    Result<void> unload();

    // Null when the library has no such entry.
    template<typename Function>
    Function *find(const char *name) const
    {
        return reinterpret_cast<Function *>(address(name));
    }

private:
    Result<void> open(const QString &path, Lifetime lifetime);
    void *address(const char *name) const;

    void *m_handle = nullptr;
};

} // namespace platform
