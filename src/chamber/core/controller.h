#pragma once

#include "chamber/core/service.h"

namespace chamber {

// The controller without its window. Every 500 ms it takes the tester's orders out of the shared blocks and
// puts the readings in, on a thread that waits for no chamber.
class Controller
{
public:
    Controller(std::shared_ptr<Host> host, MakeDriver makeDriver);
    ~Controller();
    Q_DISABLE_COPY_MOVE(Controller)

    Host &host() const { return *m_host; }
    ChamberRange range() const { return m_range; }
    // The chambers have been silent for too long, or the driver can't go on: the program is to end, and the
    // tester starts it afresh.
    bool wantsToEnd() const { return m_host->isToEnd(); }
    Chamber::Status statusOf(int chamber) const;
    // Hands an operator's command to the chamber's driver.
    void command(int chamber, const QString &name) { m_host->chamber(chamber).command(name); }
    // The longest time by which a cycle came late since the last call.
    std::chrono::nanoseconds takeLongestDelay() { return m_longestDelay.exchange({}); }

private:
    void run(const std::stop_token &stop);
    void cycle();
    void startDriver();
    void takeOrders(int number);
    SetPoint setPointOf(int number) const;
    bool isStopSign(int number) const;
    void deliverReading(int number);
    bool decideToGiveUp();
    void giveUp();

    std::shared_ptr<Host> m_host;
    MakeDriver m_makeDriver;
    std::unique_ptr<Service> m_service; // none for a type without a driver
    std::atomic<ChamberRange> m_range{};
    std::atomic<std::chrono::nanoseconds> m_longestDelay{};
    std::jthread m_thread;
};

} // namespace chamber
