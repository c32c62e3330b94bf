/*
 * Follows the data points of each channel and acts when a point begins a new step. followDataPoint
 * then switches the outputs that the new step's note asks for, and has StepMeasurement evaluate
 * the note of the step that ended. The cell holds the first and the last point of the current
 * step, and both may be overwritten only after that measurement. A failed limit is noted in the
 * cell and can stop the channel or make it jump. takeUpOutputs goes through a data file in the
 * same way, but only for the outputs.
 */
#include "engine/customer/vesk/measuring.h"

#include "engine/api/base.h"
#include "engine/api/link.h"
#include "engine/base/recording/datapaths.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/procstore.h"
#include "engine/customer/vesk/calcnote.h"
#include "engine/customer/vesk/outputs.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/gotostep.h"
#include "engine/link/readings/auxvalues.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/readings/measurements.h"
#include "formats/datafile/readdatafile.h"
#include "platform/oneof.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "records/channel.h"
#include "records/procedures/stepparam.h"
#include "records/system.h"
#include "records/vocabulary.h"

#include <QRegularExpression>

namespace engine::customer::vesk {
namespace {

using platform::isOneOf;
using records::VBchInfoType;

// Stands in for a result that can't be computed. It is summed and judged like any other value, so
// a lower limit of 0 or more turns it into a failure.
constexpr double failedArithmetic = -1;
constexpr double milli = 1e3, micro = 1e6; // of the units in which limits are written

double sizeOfQuotient(double dividend, double divisor)
{
    return divisor == 0 ? failedArithmetic : std::abs(dividend / divisor);
}

// The record carries voltages from around a step in the current, the oldest last. The straight line through
// the settled ones, followed back to the time of the first, gives the ohmic drop.
double impedanceIn(int channel, const VBchInfoType &point)
{
    constexpr int samples = 20, rangeBits = 3, rangeCount = 4;
    constexpr double sampleSeconds = 50e-6, fullCount = 65535;
    const records::TVBChParm &parameters = base::shared().chParms[channel];
    // The two range bits hold 0 to 3 and select the ranges 4 to 1.
    const double amperes = point.current / fullCount * parameters.dis.Imax
                           / link::RangeFullScale(channel, rangeCount - (point.MRBstate & rangeBits));
    // Without a current there is nothing to divide by, and points of other modes carry no such
    // samples.
    if (records::modeOf(point) != records::Mode::Analyzer || amperes == 0)
        return 0;
    // Sample 0 is the oldest and lies in word 20, sample 19 in word 1, so the samples run forward
    // in time. A count of 0 is minV, and 65535 is maxV.
    const auto volts = [&](int sample) {
        return point.aux_data.AsWords[samples - sample] / fullCount * (parameters.maxV - parameters.minV)
               + parameters.minV;
    };
    const int system = base::settings().SystemType;
    // Earlier samples are left out of the line, except that sample 0 still gives the voltage it is
    // compared with. With 8, the line rests on the 12 samples from 0.4 to 0.95 ms.
    const int firstSettled = system == 1 ? 8 : isOneOf(system, 2, 3) ? 14 : 3;
    double St = 0, Sv = 0, Stv = 0, Stt = 0;
    for (int sample = firstSettled; sample < samples; ++sample) {
        const double t = sample * sampleSeconds;
        St += t;
        Sv += volts(sample);
        Stv += t * volts(sample);
        Stt += t * t;
    }
    // The value of the least-squares line at time 0. If it is 2.05 V, the first sample 2.00 V and
    // the current 2 A, the result is 0.025 ohms.
    const double intercept = (Sv * Stt - St * Stv) / ((samples - firstSettled) * Stt - St * St);
    return std::abs((intercept - volts(0)) / amperes);
}

// The measurement that the note of a finished step asks for.
class StepMeasurement
{
public:
    StepMeasurement(int channel, TVESKTestData &cell, const CalcNote &note)
        : m_channel(channel), m_cell(cell), m_note(note)
    {}

    // `next` is the first point of the following step. Returns whether the cell failed.
    bool run(const VBchInfoType &next)
    {
        // Names must match exactly, and an unknown one measures nothing and never fails. ESR
        // compares the last point of the old step with the first of the new one: 2.70 V falling to
        // 2.65 V as the current changes by 2 A gives 0.025, judged as 25.
        Measurements &sums = m_cell.measured;
        const QString &name = m_note.name;
        if (name == u"VOLTAGE")
            take(sums.Voltage, volts(m_last));
        else if (name == u"VAUX" || name == u"VAUX_EXT")
            takeAuxiliaries();
        else if (name == u"CHG_CAP")
            take(sums.Chg_Cap, capacitance());
        else if (name == u"DIS_CAP")
            take(sums.Dis_Cap, capacitance());
        else if (name == u"AC_IMP")
            take(sums.AC_IMP, impedanceIn(m_channel, m_last), milli);
        else if (name == u"ESR")
            take(sums.ESR, sizeOfQuotient(volts(next) - volts(m_last), amperes(next) - amperes(m_last)),
                 milli);
        else if (name == u"INJ_LKG")
            take(sums.INJ_LKG, amperes(m_last), micro);
        else if (name == u"SD_LKG")
            take(sums.SD_LKG, selfDischarge(), micro);
        return m_failed;
    }

private:
    double volts(const VBchInfoType &point) const { return link::ChannelVoltage(m_channel, point); }
    double amperes(const VBchInfoType &point) const { return link::ChannelCurrent(m_channel, point); }

    double changeOf(double (*quantity)(int, const VBchInfoType &)) const
    {
        return quantity(m_channel, m_last) - quantity(m_channel, m_first);
    }

    double capacitance() const
    {
        constexpr double secondsPerHour = 3600;
        // An unchanged voltage counts as no capacitance, not as failed arithmetic.
        if (m_first.voltage == m_last.voltage)
            return 0;
        // Ampere-hours become coulombs: 0.001 Ah are 3.6 C, which over a change of 1.2 V make 3 F.
        return sizeOfQuotient(changeOf(link::ChannelAmpHours) * secondsPerHour,
                              changeOf(link::ChannelVoltage));
    }

    // By the sum of the capacitances, not their average: the line's limits are set for that.
    double selfDischarge() const
    {
        // Capacitance times the change in voltage over time. It rests on DIS_CAP values that
        // earlier steps of the same test have summed, so the discharge has to be measured first.
        return sizeOfQuotient(changeOf(link::ChannelVoltage) * m_cell.measured.Dis_Cap.sum,
                              changeOf(link::ChannelTestTime));
    }

    void take(Average &average, double value, double scale = 1)
    {
        if (!std::isfinite(value)) // it would pass every limit
            value = failedArithmetic;
        // The sum keeps the unscaled value, and only the judgement uses the scale.
        addTo(average, value);
        judge(m_note.limits[0], value * scale, m_note.name);
    }

    void takeAuxiliaries()
    {
        for (int input = 0; input < auxInputs; ++input) {
            const Limits &limits = m_note.limits[input];
            const float value = link::StatusAuxValue(m_channel, input, m_last);
            // VAUX records all inputs, VAUX_EXT only those for which the note gives a limit. Both
            // are judged on every input, and a failure is called "VAUX" for either.
            if (m_note.name == u"VAUX" || limits.lower || limits.upper)
                addTo(m_cell.measured.AuxV[input], value);
            judge(limits, value, "VAUX");
        }
    }

    void addTo(Average &average, double value) const
    {
        // With the sum option "S" a value is judged but leaves no trace in the averages.
        if (m_note.sums)
            average = {average.sum + float(value), average.count + 1};
    }

    void judge(const Limits &limits, double value, const QString &failureName)
    {
        if (!limits.areBrokenBy(float(value)))
            return;
        // Set on each failure, so the note's action is taken even when an earlier step has already
        // failed. The cell's Fail keeps the name of the first failure only.
        m_failed = true;
        if (m_cell.Fail.isEmpty())
            m_cell.Fail = failureName;
    }

    const int m_channel;
    TVESKTestData &m_cell;
    const CalcNote &m_note;
    // These refer to the cell's own points and are not copies. They stand below m_cell because
    // members are initialised in the order of their declaration.
    const VBchInfoType &m_first = m_cell.StepStartChanStat;
    const VBchInfoType &m_last = m_cell.LastChanStat;
    bool m_failed = false;
};

// Steps count from 0 and step 0 is in row 1, so a procedure of 4 rows has the steps 0 to 2.
bool hasStep(int channel, int step)
{
    return step + 1 < std::ssize(base::procRows(channel).legacy);
}

QString noteOf(int channel, int step)
{
    static const QRegularExpression padding("[ \\x00]+$");
    return hasStep(channel, step)
               ? platform::fieldText(base::procRows(channel).legacy[step + 1].Listing).remove(padding)
               : QString();
}

// A new step number alone is not enough: the channel must be in one of these states, the point
// must not have the mode NeedsPc or Suspended, and the procedure must have the step.
bool beginsStep(int channel, const VBchInfoType &point, int lastStep)
{
    using enum records::ChannelState;
    return isOneOf(stateOf(channel), Active, Suspended, Problem, PowerFail, NoController, ShutDown, Starting,
                   EDA)
           && !isOneOf(records::modeOf(point), records::Mode::NeedsPc, records::Mode::Suspended)
           && point.Step != lastStep && hasStep(channel, point.Step) && lastStep <= beforeFirstStep;
}

void measureFinishedStep(int channel, TVESKTestData &cell, const VBchInfoType &next)
{
    const VBchInfoType &last = cell.LastChanStat;
    const std::optional<CalcNote> note =
        last.Step == beforeFirstStep ? std::nullopt : parseCalcNote(noteOf(channel, last.Step));
    // The cycle of the finished step counts, since the new step may already belong to the next
    // cycle.
    const qint32 cycle = last.cycle & link::cycleMask;
    if (!note || !IsInRange(platform::toAnsi(note->cycles).constData(), &cycle)
        || !StepMeasurement(channel, cell, *note).run(next))
        return;
    // Without either action the failure is only recorded and the test goes on. The jump starts
    // from the step that the channel has already entered, and is counted from 1: a point with Step
    // 4 and the action "J9" jump from 5 to 9.
    if (note->stops)
        link::stopChannel(channel, link::Until::Resumed);
    else if (note->jumpStep)
        ChForceStepFromToDLL(channel, next.Step + 1, *note->jumpStep, link::operatorForcedStep, 0);
}

} // namespace

void followDataPoint(Station &station, int channel, const VBchInfoType &point)
{
    TVESKTestData &cell = station.VESKTestData[channel];
    // A first record for a cell without a time stamp, or one that has already seen later records,
    // belongs to a test that StartTests didn't begin. Old results are dropped, while the tracking
    // number and the marks stay.
    if (point.Rec_Number <= 1 && (cell.Time_Stamp == 0 || cell.LastChanStat.Rec_Number > 1))
        cell = {.TrackingNo = cell.TrackingNo, // started from the main window
                .Empty = cell.Empty,
                .Bad = cell.Bad,
                .Time_Stamp = platform::now()};
    // This must compare with the previous point, so LastChanStat is replaced last.
    // StepStartChanStat changes only after the measurement, which still needs the old step's first
    // point.
    if (beginsStep(channel, point, cell.LastChanStat.Step)) {
        if (setOutputs(station, channel, noteOf(channel, point.Step)))
            SendGroupOutputs(station, channel);
        measureFinishedStep(channel, cell, point);
        cell.StepStartChanStat = point;
    }
    cell.LastChanStat = point;
}

void takeUpOutputs(Station &station, int channel)
{
    formats::TReadDataFile file(base::findActiveDataFile(channel));
    int step = 0; // from 1
    for (formats::TTimeData point; file.LoadNextTimeData(point) == formats::Delivered;) {
        // As `step` begins at 0, the first point already counts as a change. The notes are applied
        // in the order of the file, so the latest setting wins, and nothing is sent from here.
        if (std::exchange(step, point.StepNum) != point.StepNum)
            setOutputs(station, channel, noteOf(channel, step - 1));
    }
}

} // namespace engine::customer::vesk
