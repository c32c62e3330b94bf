/*
 * Sets up pass.data for the step that a channel has come to or resumes, and closes the step it has
 * left. loadStep first decides whether this visit is new, resumed or taken up from an earlier run
 * of the program, because that governs what is cleared. It then runs the leaving actions, reads
 * the procedure row and the compiled limits, prepares what the step's type needs, and loads ends
 * and reports. noteTestTakenUp comes before it when a running test is taken over, leaving the last
 * known status in takenUpFrom. What must outlast the program is in base::runningStep.
 */
#include "engine/exec/supervision/stepload.h"

#include "engine/base/neighbours/batteries.h"
#include "engine/base/stores/positions.h"
#include "engine/base/stores/procstore.h"
#include "engine/base/stores/runningsteps.h"
#include "engine/base/timing/clocks.h"
#include "engine/exec/expressions/compiledtexts.h"
#include "engine/exec/supervision/ends.h"
#include "engine/exec/supervision/limits/canlimits.h"
#include "engine/exec/supervision/limits/limitwords.h"
#include "engine/exec/supervision/reports.h"
#include "engine/exec/supervision/status/currentcorrection.h"
#include "engine/exec/supervision/statuswork.h"
#include "engine/exec/supervision/steptexts.h"
#include "engine/exec/userlibs/hooks.h"
#include "engine/link/readings/conversions.h"
#include "engine/start/board/boardmemory.h"
#include "engine/start/compiler/kinds.h"
#include "engine/start/compiler/steptext.h"
#include "engine/start/preparation/channeltarget.h"
#include "engine/start/procedures/stepformulas.h"
#include "engine/start/waveform/waveformdata.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/position.h"
#include "records/positionflags.h"
#include "records/samevisit.h"

namespace engine::exec {
namespace {

namespace StepKind = start::StepKind;
using records::ChannelState;
using start::LimitMode;

enum EventSource { FromFunctionStep = 1, FromRestStep = 2, FromPauseStep = 3 };

// A loop around a single step never shows another one, and begins its step anew only with a new cycle.
bool isLoopedAlone(int channel, int step)
{
    // `step` counts from 0 and the rows from 1, so rows[step] is the row in front of the step. For
    // step 4 the step itself is row 5, the Do must be row 4 and the Loop row 6.
    const auto &rows = base::procRows(channel).legacy; // from 1
    return rows.has(step + 2) && start::isDo(start::stepKindOf(rows[step]))
           && start::isLoop(start::stepKindOf(rows[step + 2]));
}

// Compares with the cycle of the data loaded so far, so it must be asked before readStep replaces
// it. A new cycle is always a new begin, even in a loop around a single step.
bool hasBegunBefore(const Pass &pass, const records::VBchInfoType &last)
{
    const int step = pass.status.Step;
    return pass.cycle() == pass.data.Cycle
           && (isSameVisit(last, pass.status) || (last.Step == step && isLoopedAlone(pass.channel, step)));
}

// Keeps only what still holds for the step that is being loaded.
void clearWhatIsOver(const Pass &pass)
{
    records::RunningStep &known = base::runningStep(pass.channel);
    // Decided first, since the three resets below depend on it.
    const bool isKnown = isSameVisit(known, pass.status);
    // What belongs to a run survives only if the channel ran through without a stop: taken up in
    // the same visit, or out of reach and back.
    if (!(pass.hasBegunEarlier || pass.hasRunOn) || !isKnown)
        known.run = {};
    // What belongs to the visit also survives a suspension, unless a test was taken up whose
    // stored step is from another visit.
    if (!pass.isResumption() || (pass.hasBegunEarlier && !isKnown))
        known.visit = {};
    if (!isKnown)
        known.visit.areFirstKnown = 0;
    known.visit.cycle = pass.cycle() + 1;
    recordOfLook(pass);
}

// Whether the channel stands. Its state may be from before a resume in which the last run of the program
// ended, so its mode counts too.
bool stands(const Pass &pass)
{
    using enum ChannelState;
    return link::isOneOf(pass.position.Stat, Problem, Starting)
           || (link::isOneOf(pass.position.Stat, Suspended, ShutDown)
               && link::isOneOf(pass.mode, link::Mode::Idle, link::Mode::Suspended, link::Mode::Problem));
}

void leaveStep(Pass &pass, bool hasEndedUnseen)
{
    // Still asks about the step that is left: loadStep calls this before readStep overwrites
    // pass.data.
    if (isLibraryStep(pass.data)) {
        const bool isRest = pass.data.ActiveStep.StepType == StepKind::Rest;
        StepEndEvent(pass.channel, pass.status.Step, pass.status.test_time,
                     isRest ? FromRestStep : FromFunctionStep);
    }
    // Without a loaded step there is nothing to leave. A step that ended while the program wasn't
    // running counts as running, whatever state the channel is in now.
    const bool wasRunning = pass.data.Step != noStepLoaded && (hasEndedUnseen || !stands(pass));
    if (wasRunning || (pass.position.StSubFlag & records::leftForCallFlag)) {
        // Cleared before the actions run, so that a step left for a call gets them once only.
        pass.position.StSubFlag &= quint8(~records::leftForCallFlag);
        runLeavingActions(pass);
    }
}

// The number of the step that was left, from 0, if its last set points would end its next visit at once.
std::optional<int> stepToBeginAnew(const Pass &pass)
{
    // Has to be asked before clearWhatIsOver, which may empty the visit. A resumption goes on with
    // its set points, so it never begins anew.
    const records::RunningStep &known = base::runningStep(pass.channel);
    return known.visit.wouldEndAtOnce && !pass.isResumption() ? std::optional(known.Step) : std::nullopt;
}

void restoreInitialLimits(Pass &pass, int step)
{
    records::dlAlgParam compiled{};
    // Without the compiled step the board's entry stays as it is.
    if (base::GetCompiledStep(pass.channel, step, compiled) != 0)
        return;
    pass.EndFired = pass.OutputsSent = true;
    // Overwrites the last set points in the board's memory, so that the next visit of this step
    // begins with its compiled limits.
    writeEntry(pass.channel, start::firstStepAddress, step, compiled);
}

bool isInProcedure(const Pass &pass)
{
    // readStep reads both tables without asking again, so its callers check here that the row is
    // in both.
    const base::ProcRows &rows = base::procRows(pass.channel);
    return rows.legacy.has(pass.status.Step + 1) && rows.text.has(pass.status.Step + 1);
}

void readStep(Pass &pass)
{
    const base::ProcRows &rows = base::procRows(pass.channel);
    THandleProcData &data = pass.data;
    data.TestStep = rows.legacy[pass.status.Step + 1];
    data.TestStepStr = rows.text[pass.status.Step + 1];
    data.HdrPtr = pass.position.HdrPtr;
    data.Cycle = pass.cycle(); // before the next line, since cycle() looks at data.Step
    data.Step = pass.status.Step;
}

// Reads the limits of the step that the set points are for as its board runs it: the procedure may name
// another range.
void readCompiledLimits(Pass &pass)
{
    THandleProcData &data = pass.data;
    const int step = start::StepValueGotoStep(data.TestStepStr.Value, pass.status.Step);
    base::GetCompiledStep(pass.channel, step, data.dlAlg);
    records::dlERParam firstEnd{};
    base::GetCompiledEndCond(pass.channel, step, 0, firstEnd);
    // In automatic range there is no fixed full scale, so range 0 goes with a factor of 1.
    const bool isAutomatic = data.dlAlg.SType & records::autoRangeBit;
    data.Range = isAutomatic ? 0 : quint8(records::currentRangeOf(firstEnd.Range));
    data.RTO = isAutomatic ? 1 : link::RangeFullScale(pass.channel, data.Range);
    // The second level of a pulse is in the work area of its first end. A power takes two words,
    // the low one first: 2 in word 5 and 1 in word 6 make 65538.
    if (start::isPulse(data.dlAlg.SType & records::modeCodeMask)) {
        if (pulseLevelsOf(data.dlAlg) == PulseLevels::Currents)
            data.ExtraLim = firstEnd.WorkArea[0];
        else if (pulseLevelsOf(data.dlAlg) == PulseLevels::Powers)
            data.ExtraLim = firstEnd.WorkArea[5] | quint32(firstEnd.WorkArea[6]) << 16;
    }
    // Nothing is acknowledged yet for this step, so its first set counts as a first one in
    // noteSent and noteMissed.
    data.LastdlAlg.reset();
    data.LastExtraLim = 0;
    data.LastSetTime = 0;
}

void prepareFormula(Pass &pass)
{
    THandleProcData &data = pass.data;
    // An unreadable text is reported and leaves the formula empty, as loadStep has cleared it
    // before.
    if (const auto formula = compileSetPoints(
            start::BuildSetPointText(data.TestStep, data.TestStepStr, start::ratesOf(pass.channel))))
        data.StepFormula = *formula;
    else
        reportUnreadableText(pass, StepEvent::PassFailed, formula.error());
    // Without this, runStepFunction passes a pulse by.
    data.UseFormulaInPusle = start::isPulse(data.ActiveStep.StepType) && !data.StepFormula.isEmpty();
}

// The first limit with this mode counts; none is returned when the step has no such limit.
std::optional<float> limitValue(const THandleProcData &data, LimitMode mode)
{
    for (std::size_t i = 0; i < data.TestStep.Limit.size(); ++i) {
        if (start::LimitModeIndex(data.TestStep.Limit[i].Mode) == mode)
            return float(numberInField(data.TestStepStr.Limit[i].Value, 0));
    }
    return {};
}

void prepareCellBalance(THandleProcData &data)
{
    TCellBalanceData &balance = data.CellBalanceData;
    // A field without a usable number means one cell.
    const double cells = platform::parseFloat(platform::fieldText(data.TestStep.Value)).value_or(1);
    balance.Cells = platform::roundTo<qint32>(cells).value_or(1);
    // A step that names no voltage or current keeps the values that are already there.
    balance.Voltage = limitValue(data, LimitMode::Voltage).value_or(balance.Voltage);
    balance.Current = limitValue(data, LimitMode::Current).value_or(balance.Current);
}

void prepareSmbCharge(THandleProcData &data)
{
    TSetPoints &setPoints = data.SetPoints;
    const std::optional<float> voltage = limitValue(data, LimitMode::Voltage);
    // Lets the first reading come 5 seconds after the load, since followBattery measures its
    // interval from here.
    setPoints.LastSMBChgSetTime = base::GetTickCount64ms();
    setPoints.SMBChgSetFailCount = 0;
    // A step that fixes the current itself takes none from the battery. Needs ActiveStep.Mode,
    // which loadStep has set before.
    setPoints.SMBChgUseILim = LimitMode(data.ActiveStep.Mode) == LimitMode::Current;
    // SMBVlim counts only with this flag; without a limit in the step it still has its former
    // value.
    setPoints.SMBChgUseVLim = voltage.has_value();
    setPoints.SMBVlim = voltage.value_or(setPoints.SMBVlim);
}

// The editor keeps the settings of a refresh in the values of the step's ends.
neighbours::SmbRefreshRequest refreshRequestOf(const THandleProcData &data)
{
    // Times are written as hours, minutes and seconds and handed on in seconds.
    const auto seconds = [](const auto &field) {
        return float(start::ParseHmsTime(platform::trimmedText(field)) / start::timeUnitsPerSecond);
    };
    const auto &ends = data.TestStepStr.Ends;
    return {.Activate = platform::trimmedText(data.TestStep.Mode).toUpper() == u"ACTIV",
            .StepTime = seconds(data.TestStep.Ends[0].Value),
            .ReportTime = seconds(data.TestStep.Report[0].Value),
            .InitAddr = ends[1].Value,
            .InitValue = ends[2].Value,
            .ValidateStr = ends[3].Value.toUpper(),
            .InitI2COption = ends[4].Value.toUpper() == u"TRUE",
            .PeriodicAddr = ends[5].Value,
            .PeriodicValue = ends[6].Value,
            .PeriodicI2COption = ends[7].Value.toUpper() == u"TRUE",
            .Period = platform::parseInt(ends[8].Value).value_or(0),
            .FirstSend = platform::parseInt(ends[9].Value).value_or(0)};
}

// Relies on loadStep having set type and mode and emptied the formula.
void prepareByType(Pass &pass)
{
    switch (pass.data.ActiveStep.StepType) {
    case StepKind::Pause:
        return TestSuspendEvent(pass.channel, pass.status.Step, pass.status.test_time, FromPauseStep);
    case StepKind::Waveform:
        if (!pass.isResumption()) // a remote client's limits hold until the waveform ends
            ClearCanWaveformLimits(pass.channel);
        LoadCanWaveformLimits(pass.channel);
        // A waveform that began in an earlier run of the program goes on with the limits it had
        // then, which therefore replace nothing before the loading above.
        if (pass.hasBegunEarlier)
            takeUpWaveformLimits(pass.channel);
        // Only marks the start as due; startWaveformIfDue makes it in a later phase. A waveform
        // that already plays must not be loaded a second time.
        start::waveFormData(pass.channel).isStartDue = !pass.runsWaveform();
        return;
    case StepKind::Rest:
    case StepKind::ChargeFunction:
    case StepKind::DischargeFunction:
    case StepKind::PulseCharge:
    case StepKind::PulseDischarge:
        return prepareFormula(pass);
    case StepKind::CellBalance:
        return prepareCellBalance(pass.data);
    case StepKind::SmbCharge:
        return prepareSmbCharge(pass.data);
    case StepKind::SmbRefresh:
        // A resumed step goes on with its refresh instead of starting it again.
        if (!(pass.changes & (LeftSuspension | LeftProblem)))
            neighbours::batteries().SmbRefreshStepStart(pass.channel, refreshRequestOf(pass.data));
        return;
    }
}

} // namespace

void noteTestTakenUp(int channel)
{
    Pass pass(channel, false);
    THandleProcData &data = pass.data;
    // loadStep compares the first status with this one to find out whether the step is still the
    // same visit.
    data.takenUpFrom = data.LastChanStat = pass.status;
    // The board may already hold set points from the earlier run, so a gap is judged by the
    // shorter limit.
    data.keepsSetPoints = data.hasHadSetPoints = true;
    data.takenUpAtMs = base::GetTickCount64ms();
    data.ranOutOfReach = pass.position.Stat == ChannelState::Active;
    // A channel that didn't run has no uninterrupted run to continue.
    if (!data.ranOutOfReach)
        base::runningStep(channel).run = {};
    if (!isInProcedure(pass))
        return;
    readStep(pass); // if it has ended since, it is to be left
    readReportEntries(pass);
    // Requests a proper load, although data.Step may already match the status.
    data.isStale = true;
}

void loadStep(Pass &pass)
{
    if (!isInProcedure(pass))
        return;
    THandleProcData &data = pass.data;
    // Taken out, so that only the first load after a takeover compares with the earlier run.
    const auto last = std::exchange(data.takenUpFrom, {});
    // The channel may have got another procedure before this look.
    pass.hasBegunEarlier =
        last && !base::runningStep(pass.channel).hasYetToBegin && hasBegunBefore(pass, *last);
    // A channel that was active and has only come back from a problem never stopped on its board.
    // Its limits, set points and held current are kept below.
    pass.hasRunOn = data.ranOutOfReach && pass.changes == LeftProblem;
    // From here to readStep pass.data still describes the step that is left, which its end event
    // and leaving actions need.
    if (!pass.isResumption())
        leaveStep(pass, last.has_value());
    const std::optional<int> toBeginAnew = stepToBeginAnew(pass);
    clearWhatIsOver(pass);
    // Asked before the new entries replace the old ones: the assignments must also be stored when
    // the new step has none.
    const bool hadEntries = !data.ActiveRep.empty();

    undoCorrection(pass);
    readStep(pass);
    if (!pass.hasRunOn)
        readCompiledLimits(pass);
    // The time that the channel stood doesn't count as a gap in its values.
    if (pass.changes & (LeftSuspension | LeftProblem))
        data.valueGap.reset();
    data.isHeld &= pass.hasRunOn;
    data.hasStood = data.isStale = data.hasUnreadableText = data.wasLeftSince = false;
    // Kept set points are good for the visit they were given in, not for the next one.
    data.keepsSetPoints &= pass.isResumption();
    if (!pass.isResumption())
        data.missedEnd.reset();

    const int type = start::stepKindOf(data.TestStep);
    // A row of unknown type is loaded as None and gets no preparation, but its ends and reports
    // are still read.
    data.ActiveStep.StepType = type == StepKind::Unknown ? StepKind::None : type;
    if (type != StepKind::Unknown) {
        armFrontPorch(pass);
        data.ActiveStep.Mode = stepModeOf(data.TestStep.Mode);
        data.StepFormula = {};
        prepareByType(pass);
    }
    // Needs the formula and the mode from the preparation above. After running on, the board still
    // has its set points and nothing is awaited.
    if (!pass.hasRunOn)
        awaitFirstSetPoint(data);
    // Stored with the visit, so it has to follow the decision above. A resumption leaves what the
    // begin of the visit has noted.
    if (!pass.isResumption())
        base::runningStep(pass.channel).visit.awaitsSetPoint = data.firstSetPoint == FirstSetPoint::Due;
    loadEndConditions(pass);
    takeUpEndHistories(pass);
    loadReportEntries(pass);
    // Without this the next run of the program might begin the step anew.
    if (hadEntries || !data.ActiveRep.empty() || !data.StepFormula.isEmpty())
        base::storeAssignments(pass.channel);
    if (!pass.isResumption() && isLibraryStep(data))
        StepStartEvent(pass.channel, pass.status.Step, pass.status.test_time, FromFunctionStep);

    data.LoadProcTEST_TIME = data.settlingSince = pass.status.test_time;
    // All fields but ILim go back to their defaults, and the times restart with this load.
    data.T5CurrentAdjust = {.ILim = data.T5CurrentAdjust.ILim,
                            .LastSetTime = pass.status.test_time,
                            .StartTime = pass.status.test_time};
    SetAdjustTargetCurrent(pass.channel);
    // Concerns the step that was left, whose number was taken before its record was cleared.
    if (toBeginAnew)
        restoreInitialLimits(pass, *toBeginAnew);
}

} // namespace engine::exec
