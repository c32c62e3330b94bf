/*
 * Samples a channel on a timer and turns batches of readings into averages. Each tick first looks
 * for a new reply from the board, then for a steady channel, then lets the settling ticks pass,
 * and only after that collects readings, paired with the meter's if one is in use. `ticked` is
 * called at the end of every tick that doesn't throw, so its owner can watch for averages and
 * failures. `readingsPerAverage` and `ticked` have no default and must be set before `start`.
 */
#include "engine/calibration/runs/averager.h"

#include "engine/base/events/sysevents.h"
#include "engine/base/state/shared.h"
#include "engine/calibration/places.h"
#include "engine/link/polling/decoding.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"

namespace engine::calibration {
namespace {

using namespace std::chrono_literals;

constexpr int settlingTicks = 11;
constexpr int mostMeterFailures = 5;
constexpr int mostTicksWithoutStatus = 200;

quint16 averageOf(const std::vector<RawWords> &readings, quint16 RawWords::*word)
{
    std::size_t sum = 0;
    for (const RawWords &reading : readings)
        sum += reading.*word;
    // Whole-number division cuts the fraction off: 10 and 11 average to 10. The list must not be
    // empty, which holds because `addReading` has just added to it.
    return quint16(sum / readings.size());
}

} // namespace

bool runReported(int place, const std::function<void()> &work)
{
    constexpr int runtimeError = 101;
    try {
        work();
        return true;
    } catch (const std::exception &error) {
        base::ReportSysEvent(
            {.SysEventID = runtimeError, .P1 = place, .Chan = 1, .WinErrorStr = error.what()});
        return false;
    }
}

Averager::Averager(int channel) : m_channel(channel)
{
    m_timer.setTimerType(Qt::PreciseTimer);
    m_timer.callOnTimeout([this] { runReported(Place::ReadingsTick, [this] { tick(); }); });
}

void Averager::start()
{
    m_timer.start(base::paced(100ms));
}

void Averager::ResetReadings()
{
    m_steadyTicks = 0;
    // A meter reply to a question from before the reset is thus not counted; the next turn only
    // asks again.
    m_hasAsked = false;
    m_raw.clear();
    m_meterReadings = m_currents = m_voltages = {};
    m_average.reset();
}

void Averager::useMeter(metrology::MeterLink *meter, int NPLC)
{
    m_meter = meter;
    m_meterWait = metrology::readingTime(NPLC);
    m_meterFailures = 0;
    m_hasAsked = false;
}

bool Averager::hasMeterFailed() const
{
    return m_meterFailures >= mostMeterFailures;
}

bool Averager::hasBoardFailed() const
{
    return m_ticksWithoutStatus >= mostTicksWithoutStatus;
}

void Averager::tick()
{
    // A board that is silent for a moment must not have its old status averaged with the meter's new
    // readings.
    const qint64 replyUs = link::timeOfLastReplyUs(link::boardNumberOf(m_channel));
    // Without a new reply nothing is counted, neither settling ticks nor missing statuses. Silence
    // of the whole board therefore never makes `hasBoardFailed` true.
    if (std::exchange(m_lastReplyUs, replyUs) == replyUs)
        return ticked();
    const qint64 statusUs = link::timeOfLastStatusUs(m_channel);
    const bool isNew = std::exchange(m_lastStatusUs, statusUs) != statusUs;
    m_ticksWithoutStatus = isNew ? 0 : m_ticksWithoutStatus + 1;
    const link::Mode mode = link::modeOf(base::shared().status[m_channel]);
    if (!isSteady(mode == link::Mode::Charge || mode == link::Mode::Discharge))
        ResetReadings();
    else if (++m_steadyTicks <= settlingTicks)
        m_settledUs = replyUs;
    else if (const bool isTold = statusUs > m_settledUs; isTold && !m_meter)
        addReading(0);
    else if (isTold && !m_meter->isWaiting() && !hasMeterFailed())
        collectMeterReply();
    ticked();
}

void Averager::collectMeterReply()
{
    // Question and answer overlap: each turn collects the answer to the previous question and asks
    // the next, so the first turn adds no reading. After five invalid answers in a row `tick`
    // stops calling this, until `useMeter` clears the count.
    if (m_hasAsked) {
        const std::optional<double> reading = metrology::meterReading(m_meter->reply().value_or(QString()));
        m_meterFailures = reading ? 0 : m_meterFailures + 1;
        if (reading)
            addReading(*reading);
    }
    m_meter->query("READ?", m_meterWait);
    m_hasAsked = true;
}

void Averager::addReading(double meter)
{
    using metrology::statisticsOf;
    const records::VBchInfoType &status = base::shared().status[m_channel];
    m_raw.push_back(rawWordsOf(m_channel));
    m_meterReadings.push_back(meter);
    m_currents.push_back(status.current);
    m_voltages.push_back(status.voltage);
    if (std::ssize(m_raw) < readingsPerAverage())
        return;
    m_average = {.raw = {averageOf(m_raw, &RawWords::Iout), averageOf(m_raw, &RawWords::Iin),
                         averageOf(m_raw, &RawWords::Vin)},
                 .latest = m_raw.back(),
                 .meter = statisticsOf(m_meterReadings),
                 .current = statisticsOf(m_currents),
                 .voltage = statisticsOf(m_voltages)};
    // Batches don't overlap. `m_average` keeps the last finished one while the next fills.
    m_raw.clear();
    m_meterReadings = m_currents = m_voltages = {};
}

} // namespace engine::calibration
