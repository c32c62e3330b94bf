/*
 * Makes one pass over a channel: it compares the channel's present status with what the last pass
 * left in pass.data, and loads, finishes or supervises the step accordingly. runPhases leads
 * through followChannel, which decides whether the channel is in a test, to followTest, which
 * loads a step when something changed. Only a pass that doesn't come from a status and found no
 * change goes on to superviseIfDue, with its safety checks, ends, reports and step function. The
 * marks in pass.data, such as LastStat and LastTEST_TIME, are renewed after the work that compares
 * with them, and that order must stay.
 */
#include "engine/exec/supervision/executechan.h"

#include "engine/base/events/guard.h"
#include "engine/base/neighbours/batteries.h"
#include "engine/base/neighbours/dialogs.h"
#include "engine/base/neighbours/watchdogs.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/runningsteps.h"
#include "engine/base/timing/profiling.h"
#include "engine/exec/supervision/ends.h"
#include "engine/exec/supervision/reports.h"
#include "engine/exec/supervision/statuswork.h"
#include "engine/exec/supervision/stepfunctions.h"
#include "engine/exec/supervision/stepload.h"
#include "engine/exec/userlibs/hooks.h"
#include "engine/link/polling/currentfilter.h"
#include "engine/link/polling/storedreadings.h"
#include "engine/link/readings/conversions.h"
#include "engine/start/compiler/kinds.h"
#include "engine/start/files/setpoints.h"
#include "engine/start/preparation/channeltarget.h"
#include "engine/start/waveform/waveformdata.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/position.h"
#include "records/readings.h"
#include "records/vocabulary.h"

#include <QScopedValueRollback>

namespace engine::exec {
namespace {

namespace StepKind = start::StepKind;
using link::isOneOf;
using link::Mode;
using records::ChannelState;

constexpr int executePlace = 390;
constexpr int processSafetiesSlot = 72;

bool isProblem(ChannelState state)
{
    return isOneOf(state, ChannelState::Problem, ChannelState::PowerFail, ChannelState::NoController);
}

bool isSuspended(ChannelState state)
{
    return isOneOf(state, ChannelState::Suspended, ChannelState::ShutDown);
}

// Behind an outage, which may have been too short for a pass, a running channel counts as free until the next
// look at its state.
bool isBackInReach(const Pass &pass)
{
    // An outage that a pass has seen replaced LastStat by NoController, so ranOutOfReach has to
    // remember it. One that no pass saw leaves LastStat at Active.
    return (pass.data.ranOutOfReach || ChannelState(pass.data.LastStat) == ChannelState::Active)
           && pass.position.Stat == ChannelState::Available && pass.position.HdrPtr != 0
           && link::runs(pass.mode);
}

// Problem states count as in the test, or followChannel would forget the loaded step at the first
// outage. A stop reason of OutsideTest overrules every state.
bool isInTest(const Pass &pass)
{
    const ChannelState state = pass.position.Stat;
    return pass.status.RF2 != records::StopReason::OutsideTest
           && (isProblem(state) || isBackInReach(pass)
               || isOneOf(state, ChannelState::Active, ChannelState::Suspended, ChannelState::ShutDown,
                          ChannelState::EDA));
}

bool isTimeless(const Pass &pass)
{
    return isOneOf(pass.mode, Mode::NeedsPc, Mode::Suspended, Mode::EndOfProcedure);
}

// A set of flags. A cycle change is told only if neither a suspension nor the step changed: going
// from step 3 of cycle 1 to step 1 of cycle 2 gives OtherStep alone. The test for it must
// therefore stay ahead of the header and problem flags, which are added to whatever is set.
quint16 changesOf(const Pass &pass)
{
    const THandleProcData &data = pass.data;
    const ChannelState state = pass.position.Stat, before = ChannelState(data.LastStat);
    quint16 changes = 0;
    if (isSuspended(before) && !isSuspended(state))
        changes |= LeftSuspension;
    if (pass.status.Step != data.Step || data.isStale)
        changes |= OtherStep;
    if (changes == 0 && pass.cycle() != data.Cycle)
        changes |= OtherCycle;
    if (pass.position.HdrPtr != data.HdrPtr)
        changes |= OtherHeader;
    if (isProblem(before) && !isProblem(state))
        changes |= LeftProblem;
    return changes;
}

// A board of system type 0 watches the safe voltages itself.
bool exceedsSafeLimits(const Pass &pass, const records::ChannelMeasurements &readings)
{
    const auto mode = Mode(readings.Mode);
    const bool charges = isOneOf(mode, Mode::Charge, Mode::PulseCharge, Mode::ScanCharge);
    // Modes that neither charge nor discharge have no side to compare with and never exceed
    // anything here.
    if (!charges && !isOneOf(mode, Mode::Discharge, Mode::PulseDischarge, Mode::ScanDischarge))
        return false;
    const records::CdParm &side = charges ? pass.parameters.chg : pass.parameters.dis;
    const bool unsafeVoltage = charges ? readings.Voltage > side.Vsafe : readings.Voltage < side.Vsafe;
    return (unsafeVoltage && base::settings().SystemType != 0) || readings.Current > side.Ilim
           || readings.Current * readings.Voltage > side.Plim;
}

// System type 5 only: a plain constant current must be near its set point once it had time to get there.
bool currentIsAstray(const Pass &pass, const records::ChannelMeasurements &readings)
{
    constexpr qint64 ticksToSettle = 256;
    constexpr float lowestRatio = 0.5f, highestRatio = 1.2f;
    const records::StepParam &step = pass.data.TestStep;
    // Steps with a limit of their own are left out along with those still settling, since a limit
    // may rightly hold the current away from the set point.
    if (base::settings().SystemType != 5 || !isOneOf(Mode(readings.Mode), Mode::Charge, Mode::Discharge)
        || pass.data.hasStood || pass.status.test_time - pass.data.settlingSince <= ticksToSettle
        || !isOneOf(pass.data.ActiveStep.StepType, StepKind::Charge, StepKind::Discharge)
        || start::LimitMode(pass.data.ActiveStep.Mode) != start::LimitMode::Current
        || !start::isBlank(step.Limit[0].Mode) || step.Value[0] == '~')
        return false;
    float current = readings.Current, wanted = 0;
    // The set point comes from the step's own text, or from T5CurrentAdjust if another step's
    // formula set it. If neither applies, `wanted` stays 0 and the current isn't judged.
    if (!start::hasKeptSetPoints(pass.channel, pass.data.Step)) {
        wanted = float(start::ParseRateValue(pass.channel, platform::fieldText(step.Value)));
    } else if (pass.data.dlAlg.ILim != 0) { // by the formula of another step
        current = pass.status.current;
        wanted = pass.data.T5CurrentAdjust.ILim;
    }
    // With 2 A wanted, less than 1 A or more than 2.4 A is astray. The test for `wanted` comes
    // first and also keeps the division from a 0.
    return wanted > 0 && (current / wanted > highestRatio || current / wanted < lowestRatio);
}

// The audit judges a short step by the readings of many.
bool isInShortStep(const Pass &pass)
{
    // step_time is the time so far, so a long step counts as short too during its first second.
    return ChannelTicksToSeconds(pass.channel, pass.status.step_time) < 1;
}

// Exceeding a limit doesn't stop the channel here; it only calls ProcessSafeties, whose verdict is
// added to stepIsOver. A current astray does stop it, unless it was stopped already.
void checkSafety(Pass &pass, const records::ChannelMeasurements &readings)
{
    if (exceedsSafeLimits(pass, readings) || isInShortStep(pass)) {
        const base::ProfileBracket bracket(processSafetiesSlot);
        pass.stepIsOver |= neighbours::watchdogs().ProcessSafeties(pass.channel);
    }
    if (currentIsAstray(pass, readings) && !link::wasStoppedSince(pass.channel))
        stopForSafety(pass, ProblemBit::CurrentRatio);
}

// Looks at a step that is loaded already, once for each test time and for fresh battery data.
void superviseIfDue(Pass &pass)
{
    constexpr quint8 stepIsUnderWay = 8; // of MRBstate on system type 0
    constexpr qint64 firstSupervisedTick = 2;
    THandleProcData &data = pass.data;
    const bool isNewTime = pass.status.test_time != data.LastTEST_TIME;
    const bool hasFreshSmbData = !isNewTime && data.ActiveStep.StepType == StepKind::Rest
                                 && !data.StepFormula.isEmpty()
                                 && neighbours::batteries().ChanHasNewSMB4Data(pass.channel);
    // These returns leave LastTEST_TIME as it is, so a reading that comes too early for its step
    // is still new to the next pass.
    if (!(isNewTime || hasFreshSmbData) || pass.ticksSinceLoad() < firstSupervisedTick
        || (base::settings().SystemType == 0 && !(pass.status.MRBstate & stepIsUnderWay)))
        return;

    // Without readable text the step can't be supervised, so the test is stopped. wasStoppedSince
    // keeps later passes from repeating that, as LastTEST_TIME isn't renewed here either.
    if (data.hasUnreadableText) {
        if (link::wasStoppedSince(pass.channel))
            return;
        pass.EndFired = true;
        return stopForSafety(pass, ProblemBit::FormulaFailed);
    }
    ChannelItems items(pass.channel, pass.status);
    checkSafety(pass, items.readings());
    if (data.ranOutOfReach) // its first readings since then may come before its state
        forgetOldSamples(pass);
    // The current that flows until a function's first set point must not end the step.
    const FirstSetPoint before = data.firstSetPoint;
    // `before` is the state ahead of runStepFunction. If that turns Due into Given, the ends
    // passed over here are judged further down in the same pass; if it leaves JustGiven, they wait
    // for noteFirstReading.
    if (before == FirstSetPoint::Given || link::isOfThePast(pass.channel))
        checkEndConditions(pass, items);
    keepEndHistories(pass);
    serveReportEntries(pass);
    // A status of the past still moves the histories and reports on, but the step's function
    // doesn't act on it.
    if (!link::isOfThePast(pass.channel)) {
        runStepFunction(pass, items, hasFreshSmbData);
        base::runningStep(pass.channel).visit.awaitsSetPoint = data.firstSetPoint == FirstSetPoint::Due;
    }
    if (before == FirstSetPoint::Due && data.firstSetPoint == FirstSetPoint::Given && !pass.EndFired)
        checkEndConditions(pass, items);

    // Set last, so that after an exception the same test time is still new and the next pass looks
    // at it again.
    data.LastTEST_TIME = pass.status.test_time;
    data.Count100ms = platform::roundTo(link::ChannelTestTime(pass.channel, pass.status) * 10.0).value_or(0);
}

// The set point counts as given only when a status arrives after it. The settling time of
// currentIsAstray starts from that status, and the mean current starts anew so that it holds
// nothing from before.
void noteFirstReading(Pass &pass)
{
    if (pass.data.firstSetPoint != FirstSetPoint::JustGiven)
        return;
    pass.data.firstSetPoint = FirstSetPoint::Given;
    pass.data.settlingSince = pass.status.test_time;
    link::forgetMeanCurrent(pass.channel);
}

void followTest(Pass &pass)
{
    pass.changes = changesOf(pass);
    // The impedance and the waveform's end are dealt with ahead of loadStep, while pass.data still
    // describes the step that was left.
    if (pass.changes != 0)
        updateImpedance(pass);
    if (pass.runsWaveform())
        endWaveformWhenSettled(pass);
    if (pass.changes != 0)
        loadStep(pass);
    else if (pass.data.hasStood && pass.position.Stat == ChannelState::Active && link::runs(pass.mode))
        beginEndHistoriesAnew(pass); // that was over before any look at its state
    if (isOneOf(pass.mode, Mode::Suspended, Mode::Problem))
        forgetEndHistories(pass.channel);
    if (startWaveformIfDue(pass))
        return;
    leaveWaveformIfDue(pass);

    if (isTimeless(pass))
        return;
    // A status is only finished here. Supervision is left to the other passes, and a pass that has
    // just loaded a step doesn't judge it yet.
    if (pass.FromStatus) {
        noteFirstReading(pass);
        finishStatus(pass);
    } else if (pass.changes == 0 && link::runs(pass.mode)) {
        superviseIfDue(pass);
    }
}

// When a step is left, its last status is needed. While a command waits for its board, that may go on to the
// next step, whose status isn't kept here.
void keepStatus(const Pass &pass)
{
    THandleProcData &data = pass.data;
    const bool isOfLoadedStep = pass.status.Step == data.Step && pass.cycle() == data.Cycle;
    // With step 4 loaded, a status that tells step 5 already is passed over, and step 4's last one
    // stays. With no step loaded any status is taken.
    if (data.LastChanStat.test_time != pass.status.test_time && (isOfLoadedStep || data.Step == noStepLoaded))
        data.LastChanStat = pass.status;
}

// Reads LastStat as the previous pass left it, so it must run before followChannel renews that.
// The mark holds through the whole outage and is set only if the channel was active and not
// standing when it began.
void followReach(const Pass &pass)
{
    THandleProcData &data = pass.data;
    if (pass.position.Stat == ChannelState::NoController || isBackInReach(pass))
        data.ranOutOfReach |= ChannelState(data.LastStat) == ChannelState::Active && !data.hasStood;
    else
        data.ranOutOfReach = false;
}

void followChannel(Pass &pass)
{
    THandleProcData &data = pass.data;
    // A status that is polled while this pass waits finds the mark in runPhases and takes the
    // short way there. The rollback clears it after an exception too, or the channel would never
    // be followed again.
    const QScopedValueRollback inPass(data.isInPass, true);
    data.isHeard |= pass.FromStatus;
    const bool isFree = pass.position.Stat == ChannelState::Available && !isBackInReach(pass);
    if (!pass.FromStatus && isFree && pass.position.SMRFlag == 0)
        TestEndEvent(pass.channel);

    if (isFree || isOneOf(pass.position.Stat, ChannelState::Selected, ChannelState::Completed))
        data.lateAssignments.clear();
    // Forgetting the step makes the next pass within a test see OtherStep and load anew. Starting
    // is spared, since a resume leads through it.
    if (isInTest(pass))
        followTest(pass);
    else if (!start::waveFormData(pass.channel).JustRecovered && pass.position.Stat != ChannelState::Starting)
        data.Step = noStepLoaded;

    followReach(pass);
    // A resume leads through Starting, which must not hide the state that it began in.
    if (pass.position.Stat != ChannelState::Starting)
        data.LastStat = quint8(pass.position.Stat);
}

void runPhases(Pass &pass)
{
    if (pass.runsWaveform())
        trackWaveformStep(pass);
    neighbours::dialogs().ProcessChanStat(pass.channel, pass.DataPoint);
    if (pass.FromStatus)
        correctStatus(pass);
    // A transfer keeps the boards polled. What they report meanwhile is recorded, but must not load a step
    // under the pass that is waiting.
    if (!pass.data.isInPass)
        followChannel(pass);
    else if (pass.FromStatus && isInTest(pass) && !isTimeless(pass))
        finishStatus(pass);
    keepStatus(pass);
    // A step marked as visited takes the data point back, which execute reports to the poll as
    // replacesLastPoint.
    if (pass.DataPoint && start::MarkStepVisited(pass.channel, pass.stepAtEntry + 1))
        pass.DataPoint = false;
}

neighbours::StepPass execute(int channel, bool fromStatus, bool isDataPoint)
{
    if (channel >= records::noChannel)
        return {};
    // ExecuteChanLocal catches standard exceptions itself; the guard also covers the making of the
    // Pass, and on failure the caller gets an empty result.
    return base::guarded(executePlace, neighbours::StepPass{}, [&] {
        Pass pass(channel, fromStatus, isDataPoint);
        ExecuteChanLocal(pass);
        return neighbours::StepPass{.replacesLastPoint = isDataPoint && !pass.DataPoint,
                                    .transferredData = pass.SmbWritten || pass.OutputsSent};
    });
}

} // namespace

// Nothing derived from std::exception leaves here, so a fault in one channel doesn't end
// superviseBoard's loop over the others, and what the pass had noted until then can still be read.
void ExecuteChanLocal(Pass &pass)
{
    try {
        runPhases(pass);
    } catch (const std::exception &error) {
        reportStepFault(pass, StepEvent::PassFailed, QString::fromUtf8(error.what()));
    }
}

neighbours::StepPass ExecuteChan(int channel, bool isDataPoint)
{
    return execute(channel, true, isDataPoint);
}

void superviseChan(int channel)
{
    execute(channel, false, false);
}

} // namespace engine::exec
