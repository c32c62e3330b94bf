#pragma once

#include "net/sharedsocket.h"

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>

namespace net {

// The receive thread of a client, server or endpoint, and the way from it to the handlers.
//
// Set the handlers before connecting or listening. The thread waits for each handler, so a busy UI thread
// holds the peer back and nothing piles up. An exception from a handler becomes a notice and the link goes
// on. The object may be destroyed on any thread, also in its data handler; no handler starts after that has
// begun. While the UI thread waits in the destructor it serves platform::callOnUi, and so the handlers of
// other links.
class TBaseThread
{
public:
    virtual ~TBaseThread();
    Q_DISABLE_COPY_MOVE(TBaseThread)

    // Errors that no call can return; on the UI thread.
    std::function<void(const QString &text)> OnNotify;
    // False: the data handler of a client or UDP endpoint runs on the receive thread, not on the UI thread.
    std::atomic<bool> Synchronized = true;

    // platform::counter() when data last arrived; 0 before that.
    qint64 GetLastReceiveReceivedCNT() const { return m_lastReceive; }

protected:
    TBaseThread();

    // One step of the receive loop.
    virtual void ExecProc() = 0;

    // Starts the thread, or makes it look at the sockets again.
    void wake();
    // The first thing in the destructor of a derived class.
    void stop();
    // The indexes of the sockets that can be read; the loans are given back.
    std::vector<size_t> waitForData(std::vector<SharedSocket::Loan> loans);

    void stampArrival();
    // After any of these the object may be gone. The first says whether it is still there.
    bool synchronize(const std::function<void()> &event);
    void deliverData(const std::function<void()> &event);
    void Notify(const QString &text);

    // On a copy, which outlives a handler that destroys or replaces the original.
    template<typename Handler, typename... Arguments>
    static void fire(Handler handler, const Arguments &...arguments)
    {
        if (handler)
            handler(arguments...);
    }

    struct Life {
        std::atomic<bool> terminated = false;
        std::atomic<bool> finished = false;
        std::atomic<std::thread::id> receiver;
        std::atomic<std::thread::id> awaitedBy; // the thread whose running handler the receiver waits for
    };
    std::shared_ptr<const Life> life() const { return m_life; }

private:
    void runGuarded(const Life &life, const std::function<void()> &event);

    // Shared with the thread, which outlives an object that is destroyed in one of its handlers.
    const std::shared_ptr<Life> m_life = std::make_shared<Life>();
    std::atomic<qint64> m_lastReceive = 0;
    platform::SocketWatch m_watch;
    std::once_flag m_started;
    std::thread m_thread;
};

} // namespace net
