/*
 * Puts together the step sequences that calibrate current, voltage and the DAC. The constructors
 * line the steps up, and the lambdas do the work when their turn comes, so they copy the locals
 * they need and pass results on through members. A two-point run fills `CalVals` at a low and a
 * high point and fits a line through them; the DAC run does the same with `m_low` and `m_high`
 * from the channel's own current. Resulting constants are entered in the sheet as texts, and
 * nothing is stored here.
 */
#include "engine/calibration/runs/calibrationruns.h"

#include "engine/api/link.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/polling/decoding.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "platform/texts/numbers.h"
#include "records/channel.h"
#include "records/status.h"

#include <utility>

namespace engine::calibration {
namespace {

using namespace std::chrono_literals;
using base::shared;

constexpr char aborted[] = "Calibration aborted.", done[] = "Done. Remember to save.";
constexpr auto betweenPoints = 500ms;
constexpr qint16 pollCaller = 4;

bool usesShunt(const CalRequest &request)
{
    // A shunt of exactly 1 ohm therefore can't be told from none. One of 0.001 ohm differs from 1
    // by 0.999 and counts.
    return std::abs(1 - request.shuntOhms) > 1e-9;
}

} // namespace

CalibrationRun::CalibrationRun(Station &station, CalSheet &sheet, AuxProcessor &processor, CalRequest request)
    : Run(station, aborted), m_sheet(sheet), m_processor(processor), m_request(std::move(request))
{
    if (m_request.meterAddress)
        connectMeter(*m_request.meterAddress, m_request.meterHasSecondDisplay);
    take();
    prepare();
    if (canAdjustAuxProcessors())
        then([this] { checkProcessor(); });
}

// Processor readings are required in every mode, but the feed matters only for voltage and dsPIC.
// A reading of 4096 still passes, 4097 is refused.
void CalibrationRun::checkProcessor()
{
    constexpr quint16 highestDisconnected = 4096;
    const bool needsFeedOff = m_request.mode == CalMode::Voltage || m_request.mode == CalMode::dsPIC;
    if (!m_processor.fetchReadings())
        refuse("Failed to get dsPIC");
    else if (needsFeedOff && m_processor.readings->HS_Vsense > highestDisconnected)
        refuse("The high-voltage feed to the R950 does not appear to be disconnected. Calibration aborted!");
}

void CalibrationRun::refuse(const char *sentence)
{
    base::ShowSafeMessage(sentence);
    cancel();
}

TwoPointRun::TwoPointRun(Station &station, CalSheet &sheet, AuxProcessor &processor, CalRequest request)
    : CalibrationRun(station, sheet, processor, std::move(request))
{
    const bool isCurrent = m_request.mode == CalMode::Current;
    // The steps of the base class are already lined up at this point, so such a run still goes
    // through them before it cancels.
    if (!isCurrent && m_request.mode != CalMode::Voltage) {
        then([this] { cancel(); });
        return;
    }
    // Index 0 is the low point and 1 the high one, in `percents` as in `CalVals`.
    for (const int index : {0, 1}) {
        pause(betweenPoints);
        isCurrent ? measureCurrent(index) : measureVoltage(index);
    }
    then([this, isCurrent] {
        const bool isEntered = isCurrent ? enterCurrentConstants() : enterVoltageConstants();
        end(isEntered ? done : "Failed: Low- and high-point readings identical");
    });
}

void TwoPointRun::measureCurrent(int index)
{
    const quint16 word = metrology::wordOfPercent(m_request.percents[index]);
    const bool hasShunt = usesShunt(m_request);
    then([=, this] {
        m_isDriving = true;
        m_station.readings.WVal = word;
        driveChannel(channel(), m_request.range, m_sheet.direction, m_request.control, word);
        // Across a shunt the meter sees a voltage, so it is set up for current only when there is
        // none.
        useMeter(!hasShunt);
    });
    // With a meter the average already contains its readings. Without one the operator's value is
    // awaited as well and arrives in `m_value`.
    if (m_request.meterAddress)
        awaitAverage();
    else
        awaitValueAndAverage(
            hasShunt ? "Enter shunt voltage in mV from meter" : "Enter current in A from meter", "0.0");
    then([=, this] {
        constexpr double millivoltsPerVolt = 1000;
        // Brings all three sources to amperes. A typed shunt voltage is in millivolts, the meter's
        // in volts: 50 typed with a 0.001 ohm shunt is 0.05 V, and 0.05 / 0.001 gives 50 A. A
        // typed current is taken as it is. The sign is dropped, so the direction of the current or
        // of the leads doesn't matter.
        const double read = m_request.meterAddress ? m_average.meter.average
                            : hasShunt             ? m_value / millivoltsPerVolt
                                                   : m_value;
        CalVals[index] = {word, m_average.raw.Iin, m_average.raw.Iout,
                          std::abs(hasShunt ? read / m_request.shuntOhms : read)};
        // Detaches the meter, so that the averager asks it nothing more until the next point has
        // configured it again.
        m_station.readings.useMeter(nullptr);
    });
}

// The channel is held at zero while the voltage comes from outside, so the raw `Vin` word can be
// set against the true voltage. In the typed case the voltage expected for this percentage is
// offered as the default.
void TwoPointRun::measureVoltage(int index)
{
    const double percent = m_request.percents[index];
    then([this] {
        m_isDriving = true;
        holdAtZero(channel(), m_request.range, m_sheet.direction);
        useMeter(false);
    });
    if (m_request.meterAddress) {
        askForVoltageSource(percent);
        awaitAverage();
    } else {
        awaitValueAndAverage(QString("Enter %1 voltage in V from meter").arg(index == 0 ? "LOW" : "HIGH"),
                             platform::formatMask(u"0.00", voltageAt(percent)));
    }
    then([=, this] {
        CalVals[index] = {.RawVal = m_average.raw.Vin,
                          .InputVal = m_request.meterAddress ? m_average.meter.average : m_value};
        m_station.readings.useMeter(nullptr);
    });
}

void TwoPointRun::useMeter(bool forCurrent)
{
    if (!m_request.meterAddress)
        return;
    // Must come before the averager gets the meter, because from then on it sends "READ?" on its
    // own.
    m_station.meter.SendMeterCommand(forCurrent ? "CONF:CURR:DC DEF, DEF" : "CONF:VOLT:DC DEF, DEF");
    m_station.readings.useMeter(&m_station.meter);
}

// Only a failed fit of the measured current fails the run, and then nothing is entered. The output
// fit may be missing without the operator being told otherwise than by empty rows.
bool TwoPointRun::enterCurrentConstants()
{
    const int range = m_request.range;
    const auto current = metrology::currentFit(
        CalVals, metrology::rangeFullScale(shared().chParms[channel()], m_sheet.direction, range));
    if (!current)
        return false;
    const auto output = m_request.control == Control::ConstantCurrent
                            ? metrology::regulatedOutputFit(CalVals)
                            : metrology::constantOutputFit(CalVals, *current);
    // These systems have two ranges, each under two numbers.
    const int twin = !link::isHighPowerSystem() ? range : range == metrology::fullRange ? 3 : 2;
    // On a high-power system range 1 is entered under 2 as well, which is rows 9 and 7 for the
    // measured slope. Elsewhere the twin is the range itself, and the second pass writes the same
    // texts again.
    for (const int each : {range, twin}) {
        m_sheet.enter(CalRow::measured(each), *current);
        if (output && !hasAuxProcessors())
            m_sheet.enter(CalRow::output(each), *output);
    }
    return true;
}

bool TwoPointRun::enterVoltageConstants()
{
    const records::TVBChParm &parameters = shared().chParms[channel()];
    const auto voltage = metrology::voltageFit(CalVals, parameters.minV, parameters.maxV);
    if (voltage)
        m_sheet.enter(CalRow::voltage, *voltage);
    return voltage.has_value();
}

DacRun::DacRun(Station &station, CalSheet &sheet, const CalRequest &request)
    : Run(station, aborted), m_sheet(sheet)
{
    // The question comes before the channel is taken, and Enter chooses Cancel.
    confirm({.text = "Take the cell off first.\nInsert a short between B+ and B- ",
             .severity = platform::Severity::Warning,
             .buttons = {platform::Button::Ok, platform::Button::Cancel},
             .enter = platform::Button::Cancel});
    take();
    measure(m_low, request.range, request.percents[0]);
    measure(m_high, request.range, request.percents[1]);
    // The range is copied, because `request` is only a reference to the caller's object and the
    // step runs later.
    then([this, range = request.range] { finish(range); });
}

// `point.y` is known at once, `point.x` only after the readings. The steps keep a reference to
// `point`, so it must live as long as the run, as `m_low` and `m_high` do.
void DacRun::measure(metrology::Point &point, int range, double percent)
{
    constexpr int readings = 50;
    const quint16 word = metrology::wordOfPercent(percent);
    point.y = word;
    then([=, this] {
        m_isDriving = true;
        m_station.readings.WVal = word;
        driveChannel(channel(), range, m_sheet.direction, Control::ConstantOutput, word);
    });
    pause(1s);
    awaitStatus();
    // The lambda keeps its state between calls and counts a reading only when the board's reply
    // time has changed. `point.x` is a running mean: currents of 2.0 and 2.2 make it 2.0, then
    // 2.1. The step ends at the fiftieth reading.
    until([this, &point, lastReplyUs = qint64(0), count = 0, sum = 0.0]() mutable {
        const int board = link::boardNumberOf(channel());
        PollTester(qint16(board), 0, pollCaller);
        const qint64 replyUs = link::timeOfLastReplyUs(board);
        if (std::exchange(lastReplyUs, replyUs) == replyUs)
            return false;
        sum += shared().status[channel()].current;
        point.x = sum / ++count;
        return count == readings;
    });
}

// The one from before the channel was driven would bend the line.
void DacRun::awaitStatus()
{
    until([this, sinceUs = std::optional<qint64>()]() mutable {
        // Set on the first call rather than when the step is lined up, so the wait begins after
        // the channel has been driven.
        sinceUs = sinceUs.value_or(base::PerfCounterUs());
        PollTester(qint16(link::boardNumberOf(channel())), 0, pollCaller);
        return link::timeOfLastStatusUs(channel()) > *sinceUs;
    });
}

void DacRun::finish(int range)
{
    // The line leads from current to DAC word: 1 A at word 6000 and 9 A at word 54000 give a slope
    // of 6000 and an offset of 0. Equal currents give no line.
    const std::optional<metrology::Line> output = metrology::lineThroughReadings(m_low, m_high);
    if (!output)
        return abort("The channel read the same current at both points. Check the short.");
    if (hasAuxProcessors())
        return end(QString("Done. The DAC has a slope of %1 and an offset of %2.\nThe whole-number scales of "
                           "this system are left as they are.")
                       .arg(platform::formatMask(u"0.000000", output->slope),
                            platform::formatMask(u"0.000", output->offset)));
    m_sheet.enter(CalRow::output(range), *output);
    end(done);
}

} // namespace engine::calibration
