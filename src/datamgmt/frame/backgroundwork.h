#pragma once

#include "platform/uithread.h"

#include <atomic>
#include <future>
#include <memory>

namespace datamgmt {

// What a piece of background work knows of its client. Any thread may ask.
class WorkTicket
{
public:
    // When it isn't wanted any more, the work returns soon, with whatever it has.
    bool isWanted() const { return *m_isWanted; }
    // Runs `call` on the UI thread, unless the work isn't wanted by then.
    void post(std::function<void()> call) const
    {
        platform::postToUi([isWanted = m_isWanted, call = std::move(call)] {
            if (*isWanted)
                call();
        });
    }
    void withdraw() { *m_isWanted = false; }

private:
    std::shared_ptr<std::atomic<bool>> m_isWanted = std::make_shared<std::atomic<bool>>(true);
};

// A closed window doesn't wait for a thread that a network drive keeps; the main window does at its end.
void leaveRunning(std::future<void> thread);
void waitForThoseLeft();

// Runs one piece of work at a time on a thread of its own, and hands its outcome to the UI thread. A new
// piece takes the place of the one that runs, whose outcome nobody gets. It begins when that one has noticed,
// which takes long where a network drive doesn't answer.
template<typename Outcome>
class BackgroundWork
{
public:
    ~BackgroundWork()
    {
        withdraw();
        leaveRunning(std::move(m_thread));
    }

    // `done` runs on the UI thread. The work throws nothing, and may outlive the window.
    void start(std::function<Outcome(const WorkTicket &)> work, std::function<void(Outcome)> done)
    {
        withdraw();
        m_ticket = WorkTicket();
        m_thread = std::async(std::launch::async, [this, ticket = *m_ticket, former = std::move(m_thread),
                                                   work = std::move(work), done = std::move(done)]() mutable {
            former = {};                      // waits for its end
            std::shared_ptr<Outcome> outcome; // shared, since a std::function copies what it holds
            if (ticket.isWanted())
                outcome = std::make_shared<Outcome>(work(ticket));
            work = nullptr; // and with it what a closed window has read
            ticket.post([this, outcome, done] {
                m_ticket.reset();
                done(std::move(*outcome));
            });
        });
    }

    bool isBusy() const { return m_ticket.has_value(); }

private:
    void withdraw()
    {
        if (m_ticket)
            m_ticket->withdraw();
        m_ticket.reset();
    }

    std::optional<WorkTicket> m_ticket; // of the work whose outcome is awaited
    std::future<void> m_thread;
};

} // namespace datamgmt
