/*
 * Holds what the tester wants of a chamber and what its driver has heard from it, with a mutex
 * around each access so that threads can share it. Orders and stops draw on one counter. The
 * driver fetches a copy with its number, speaks with the chamber without holding the lock and
 * reports back with that number, so a late answer can't strike out a newer order. Readings go the
 * other way through report(), which also keeps track of silence and failures.
 */
#include "chamber/core/chamber.h"

namespace chamber {
namespace {

// A step that leaves a value open leaves the chamber as it is.
void overlay(SetPoint &older, const SetPoint &newer)
{
    const SetPoint before = std::exchange(older, newer);
    if (!newer.celsius)
        older.celsius = before.celsius;
    if (!newer.humidity)
        older.humidity = before.humidity;
    // A set bit in the mask leaves that output open. With old outputs 0101, new outputs 0010 and
    // mask 0100, the result is 0100 | 0010 = 0110. An output stays open afterwards only if both
    // set points left it open.
    const quint16 kept = newer.outputMask;
    older.outputs = quint16((before.outputs & kept) | (newer.outputs & ~kept));
    older.outputMask = before.outputMask & kept;
}

// A reading without a temperature counts; one at or below `coldest` does not.
bool isReading(const Reading &reading)
{
    return !reading.celsius || *reading.celsius > coldest;
}

} // namespace

void Chamber::order(const SetPoint &wanted, bool isWhole)
{
    const std::scoped_lock lock(m_mutex);
    ++m_lastOrder;
    m_stop = Stop::None;
    // With 25 degrees waiting, an order for 50 % humidity alone makes both wait. If it is whole,
    // the waiting order starts empty and the temperature stays open in it, though m_wanted keeps
    // the 25.
    if (!m_waiting || isWhole)
        m_waiting = SetPoint();
    overlay(*m_waiting, wanted);
    overlay(m_wanted, wanted);
}

void Chamber::orderStop()
{
    const std::scoped_lock lock(m_mutex);
    // The new number also makes a set point that is just being sent an old one, so its answer
    // can't touch what is ordered later.
    ++m_lastOrder;
    m_stop = Stop::Waits;
    // The clock's zero point has passed, so the first try is due at once.
    m_nextStopTry = {};
    m_waiting.reset();
}

void Chamber::withdrawStop()
{
    const std::scoped_lock lock(m_mutex);
    m_stop = Stop::None;
}

bool Chamber::knowsStop() const
{
    const std::scoped_lock lock(m_mutex);
    return m_stop != Stop::None;
}

bool Chamber::takeStopDone()
{
    const std::scoped_lock lock(m_mutex);
    if (m_stop != Stop::Done)
        return false;
    m_stop = Stop::None;
    return true;
}

void Chamber::askReading()
{
    const std::scoped_lock lock(m_mutex);
    m_isReadingAsked = true;
}

void Chamber::orderFirst(const SetPoint &wanted)
{
    const std::scoped_lock lock(m_mutex);
    if (m_lastOrder > 0)
        return;
    ++m_lastOrder;
    m_waiting = wanted;
    m_wanted = wanted;
}

void Chamber::command(const QString &name)
{
    const std::scoped_lock lock(m_mutex);
    m_commands << name;
}

QStringList Chamber::takeCommands()
{
    const std::scoped_lock lock(m_mutex);
    return std::exchange(m_commands, {});
}

std::optional<Chamber::Order> Chamber::setPointToSend() const
{
    const std::scoped_lock lock(m_mutex);
    return m_waiting ? std::optional(Order{*m_waiting, m_lastOrder}) : std::nullopt;
}

void Chamber::setPointTaken(const Order &order)
{
    const std::scoped_lock lock(m_mutex);
    // Noted even if a newer order has come, since the chamber did take this one. If order 4 is
    // taken after order 5 arrived, m_sent gets the values of 4 and 5 goes on waiting.
    overlay(m_sent, order.setPoint);
    if (order.number == m_lastOrder)
        m_waiting.reset();
}

void Chamber::setPointRefused(const Order &order)
{
    const std::scoped_lock lock(m_mutex);
    if (order.number == m_lastOrder)
        m_waiting.reset();
}

void Chamber::correct(const Order &order)
{
    const std::scoped_lock lock(m_mutex);
    // The number stays the same, so the answer to the corrected order still strikes it out.
    if (order.number == m_lastOrder && m_waiting)
        m_waiting = order.setPoint;
}

void Chamber::showHeld(float celsius)
{
    const std::scoped_lock lock(m_mutex);
    m_sent.celsius = celsius;
}

std::optional<int> Chamber::stopToSend(Clock::time_point now) const
{
    const std::scoped_lock lock(m_mutex);
    return m_stop == Stop::Waits && now >= m_nextStopTry ? std::optional(m_lastOrder) : std::nullopt;
}

void Chamber::stopTried(int number, bool taken, Clock::time_point nextTry)
{
    const std::scoped_lock lock(m_mutex);
    // A newer order or a withdrawn stop makes this result meaningless. Otherwise a failed try
    // leaves the stop waiting until `nextTry`.
    if (number != m_lastOrder || m_stop != Stop::Waits)
        return;
    m_stop = taken ? Stop::Done : Stop::Waits;
    m_nextStopTry = nextTry;
}

bool Chamber::isReadingAsked() const
{
    const std::scoped_lock lock(m_mutex);
    return m_isReadingAsked;
}

void Chamber::report(const Result<Reading> &reading, Clock::time_point now)
{
    const std::scoped_lock lock(m_mutex);
    m_isReadingAsked = false;
    // A reply without a usable reading ends the silence but still counts as a failure below. The
    // exchange clears the note, so a reply serves one report.
    const bool isHeard = std::exchange(m_hasReplied, false) || reading;
    m_isAlive |= isHeard;
    if (isHeard)
        m_silentSince.reset();
    else if (!m_silentSince)
        m_silentSince = now;

    if (reading && isReading(*reading)) {
        m_reading = *reading;
        m_readAt = now;
        m_isReadingNew = true;
        m_failingSince.reset();
    } else if (!m_failingSince) {
        m_failingSince = now;
    }
}

void Chamber::noteReply()
{
    const std::scoped_lock lock(m_mutex);
    m_hasReplied = true;
}

void Chamber::showError(bool reportsError)
{
    const std::scoped_lock lock(m_mutex);
    m_reportsError = reportsError;
}

std::optional<Reading> Chamber::reading() const
{
    const std::scoped_lock lock(m_mutex);
    return m_failingSince ? std::nullopt : m_reading;
}

std::optional<Reading> Chamber::takeNewReading(Clock::time_point now, Clock::duration age)
{
    const std::scoped_lock lock(m_mutex);
    // The flag is cleared before the age is tested, so a reading that is too old is used up as
    // well.
    return std::exchange(m_isReadingNew, false) && now - m_readAt < age ? m_reading : std::nullopt;
}

Result<float> Chamber::temperatureFor(const SetPoint &wanted) const
{
    const std::scoped_lock lock(m_mutex);
    if (const auto celsius = wanted.celsius ? wanted.celsius : m_sent.celsius)
        return *celsius;
    return failure("The chamber takes a humidity only together with a temperature, and none was set yet.");
}

std::optional<Clock::time_point> Chamber::silentSince() const
{
    const std::scoped_lock lock(m_mutex);
    return m_silentSince;
}

void Chamber::forgetSilence()
{
    const std::scoped_lock lock(m_mutex);
    m_silentSince.reset();
}

void Chamber::forgetReading()
{
    const std::scoped_lock lock(m_mutex);
    m_reading.reset();
    m_isReadingNew = false;
}

bool Chamber::takeSignOfLife()
{
    const std::scoped_lock lock(m_mutex);
    return std::exchange(m_isAlive, false);
}

Chamber::Status Chamber::status(Clock::time_point now, Clock::duration validFor) const
{
    const std::scoped_lock lock(m_mutex);
    // With `validFor` at 30 seconds, the last reading is still shown 29 seconds after the first
    // failure and gone at 30, whereas reading() withholds it from the first failure on.
    const bool isOld = m_failingSince && now - *m_failingSince >= validFor;
    return {.wanted = m_wanted,
            .sent = m_sent,
            .reading = isOld ? std::nullopt : m_reading,
            .setPointWaits = m_waiting.has_value(),
            .stopWaits = m_stop == Stop::Waits,
            .reportsError = m_reportsError};
}

} // namespace chamber
