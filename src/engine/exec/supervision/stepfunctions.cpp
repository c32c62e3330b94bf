/*
 * Supplies a running step with what the PC has to give it, by step type: set points from a
 * formula, charging values from a smart battery, waveform limits, or the end of a cell balance.
 * runStepFunction is the only entry and decides whether a pass is due. A formula is turned into a
 * verdict by calculate; its values then go through followSetPoints and applySetPoints to
 * sendLimits or sendPulseLevels. What the board took or missed is remembered in pass.data, where
 * an empty LastdlAlg means that no limits stand acknowledged since the load or the last miss.
 */
#include "engine/exec/supervision/stepfunctions.h"

#include "engine/api/link.h"
#include "engine/base/neighbours/batteries.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/remote.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/runningsteps.h"
#include "engine/base/timing/clocks.h"
#include "engine/exec/expressions/evaluation.h"
#include "engine/exec/expressions/smbreadings.h"
#include "engine/exec/supervision/cansignals.h"
#include "engine/exec/supervision/limits/canlimits.h"
#include "engine/exec/supervision/limits/heldcurrent.h"
#include "engine/exec/supervision/limits/limitwords.h"
#include "engine/link/commands/commands.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/smartbattery/modules.h"
#include "engine/start/board/boardmemory.h"
#include "engine/start/compiler/kinds.h"
#include "engine/start/files/setpoints.h"
#include "engine/start/preparation/channeltarget.h"
#include "engine/start/waveform/waveformdata.h"
#include "platform/texts/text.h"
#include "records/procedures/endkinds.h"
#include "records/system.h"

namespace engine::exec {
namespace {

namespace EndKind = records::EndKind;
namespace StepKind = start::StepKind;

enum OperationEvent { ChannelSuspended = 2, FunctionStepEnded = 7 };

// Counted from 1 as in the formula. A formula that names a higher step fails in calculate,
// whatever its values are.
constexpr int lastSettableStep = 127;

// The verdict goes into P2, which stays 0 for a suspension.
void reportOperation(const Pass &pass, OperationEvent event, int verdict = 0)
{
    reportStepEvent(pass, {.SysEventType = base::EventType::Operation, .SysEventID = event, .P2 = verdict});
}

void noteSent(Pass &pass)
{
    // Has to be asked before LastdlAlg is filled below: only the first acknowledged set after a
    // load or a miss counts as just given.
    if (!pass.data.LastdlAlg)
        pass.data.firstSetPoint = FirstSetPoint::JustGiven;
    pass.data.LastdlAlg = pass.data.dlAlg;
    pass.data.LastExtraLim = pass.data.ExtraLim;
    pass.data.LastSetTime = pass.status.test_time;
    // A set that has arrived replaces the held current, so applySetPoints may skip unchanged
    // values again.
    pass.data.isHeld = false;
}

void stop(Pass &pass, ProblemBit problem)
{
    pass.EndFired = true;
    stopForSafety(pass, problem);
}

// What the board didn't acknowledge is sent again at the next evaluation. So are a pulse's levels. A board
// that takes nothing must not keep the step's ends waiting.
void noteMissed(Pass &pass)
{
    // Counted from the load of the step. A first set missed after 2 seconds makes the set point
    // due again, so runStepFunction needn't wait for its interval; one missed after 6 seconds
    // leaves it as given.
    constexpr float longestWait = 5; // in seconds
    // Emptying LastdlAlg and asking whether it was empty belong together: a miss behind an
    // acknowledged set must not make the first set point due again.
    const bool isFirst = !std::exchange(pass.data.LastdlAlg, {});
    if (isFirst && ChannelTicksToSeconds(pass.channel, pass.ticksSinceLoad()) < longestWait)
        pass.data.firstSetPoint = FirstSetPoint::Due;
}

// `setStep` counts from 1 and names another step to be set, while the board's entries count from
// 0: 5 writes entry 4. Below 1 the limits are for the running step.
void sendLimits(Pass &pass, const LimitWords &words, int setStep = -1)
{
    pass.EndFired = true;
    const int step = setStep >= 1 ? setStep - 1 : pass.data.Step;
    // Limits for another step are kept before they are written. If that is refused, nothing goes
    // to the board and the channel stops.
    if (setStep >= 1 && !start::keepSetPoints(pass.channel, step, pass.data.dlAlg)) {
        reportStepFault(pass, StepEvent::SetPointOutOfRange, pass.data.SetPoints.S);
        return stop(pass, ProblemBit::SetPointOutOfRange);
    }
    // Each write depends on the one before, so a failure in any of them counts as a miss of the
    // whole set and all of it is repeated.
    bool arrived = writeEntry(pass.channel, start::firstStepAddress, step, pass.data.dlAlg);
    // The two current tables are written only for a step that was named by number, and only if the
    // words contain a current.
    if (const auto current = words.currentWords(); arrived && current && setStep >= 1) {
        arrived = writeEntry(pass.channel, rawCurrentTable, step, current->raw)
                  && writeEntry(pass.channel, calibratedCurrentTable, step, current->calibrated);
    }
    arrived ? noteSent(pass) : noteMissed(pass);
}

// The board takes both levels of a pulse in one command: the first from ILim or PLim, the second
// from ExtraLim. For other kinds of levels nothing is sent, yet the set is noted as sent.
void sendPulseLevels(Pass &pass)
{
    const THandleProcData &data = pass.data;
    const int levels = pulseLevelsOf(data.dlAlg);
    if (link::isOneOf(levels, PulseLevels::Currents, PulseLevels::Powers)) {
        pass.EndFired = true;
        if (!link::SetActivePulse(pass.channel, data.Step, levels,
                                  levels == PulseLevels::Currents ? data.dlAlg.ILim : data.dlAlg.PLim,
                                  data.ExtraLim))
            return noteMissed(pass);
    }
    noteSent(pass);
}

// Names the items of the formula that the channel lacks or that haven't arrived yet. If all of
// them are there, the gap can only be reported as the user library's.
QString missingValuesOf(const Pass &pass, ChannelItems &items)
{
    QStringList missing;
    for (const formats::Item &item : formats::itemsIn(pass.data.StepFormula.text())) {
        if (!hasItem(pass.channel, item) || !items.hasArrived(item))
            missing << item.text;
    }
    // A formula may use the same item several times.
    missing.removeDuplicates();
    return missing.isEmpty() ? "The user library gives no number."
                             : "No value comes for " + missing.join(", ") + '.';
}

// The last set points stay for a moment while values are missing, in all steps of a loop together. The time
// between its steps doesn't count: a healthy device may miss one reply at the end of a step, and one at the
// begin of the next. After a start of the program all devices have yet to be connected, whatever step the
// board has come to. A chamber that nobody has read before brings its first reading 10 to 20 seconds behind
// the start of its test.
bool countUntilGapTooLong(THandleProcData &data)
{
    // The gap is summed from look to look and each look adds 2 seconds at most. Looks 500 ms apart
    // reach 15 seconds after 30 of them, while a pause of 40 seconds adds only 2. After a pause of
    // more than 60 seconds the count begins at 0.
    constexpr quint64 longestMs = 15'000, longestAtStartMs = 30'000, connectingMs = 90'000,
                      longestBreakMs = 60'000, longestBetweenLooksMs = 2000;
    const quint64 now = base::GetTickCount64ms();
    // The gap is counted on during these 90 seconds, only its verdict is held back. If it is long
    // enough by then, the next look reports it.
    const bool mayBeConnecting = data.takenUpAtMs && now - *data.takenUpAtMs < connectingMs;
    // While battery firmware is being checked each look begins a new gap, so the length stays at
    // 0.
    if (!data.valueGap || now - data.valueGap->lastLookMs > longestBreakMs
        || neighbours::batteries().isCheckingFirmware())
        data.valueGap = {.lastLookMs = now};
    data.valueGap->lengthMs += std::min(now - data.valueGap->lastLookMs, longestBetweenLooksMs);
    data.valueGap->lastLookMs = now;
    // The longer limit holds until a first complete set. A test that was taken up counts as having
    // had one, see noteTestTakenUp.
    return !mayBeConnecting
           && data.valueGap->lengthMs >= (data.hasHadSetPoints ? longestMs : longestAtStartMs);
}

// The current that the set points allow at the cell's voltage; infinite when they don't tell.
double amperesBy(const Pass &pass, const formats::SetPointValues &values, double volts, double spareVolts)
{
    // A negative value or NaN fails the comparison and so sets no bound. With I = 5, P = 10 and R
    // = 2 at 4 volts the bounds are 5, 2.5 and 2 amperes, and 2 is returned.
    double amperes = values.I >= 0 ? values.I : std::numeric_limits<double>::infinity();
    if (values.P >= 0)
        amperes = std::min(amperes, values.P / volts);
    // Unlike a current or power of 0, a resistance of 0 sets no bound; it would be a division by
    // zero.
    if (values.R > 0)
        amperes = std::min(amperes, volts / values.R);
    const bool charges = pass.data.ActiveStep.StepType == StepKind::ChargeFunction;
    // No current flows when a charge is limited below the cell's voltage or a discharge above it.
    // With a spare of 0.005 volts, a charge to 3.9 volts on a cell at 4.0 gives 0 amperes.
    const bool isBeyondCell = LimitWords::sets(pass.parameters, values.V)
                              && (charges ? *values.V < volts - spareVolts : *values.V > volts + spareVolts);
    return isBeyondCell ? 0 : amperes;
}

// Whether a board that begins the step's next visit with these set points would end it at once, or count an
// end from them. A channel reads a little beside what it was set to.
bool wouldMeetAnEnd(const Pass &pass, const formats::SetPointValues &values, double fullScale)
{
    using namespace start::Operator;
    // A share of the whole range, not of the value: a span of 5 volts tolerates 0.005 volts, a
    // full scale of 10 amperes tolerates 0.01.
    constexpr double toleratedShare = 0.001;
    const double volts = link::ChannelVoltage(pass.channel, pass.status);
    const double span = double(pass.parameters.maxV) - pass.parameters.minV;
    const double amperes = amperesBy(pass, values, volts, toleratedShare * span);
    const double spare = toleratedShare * fullScale;
    return std::ranges::any_of(pass.data.TestStep.Ends, [&](const records::EndParam &end) {
        // A CAN end gets its own kind first, so that its value is never compared with the
        // channel's current.
        const int kind = start::isCanEnd(end) ? EndKind::Can : start::endKindOf(end.SType);
        const int oper = start::operatorOf(end);
        // Ends with these operators count as met whatever the set points are.
        if (link::isOneOf(kind, EndKind::Current, EndKind::Voltage, EndKind::Power)
            && link::isOneOf(oper, Plus, Minus))
            return true;
        // Without a finite current there is nothing to compare, so such an end doesn't count as
        // met.
        if (!link::isOneOf(kind, EndKind::Current, EndKind::Power) || !std::isfinite(amperes))
            return false;
        const double value = start::ParseRateValue(pass.channel, platform::fieldText(end.Value));
        // A power is compared as the current that it means at the cell's voltage. With a spare of
        // 0.01, a set current of 0.055 meets an end of at most 0.05, since 0.045 is below it.
        const double limit = kind == EndKind::Power ? value / volts : value;
        return (oper == AtMost && amperes - spare <= limit) || (oper == AtLeast && amperes + spare >= limit);
    });
}

// A step that is over gets no set points: they would keep its board from the ends of the other channels.
void applySetPoints(Pass &pass, const formats::SetPointValues &values)
{
    const bool isPulse = start::isPulse(pass.data.ActiveStep.StepType);
    // A pulse has its own command for the running step, so a step named in its formula is ignored.
    const int setStep = isPulse ? -1 : pass.data.StepFormula.setStep();
    // Set points for another step still go out, since that step has yet to come.
    if (pass.stepIsOver && setStep < 1)
        return;
    LimitWords words(pass.channel);
    words.set(values);
    // Values out of range stop the channel only when they leave nothing changed to send.
    if (words.outOfRange() && !words.changed()) {
        reportStepFault(pass, StepEvent::SetPointOutOfRange, pass.data.SetPoints.S);
        stop(pass, ProblemBit::SetPointOutOfRange);
    } else if (!words.changed() && !pass.data.isHeld) {
        // A held current has to be replaced even if the set points are the same as before the
        // hold.
        return;
    } else if (isPulse) {
        sendPulseLevels(pass);
    } else {
        // stepload.cpp reads this when the step is left, and then puts the compiled limits back.
        // Partial sets and those for another step don't tell how the next visit would begin, so
        // they leave it alone.
        if (setStep < 1 && values.isComplete())
            base::runningStep(pass.channel).visit.wouldEndAtOnce =
                wouldMeetAnEnd(pass, values, words.fullScale());
        sendLimits(pass, words, setStep);
    }
}

// Set points are sent only behind a first complete set. A missing one would be sent as the step's initial
// value, and the board may hold a later one.
void followSetPoints(Pass &pass, ChannelItems &items, const formats::SetPointValues &values)
{
    if (values.isComplete()) {
        pass.data.valueGap.reset();
        pass.data.hasHadSetPoints = true;
        applySetPoints(pass, values);
    } else if (countUntilGapTooLong(pass.data)) {
        reportStepFault(pass, StepEvent::FunctionFailed, missingValuesOf(pass, items));
        stop(pass, ProblemBit::FormulaFailed);
    } else if (pass.data.LastdlAlg && !pass.data.isHeld) {
        // While the current is held, a partial set must not release it; only a complete one does.
        applySetPoints(pass, values);
    }
}

// A second force would take the channel past a step.
bool forceNextStep(Pass &pass)
{
    if (pass.stepIsOver)
        return false;
    // Marked before the command goes out. From here on, applySetPoints and followBattery send no
    // more limits for this step.
    pass.stepIsOver = pass.EndFired = true;
    ChForceStepDLL(pass.channel);
    return true;
}

void endFunctionStep(Pass &pass)
{
    // If the step was already over, the exit record keeps the time of the first end.
    if (!forceNextStep(pass))
        return;
    TDLLStepExitInfo &exit = pass.data.DLLStepExitInfo;
    exit.ExitFlag = true;
    exit.Step = pass.status.Step;
    exit.Test_Time_Curr = pass.status.test_time;
    exit.MilliSecCount = base::PerfCounterMs();
    if (!start::isPulse(pass.data.ActiveStep.StepType))
        reportOperation(pass, FunctionStepEnded, Verdict::NextStep);
}

Calculation calculate(Pass &pass, ChannelItems &items)
{
    const int type = pass.data.ActiveStep.StepType;
    const formats::SetPointFormula &formula = pass.data.StepFormula;
    TSetPoints &kept = pass.data.SetPoints;
    // Kept as the text for the fault reports, so it is filled before the verdict is known.
    kept.S = ParseSecond(formula, items);
    Calculation result = CalcExpression(formula, items, start::isPulse(type));
    // Overrides the verdict of the expression, so followFormula stops the channel before anything
    // is sent.
    if (formula.setStep() > lastSettableStep)
        result.verdict = Verdict::Failed;
    // Only the current counts here. The other values go back to their defaults before they are
    // copied, so `kept` doesn't show them either.
    if (base::settings().SystemType == 5 && type != StepKind::Rest && !start::isPulse(type))
        result.values = {.I = result.values.I};

    // A formula that gives no flag leaves the last one standing.
    kept.Flag = result.Flag.value_or(kept.Flag);
    // In `kept` -1 stands for a value that wasn't given. The returned values stay as they are,
    // since followSetPoints judges completeness by them.
    const auto given = [](float value) { return std::isnan(value) ? -1 : value; };
    kept.I = given(result.values.I);
    kept.V = given(result.values.V.value_or(-1));
    kept.P = given(result.values.P);
    kept.R = given(result.values.R);
    kept.Error = result.Error;
    if (start::isPulse(type))
        kept.Extra = given(result.values.Extra);
    return result;
}

void followFormula(Pass &pass, ChannelItems &items)
{
    // Until the set point has come over CAN the formula isn't evaluated at all. A step number out
    // of range isn't worth waiting for, so it goes on to its failure.
    if (pass.data.StepFormula.setStep() <= lastSettableStep && awaitsCanSetPoint(pass.channel))
        return holdCurrent(pass);
    const Calculation result = calculate(pass, items);
    const bool isRest = pass.data.ActiveStep.StepType == StepKind::Rest;
    if (isRest && link::isOneOf(result.verdict, Verdict::Failed, Verdict::Suspend))
        reportOperation(pass, FunctionStepEnded, result.verdict);

    switch (result.verdict) {
    // Handled like GoOn, because followSetPoints itself finds out whether the set is complete and
    // counts the gap if not. A rest uses its formula only for the verdict; its values are never
    // sent.
    case Verdict::NothingGiven:
    case Verdict::GoOn:
        if (!isRest)
            followSetPoints(pass, items, result.values);
        break;
    case Verdict::NextStep:
        endFunctionStep(pass);
        break;
    case Verdict::Failed:
        reportStepFault(pass, StepEvent::FunctionFailed, pass.data.SetPoints.S);
        stop(pass, ProblemBit::FormulaFailed);
        break;
    case Verdict::Suspend:
        pass.stepIsOver = pass.EndFired = true;
        link::stopChannel(pass.channel, link::Until::Resumed);
        reportOperation(pass, ChannelSuspended);
        break;
    }
}

void followBalancer(Pass &pass)
{
    enum BalancerStatus { Silent = -1, Finished = 3, FirstError = 4, LastError = 255 };
    // Any status that is neither Finished nor a failure, such as 0 to 2, leaves the step running.
    const int status = neighbours::devices().GetBalancingStatus(pass.channel);
    if (status == Finished) {
        forceNextStep(pass);
        // Cleared even if the step was already over and no force went out.
        neighbours::devices().StopAndClearBalancing(pass.channel);
    } else if (status == Silent || (status >= FirstError && status <= LastError)) {
        stop(pass, ProblemBit::BalancerFailed);
    }
}

void followBattery(Pass &pass, ChannelItems &items)
{
    constexpr quint64 intervalMs = 5000;
    constexpr int failuresToStop = 2;
    TSetPoints &kept = pass.data.SetPoints;
    const quint64 now = base::GetTickCount64ms();
    // Measured by the PC's clock. A firmware check leaves the stamp alone, so an overdue reading
    // follows in the first pass behind it.
    if (now - kept.LastSMBChgSetTime < intervalMs || neighbours::batteries().isCheckingFirmware())
        return;
    kept.LastSMBChgSetTime = now;

    std::optional<ChargingSetPoints> wanted;
    // A client that isn't reading leaves `wanted` empty and counts as a failure, like a reading
    // without result.
    if (link::isReading(smbClientStatus(pass.channel))) {
        const auto fixedVoltage = kept.SMBChgUseVLim ? std::optional(kept.SMBVlim) : std::nullopt;
        wanted = ReadSmbChargingSetPoints(pass.channel, fixedVoltage, items.readings().Voltage);
    }
    if (wanted) {
        LimitWords words(pass.channel);
        // The voltage goes first, as the decision about the current depends on whether it was
        // taken.
        const bool hasVoltage = words.setVoltage(wanted->voltage);
        const float largest = words.largestCurrent();
        // A current limit of the step itself wins over the battery's. With a largest current of
        // 10, a wanted 12 is cut to 10 if a voltage is set, and is dropped otherwise.
        const bool hasCurrent =
            !kept.SMBChgUseILim && wanted->current && (hasVoltage || *wanted->current <= largest);
        if (hasCurrent)
            words.setCurrent(std::min(*wanted->current, largest));
        if (words.changed() && !pass.stepIsOver)
            sendLimits(pass, words);
        // The first acknowledged current ends the waiting at once; the turns left are set to 0 so
        // that this happens only once.
        if (hasCurrent && pass.data.LastdlAlg && std::exchange(kept.SMBChgTurnsToWait, 0) > 0)
            pass.data.firstSetPoint = FirstSetPoint::JustGiven;
    } else if (++kept.SMBChgSetFailCount >= failuresToStop) {
        reportStepFault(pass, StepEvent::SmbChargeUnreadable, kept.S);
        stop(pass, ProblemBit::SmbChargeUnreadable);
    }
    kept.SMBChgTurnsToWait = std::max(kept.SMBChgTurnsToWait - 1, 0);
}

} // namespace

void runStepFunction(Pass &pass, ChannelItems &items, bool hasFreshSmbData)
{
    constexpr qint64 interval100ms = 4;
    THandleProcData &data = pass.data;
    // A first set point doesn't wait for the interval, only for the channel to settle.
    const bool begins = data.firstSetPoint == FirstSetPoint::Due && pass.hasSettled();
    // The absolute difference also lets a pass through when the count has jumped back.
    if (std::abs(data.Count100ms - data.LastCount100ms) < interval100ms && !hasFreshSmbData && !begins
        && !mustHoldCurrent(pass))
        return;

    const int type = data.ActiveStep.StepType;
    // Must come before the dispatch: noteSent turns this into JustGiven and noteMissed back into
    // Due, which a later assignment would overwrite.
    if (data.firstSetPoint == FirstSetPoint::Due)
        data.firstSetPoint = FirstSetPoint::Given;
    // A rest with a formula has to be caught here, before the branch for plain steps. A pulse
    // without a formula matches no branch and keeps its compiled levels.
    if (link::isOneOf(type, StepKind::ChargeFunction, StepKind::DischargeFunction)
        || (start::isPulse(type) && data.UseFormulaInPusle)
        || (type == StepKind::Rest && !data.StepFormula.isEmpty()))
        followFormula(pass, items);
    else if (link::isOneOf(type, StepKind::Charge, StepKind::Discharge, StepKind::Rest))
        neighbours::remote().RestoreDirectModeSetPoint(pass.channel);
    else if (type == StepKind::Waveform && pass.runsWaveform() && pass.WaveStep < start::ringSize)
        followWaveformLimits(pass);
    else if (type == StepKind::CellBalance)
        followBalancer(pass);
    else if (type == StepKind::SmbCharge)
        followBattery(pass, items);
    // Set by early passes too, so the next interval counts from the last evaluation.
    data.LastCount100ms = data.Count100ms;
}

} // namespace engine::exec
