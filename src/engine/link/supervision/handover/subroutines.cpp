#include "engine/link/supervision/handover/subroutines.h"

#include "engine/base/events/safemessage.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/neighbours/start.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/recording/datapaths.h"
#include "engine/base/recording/procedurename.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/supervision/channelstate.h"
#include "engine/link/supervision/handover/waitingsteps.h"
#include "engine/link/wire/boardtable.h"
#include "formats/filenames.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"
#include "records/dataheader.h"
#include "records/position.h"
#include "records/positionflags.h"

namespace engine::link {
namespace {

using base::shared;
using formats::procedureExtension, formats::waveformExtension;
using records::ChannelState;
using records::StartKind;

// The callers for PollTester, and the event of a state that could not be verified.
struct Transition {
    int suspendCaller, terminateCaller, unverifiedEvent;
};
constexpr Transition onEntry{7, 8, 70}, onExit{9, 10, 71};

void waitForResume(int channel, const QString &remedy)
{
    keepStanding(channel);
    base::ShowSafeMessage(QString("Subroutine on channel %1. %2, click OK and then resume the channel.")
                              .arg(QString::number(base::shownNumber(channel)), remedy));
}

// The data file needs room for another section: without that for its next procedure the test would be over.
bool hasRoomForProcedure(int channel)
{
    constexpr quint64 leastBytes = 5000 * 1024; // the front end stops all tests there, some seconds later
    const auto disk = platform::diskSpace(base::activeDataFolder(channel));
    return !disk || disk->available >= leastBytes;
}

constexpr auto freeTheDisk = "The disk is full. Make room on it";
constexpr auto restoreDataFile = "The data file of its test cannot be read. Restore it";

QString restore(const char *kind, const QString &name)
{
    return QString("The %1 named: %2 is missing. Restore it").arg(kind, name);
}

void setMode(int channel, Mode mode)
{
    quint8 &RF1 = shared().status[channel].RF1;
    RF1 = quint8((RF1 & ~records::modeCodeMask) | quint8(mode));
}

// A board that doesn't confirm it is taken at its word.
void verify(int channel, int caller, int unverifiedEvent, Mode assumed, bool (*isWanted)(Mode))
{
    if (!pollUntil(channel, caller, isWanted)) {
        setMode(channel, assumed);
        base::ReportSysEvent({.SysEventID = unverifiedEvent, .Brd = boardNumberOf(channel), .Chan = channel});
    }
}

void suspend(int channel, const Transition &transition, bool (*hasStopped)(Mode))
{
    stopChannel(channel, Until::NextStart, Outputs::Stay);
    base::publishState(channel, ChannelState::Suspended, base::Stored::Later);
    setMode(channel, Mode::Idle);
    verify(channel, transition.suspendCaller, transition.unverifiedEvent, Mode::Suspended, hasStopped);
    base::publishState(channel, ChannelState::Suspended);
}

void terminate(int channel, const Transition &transition)
{
    terminateTest(channel, Afterwards::Unchanged, Outputs::Stay);
    setMode(channel, Mode::EndOfProcedure);
    verify(channel, transition.terminateCaller, transition.unverifiedEvent, Mode::Idle,
           [](Mode mode) { return mode == Mode::Idle; });
}

// The board keeps its procedure until the start of the other one is stored: if the program ends in between,
// its next run goes on from either.
void change(int channel, const Transition &transition, StartKind kind, const QString &name)
{
    records::VBPositionData &position = shared().positions[channel];
    neighbours::start().StartTestOnChannels({.channel = channel, .kind = kind, .subName = name});
    position.SubLvl -= kind == StartKind::LeaveSubroutine;
    base::publishPosition(channel);
    terminate(channel, transition);
}

bool isInProcedureFolder(const QString &name)
{
    return platform::fileExists(shared().paths.ProcPath + u'\\' + name);
}

struct Caller {
    QString name;          // empty when the data file doesn't tell
    bool isStored = false; // in the data file, as newer programs write it
};

// Reads who has called the running procedure, from the header before the current one.
Caller callerOf(int channel)
{
    const auto file = base::openActiveDataFile(channel);
    if (!file || !*file)
        return {};
    const auto headerAt = [&](records::FilePointer pointer) {
        return (*file)
            ->recordAt<records::HeaderType>(std::max(pointer, 1) - 1)
            .value_or(records::HeaderType{});
    };
    const records::HeaderType caller = headerAt(headerAt(shared().positions[channel].HdrPtr).LastHdr);
    return {base::procedureNameIn(**file, caller).value_or(QString()), caller.XMLProcSize > 0};
}

} // namespace

void callSubroutine(int channel)
{
    const formats::StepParamStr step = currentStepRow(channel);
    const bool isProcedure = platform::trim(step.SType) == u"SubRout";
    const QString name = platform::trim(step.Value) + (isProcedure ? procedureExtension : waveformExtension);
    suspend(channel, onEntry, [](Mode mode) { return mode == Mode::Suspended; });
    if (!neighbours::start().keepsCalledFile(channel, name) && !isInProcedureFolder(name)
        && !platform::fileExists(shared().paths.TrevikPath + "\\Waveforms\\" + name))
        return waitForResume(channel, restore("subroutine procedure", name));
    if (!hasRoomForProcedure(channel))
        return waitForResume(channel, freeTheDisk);
    if (isProcedure && !neighbours::start().prepareCall(channel, name))
        return waitForResume(channel, QString("The channel cannot run %1. Correct it").arg(name));

    records::VBPositionData &position = shared().positions[channel];
    ++position.SubLvl;
    position.StSubFlag = quint8(records::SubroutineMove::Entry) | records::leftForCallFlag;
    position.SMRFlag = quint8(records::StartFlag::Call);
    if (isProcedure)
        position.Flags &= quint8(~(records::waveformRunsFlag | records::waveformReturnFlag));
    else
        position.Flags |= records::waveformRunsFlag;
    change(channel, onEntry, StartKind::EnterSubroutine, name);
}

void returnFromSubroutine(int channel)
{
    records::VBPositionData &position = shared().positions[channel];
    const auto [name, isStored] = callerOf(channel);
    suspend(channel, onExit, [](Mode mode) { return mode >= Mode::Suspended; });
    position.StSubFlag = quint8(records::SubroutineMove::Return);
    // When this runs once more, behind a wait for the caller or the disk, only the second flag tells it.
    const bool wasWaveform = position.Flags & (records::waveformRunsFlag | records::waveformReturnFlag);
    position.Flags &= quint8(~(records::waveformRunsFlag | records::waveformReturnFlag));
    if (wasWaveform)
        position.Flags |= records::waveformReturnFlag;

    if (name.isEmpty())
        return waitForResume(channel, restoreDataFile);
    if (!isStored && !isInProcedureFolder(name))
        return waitForResume(channel, restore("procedure", name));
    if (!hasRoomForProcedure(channel))
        return waitForResume(channel, freeTheDisk);
    change(channel, onExit, StartKind::LeaveSubroutine, name);
}

} // namespace engine::link
