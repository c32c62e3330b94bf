/*
 * Carries orders and readings between the tester's shared blocks and the Chamber objects. A thread
 * of its own runs cycle(): takeOrders() turns flags into set points and stops and wakes the
 * service, deliverReading() writes values back and raises the flag that says so. startDriver()
 * builds driver and service from the type's settings: at the start, after a change of the file
 * and, for one of several controllers, after a long silence. Without a driver the cycle does
 * nothing.
 */
#include "chamber/core/controller.h"

#include "platform/texts/numbers.h"
#include "platform/time/clock.h"
#include "platform/time/localdates.h"
#include "platform/time/ticker.h"

namespace chamber {

using namespace std::chrono;
using records::EVFlag::Fault;
using records::EVFlag::NewSetPoint;
using records::EVFlag::ReadingValid;
using records::EVFlag::ReadRequest;
using records::EVFlag::StopRequest;

namespace {

constexpr milliseconds betweenCycles = 500ms;
constexpr milliseconds readingLasts = 90s;     // after the first turn that brought none
constexpr milliseconds askedReadingLasts = 5s; // for one that was read because the tester asked
constexpr milliseconds longestSilence = 90s;
constexpr milliseconds beforeEnd = 500ms;
constexpr double zeroCelsius = 273.15;
constexpr long stopSign = -99, debugStopSign = -999;

// Single precision turns -40 °C into -40.000008 on its way through kelvin.
float celsiusOf(float kelvin)
{
    constexpr double steps = 1000;
    return float(std::round((kelvin - zeroCelsius) * steps) / steps + 0.0); // never -0, which some would send
}

} // namespace

Controller::Controller(std::shared_ptr<Host> host, MakeDriver makeDriver)
    : m_host(std::move(host)), m_makeDriver(std::move(makeDriver))
{
    startDriver();
    // Flags left in the shared block would pass an old reading or fault off as current.
    for (int number = range().first; number <= range().last; ++number)
        m_host->share.flags(number) &= ~(ReadingValid | Fault);
    // Last, as the thread uses all that is set up above. m_thread is also the last member, so the
    // destructor stops and joins it before service and host go.
    m_thread = std::jthread([this](const std::stop_token &stop) { run(stop); });
}

Controller::~Controller() = default;

void Controller::startDriver()
{
    m_service.reset();
    m_host->setLamp({});
    std::unique_ptr<Driver> driver;
    const int type = m_host->configuration.type;
    const auto make = [&](platform::IniFile &ini) {
        TypeSettings settings(ini, QString("EVType%1.ini").arg(type), m_host->journal);
        driver = m_makeDriver(type, {*m_host, settings});
    };
    // This may fail before or after `make` has run. A driver that exists is kept; otherwise an
    // empty ini in memory lets it start from defaults.
    if (const auto saved = m_host->changeSettings(make); !saved) {
        m_host->journal.AddCommStatus(saved.error());
        platform::IniFile defaults;
        if (!driver)
            make(defaults);
    }
    if (!driver) {
        m_host->journal.AddCommStatus(
            QString("Chambers of type %1 can't be controlled: their protocol is not known here.").arg(type));
        return;
    }
    m_range = driver->range();
    for (int number = 1; number <= records::sharedChambers; ++number) {
        Chamber &chamber = m_host->chamber(number);
        const bool isOurs = number >= range().first && number <= range().last;
        // Silence counts afresh for the new driver; otherwise what the old one had gathered could
        // make it give up at once.
        if (isOurs)
            chamber.forgetSilence();
        if (isOurs && driver->serves(number))
            continue;
        chamber.forgetReading(); // nobody asks it, nor whether its fault is over
        if (statusOf(number).reportsError)
            m_host->reportFault(number, false);
    }
    m_service = std::make_unique<Service>(*m_host, std::move(driver));
}

void Controller::run(const std::stop_token &stop)
{
    for (auto due = Clock::now(); !stop.stop_requested();) {
        const nanoseconds delay = Clock::now() - due;
        m_longestDelay = std::max(m_longestDelay.load(), delay);
        cycle();
        // A late cycle isn't made up for. One due at 0 ms that ends at 120 ms is followed by one
        // at 500 ms; if it ends at 700 ms, the next is due at once and its delay counts from
        // there.
        due = std::max(due + m_host->hurried(betweenCycles), Clock::now());
        platform::sleepUnlessStopped(ceil<milliseconds>(due - Clock::now()), stop);
    }
}

void Controller::cycle()
{
    if (!m_service || wantsToEnd())
        return;
    if (m_service->driver().rereadsSettings() && m_host->noteWhetherSettingsChanged()) {
        // Forgotten first, so that the new driver can put its questions again.
        m_host->forgetAnswers();
        startDriver();
    }
    for (const int number : m_service->driver().chambers()) {
        takeOrders(number);
        deliverReading(number);
    }
    if (decideToGiveUp())
        giveUp();
}

SetPoint Controller::setPointOf(int number) const
{
    const records::TEVShareRec &record = m_host->share.record(number);
    const records::TEVShareExtRec &extension = m_host->share.extension(number);
    SetPoint wanted;
    // A temperature not above `coldest` and a negative humidity mean an open value, and stay unset
    // in the result.
    if (const float celsius = celsiusOf(record.SetTempK); celsius > coldest)
        wanted.celsius = celsius;
    if (record.SetHum >= 0)
        wanted.humidity = record.SetHum;
    if (!m_service->driver().manners().ownsExtension) {
        wanted.rampRate = extension.RampRate;
        wanted.outputs = extension.DigOut;
        wanted.outputMask = extension.DigOutMask;
    }
    return wanted;
}

bool Controller::isStopSign(int number) const
{
    const Driver::Manners &manners = m_service->driver().manners();
    // Rounded to whole degrees, so 174.15 K is -99. isVerbose() comes last below, as it looks for
    // a file each time.
    const long celsius = std::lround(celsiusOf(m_host->share.record(number).SetTempK));
    return (manners.stopsAtMinus99 && celsius == stopSign)
           || (manners.stopsAtMinus999 && celsius == debugStopSign && m_host->isVerbose());
}

// The newest order holds. Of a stop and a set point that are found together the stop does.
void Controller::takeOrders(int number)
{
    const std::atomic_ref<quint32> flags = m_host->share.flags(number);
    const Driver::Manners &manners = m_service->driver().manners();
    Chamber &chamber = m_host->chamber(number);
    const quint32 seen = flags;
    bool stops = seen & StopRequest;
    if (seen & NewSetPoint) {
        flags &= ~NewSetPoint; // first: a set point that comes while this one is read raises it again
        const SetPoint wanted = setPointOf(number);
        // A stop that the chamber already knows came in an earlier cycle, so a set point with
        // values is newer and cancels it. If both turn up in one cycle, the stop isn't known yet
        // and the set point is dropped.
        const bool isNewest = !stops || (chamber.knowsStop() && !wanted.isEmpty());
        if (isStopSign(number)) {
            // From here on this is like the tester's own request: the flag stays up until the stop
            // is done.
            flags |= StopRequest;
            stops = true;
        } else if (isNewest && m_service->driver().isOrder(wanted)) {
            if (std::exchange(stops, false))
                flags &= ~StopRequest;
            chamber.order(wanted, manners.takesOpenValues);
            m_service->wake(number);
        }
    }

    if (!stops) {
        chamber.withdrawStop();
    } else if (chamber.takeStopDone()) {
        // Cleared only now, which shows the tester that the stop is done. A stop that is known but
        // not done matches no branch, and so isn't ordered twice.
        flags &= ~StopRequest;
    } else if (!chamber.knowsStop()) {
        chamber.orderStop();
        m_service->wake(number);
    }
}

void Controller::deliverReading(int number)
{
    const std::atomic_ref<quint32> flags = m_host->share.flags(number);
    // Only a request without a valid reading is served, so the values aren't overwritten while
    // ReadingValid stands.
    if ((flags & (ReadRequest | ReadingValid)) != ReadRequest)
        return;
    Chamber &chamber = m_host->chamber(number);
    Driver &driver = m_service->driver();
    const auto reading =
        driver.readsInTurn() ? chamber.reading() : chamber.takeNewReading(Clock::now(), askedReadingLasts);
    if (!reading || !reading->celsius) {
        // The request stays up, so later cycles look again until a reading with values is there.
        if (!driver.readsInTurn()) {
            chamber.askReading();
            m_service->wake(number);
        }
        return;
    }
    m_host->share.record(number).ActTempK = float(*reading->celsius + zeroCelsius);
    m_host->share.record(number).ActHum = reading->humidity.value_or(openHumidity);
    if (!driver.manners().ownsExtension)
        m_host->share.extension(number).DigIn = reading->inputs;
    // Raised after the values are written, or the tester could take the old ones as valid.
    flags |= ReadingValid;
    driver.noteDelivery(number, *reading);
    if (m_host->isVerbose()) {
        m_host->journal.AddCommStatus(
            QString("Chamber %1 reads %2 °C").arg(number).arg(platform::formatFixed(*reading->celsius, 1)));
    }
}

bool Controller::decideToGiveUp()
{
    Driver &driver = m_service->driver();
    const auto now = Clock::now();
    Driver::Silence silence;
    silence.isWhole = true;
    for (const int number : driver.chambers()) {
        if (!driver.serves(number))
            continue;
        const auto since = m_host->chamber(number).silentSince();
        // If only 1 and 2 of three served chambers have been silent for 90 s, `chambers` holds
        // these two and isWhole is false.
        if (since && now - *since >= m_host->hurried(longestSilence))
            silence.chambers.push_back(number);
        else
            silence.isWhole = false;
    }
    return !silence.chambers.empty() && driver.decideToGiveUp(silence);
}

void Controller::giveUp()
{
    m_host->journal.AddCommStatus("Shut down due to frozen communication "
                                  + platform::timeText(QTime::currentTime()));
    if (m_host->configuration.ownChambers) // nobody starts one of several controllers again
        return startDriver();
    platform::sleepMs(beforeEnd.count());
    m_host->endProgram();
}

Chamber::Status Controller::statusOf(int chamber) const
{
    return m_host->chamber(chamber).status(Clock::now(), m_host->hurried(readingLasts));
}

} // namespace chamber
