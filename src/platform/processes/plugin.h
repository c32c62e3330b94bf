#pragma once

#include "platform/processes/protectedcall.h"
#include "platform/result.h"

namespace platform {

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

    // For its entries. 0 seconds: it may take any time.
    CallEnd call(const std::function<void()> &entry, std::chrono::seconds patience);
    bool hasFailed() const { return m_worstEnd != CallEnd::Returned; } // in a call

private:
    Result<void> open(const QString &path, Lifetime lifetime);
    void *address(const char *name) const;

    void *m_handle = nullptr;
    std::span<const std::byte> m_code;
    CallEnd m_worstEnd = CallEnd::Returned;
};

} // namespace platform
