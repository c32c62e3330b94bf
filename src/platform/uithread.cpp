/*
 * Carries work from other threads to the UI thread and lets that thread wait without deadlock. A
 * blocking call is put both into `waiting` and into Qt's event queue; whoever removes it from the
 * list runs it, and `changed` wakes its caller. One mutex guards the application pointer, the list
 * and the states of the calls. The rest looks for events without dispatching them, or processes
 * them with or without input.
 */
#include "platform/uithread.h"

#include <QCoreApplication>
#include <QThread>

#include <glib.h>

#include <condition_variable>
#include <list>

#include <poll.h>

namespace platform {
namespace {

using namespace std::chrono_literals;

struct Call {
    // A reference is enough, since callOnUi doesn't return before the state has left Waiting.
    const std::function<void()> &work;
    enum { Waiting, Done, Abandoned } state = Waiting;
};

struct UiThread {
    // Recursive, since a call that is dropped may post another from a destructor.
    std::recursive_mutex mutex;
    std::condition_variable_any changed;
    QCoreApplication *application = nullptr;
    std::list<std::shared_ptr<Call>> waiting;
};

// Never destroyed: threads may post until the process is gone.
UiThread &ui()
{
    static auto *instance = new UiThread;
    return *instance;
}

bool inputHeld = false; // on the UI thread

void applicationEnds()
{
    // Calls still in the list are given up, so their threads don't wait forever. One that is
    // already running has left the list and still ends as Done.
    const std::lock_guard lock(ui().mutex);
    ui().application = nullptr;
    for (const auto &call : std::exchange(ui().waiting, {}))
        call->state = Call::Abandoned;
    ui().changed.notify_all();
}

void applicationStarts()
{
    const std::lock_guard lock(ui().mutex);
    ui().application = QCoreApplication::instance();
    qAddPostRoutine(applicationEnds);
}

// The event loop and waitServingCalls both come here; the first of them runs the call.
void serve(const std::shared_ptr<Call> &call)
{
    std::unique_lock lock(ui().mutex);
    if (ui().waiting.remove(call) == 0)
        return;
    // The work runs unlocked, so that other threads can post and it may itself wait for them.
    lock.unlock();
    call->work();
    lock.lock();
    call->state = Call::Done;
    ui().changed.notify_all();
}

void serveOneCall(std::chrono::milliseconds wait)
{
    std::unique_lock lock(ui().mutex);
    if (!ui().changed.wait_for(lock, wait, [] { return !ui().waiting.empty(); }))
        return;
    const auto call = ui().waiting.front();
    // The mutex is recursive: were it still held here, the unlock in serve() would free just one
    // level and the work would run locked.
    lock.unlock();
    serve(call);
}

} // namespace

Q_COREAPP_STARTUP_FUNCTION(applicationStarts)

bool isUiThread()
{
    const std::lock_guard lock(ui().mutex);
    return ui().application && ui().application->thread() == QThread::currentThread();
}

void postToUi(std::function<void()> call)
{
    // Held across the post, so that applicationEnds() can't finish between the check and the use
    // of the pointer. Without an application the call is dropped.
    const std::lock_guard lock(ui().mutex);
    if (ui().application)
        QMetaObject::invokeMethod(ui().application, std::move(call), Qt::QueuedConnection);
}

bool callOnUi(const std::function<void()> &call)
{
    if (isUiThread()) {
        call();
        return true;
    }
    std::unique_lock lock(ui().mutex);
    // Checked again under this lock, as the application may have ended since isUiThread().
    if (!ui().application)
        return false;
    const auto request = std::make_shared<Call>(call);
    ui().waiting.push_back(request);
    postToUi([request] { serve(request); });
    ui().changed.notify_all();
    ui().changed.wait(lock, [&] { return request->state != Call::Waiting; });
    return request->state == Call::Done;
}

bool waitServingCalls(const std::function<bool()> &done, std::chrono::milliseconds limit)
{
    using namespace std::chrono;
    constexpr milliseconds checkInterval(1);
    const bool serves = isUiThread();
    const auto start = steady_clock::now();
    while (!done()) {
        // Elapsed time is cut to milliseconds because comparing the default limit in nanoseconds
        // would overflow. `done` is asked first, so it wins even with a limit of 0.
        if (duration_cast<milliseconds>(steady_clock::now() - start) >= limit)
            return false;
        if (serves)
            serveOneCall(checkInterval);
        else
            std::this_thread::sleep_for(checkInterval);
    }
    return true;
}

bool isInputWaiting()
{
    // Qt's event loop runs on GLib's main context, and Qt itself has no way to ask.
    return g_main_context_pending(nullptr);
}

bool waitForInput(std::chrono::nanoseconds limit)
{
    GMainContext *context = g_main_context_default();
    // Other threads just sleep for the whole limit. Past this point only the UI thread uses the
    // static `watched`.
    if (!isUiThread() || !g_main_context_acquire(context)) {
        std::this_thread::sleep_for(limit);
        return false;
    }
    int priority = 0, timeOut = 0;
    g_main_context_prepare(context, &priority);
    static std::vector<GPollFD> watched;
    int count = 0;
    // The query returns how many entries it needs: with 5 and an empty vector, it is enlarged and
    // asked again.
    while ((count = g_main_context_query(context, priority, &timeOut, watched.data(), int(watched.size())))
           > std::ssize(watched))
        watched.resize(std::size_t(count));
    // A GLib timer due in 8 ms cuts a limit of 50 ms to 8; -1 means that none is due.
    if (timeOut >= 0)
        limit = std::min<std::chrono::nanoseconds>(limit, std::chrono::milliseconds(timeOut));
    const timespec time{.tv_sec = limit / 1s, .tv_nsec = limit % 1s / 1ns};
    static_assert(sizeof(GPollFD) == sizeof(pollfd));
    ppoll(reinterpret_cast<pollfd *>(watched.data()), nfds_t(count), &time, nullptr);
    const bool isWaiting = g_main_context_check(context, priority, watched.data(), count);
    g_main_context_release(context);
    return isWaiting;
}

void processPendingEvents()
{
    QCoreApplication::processEvents();
}

void processEventsButInput()
{
    const auto held = holdInput(true);
    QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
}

QScopedValueRollback<bool> holdInput(bool isHeld)
{
    // Restores the previous value, so holds can be nested.
    return QScopedValueRollback(inputHeld, isHeld);
}

bool isInputHeld()
{
    return inputHeld;
}

} // namespace platform
