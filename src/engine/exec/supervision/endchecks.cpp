#include "engine/api/link.h"
#include "engine/base/events/guard.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/runningsteps.h"
#include "engine/exec/expressions/evaluation.h"
#include "engine/exec/expressions/smbreadings.h"
#include "engine/exec/supervision/ends.h"
#include "engine/exec/supervision/limits/heldcurrent.h"
#include "engine/exec/supervision/presentvisit.h"
#include "engine/exec/supervision/status/waveformwatch.h"
#include "engine/link/commands/gotostep.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/polling/completion.h"
#include "engine/link/polling/storedreadings.h"
#include "engine/link/readings/auxvalues.h"
#include "engine/link/readings/conversions.h"
#include "engine/start/compiler/kinds.h"
#include "engine/start/compiler/steptext.h"
#include "formats/waveform/zeropoint.h"
#include "platform/texts/numbers.h"
#include "records/procedures/endkinds.h"
#include "records/samevisit.h"
#include "records/system.h"

#pragma GCC diagnostic error "-Wswitch" // an end without a value would never be met

namespace engine::exec {
namespace {

namespace EndKind = records::EndKind;
namespace Operator = start::Operator;
using link::isOneOf;
using start::PcTask;

constexpr int endsPlace = 390;

bool BitsMatch(quint8 a, quint8 b, quint8 mask)
{
    return ((a ^ b) & mask) == 0;
}

// Boards leave a pulse only for the step behind it, which may be a loop that leads elsewhere at once.
void leavePulse(Pass &pass, const TActiveEnd &end)
{
    pass.hasLeftPulse = true;
    constexpr int lastTarget = 127;
    const int next = pass.status.Step + 2;
    ChForceStepDLL(pass.channel);
    if (end.GotoStep >= 1 && end.GotoStep <= lastTarget && end.GotoStep != next)
        link::jumpFromPresentStep(pass.channel,
                                  {.from = next, .to = end.GotoStep, .reason = end.EScode, .isFast = true});
}

void ForceStepOnEnd(Pass &pass, const TActiveEnd &end)
{
    pass.EndFired = true;
    if (pass.data.ActiveStep.StepType == start::StepKind::Waveform) {
        leaveWaveform(pass.channel, end.EScode);
        return;
    }
    if (!pass.hasSettled() || pass.stepIsOver)
        return;
    pass.stepIsOver = true;
    const TMissedEnd missed{end, pass.status}; // the board may tell of the next visit while it is commanded
    if (isOneOf(link::modeOf(pass.status), link::Mode::PulseCharge, link::Mode::PulseDischarge))
        leavePulse(pass, end);
    else
        ChForceStepFromToDLL(pass.channel, pass.status.Step + 1, end.GotoStep, end.EScode, false);
    if (link::isOfThePast(pass.channel) || link::mustStand(pass.channel)) // which takes no such command
        pass.data.missedEnd = missed;
}

std::optional<float> smbRegister(int channel, const TActiveEnd &end)
{
    const std::optional<quint16> word = GetChannelSmbWord(channel, end.source >> 8, end.source & 0xFF);
    if (!word || end.EndOperator != Operator::Equal)
        return word;
    return quint8(end.comparesHighByte ? *word >> 8 : *word);
}

std::optional<float> ratio(double value, double whole)
{
    return whole > 0 ? std::optional(float(value / whole)) : std::nullopt;
}

double chargeOf(formats::ChargeAndEnergy counters)
{
    return double(counters.amp_ticks);
}

double energyOf(formats::ChargeAndEnergy counters)
{
    const auto [low, high] = energyIn(counters, base::settings().SystemType);
    return formats::Int80PartsToDouble(low, high);
}

std::optional<float> multipleOfPrevious(const records::VBchInfoType &status,
                                        double (&partOf)(formats::ChargeAndEnergy))
{
    const formats::ChargeAndEnergy previous{status.Prev_AmpH,
                                            {quint64(status.Prev_Watt), status.EXT_PREV_WATT}};
    return ratio(partOf(withoutZeroPoint(formats::countersOf(status))), partOf(withoutZeroPoint(previous)));
}

// The value of an end that goes by what the board measures and counts.
std::optional<float> readingOf(const Pass &pass, int EndType, const records::ChannelMeasurements &readings)
{
    // clang-format off
    switch (EndType) {
    case EndKind::StepTime: return float(readings.StepTime);
    case EndKind::TestTime: return float(readings.TestTime);
    case EndKind::CycleNumber: return float(readings.Cycle);
    case EndKind::Current: return float(readings.Current);
    case EndKind::Voltage: return float(readings.Voltage);
    case EndKind::Power: return readings.Voltage * readings.Current;
    case EndKind::Resistance: return ratio(readings.Voltage, readings.Current);
    case EndKind::AmpHours: return float(readings.Capacity);
    case EndKind::WattHours: return float(readings.Energy);
    case EndKind::HalfCycleAmpHours: return float(readings.HalfCycleCapacity);
    case EndKind::HalfCycleWattHours: return float(readings.HalfCycleEnergy);
    case EndKind::HalfCycleTime: return float(double(pass.status.hc_time) * readings.TickSeconds);
    case EndKind::PreviousAmpHours: return multipleOfPrevious(pass.status, chargeOf);
    case EndKind::PreviousWattHours: return multipleOfPrevious(pass.status, energyOf);
    case EndKind::LastHalfCycleAmpHours: return ratio(readings.HalfCycleCapacity, readings.LastHalfCycleCapacity);
    case EndKind::LastHalfCycleWattHours: return ratio(readings.HalfCycleEnergy, readings.LastHalfCycleEnergy);
    default: return {};
    }
    // clang-format on
}

// Returns nothing for a value that can't be read at the moment, or has not arrived since the program started,
// and NaN where a sensor is disconnected.
std::optional<float> valueOf(const Pass &pass, const TActiveEnd &end,
                             const records::ChannelMeasurements &readings)
{
    switch (end.task) {
    case PcTask::CanSignal:
        return neighbours::devices().GetCANDataReqValue(canPositionOf(pass.channel), end.source);
    case PcTask::BatteryTemperature:
        return smbTemperature(pass.channel);
    case PcTask::BatteryRegister:
        return smbRegister(pass.channel, end);
    case PcTask::AuxInput:
        return link::firmAuxValue(pass.channel, end.source - 1);
    case PcTask::DigitalInputs:
        if (!link::hasDigitalInputs(pass.channel)) // one that isn't connected reads 0
            return 0;
        return base::arrays().channelInfo[pass.channel].digitalInputs;
    case PcTask::Formula:
    case PcTask::Action:
        return {};
    case PcTask::Reading:
    case PcTask::None: // its board judges it on other system types
        break;
    }
    return readingOf(pass, end.EndType, readings);
}

bool differenceIsMet(const TActiveEnd &end, double value)
{
    const double change = value - end.X[1];
    const double bend = std::abs(std::abs(change) - std::abs(double(end.X[1]) - end.X[0]));
    // clang-format off
    switch (end.EndOperator) {
    case Operator::AboveD1: return change >= end.Value;
    case Operator::BelowD1: return change <= end.Value;
    case Operator::RisingD1: return std::abs(change) >= end.Value;
    case Operator::FallingD1: return std::abs(change) <= end.Value;
    case Operator::RisingD2: return bend >= end.Value;
    default: return bend <= end.Value;
    }
    // clang-format on
}

// Takes one sample in each window; X[1] is the latest. A condition that is met keeps its samples, and is
// asked again.
bool sampleDifference(TActiveEnd &end, float value, qint64 now, int samplesNeeded)
{
    if (end.DiffStep > 0 && !windowHasPassed(end, now))
        return false;
    if (end.DiffStep == samplesNeeded && differenceIsMet(end, value))
        return true;
    end.X = {end.X[1], value};
    end.lastSampleTime = now;
    end.DiffStep = std::min(end.DiffStep + 1, samplesNeeded);
    return false;
}

bool compareWithFirst(TActiveEnd &end, float value)
{
    const bool rises = end.EndOperator == Operator::Plus;
    if (std::exchange(end.DiffStep, 1) == 0) {
        const float before = end.firstInStep.value_or(value);
        end.X[0] = rises ? std::min(before, value) : std::max(before, value);
        return false;
    }
    const double first = end.X[0];
    return rises ? value > first + end.Value : value < first - end.Value;
}

// On system type 1 a current or resistance must be past its threshold for the fourth time running.
bool countUntilConfirmed(TActiveEnd &end, bool isMet, float voltage)
{
    constexpr int passesToIgnore = 3;
    if (!isMet || end.TrigCount < passesToIgnore) {
        end.TrigCount = isMet ? end.TrigCount + 1 : 0;
        return false;
    }
    if (end.slowStartVLim && voltage >= *end.slowStartVLim) {
        end.slowStartVLim.reset();
        return false;
    }
    end.TrigCount = 0;
    return !end.slowStartVLim;
}

// By a reading of the past, a step is ended only if its board is known to be in it yet, which this asks the
// board. A pulse is left wherever the board is, so it waits until that tells of itself.
bool askWhetherStepMayEnd(Pass &pass, const formats::Expression *formula = nullptr)
{
    if (!link::isOfThePast(pass.channel))
        return true;
    if (start::isPulse(pass.data.ActiveStep.StepType))
        return false;
    const std::optional<records::VBchInfoType> present = askForStatusInVisit(pass);
    if (!present || !formula)
        return present.has_value();
    ChannelItems items(pass.channel, *present); // besides readings it may name values that are live
    return CalcBoolExpression(*formula, items).value_or(false);
}

// Whether it looks at what another device tells, which is of now also while the board tells of the past.
bool isLive(const TActiveEnd &end)
{
    return isOneOf(end.task, PcTask::CanSignal, PcTask::BatteryTemperature, PcTask::BatteryRegister,
                   PcTask::AuxInput)
           && isOneOf(end.EndOperator, Operator::Equal, Operator::AtLeast, Operator::AtMost);
}

// A cell that is too hot now leaves its step now, however often it may have come back to that: the boards
// leave none but the one that the command names. On system type 1 the PC has to know where they are.
bool takeChanceToEndAtOnce(Pass &pass, const TActiveEnd &end)
{
    return isLive(end) && link::isOfThePast(pass.channel) && base::settings().SystemType != 1
           && !start::isPulse(pass.data.ActiveStep.StepType) && !std::exchange(pass.data.wasLeftSince, true);
}

// A live value can't tell how fast it changed in the past.
bool lacksItsTime(const Pass &pass, const TActiveEnd &end)
{
    return end.task != PcTask::Reading && start::isSlope(end.EndOperator) && link::isOfThePast(pass.channel);
}

bool valueEndsStep(Pass &pass, TActiveEnd &end, const records::ChannelMeasurements &readings)
{
    if (!pass.hasSettled()) // a peak or a first sample would be one of the step before
        return false;
    const std::optional<float> value = valueOf(pass, end, readings);
    if (!value || std::isnan(*value))
        return false;
    if (lacksItsTime(pass, end)) {
        end.DiffStep = 0;
        return false;
    }
    const double seconds = link::ChannelTestTime(pass.channel, pass.status);
    bool isMet =
        sampleUntilMet(end, *value, platform::roundTo(seconds * start::timeUnitsPerSecond).value_or(0));
    if (isMet && !takeChanceToEndAtOnce(pass, end) && !askWhetherStepMayEnd(pass)) {
        if (end.EndOperator == Operator::BelowPeak && !pass.data.wasLeftSince) // a resume forgets the peak
            pass.data.missedEnd = {end, pass.status};
        return false;
    }
    if (base::settings().SystemType == 1 && isOneOf(end.EndType, EndKind::Current, EndKind::Resistance)
        && isOneOf(end.EndOperator, Operator::AtLeast, Operator::AtMost))
        isMet = countUntilConfirmed(end, isMet, readings.Voltage);
    if (isMet)
        ForceStepOnEnd(pass, end);
    return isMet;
}

// The channel stays in its step, so that a resume doesn't skip it.
bool stopInStep(Pass &pass, int event, const QString &text, int entry, ProblemBit problem)
{
    if (link::wasStoppedSince(pass.channel))
        return false;
    pass.EndFired = true;
    reportStepFault(pass, event, text, entry);
    stopForSafety(pass, problem);
    return true;
}

// Its end would never come, however hot the cell.
bool stopWithoutInput(Pass &pass)
{
    if (link::wasStoppedSince(pass.channel) || !askWhetherStepMayEnd(pass))
        return false;
    pass.EndFired = true;
    base::reportFailure(
        endsPlace,
        QString("Channel %1 was stopped, because it has lost the auxiliary input by which its step %2 may "
                "end. Shut the program down, put back copies of aiData.cfg and AuxAssignment.dat, start it "
                "again and resume the channel. Without copies, reset the channel, assign its inputs anew "
                "and start another test.")
            .arg(base::shownNumber(pass.channel))
            .arg(pass.status.Step + 1),
        pass.channel);
    stopForSafety(pass, ProblemBit::AuxBoardLost);
    return true;
}

bool formulaEndsStep(Pass &pass, const TActiveEnd &end, int entry, ChannelItems &items)
{
    if (!end.EndFormula || !pass.hasSettled())
        return false;
    const formats::Expression &formula = *end.EndFormula;
    Result<bool> isMet;
    try {
        isMet = CalcBoolExpression(formula, items);
    } catch (const std::exception &) {
        return stopInStep(pass, StepEvent::EndFormulaCrashed, formula.text(), entry,
                          ProblemBit::FormulaFailed);
    }
    if (!isMet)
        return stopInStep(pass, StepEvent::EndFormulaFailed, formula.ParseSecond(items), entry,
                          ProblemBit::FormulaFailed);
    if (*isMet && end.GotoStep == pass.status.Step + 1) {
        return stopInStep(pass, StepEvent::ProcedureErrorState, formula.ParseSecond(items), entry,
                          ProblemBit::ProcedureErrorState);
    }
    if (!*isMet || !askWhetherStepMayEnd(pass, &formula))
        return false;
    ForceStepOnEnd(pass, end);
    return true;
}

// Whether the step's function has yet to say what is to flow. If the step began in an earlier run of the
// program, its board has kept what that has set.
bool awaitsSetPoint(const THandleProcData &data)
{
    return data.firstSetPoint == FirstSetPoint::JustGiven
           || (data.firstSetPoint == FirstSetPoint::Due && !data.keepsSetPoints);
}

// Whether the current that flows is not yet the step's own, and may be next to nothing.
bool awaitsCurrent(const Pass &pass)
{
    const THandleProcData &data = pass.data;
    return getsNoCurrent(data)
           || (data.firstSetPoint == FirstSetPoint::Due
               && base::runningStep(pass.channel).visit.awaitsSetPoint)
           || (data.ActiveStep.StepType == start::StepKind::SmbCharge
               && data.SetPoints.SMBChgTurnsToWait > 0);
}

// A loop around a single step comes back to it without another that would be loaded.
bool isMissedEndDue(const Pass &pass)
{
    const std::optional<TMissedEnd> &missed = pass.data.missedEnd;
    return missed && isSameVisit(missed->status, pass.status) && !link::isOfThePast(pass.channel);
}

} // namespace

bool windowHasPassed(const TActiveEnd &end, qint64 now)
{
    return double(now - end.lastSampleTime) >= double(end.windowSeconds) * start::timeUnitsPerSecond;
}

bool sampleUntilMet(TActiveEnd &end, float value, qint64 now)
{
    end.MaxVal = std::max(end.MaxVal, value);
    switch (end.EndOperator) {
    case Operator::Equal:
        return isOneOf(end.EndType, EndKind::DigitalInput, EndKind::SmbValue)
               && BitsMatch(quint8(value), end.bits, end.mask);
    case Operator::AtLeast:
        return value >= end.Value;
    case Operator::AtMost:
        return value <= end.Value;
    case Operator::Plus:
    case Operator::Minus:
        return compareWithFirst(end, value);
    case Operator::BelowPeak:
        return value < double(end.MaxVal) - end.Value;
    case Operator::AboveD1:
    case Operator::BelowD1:
    case Operator::RisingD1:
    case Operator::FallingD1:
        return sampleDifference(end, value, now, 1);
    case Operator::RisingD2:
    case Operator::FallingD2:
        return sampleDifference(end, value, now, 2);
    default:
        return false;
    }
}

void checkEndConditions(Pass &pass, ChannelItems &items)
{
    if (pass.data.hasStood)
        return;
    // The step waited for this, or its board was stopped or reset before it could tell of that end.
    if (isMissedEndDue(pass))
        return ForceStepOnEnd(pass, TActiveEnd(pass.data.missedEnd->end));
    int entry = 0;
    for (TActiveEnd &end : pass.data.ActiveEnd) {
        ++entry;
        if (end.hasLostInput) {
            if (stopWithoutInput(pass))
                return;
            continue;
        }
        if ((end.goesByCurrent && awaitsCurrent(pass)) || (awaitsSetPoint(pass.data) && !isLive(end)))
            continue;
        if (end.EndType == EndKind::UserDefined ? formulaEndsStep(pass, end, entry, items)
                                                : valueEndsStep(pass, end, items.readings()))
            return;
    }
}

} // namespace engine::exec
