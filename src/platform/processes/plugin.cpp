#include "platform/processes/plugin.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/posix.h"
#include "platform/processes/programs.h"

#include <csetjmp>
#include <csignal>
#include <dlfcn.h>

namespace platform {
namespace {

constexpr std::array crashSignals = {SIGSEGV, SIGFPE, SIGBUS, SIGILL};

constinit std::array<struct sigaction, NSIG> earlierActions{};
constinit thread_local sigjmp_buf *wayOut = nullptr;

void onCrash(int signal, siginfo_t *info, void *)
{
    if (wayOut)
        siglongjmp(*wayOut, 1);
    // A crash of our own takes its usual course: the instruction faults again.
    ::sigaction(signal, &earlierActions[std::size_t(signal)], nullptr);
    if (info->si_code <= 0)
        ::raise(signal);
}

void catchCrashes()
{
    struct sigaction action = {};
    action.sa_sigaction = onCrash;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER;
    for (const int signal : crashSignals)
        ::sigaction(signal, &action, &earlierActions[std::size_t(signal)]);
}

// Where the handler runs when the thread's own stack is used up.
class SignalStack
{
public:
    SignalStack()
    {
        constexpr std::size_t size = 64 * 1024;
        stack_t stack = {};
        if (::sigaltstack(nullptr, &stack) != 0 || !(stack.ss_flags & SS_DISABLE))
            return;
        m_memory.resize(size);
        stack = {.ss_sp = m_memory.data(), .ss_flags = 0, .ss_size = size};
        ::sigaltstack(&stack, nullptr);
    }

    ~SignalStack()
    {
        const stack_t none = {.ss_sp = nullptr, .ss_flags = SS_DISABLE, .ss_size = 0};
        if (!m_memory.empty())
            ::sigaltstack(&none, nullptr);
    }

private:
    std::vector<std::byte> m_memory;
};

[[gnu::noinline]] bool returnsNormally(const std::function<void()> &call)
{
    sigjmp_buf here;
    if (sigsetjmp(here, 0) != 0)
        return false;
    wayOut = &here;
    bool returned = true;
    try {
        call();
    } catch (...) {
        returned = false;
    }
    wayOut = nullptr;
    return returned;
}

} // namespace

bool callProtected(const std::function<void()> &call)
{
    static std::once_flag installed;
    std::call_once(installed, catchCrashes);
    thread_local const SignalStack stack;

    sigjmp_buf *const outer = wayOut;
    const bool returned = returnsNormally(call);
    wayOut = outer;
    return returned;
}

namespace {

// A crash amid a load keeps the system's loader locked for all other threads.
Result<void> tryToLoad(const QString &path)
{
    constexpr std::chrono::seconds patience(10);
    return runProgram("TvkTryLibrary", {nativePath(path)}, patience)
        .and_then([](bool isSound) -> Result<void> {
            if (!isSound)
                return failure("The library crashes or hangs while it is loaded.");
            return {};
        });
}

} // namespace

Result<void> Plugin::load(const QString &path, Lifetime lifetime)
{
    // The loader answers a name that it knows with the module it has, and some modules never leave it.
    const QString unique = path + u'.' + QString::fromLatin1(posix::uniqueName());
    const Result<void> loaded = unload()
                                    .and_then([&] { return copyFile(path, unique); })
                                    .and_then([&] { return tryToLoad(unique); })
                                    .and_then([&] { return open(unique, lifetime); });
    (void)removeFile(unique);
    return loaded;
}

Result<void> Plugin::open(const QString &path, Lifetime lifetime)
{
    const int flags = RTLD_NOW | RTLD_LOCAL | (lifetime == Lifetime::ForGood ? RTLD_NODELETE : 0);
    const QByteArray name = posix::encodedPath(path);
    if (!callProtected([&] { m_handle = ::dlopen(name.constData(), flags); }))
        return failure("The library crashed while it was loaded.");
    if (!m_handle)
        return failure(QString::fromUtf8(::dlerror()));
    return {};
}

Result<void> Plugin::unload()
{
    void *const handle = std::exchange(m_handle, nullptr);
    int error = 0;
    if (handle && !callProtected([&] { error = ::dlclose(handle); }))
        return failure("The library crashed while it was freed.");
    if (error != 0)
        return failure(QString::fromUtf8(::dlerror()));
    return {};
}

void *Plugin::address(const char *name) const
{
    return m_handle ? ::dlsym(m_handle, name) : nullptr;
}

} // namespace platform
