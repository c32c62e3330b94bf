/*
 * Gets a channel's set points from its user library and translates the answer into a Calculation.
 * Before the call it waits for silent auxiliary inputs, lets a step that the library has just
 * ended run out, and makes up for start events that the library has missed. The flags for this
 * live in the channel's procData and are used up on the way, so the order of the steps in
 * askUserLibrary matters. Failures are also reported as channel events.
 */
#include "engine/exec/expressions/librarysetpoints.h"

#include "engine/base/events/guard.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/exec/supervision/pass.h"
#include "engine/exec/userlibs/hooks.h"
#include "engine/link/readings/auxvalues.h"
#include "engine/link/readings/measurements.h"
#include "engine/start/events.h"
#include "platform/files/files.h"
#include "platform/texts/hexdigits.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/position.h"

namespace engine::exec {
namespace {

using base::shared;

enum EventSource { AfterResume = 2, LateLoad = 4 };

constexpr int dumpPlace = 392;

// The board needs a moment to leave the step, and the library must not end the next one with the same
// verdict.
bool hasJustEndedStep(const TDLLStepExitInfo &exit, const records::VBchInfoType &status)
{
    // For a step ended at tick 5000, ticks 5000 to 5099 are still within the grace and 5100 is
    // not. A test time that has gone back gives a negative difference, which ends the grace too.
    constexpr qint64 graceTicks = 100;
    const qint64 since = status.test_time - exit.Test_Time_Curr;
    return exit.ExitFlag && exit.Step == status.Step && since >= 0 && since < graceTicks;
}

// Whether an auxiliary input has yet to tell its value. The library would take it for a reading of 0.
bool awaitsAuxInput(int channel)
{
    for (int index = 0; index < link::ChannelAuxCount(channel); ++index) {
        if (!link::firmAuxValue(channel, index))
            return true;
    }
    return false;
}

Result<void> WriteDllDumpLine(int channel, const TUserSetpoints &given)
{
    const records::VBchInfoType &status = shared().status[channel];
    const records::ChannelMeasurements readings = link::measureChannel(channel, status);
    const auto quoted = [](const QString &text) { return u'"' + text + u'"'; };
    QStringList line = {QString::number(status.Rec_Number),
                        quoted(platform::formatDateTime(u"hh:mm:ss", platform::now())),
                        QString::number(readings.Step + 1), QString::number(readings.Cycle)};
    for (const float value : {readings.TestTime, readings.StepTime, readings.Voltage, readings.Current,
                              given.V, given.I, given.P, given.R})
        line << platform::formatFixed(value, 3);
    line << quoted(platform::hexDigits(quint32(given.StepFlag), 4));

    const QString folder = base::systemFile(u"DLLdump");
    const QString path = folder + u'\\' + platform::trimmedText(shared().positions[channel].DataFileName);
    QStringList lines = {line.join(u'\t')};
    // A new file gets the column titles ahead of its first line, and only then is the folder
    // created.
    if (!platform::fileExists(path)) {
        lines.prepend("Rec_Number\tPC time\tStep\tCycle\tTestTime\tStepTime\tVoltage\tCurrent\tDLLVoltage\t"
                      "DLLCurrent\tDLLPower\tDLLResistance\tDLLFlag");
        if (const Result<void> made = platform::makeFolders(folder); !made)
            return made;
    }
    return platform::appendToFile(path, platform::encodeLines(lines));
}

// A current or power below 0 is none, as in formulas. The library has left what is still preset.
float orNone(float given)
{
    // The default of TUserSetpoints marks a value the library never touched, so it must pass
    // unchanged even if it is negative. A given -0.5 becomes 0.
    return given < 0 && given != TUserSetpoints{}.I ? 0 : given;
}

Calculation failed(int channel, SetpointFailure reason)
{
    const bool crashed = reason == SetpointFailure::Crashed;
    start::reportChannelEvent(channel, crashed ? StepEvent::SetpointEntryCrashed : StepEvent::NoSetpointEntry,
                              shared().status[channel].Step + 1);
    return {.verdict = Verdict::Failed, .Error = crashed ? LibraryCrashed : NoSetpointEntry};
}

} // namespace

Calculation askUserLibrary(int channel)
{
    // Returns before any flag is used up, so a pending resume or fresh SMB data is still there at
    // the next call.
    if (awaitsAuxInput(channel))
        return {};
    THandleProcData &data = procData(channel);
    const records::VBchInfoType &status = shared().status[channel];
    if (TResumeEventInfo &resume = data.ResumeEventInfo; resume.ResumeEvent && !resume.StepStartEvent) {
        // Both marks are changed before the event goes out, so the start of the step is told once
        // per resume.
        resume.ResumeEvent = false;
        resume.StepStartEvent = true;
        StepStartEvent(channel, status.Step, status.test_time, AfterResume);
    }

    TDLLStepExitInfo &exit = data.DLLStepExitInfo;
    // Has to be asked before ExitFlag is cleared below, or the grace period would never apply.
    if (hasJustEndedStep(exit, status))
        return {};
    exit.ExitFlag = false;
    // The reset mark stays up until quietAfterResetMs have passed since the time noted in
    // MilliSecCount.
    if (base::PerfCounterMs() - exit.MilliSecCount >= quietAfterResetMs)
        exit.TestResetFlag = false;

    // Reading the mark also clears it, so each arrival of SMB data is announced to the library in
    // one call only.
    const qint32 flags = std::exchange(data.SMB_DLLFlag, false) ? freshSmbDataFlag : 0;
    if (!hasUserLibrary(channel)) {
        TestStartEvent(channel, status.Step, status.test_time, LateLoad);
        // The test start may have brought the library in. If so, it has missed the start of the
        // current step and is told now; if not, the call below runs all the same and its failure
        // is reported.
        if (hasUserLibrary(channel))
            StepStartEvent(channel, status.Step, status.test_time, LateLoad);
    }

    const auto answer = callGetSetpoint(channel, flags);
    if (!answer)
        return failed(channel, answer.error());
    const TUserSetpoints &given = answer->setpoints;
    // A dump line that can't be written ends the calculation with the same failure as a crash in
    // the library.
    if (answer->DumpData && !base::guarded(dumpPlace, [&] { return WriteDllDumpLine(channel, given); }))
        return failed(channel, SetpointFailure::Crashed);
    // An untouched voltage means that none was given, which differs from a voltage of 0.
    const auto volts = given.V == TUserSetpoints{}.V ? std::nullopt : std::optional(given.V);
    // StepFlag is passed on as it came, so the verdict may be a number outside the Verdict list.
    return {.verdict = given.StepFlag,
            .values = {.I = orNone(given.I), .P = orNone(given.P), .R = given.R, .V = volts},
            .Flag = answer->Flag};
}

} // namespace engine::exec
