/*
 * Decodes steps from a channel's memory and decides when their end conditions and reports apply.
 * readStep() and readSingleStep() find the head of a step and leave its lists to withConditions(),
 * which reads the ends and then the reports from one moving address. isMet() and isDue() compare
 * what measured() takes from a sample with thresholdOf() the condition, so both have to use the
 * same scale and sign for a type. 128-bit integers hold the energies and products without
 * overflow.
 */
#include "simulator/board/program.h"

#include "platform/bytes.h"

namespace simulator {
namespace {

using records::dlERParam;
__extension__ using Wide = __int128; // energy counters have 80 bits

constexpr int perRangeBlockSize = 64;
constexpr std::size_t maxConditions = 16;
constexpr int loopLevels = 4;
constexpr int wholeShare = 256; // 100 % of an earlier step or half cycle

enum Operator : quint8 {
    Equal = 1,
    AtLeast = 2,
    AtMost = 3,
    RisenBy = 4,
    FallenBy = 5,
    AtLeastTimes = 10, // of an earlier step or half cycle
    AtMostTimes = 11,
    Below = 15,
};

std::optional<int> levelFrom(StepKind first, StepKind kind)
{
    const int level = int(kind) - int(first);
    // Only four kinds in a row count as levels, numbered from 0: first + 3 is level 3, first + 4
    // is none.
    return level >= 0 && level < loopLevels ? std::optional(level) : std::nullopt;
}

// Up to its terminator, behind which `address` is left.
std::vector<dlERParam> readList(QByteArrayView memory, int &address)
{
    std::vector<dlERParam> list;
    for (;;) {
        const auto condition = platform::valueAt<dlERParam>(memory, address);
        address += sizeof condition;
        // The limit is checked after the address has moved on, so a full list of 16 takes a 17th
        // entry as its terminator, whatever that holds. This also bounds the loop where no
        // terminator comes.
        if (condition.SType == 0 || list.size() == maxConditions)
            return list;
        list.push_back(condition);
    }
}

Step withConditions(const records::dlAlgParam &head, QByteArrayView memory, int address)
{
    using enum StepKind;
    Step step{head};
    const bool pulses = step.kind() == PulseCharge || step.kind() == PulseDischarge;
    // Pulses have ends but no reports, while loops, chamber steps and calls to the PC have just
    // the ends. Other kinds keep empty lists.
    const bool hasReports = (step.direction() && !pulses) || step.kind() == Rest;
    if (!hasReports && !pulses && !step.loopLevel() && step.kind() != Chamber && step.kind() != CallsPc)
        return step;

    // The range comes from the first entry, even if that turns out to be the terminator.
    step.range = platform::valueAt<dlERParam>(memory, address).Range;
    step.ends = readList(memory, address);
    // The reports start right behind the terminator of the ends, so the two lists can't be read in
    // another order.
    if (hasReports)
        step.reports = readList(memory, address);
    return step;
}

Wide wide(quint64 low, quint16 high)
{
    // The upper 16 bits carry the sign: a high word of 0xFFFF with a low one of 2^64 - 10 is -10,
    // as left by a counter that went below 0.
    return Wide(qint16(high)) * (Wide(1) << 64) + low;
}

std::optional<Wide> share(Wide part, Wide whole)
{
    // 50 out of 200 gives 64, a quarter of 256. Without an earlier amount there is no value, and
    // the condition isn't met.
    return whole > 0 ? std::optional(part * wholeShare / whole) : std::nullopt;
}

std::optional<Wide> measured(quint8 type, const Sample &sample)
{
    const records::chInfoType &status = sample.status;
    // At least 1, because the resistance divides by it.
    const Wide volts = std::max(1, status.voltage - sample.zeroVolts);
    const Wide energy = wide(status.watt_ticks, status.EXT_WATT_TICKS);
    const Wide halfCycleEnergy = wide(status.hc_watt_ticks, status.EXT_HC_WATT_TICKS);
    switch (type) {
    case StepTime:
        return +status.step_time;
    case TestTime:
        return +status.test_time;
    case HalfCycleTime:
        return +status.hc_time;
    case CycleNumber:
        return +status.cycle;
    case Current:
        return +status.current;
    case AutoRangeCurrent:
        return std::llround(status.current * sample.rangeGain);
    case Voltage:
        return +status.voltage;
    case Power:
        return status.current * volts;
    case Resistance: // the code is a conductance, which falls as the resistance grows
        // Negating makes it grow with the resistance, so that the operators keep their sense. A
        // current of 1000 at 2000 volt codes gives -32768; thresholdOf() negates its code to
        // match.
        return -(Wide(status.current) << 16) / volts;
    case AmpHours:
        return +status.amp_ticks;
    case WattHours:
        return energy;
    case HalfCycleAmpHours:
        return +status.hc_amp_ticks;
    case HalfCycleWattHours:
        return halfCycleEnergy;
    case OfPreviousAmpHours:
        return share(status.amp_ticks, status.Prev_AmpH);
    case OfPreviousWattHours:
        return share(energy, wide(status.Prev_Watt, status.EXT_PREV_WATT));
    case OfLastHalfCycleAmpHours:
        return share(status.hc_amp_ticks, status.Lhc_amp_ticks);
    case OfLastHalfCycleWattHours:
        return share(halfCycleEnergy, wide(status.Lhc_watt_ticks, status.EXT_LAST_HC_WATT));
    default:
        return std::nullopt;
    }
}

// Codes of 16 and 32 bits come sign-extended.
Wide thresholdOf(const dlERParam &condition)
{
    switch (condition.SType) {
    case Current:
    case Voltage:
        // The cast drops the extended sign: 0x9000 arrives as a negative number and has to be
        // 36864 again.
        return quint16(condition.Value);
    case Power:
        return quint32(condition.Value);
    case Resistance:
        return -Wide(quint32(condition.Value));
    case WattHours:
    case HalfCycleWattHours:
        // Energy needs 80 bits, so the upper 16 come from the work area.
        return wide(quint64(condition.Value), condition.WorkArea[7]);
    default:
        return condition.Value;
    }
}

// What only grows can't be expected to hit its threshold exactly.
bool isReading(quint8 type)
{
    // This relies on the types from Current to Resistance being numbered without a counter among
    // them.
    return type == AutoRangeCurrent || (type >= Current && type <= Resistance);
}

} // namespace

int Step::direction() const
{
    using enum StepKind;
    if (kind() == Charge || kind() == ExternalCharge || kind() == PulseCharge)
        return 1;
    return kind() == Discharge || kind() == ExternalDischarge || kind() == PulseDischarge ? -1 : 0;
}

std::optional<int> Step::doLevel() const
{
    return levelFrom(StepKind::FirstDo, kind());
}

std::optional<int> Step::loopLevel() const
{
    return levelFrom(StepKind::FirstLoop, kind());
}

const dlERParam *Step::pulse() const
{
    // The pointer leads into `ends`, so it holds only as long as the step lives and that list
    // isn't changed.
    return !ends.empty() && ends.front().SType == PulseLow ? &ends.front() : nullptr;
}

Step readStep(QByteArrayView memory, int index)
{
    using enum StepKind;
    // Running past the table ends the program like an End step.
    if (index >= stepCount)
        return {.head = {.SType = quint16(End)}};
    const auto head = platform::valueAt<records::dlAlgParam>(
        memory, stepTableAddress + index * sizeof(records::dlAlgParam));
    // EndPtr counts bytes from the start of the area that holds the lists.
    int address = endAreaAddress + head.EndPtr;
    const StepKind kind = StepKind(head.SType & 0xFF);
    if ((head.SType & records::autoRangeBit) && (kind == Charge || kind == Discharge))
        address += perRangeBlockSize; // the simulator stays in range 4, whose codes the step itself has
    return withConditions(head, memory, address);
}

Step readSingleStep(QByteArrayView memory)
{
    // A single step has no use for EndPtr: its lists start at the beginning of the area.
    int address = endAreaAddress;
    Step step =
        withConditions(platform::valueAt<records::dlAlgParam>(memory, singleStepAddress), memory, address);
    if (step.kind() == StepKind::DigitalOutput || step.kind() == StepKind::SetSmartBattery)
        step.ends = readList(memory, address); // it says where to go on
    return step;
}

bool isMet(const dlERParam &end, const Sample &now, const Sample &stepBegin)
{
    if (end.SType == DigitalInput) {
        // The high byte selects inputs and the low byte gives their wanted levels. 0x0301 needs
        // input 0 on and input 1 off; a mask of 0 is never met.
        const auto mask = quint8(end.Value >> 8);
        return mask && (now.digitalInputs & mask) == quint8(end.Value);
    }
    const std::optional<Wide> value = measured(end.SType, now);
    if (!value)
        return false;
    const Wide threshold = thresholdOf(end);
    switch (end.Oper) {
    case Equal:
        // A counter at 900 that gains 300 a tick skips 1000, so 1200 has to count as equal.
        return isReading(end.SType) ? *value == threshold : *value >= threshold;
    case AtLeast:
    case AtLeastTimes:
        return *value >= threshold;
    case AtMost:
    case AtMostTimes:
        return *value <= threshold;
    case Below:
        return *value < threshold;
    case RisenBy:
        // The change is taken from the step's beginning, where a missing value counts as 0.
        return *value - measured(end.SType, stepBegin).value_or(0) >= threshold;
    case FallenBy:
        return measured(end.SType, stepBegin).value_or(0) - *value >= threshold;
    default:
        return false;
    }
}

bool isDue(const dlERParam &report, const Sample &now, const Sample &lastPoint)
{
    const std::optional<Wide> value = measured(report.SType, now);
    const std::optional<Wide> before = measured(report.SType, lastPoint);
    const Wide threshold = thresholdOf(report); // 0 in the stand-in for a report that the PC takes
    // A change either way counts, as amounts can also fall: with a last point of 40000 and a
    // threshold of 100, both 39900 and 40100 are due.
    return value && before && threshold > 0 && std::max(*value - *before, *before - *value) >= threshold;
}

} // namespace simulator
