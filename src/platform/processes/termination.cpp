#include "platform/processes/termination.h"

#include "platform/posix.h"

#include <QSocketNotifier>

#include <atomic>
#include <csignal>
#include <sys/eventfd.h>
#include <unistd.h>

#include <X11/Xlib.h> // last, since its macros have common names

namespace platform {
namespace {

std::atomic<int> asked = -1; // a signal handler may do little more than write to it

void onSignal(int)
{
    const int error = errno;
    ::eventfd_write(asked, 1);
    std::signal(SIGHUP, SIG_IGN); // a log-out sends it right behind SIGTERM
    errno = error;
}

struct Watch {
    explicit Watch(const std::function<void()> &call)
    {
        QObject::connect(&notifier, &QSocketNotifier::activated, [this, call] {
            eventfd_t count = 0;
            ::eventfd_read(event.get(), &count);
            call();
        });
        asked = event.get();
        struct sigaction action = {};
        action.sa_handler = onSignal;
        action.sa_flags = SA_RESTART;
        ::sigaction(SIGTERM, &action, &before);
        ::sigaction(SIGHUP, nullptr, &hangupBefore);
        if (hangupBefore.sa_handler != SIG_IGN)
            ::sigaction(SIGHUP, &action, nullptr);
    }
    ~Watch()
    {
        ::sigaction(SIGTERM, &before, nullptr);
        ::sigaction(SIGHUP, &hangupBefore, nullptr);
    }
    Q_DISABLE_COPY_MOVE(Watch)

    posix::Descriptor event{::eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)};
    QSocketNotifier notifier{event.get(), QSocketNotifier::Read};
    struct sigaction before = {}, hangupBefore = {};
};

} // namespace

void outliveReaders()
{
    std::signal(SIGPIPE, SIG_IGN); // a program that we start gets it back
}

void exitWhenScreenIsLost()
{
    XSetIOErrorHandler(nullptr);
}

TerminationListener::TerminationListener(std::function<void()> onAsked)
    : m_watch(std::make_shared<Watch>(onAsked))
{}

} // namespace platform
