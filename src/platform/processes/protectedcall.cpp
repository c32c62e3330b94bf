#include "platform/processes/protectedcall.h"

#include "platform/time/clock.h"

#include <QThread>

#include <csetjmp>
#include <csignal>
#include <malloc.h>
#include <sys/ucontext.h>
#include <unistd.h>

namespace platform {
namespace {

constexpr std::array crashSignals = {SIGSEGV, SIGFPE, SIGBUS, SIGILL, SIGABRT};
constexpr qint64 oneMillisecond = counterFrequency / 1000;

// Has its thread interrupted after a while, and then five times a millisecond.
class Watch
{
public:
    Watch()
    {
        sigevent event = {};
        event.sigev_notify = SIGEV_THREAD_ID;
        event.sigev_signo = signal();
        event._sigev_un._tid = ::gettid();
        m_exists = ::timer_create(CLOCK_MONOTONIC, &event, &m_timer) == 0;
    }
    ~Watch()
    {
        if (m_exists)
            ::timer_delete(m_timer);
    }
    Q_DISABLE_COPY_MOVE(Watch)

    static int signal() { return SIGRTMAX; } // of which nobody else makes use

    void beginIn(qint64 time) const
    {
        set({{0, oneMillisecond / 5}, {time / counterFrequency, time % counterFrequency}});
    }
    void end() const { set({}); }

private:
    void set(const itimerspec &times) const
    {
        if (m_exists)
            ::timer_settime(m_timer, 0, &times, nullptr);
    }

    timer_t m_timer = {};
    bool m_exists = false;
};

const Watch &watch()
{
    [[gnu::tls_model("initial-exec")]] thread_local const Watch ofThisThread;
    return ofThisThread;
}

class Call
{
public:
    explicit Call(const CallLimits &limits)
        : m_code(limits.code),
          m_patience(std::chrono::nanoseconds(limits.patience).count()),
          m_start(counter()),
          m_loopLevel(m_thread->loopLevel())
    {}

    bool isLimited() const { return m_patience > 0; }
    bool mayBeLeft() const { return !m_code.empty() && m_services == 0 && !isInEventLoop(); }
    void awaitLimit() const { watch().beginIn(std::max(m_patience - age(), 10 * oneMillisecond)); }
    bool decideToLeave(const ucontext_t &context);
    bool isOverdue() const
    {
        // The whole computer may have stood still, and the call with it. Each look lets it go on a little.
        constexpr int looksBeforeLeft = 50;
        return mayBeLeft() && m_looks >= looksBeforeLeft && age() >= m_patience;
    }

    void beginService() { ++m_services; }
    void endService(qint64 took);

    sigjmp_buf wayOut;

private:
    qint64 age() const { return counter() - m_start; }
    // As a dialog of the library's own, on which Qt would go on to rely.
    bool isInEventLoop() const { return m_thread->loopLevel() != m_loopLevel; }

    const QThread *const m_thread = QThread::currentThread();
    const std::span<const std::byte> m_code;
    const qint64 m_patience;
    qint64 m_start; // later by the time that slow services took
    const int m_loopLevel;
    int m_services = 0;
    int m_looks = 0; // since its time is over
};

constinit std::array<struct sigaction, NSIG> earlierActions{};
constinit pid_t ourProcess = 0;
// Signals may come amid malloc(), which the use of an ordinary thread_local may call.
[[gnu::tls_model("initial-exec")]] constinit thread_local Call *running = nullptr;
[[gnu::tls_model("initial-exec")]] constinit thread_local bool isMemoryChecked = false;

// Where a signal has met its thread.
struct Place {
    const std::byte *instruction = nullptr;
    bool isWaiting = false; // in the kernel
};

Place placeOf(const ucontext_t &context)
{
#ifdef __x86_64__
    constexpr std::array systemCall = {std::byte(0x0F), std::byte(0x05)};
    const auto *next = reinterpret_cast<const std::byte *>(context.uc_mcontext.gregs[REG_RIP]);
    // What was interrupted has ended with that, or begins anew.
    const bool hasEnded = context.uc_mcontext.gregs[REG_RAX] == -EINTR;
    return {next, std::ranges::equal(systemCall, std::span(next - (hasEnded ? 2 : 0), 2))};
#else
    return {};
#endif
}

// Many quick ones are the library's own time: it may ask for a reading until that changes, which it never
// does while the boards wait.
void Call::endService(qint64 took)
{
    constexpr qint64 slow = counterFrequency;
    --m_services;
    if (took < slow)
        return;
    m_start += took;
    m_looks = 0;
}

bool Call::decideToLeave(const ucontext_t &context)
{
    constexpr qint64 longestWait = 30 * counterFrequency;
    if (m_services == 0 && isInEventLoop()) // where nothing else stands still
        m_start = counter();
    const bool isOver = age() >= m_patience;
    m_looks += isOver;
    if (!isOver || !mayBeLeft())
        awaitLimit();
    if (!isOverdue())
        return false;
    const Place place = placeOf(context);
    const bool isInLibrary = place.instruction >= std::to_address(m_code.begin())
                             && place.instruction < std::to_address(m_code.end());
    return isInLibrary || (place.isWaiting && age() >= longestWait);
}

[[noreturn]] void leave(CallEnd end)
{
    siglongjmp(running->wayOut, int(end));
}

void onCrash(int signal, siginfo_t *info, void *)
{
    // What a library has forked must not go on as a second one of us.
    const bool isInCall = running && ::getpid() == ourProcess;
    if (isInCall && signal != SIGABRT)
        leave(CallEnd::Crashed);
    // A service manager can ask a program to abort, too.
    const bool hasAborted = info->si_code == SI_TKILL && info->si_pid == ourProcess;
    if (isInCall && hasAborted && running->mayBeLeft())
        leave(CallEnd::Left);
    // A crash of our own takes its usual course: the instruction faults again.
    ::sigaction(signal, &earlierActions[std::size_t(signal)], nullptr);
    if (info->si_code <= 0)
        ::raise(signal);
}

void onLook(int, siginfo_t *, void *context)
{
    const int error = errno;
    if (isMemoryChecked)
        std::abort();
    if (running && running->isLimited() && running->decideToLeave(*static_cast<const ucontext_t *>(context)))
        leave(CallEnd::Left);
    errno = error;
}

void catchSignals()
{
    ourProcess = ::getpid();
    struct sigaction action = {};
    action.sa_sigaction = onCrash;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER;
    for (const int signal : crashSignals)
        ::sigaction(signal, &action, &earlierActions[std::size_t(signal)]);
    action.sa_sigaction = onLook;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_RESTART;
    ::sigaction(Watch::signal(), &action, nullptr);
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

// Whoever is left amid malloc() keeps it locked for good. We would stand still at its next use, where a
// program that ends is started again.
void endIfMemoryIsLocked()
{
    constexpr qint64 longestLook = 5 * counterFrequency;
    watch().beginIn(longestLook); // and no longer five times a millisecond
    isMemoryChecked = true;
    (void)::mallinfo2();
    watch().end();
    isMemoryChecked = false;
}

[[gnu::noinline]] CallEnd run(Call &call, const std::function<void()> &work)
{
    // With the blocked signals: a library may be left amid a handler of its own.
    if (const int end = sigsetjmp(call.wayOut, 1); end != 0) {
        running = nullptr;
        endIfMemoryIsLocked();
        return CallEnd(end);
    }
    running = &call;
    if (call.isLimited())
        call.awaitLimit();
    try {
        work();
    } catch (...) {
        return CallEnd::Crashed;
    }
    return CallEnd::Returned;
}

} // namespace

CallEnd callProtected(const std::function<void()> &work, const CallLimits &limits)
{
    static std::once_flag installed;
    std::call_once(installed, catchSignals);
    thread_local const SignalStack stack;

    Call *const outer = running;
    Call call(limits);
    const CallEnd end = run(call, work);
    running = outer;
    if (outer && outer->isLimited())
        outer->awaitLimit();
    else if (call.isLimited())
        watch().end();
    return end;
}

LibraryService::LibraryService() : m_start(counter())
{
    if (running)
        running->beginService();
}

LibraryService::~LibraryService()
{
    if (!running)
        return;
    running->endService(counter() - m_start);
    if (running->isOverdue())
        leave(CallEnd::Left);
}

} // namespace platform
