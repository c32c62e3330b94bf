/*
 * Narrows the steps of a running waveform to the limits now in force and writes them to the board.
 * limitedSteps works on copies, so the ring keeps its compiled steps and a limit that is relaxed
 * later gives the former values back. SendStepSafetyLimits sends the result in two halves, waiting
 * for its turn before each, and works the steps out anew every time because ring and limits may
 * change during the wait.
 */
#include "engine/start/waveform/livelimits.h"

#include "engine/link/polling/polling.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/board/boardmemory.h"
#include "engine/start/events.h"
#include "engine/start/preparation/channeltarget.h"
#include "platform/bytes.h"
#include "platform/texts/numbers.h"
#include "records/status.h"

namespace engine::start {
namespace {

using namespace records;

bool isInUse(const TCANandTvkNetWFLimit &limits)
{
    return limits.TvkNetInUse || limits.CANInUse;
}

// A word of 0 or more means that the limit is tied to a signal; noValue means that nothing has
// come in for it yet.
bool awaitsSignal(const TCANandTvkNetWFLimit &limits)
{
    const std::pair<qint32, float> signals[] = {{limits.IChg, limits.IChgVal}, {limits.IDis, limits.IDisVal},
                                                {limits.VChg, limits.VChgVal}, {limits.VDis, limits.VDisVal},
                                                {limits.PChg, limits.PChgVal}, {limits.PDis, limits.PDisVal}};
    return limits.CANInUse && std::ranges::any_of(signals, [](const auto &signal) {
               return signal.first >= 0 && signal.second == TCANandTvkNetWFLimit::noValue;
           });
}

// Nothing for a limit that is not given or lies outside the scale.
template<typename Code>
std::optional<Code> codeOf(qint32 word, float value, double scale, double zero = 0)
{
    // Written as !(value >= 0) so that NaN is turned away along with negative values.
    if (word < 0 || !(value >= 0) || scale == 0)
        return std::nullopt;
    // Scales to the full width of the code: for 16 bits, a value of 10 on a scale of 40 gives 0.25
    // * 65535, rounded to 16384. A value below the zero point counts as 0.
    return platform::roundTo<Code>(std::max(value - zero, 0.0) / scale * std::numeric_limits<Code>::max());
}

template<typename Code>
Code atMost(Code code, std::optional<Code> limit)
{
    // Without a limit the code stays as it is, so a limit can lower a step's value but not raise
    // it.
    return std::min(code, limit.value_or(code));
}

// Such a step is stored as a charge but is held to the discharge limits, and its voltage is left
// alone.
bool isDischargeAsCharge(const RingLevel &level, const CompileTarget &target)
{
    return target.board.SpecialRange == SpecialRange::HyperSwitching
           && (level.step.SType & modeCodeMask) == StepKind::Charge && level.range == fullRangeCode;
}

dlAlgParam limited(const RingLevel &level, const TCANandTvkNetWFLimit &limits, const CompileTarget &target)
{
    const TVBChParm &channel = target.channel;
    dlAlgParam step = level.step;
    if (awaitsSignal(limits)) {
        // One missing signal is enough to bring the current down to 0; the limits that did arrive
        // are not applied until all have.
        step.ILim = 0;
        return step;
    }
    const int kind = step.SType & modeCodeMask;
    const double ratio = rangeRatioOf(channel.chg, level.range);
    const double largest = kind == StepKind::Discharge ? channel.dis.Imax : channel.chg.Imax;
    // The full scale shrinks with the range: with Imax 100 and ratio 10 it is 10, so a limit of 4
    // becomes 0.4 * 65535 = 26214. A ratio of 0 counts as 1.
    const double fullScale = largest / (ratio == 0 ? 1 : ratio);
    const double span = channel.maxV - channel.minV;

    if (isDischargeAsCharge(level, target)) {
        step.ILim = atMost(step.ILim, codeOf<u16>(limits.IDis, limits.IDisVal, fullScale));
        step.PLim = atMost(step.PLim, codeOf<u32>(limits.PDis, limits.PDisVal, fullScale * span));
    } else if (kind == StepKind::Charge) {
        step.ILim = atMost(step.ILim, codeOf<u16>(limits.IChg, limits.IChgVal, fullScale));
        step.VLim = atMost(step.VLim, codeOf<u16>(limits.VChg, limits.VChgVal, span, channel.minV));
        step.PLim = atMost(step.PLim, codeOf<u32>(limits.PChg, limits.PChgVal, fullScale * span));
    } else if (kind == StepKind::Discharge) {
        const u16 lowestVoltage = codeOf<u16>(limits.VDis, limits.VDisVal, span, channel.minV).value_or(0);
        step.ILim = atMost(step.ILim, codeOf<u16>(limits.IDis, limits.IDisVal, fullScale));
        // For a discharge the voltage limit is a floor, so the higher of the two is the stricter
        // one. A limit that isn't given counts as 0 and changes nothing.
        step.VLim = std::max(u16(step.VLim), lowestVoltage);
        step.PLim = atMost(step.PLim, codeOf<u32>(limits.PDis, limits.PDisVal, fullScale * span));
    }
    return step;
}

} // namespace

QString ExtractTagValue(QStringView tag, const QString &limit)
{
    const qsizetype start = limit.indexOf(tag);
    // The tag includes its colon: "VDis:" in "IChg:ICHARGE|VDis:VMIN|IThr:0.5" gives "VMIN". A tag
    // that isn't there gives a null string.
    return start < 0 ? QString() : limit.mid(start + tag.size()).section(u'|', 0, 0);
}

bool keepsDischargeVoltage(const TVBBrdTypeStruct &board)
{
    return board.SpecialRange != SpecialRange::HyperSwitching;
}

RingSteps limitedSteps(const WaveFormData &waveform, const CompileTarget &target)
{
    const TCANandTvkNetWFLimit &limits = waveform.CANandTvkNetWFLimit;
    RingSteps steps;
    std::ranges::transform(waveform.ring, steps.begin(), [&](const RingLevel &level) {
        // Levels of range 0 go out as stored, even while limits are in use.
        return isInUse(limits) && level.range != 0 ? limited(level, limits, target) : level.step;
    });
    return steps;
}

bool SendStepSafetyLimits(int channel)
{
    constexpr qsizetype halfSize = levelsPerBlock * sizeof(dlAlgParam);
    const WaveFormData &waveform = waveFormData(channel);
    if (!isInUse(waveform.CANandTvkNetWFLimit))
        return true;
    for (const qsizetype offset : {qsizetype(0), halfSize}) {
        // The next levels may arrive meanwhile.
        link::waitForTurn(link::boardNumberOf(channel), link::Request::Command);
        // Asked again before each half, since the waveform may have ended during the wait. Writing
        // then would overwrite steps of the procedure.
        if (!runsWaveform(channel)) // the ring's place holds the procedure
            return true;
        const RingSteps steps = limitedSteps(waveform, compileTarget(channel));
        const Result<void> sent = writeBoardMemory(channel, quint16(firstStepAddress + offset),
                                                   platform::bytesOf(steps).sliced(offset, halfSize));
        // After a failed first half the second one is not tried.
        if (!sent) {
            qCWarning(lcStart).noquote() << sent.error();
            return false;
        }
    }
    return true;
}

} // namespace engine::start
