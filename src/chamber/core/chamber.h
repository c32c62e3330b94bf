#pragma once

#include "chamber/core/setpoint.h"
#include "platform/result.h"

#include <QStringList>

#include <chrono>
#include <functional>
#include <mutex>

namespace chamber {

using Clock = std::chrono::steady_clock;

// One chamber as the tester's orders and its driver's reports leave it. The cycle and the thread that speaks
// with the chamber meet here; any thread may call.
class Chamber
{
public:
    // What the window shows.
    struct Status {
        SetPoint wanted; // the newest order, open values as they were before
        SetPoint sent;   // what the chamber has taken
        std::optional<Reading> reading;
        bool setPointWaits = false;
        bool stopWaits = false;
        bool reportsError = false;
    };
    struct Order {
        SetPoint setPoint;
        int number = 0;
    };

    // The tester's orders. Each takes the place of those before it. What it leaves open stays as an order
    // that still waits has it, unless the order is whole: then an open value says something too.
    void order(const SetPoint &wanted, bool isWhole = false);
    void orderStop();
    void withdrawStop();
    bool knowsStop() const; // one that waits or was carried out a moment ago
    bool takeStopDone();    // once, when the chamber has taken the stop
    void askReading();

    // For the set point that a type's settings have for the start: only before any other, or a stop.
    void orderFirst(const SetPoint &wanted);

    // What the operator asked for at the window, under a name that the type's driver knows.
    void command(const QString &name);

    // For its driver's thread.
    QStringList takeCommands();
    std::optional<Order> setPointToSend() const;
    // Strikes the order out, unless a newer one has come meanwhile.
    void setPointTaken(const Order &order);
    void setPointRefused(const Order &order);
    void correct(const Order &order); // the same order with other values
    void showHeld(float celsius);     // the set point that the chamber says it has
    std::optional<int> stopToSend(Clock::time_point now) const;
    void stopTried(int number, bool taken, Clock::time_point nextTry);
    bool isReadingAsked() const;
    void report(const Result<Reading> &reading, Clock::time_point now);
    void noteReply(); // something came from the chamber, whatever it said
    void showError(bool reportsError);

    // The last reading, unless a turn since then has brought none.
    std::optional<Reading> reading() const;
    // A reading that nobody has taken yet, unless it is older than `age`.
    std::optional<Reading> takeNewReading(Clock::time_point now, Clock::duration age);
    // The temperature for a frame that can't leave it open: the wanted one, or else the last one sent.
    Result<float> temperatureFor(const SetPoint &wanted) const;

    // Since when nothing has come from it although it was asked.
    std::optional<Clock::time_point> silentSince() const;
    void forgetSilence();
    void forgetReading();
    // Whether anything has come from it since the last call.
    bool takeSignOfLife();
    // Shows the last reading until it is `validFor` older than the first turn that brought none.
    Status status(Clock::time_point now, Clock::duration validFor) const;

private:
    enum class Stop { None, Waits, Done };

    mutable std::mutex m_mutex;
    int m_lastOrder = 0; // a number for each order and stop, to tell a newer one
    std::optional<SetPoint> m_waiting;
    Stop m_stop = Stop::None;
    Clock::time_point m_nextStopTry;
    bool m_isReadingAsked = false;
    bool m_isReadingNew = false;
    bool m_hasReplied = false; // since the last report
    bool m_isAlive = false;
    SetPoint m_wanted, m_sent;
    std::optional<Reading> m_reading;
    Clock::time_point m_readAt;
    std::optional<Clock::time_point> m_failingSince, m_silentSince;
    bool m_reportsError = false;
    QStringList m_commands;
};

} // namespace chamber
