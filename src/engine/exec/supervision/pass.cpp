/*
 * Binds one look to the channel's live records and offers its phases common ways to read, stop and
 * report. Through the references, whatever a phase writes is seen by the next phases and outlasts
 * the pass.
 */
#include "engine/exec/supervision/pass.h"

#include "engine/base/state/shared.h"
#include "engine/base/stores/runningsteps.h"
#include "engine/link/readings/measurements.h"
#include "engine/link/wire/boardtable.h"
#include "records/channel.h"
#include "records/position.h"
#include "records/positionflags.h"

namespace engine::exec {

using base::shared;

// Members are initialized in the order of their declaration: status and position must be declared
// before mode, stepAtEntry and WaveStep, which read through them.
Pass::Pass(int number, bool fromStatus, bool isDataPoint)
    : channel(number),
      FromStatus(fromStatus),
      data(procData(number)),
      status(shared().status[number]),
      position(shared().positions[number]),
      parameters(shared().chParms[number]),
      mode(link::modeOf(status)),
      stepAtEntry(status.Step),
      WaveStep(status.Step == position.WFReturnStep ? -1 : status.Step),
      DataPoint(isDataPoint)
{}

bool Pass::runsWaveform() const
{
    return position.Flags & records::waveformRunsFlag;
}

qint32 Pass::cycle() const
{
    const qint32 told = status.cycle & link::cycleMask;
    // A board that has lost its test counts from 0. On system type 1 the step's number is still the PC's.
    const bool hasLostTest = mode == link::Mode::Idle && told == 0 && status.Step == data.Step;
    // An idle board that tells 0 in the loaded step yields data.Cycle, say 7; the 0 of a board in
    // another mode is taken as told.
    return hasLostTest ? data.Cycle : told;
}

// Updates the stored record in place and returns it, so a caller's further changes are kept too.
records::RunningStep &recordOfLook(const Pass &pass)
{
    records::RunningStep &record = base::runningStep(pass.channel);
    record.Step = pass.status.Step;
    record.hasYetToBegin = false;
    record.givenStep = 0;
    record.test_time = pass.status.test_time;
    record.step_time = pass.status.step_time;
    records::noteLoopCounts(record.visit, pass.status);
    return record;
}

void stopForSafety(Pass &pass, ProblemBit problem)
{
    // Marked before the command and whatever comes of it, so later phases no longer rely on the
    // status.
    pass.stepIsOver = true;
    link::stopForSafety(pass.channel, problem);
}

// The event is a copy, in which the caller's P1, Brd and Chan are overwritten.
void reportStepEvent(const Pass &pass, base::SysEvent event)
{
    event.P1 = pass.data.Step + 1;
    event.Brd = link::boardNumberOf(pass.channel);
    event.Chan = pass.channel;
    base::ReportSysEvent(event);
}

void reportStepFault(const Pass &pass, int code, const QString &text, int entry)
{
    reportStepEvent(
        pass,
        {.SysEventType = base::EventType::Normal, .SysEventID = code, .P2 = entry, .WinErrorStr = text});
}

void reportUnreadableText(const Pass &pass, int code, const QString &text, int entry)
{
    // The flag belongs to the loaded step, so ClearProcData takes it back.
    pass.data.hasUnreadableText = true;
    reportStepFault(pass, code, text, entry);
}

} // namespace engine::exec
