/*
 * Works out by calculation the charge and energy that a resistor across the cell takes.
 * integrateParallelRAt walks over the channels, measures the time since each one's last sample and
 * has integrate turn the voltage over that time into ticks of the channel's own counters. Sums and
 * last sample live in the shared position extensions, which are stored, so that a later run can go
 * on from them. Readers fetch the sums through parallelRSums and record with
 * noteShownParallelRSums how far the status they show reaches.
 */
#include "engine/link/supervision/parallelresistor.h"

#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/positions.h"
#include "engine/base/stores/procstore.h"
#include "engine/base/values/counters.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/vocabulary.h"
#include "platform/texts/numbers.h"
#include "platform/time/clock.h"
#include "records/channel.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/procedures/stepparam.h"
#include "records/system.h"

#include <map>

namespace engine::link {
namespace {

using base::shared;
using records::VBPositionDataExt;

constinit UnitOf<std::map<int, quint32>> shownUntil; // by channel

constexpr double fullScaleCount = 65535;
constexpr double secondsPerHour = 3600;

// Unlike in the readings, the code counts upwards here: 1 is range 1.
int rangeOf(const VBchInfoType &status)
{
    return status.MRBstate & 3;
}

// The full scale by which the counters count; 0 in a wait, where the resistor's share is not counted. A
// channel that has stopped with a problem still drains through its resistor.
double countedFullScale(int channel, const VBchInfoType &status)
{
    using enum Mode;
    if (isOneOf(modeOf(status), Idle, Pause, DigitalOutput, WaitingForChamber, NeedsPc, Analyzer, Impedance))
        return 0;
    const Mode counted = countedMode(status);
    return StatusValueScale(channel, rangeOf(status), counted == Problem ? Suspended : counted)
           / RangeRatio(channel, rangeOf(status), counted);
}

// ParallelR must be above 0 here. A divider counts as a second resistor in parallel: 100 ohms
// beside a divider of 300 + 100 ohms give 1/100 + 1/400 = 0.0125.
double conductanceOf(const VBPositionDataExt &resistors)
{
    const bool hasDivider = resistors.VDivHiR >= 0 && resistors.VDivLoR > 0;
    return 1.0 / resistors.ParallelR + (hasDivider ? 1.0 / (resistors.VDivHiR + resistors.VDivLoR) : 0);
}

void integrate(int channel, double seconds)
{
    VBPositionDataExt &sums = shared().positionExts[channel];
    const VBchInfoType &status = shared().status[channel];
    const records::TVBChParm &parameters = shared().chParms[channel];
    const double span = parameters.maxV - parameters.minV;
    // The mean of the voltages at both ends of the interval, so 30000 and then 30200 count as
    // 30100. A last voltage of 0 means that there is none yet, and the present one stands alone.
    const double count =
        sums.ParallelR_LastV > 0 ? (status.voltage + sums.ParallelR_LastV) / 2.0 : status.voltage;
    sums.ParallelR_LastV = status.voltage;

    const double volts = parameters.minV + span * count / fullScaleCount;
    const double charge = volts * conductanceOf(sums) * seconds;
    const double fullScale = countedFullScale(channel, status);
    const double tick = ChannelTickSeconds(channel);
    // The voltage has been noted above and the caller notes the tick, so the time of a wait is
    // dropped and not made up for afterwards.
    if (fullScale <= 0 || tick <= 0)
        return;
    // With 0.025 As, a full scale of 5 A and a tick of 0.1 s this adds about 3277 ticks. A charge
    // that cannot be rounded adds nothing.
    sums.ParallelR_amp_ticks += platform::roundTo(charge * fullScaleCount / fullScale / tick).value_or(0);
    sums.ParallelR_watt_ticks +=
        qint64(base::WattHoursToTicks(tick * 100, fullScale, span, volts * charge / secondsPerHour).low);
}

} // namespace

Unit &resistorsUnit()
{
    return shownUntil;
}

bool hasParallelResistor(int channel)
{
    return base::settings().UseParallelR && shared().positionExts[channel].ParallelR > 0;
}

bool outweighsCharge(int channel, const VBchInfoType &status)
{
    return ChannelVoltage(channel, status) * conductanceOf(shared().positionExts[channel])
           > ChannelCurrent(channel, status);
}

void integrateParallelRAt(quint32 now)
{
    using enum records::ChannelState;
    if (!base::settings().UseParallelR)
        return;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        VBPositionDataExt &sums = shared().positionExts[channel];
        if (isOneOf(shared().positions[channel].Stat, Available, Selected, Start, Starting)
            || !(sums.ParallelR > 0))
            continue;
        // A tick of 0 marks a channel without a sample. This pass then only sets the starting
        // point, since there is no interval to integrate.
        if (sums.ParallelR_LastT != 0)
            integrate(channel, GetTickDiff(sums.ParallelR_LastT, now) / 1000.0);
        sums.ParallelR_LastT = now;
        base::storeExtensionSoon(channel);
    }
}

void IntegrateParallelR()
{
    integrateParallelRAt(platform::tick32());
}

void beginParallelRSums(int channel)
{
    // Clearing also sets the tick to 0, so it has to come before the new tick is set. The voltage
    // stays 0, and the first interval is reckoned with the voltage at its end.
    clearParallelRSums(channel);
    shared().positionExts[channel].ParallelR_LastT = platform::tick32();
    base::storePosition(channel); // or the program's next run would count the sums of the step before
}

void clearParallelRSums(int channel)
{
    VBPositionDataExt &sums = shared().positionExts[channel];
    sums.ParallelR_amp_ticks = 0;
    sums.ParallelR_watt_ticks = 0;
    sums.ParallelR_LastT = 0;
    sums.ParallelR_LastV = 0;
}

formats::ChargeAndEnergy parallelRSums(int channel)
{
    const VBPositionDataExt &sums = shared().positionExts[channel];
    return {sums.ParallelR_amp_ticks, {quint64(sums.ParallelR_watt_ticks), 0}};
}

void noteShownParallelRSums(int channel)
{
    (*shownUntil)[channel] = shared().positionExts[channel].ParallelR_LastT;
}

quint32 parallelRIsShownUntil(int channel)
{
    // A channel that was never noted gets an entry of 0 by this access, which is the value for
    // unknown.
    return (*shownUntil)[channel];
}

formats::ChargeAndEnergy countedByWaveform(int channel, formats::ChargeAndEnergy charged)
{
    const auto &rows = base::procRows(channel).legacy;
    const int row = shared().positions[channel].WFReturnStep + 1;
    // Option3 is read from the row after WFReturnStep. With 'Y' there, 5 becomes -5; without such
    // a row the value passes unchanged.
    return rows.has(row) && rows[row].Option3 == 'Y' ? formats::ChargeAndEnergy{} - charged : charged;
}

} // namespace engine::link
