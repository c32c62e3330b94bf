/*
 * Spreads the work on a chamber over turns: one read() asks for the temperature, the next for the
 * humidity and a third calls lookAfter(). Each Station holds what is known of its chamber, that
 * is, the run state, the acknowledged set points and the last reading. read() and set() both pass
 * through keepRunning(), which connects and starts the chamber if needed, and then prepare().
 * Whatever makes that knowledge doubtful must clear it, through forget() or doubtRunState(), or
 * set() would skip values that the chamber no longer has.
 */
#include "chamber/drivers/stepped/steppeddriver.h"

#include <QTime>

namespace chamber {

using namespace std::chrono;

// The base is initialized first, so the chambers are counted before the settings are moved away.
SteppedDriver::SteppedDriver(const Setup &setup, stepped::Settings settings)
    : Driver(setup,
             {.betweenTurns = 1s, .chamberCount = int(settings.chambers.size()), .rereadsSettings = false}),
      m_settings(std::move(settings)),
      m_desk(setup.host.memory<stepped::Desk>())
{
    for (const int number : chambers())
        m_stations[number];
}

const stepped::ChamberSettings &SteppedDriver::settingsOf(int chamber) const
{
    static const stepped::ChamberSettings unknown{.isActive = false};
    // Chambers count from 1. A 0 wraps around to the largest size_t, so the one comparison below
    // catches it along with numbers that are too high.
    const auto index = size_t(chamber) - 1;
    return index < m_settings.chambers.size() ? m_settings.chambers[index] : unknown;
}

QString SteppedDriver::now()
{
    return QTime::currentTime().toString("hh:mm:ss.zzz");
}

void SteppedDriver::Station::forget(Run known)
{
    run = known;
    // With nothing held, the next set() writes both quantities again.
    held = {};
    step = Step::Temperature;
    celsius = std::nullopt;
    humidity.reset();
}

void SteppedDriver::doubtRunState(int chamber)
{
    // Keeps the reading and the step, unlike forget(). The next keepRunning() finds the run state
    // out again.
    m_stations.at(chamber).run = Run::Unknown;
    m_stations.at(chamber).held = {};
}

void SteppedDriver::awaitNextStep(int chamber)
{
    Station &station = m_stations.at(chamber);
    const Clock::duration left = station.lastStep + host().hurried(betweenTurnsOf(chamber)) - Clock::now();
    // Rounded up, or a rest of 0.4 ms would become no pause and the step would come too early.
    if (left > 0ms)
        pause(ceil<milliseconds>(left * host().haste));
    // Taken after the pause, so the next spacing counts from when this step really begins. Reads
    // and writes share this time and keep their distance from each other too.
    station.lastStep = Clock::now();
}

Result<void> SteppedDriver::keepConnected(int chamber, bool isUrgent)
{
    constexpr milliseconds shortSpacing = 5s, longSpacing = 30s;
    if (isConnected(chamber))
        return {};
    Station &station = m_stations.at(chamber);
    // With 3 retries, the first attempt is immediate, three more follow at 5 s each, and from then
    // on the spacing is 30 s.
    const milliseconds spacing = station.tries < m_settings.retries ? shortSpacing : longSpacing;
    // Between attempts the last complaint is repeated without touching the network. An urgent call
    // skips the wait.
    if (!isUrgent && station.lastTry && Clock::now() - *station.lastTry < host().hurried(spacing))
        return failure(station.complaint);

    const bool isAgain = station.lastTry.has_value();
    station.lastTry = Clock::now();
    station.tries += isAgain;
    // The chamber may have been restarted or changed while it was out of reach, so nothing known
    // from before counts.
    station.forget(Run::Unknown);
    const Result<void> connected = connect(chamber, isAgain);
    // After a success the text is prepared for later: it is what callers get if the connection
    // drops and the next attempt isn't due.
    station.complaint =
        connected ? QString("The connection to chamber %1 is lost.").arg(chamber) : connected.error();
    return connected;
}

Result<void> SteppedDriver::keepRunning(int chamber)
{
    // Success means that the run state is settled, not that the chamber runs; callers look at
    // station.run for that.
    return keepConnected(chamber).and_then([&]() -> Result<void> {
        Station &station = m_stations.at(chamber);
        if (station.run == Run::On)
            return {};
        station.step = Step::Temperature;
        if (station.isToRun && !this->chamber(chamber).knowsStop()) {
            const Result<void> started = SetRunState(chamber, true);
            if (started)
                station.run = Run::On;
            // A failed start is final if the chamber was known to be off. If its state was
            // unknown, it is asked below, since it may be running already.
            if (started || station.run == Run::Off)
                return started;
        }
        if (station.run == Run::Off)
            return {};
        return GetRunState(chamber).map([&](bool runs) {
            station.run = runs ? Run::On : Run::Off;
            // A chamber found running is from now on meant to run, so it is started again if it is
            // later found off. One found off doesn't cancel an earlier wish.
            station.isToRun = station.isToRun || runs;
        });
    });
}

Result<Reading> SteppedDriver::read(int chamber)
{
    Station &station = m_stations.at(chamber);
    const auto order = this->chamber(chamber).setPointToSend();
    // True once for each order number. That read() returns the stored reading without a request,
    // so the new order needn't wait for a step; if the order still waits at the next call, a turn
    // is taken as usual.
    const bool isSetFirst = order && std::exchange(station.triedOrder, order->number) != order->number;
    if (!isSetFirst) {
        // Kept, or the next order would bring the old reading back.
        if (const auto taken = takeTurn(chamber); !taken)
            station.celsius = failure(taken.error());
    }
    return station.celsius.map([&](std::optional<float> celsius) {
        return Reading{.celsius = celsius, .humidity = station.humidity};
    });
}

Result<void> SteppedDriver::takeTurn(int chamber)
{
    if (const auto ready = keepRunning(chamber); !ready)
        return ready;
    Station &station = m_stations.at(chamber);
    const stepped::ChamberSettings &own = settingsOf(chamber);
    // Done before the return for a chamber that is off, because startsForOwnSetPoint() may allow
    // the order there as well.
    if (own.setOnStart && own.tempOnStart != stepped::noStartTemperature
        && (station.run == Run::On || startsForOwnSetPoint()))
        this->chamber(chamber).orderFirst({.celsius = float(own.tempOnStart)});
    if (station.run == Run::Off) {
        station.forget(Run::Off); // it has no reading
        return {};
    }
    return prepare(chamber).map([&] { takeStep(chamber); });
}

void SteppedDriver::takeStep(int chamber)
{
    Station &station = m_stations.at(chamber);
    awaitNextStep(chamber);
    switch (station.step) {
    case Step::Temperature:
        // The step moves on even after a failure, which stays stored and is returned by read()
        // until the temperature is asked for again.
        station.celsius = GetTemp(chamber).map([](float celsius) { return std::optional(celsius); });
        station.step = Step::Humidity;
        break;
    case Step::Humidity: {
        const Result<float> humidity = GetHum(chamber);
        // A humidity that fails just goes missing and doesn't fail the reading.
        station.humidity = humidity ? std::optional(*humidity) : std::nullopt;
        station.step = Step::Third;
        break;
    }
    case Step::Third:
        lookAfter(chamber);
        station.step = Step::Temperature;
    }
}

Result<void> SteppedDriver::set(int chamber, const SetPoint &wanted)
{
    Station &station = m_stations.at(chamber);
    // Set before keepRunning(), which starts a chamber just when it is meant to run.
    station.isToRun = true;
    const auto ready = keepRunning(chamber).and_then([&]() -> Result<void> {
        return station.run == Run::On ? prepare(chamber)
                                      : failure(QString("Chamber %1 doesn't start.").arg(chamber));
    });
    if (!ready) {
        // Stored as well as returned, so that a read() that takes no turn reports it too.
        station.celsius = failure(ready.error());
        return ready;
    }
    const auto write = [&](const std::optional<float> &value, std::optional<float> &held,
                           auto send) -> Result<void> {
        // A value that the chamber has acknowledged isn't sent twice. If 40 °C was taken and the
        // humidity failed, the next set() with the same order sends the humidity alone.
        if (!value || value == held)
            return {};
        awaitNextStep(chamber);
        held.reset(); // it may take the value although its acknowledgement gets lost
        return send(*value).map([&] { held = value; });
    };
    return write(wanted.celsius, station.held.celsius,
                 [&](float celsius) { return SetTemp(chamber, celsius); })
        .and_then([&] {
            return write(wanted.humidity, station.held.humidity,
                         [&](float humidity) { return SetHum(chamber, humidity); });
        });
}

Result<void> SteppedDriver::stop(int chamber)
{
    Station &station = m_stations.at(chamber);
    // Cleared before anything can fail, so keepRunning() doesn't start the chamber again on the
    // old wish even if this stop fails.
    station.isToRun = false;
    // Urgent, so a stop doesn't wait for the next attempt to connect. The station is marked as off
    // after the chamber has accepted the stop, not before.
    return keepConnected(chamber, true).and_then([&] { return SetRunState(chamber, false); }).map([&] {
        station.forget(Run::Off);
    });
}

} // namespace chamber
