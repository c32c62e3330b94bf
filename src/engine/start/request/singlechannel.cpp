/*
 * Prepares one channel for an advanced start, for a jump within its test or for a restart. Each of
 * the three first runs its checks, which leave the position unchanged, then puts the channel in
 * state Start, fills the pending start and enters options, description and files. A jump or a
 * modified test also keeps a picture of the stopped test, taken before the position is
 * overwritten. The order matters throughout: filling the pending start replaces the whole entry,
 * and several helpers get only the channel number and read the rest from the position.
 */
#include "engine/start/request/singlechannel.h"

#include "engine/api/start.h"
#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/instruments.h"
#include "engine/base/neighbours/remote.h"
#include "engine/base/recording/datapaths.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/positions.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/vocabulary.h"
#include "engine/start/events.h"
#include "engine/start/files/calledfiles.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/files/continuation.h"
#include "engine/start/files/fromarchive.h"
#include "engine/start/files/readback.h"
#include "engine/start/files/section/devices.h"
#include "engine/start/files/section/initialdata.h"
#include "engine/start/procedures/missingvalues.h"
#include "engine/start/request/chamber.h"
#include "engine/start/request/names.h"
#include "engine/start/request/options.h"
#include "engine/start/request/pendingstart.h"
#include "engine/start/request/startflags.h"
#include "engine/start/request/stoppedtest.h"
#include "engine/start/waveform/waveformdata.h"
#include "formats/expression/statements.h"
#include "formats/procedure/reader.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"

namespace engine::start {
namespace {

using namespace records;
using base::shared;

void enterStart(const StartRequest &request, int channel, StartFlag flag, const QString &procedure)
{
    neighbours::remote().ClearDirectMode(channel);
    assignChamber(channel, request.ChamberNum);
    VBPositionData &position = shared().positions[channel];
    position.SMRFlag = u8(flag);
    base::publishState(channel, ChannelState::Start, base::Stored::Later);
    // Entering or leaving a subroutine is part of a test that goes on, so the marks of a suspended
    // channel are cleared only for a start from outside the test.
    if (!link::isOneOf(request.kind, StartKind::EnterSubroutine, StartKind::LeaveSubroutine)) {
        link::forgetSuspendedAlone(channel);
        link::letRun(channel);
    }
    SetChannelProcName(channel, procedure);
}

void takeOverArchivedTest(int channel)
{
    // Each step runs only if the one before it succeeded, so the comment is replaced only when the
    // position and the test's data have been read.
    base::guarded(Place::StartTestDLL, [&] {
        return WalkDataFileHeaders(channel)
            .and_then([&] { return LoadPositionFromFile(channel); })
            .and_then([&] { return base::ReadActiveTestInfo(channel); })
            .map([&](const QString &comment) { SetChannelComment(channel, comment); });
    });
    neighbours::devices().loadRefreshSettings(channel);
    neighbours::devices().LoadCANProfile(-1, channel, {});
    link::WaitPolling(0.1);
}

void beginTestMidway(const StartRequest &request, int channel, const TAdvancedStartData &advanced)
{
    SetChannelComment(channel, request.TestComment);
    shared().positions[channel].Mass = request.Mass;
    // With a cycle of 1 or more in the advanced record, prepareAdvancedStart enters the cycles
    // itself. Below that, the request's numbers hold.
    if (advanced.Cycle < 1)
        enterCycles(channel, request.StartCycle, request.TotCycles);
    // The caller has set AddInitInfo to 0, which stays for every kind but this one.
    if (initialDataKind(request) == tareKind)
        shared().positions[channel].AddInitInfo = tareKind;
}

QString testNameOf(const StartRequest &request, const TAdvancedStartData &advanced)
{
    // The name of an archived test comes with an extension; it is cut off because the caller adds
    // the number of the channel that now takes the test over.
    if (advanced.AppendToArchive)
        return withoutExtension(request.TName);
    return asksForRandomName(request.TName) ? MakeRandomTestName() : request.TName;
}

// The profile of the channel's CAN position; null while that has none.
const base::TCANSetStat *loadedCANProfile(int channel)
{
    // CANpos counts from 1 and the rows from 0. A channel without a position has CANpos 0 and gets
    // -1 here, which is left to rows.has.
    const int position = shared().positions[channel].CANpos - 1;
    const auto &rows = base::arrays().canPositions;
    // A row without requested signals counts as not loaded, even if it has a name.
    const bool isLoaded =
        position < base::settings().CAN_Channels && rows.has(position) && !rows[position].DataReq.empty();
    return isLoaded ? &rows[position] : nullptr;
}

void tellOfChangedCANProfile(int channel)
{
    const base::TCANSetStat *own = loadedCANProfile(channel);
    const QByteArray present =
        own && !own->ProfileName.isEmpty() ? presentContent(inCANFolder(own->ProfileName)) : QByteArray();
    // Compares the signals and not the text, so a file that was edited without changing them
    // brings no message. Neither does a file that is missing or empty.
    if (!present.isEmpty()
        && !formats::haveSameSignals(formats::parseCanProfile(present).DataReq, own->DataReq))
        base::ShowSafeMessage("The test keeps the CAN profile with which it was started.");
}

// A test that has begun goes by the signals that are loaded.
void loadMissingCANProfile(const StartRequest &request, int channel)
{
    const int position = shared().positions[channel].CANpos;
    // Leaves the position alone when its signals are loaded or when another channel's test is
    // found on it.
    if (loadedCANProfile(channel) || findTestOnCANPosition(position - 1, channel))
        return;
    const auto &rows = base::arrays().canPositions;
    const QString present =
        position != 0 && rows.has(request.CANpos - 1) ? rows[request.CANpos - 1].ProfileName : QString();
    // The name already in the row goes first, but only while its file exists; otherwise the
    // request's profile is loaded.
    const bool keepsIt = !present.isEmpty() && platform::fileExists(inCANFolder(present));
    neighbours::devices().LoadCANProfile(position - 1, -1, keepsIt ? present : request.CANprof);
}

QString restartedProcedure(const StartRequest &request, int channel)
{
    const VBPositionData &position = shared().positions[channel];
    // On the main level the request names the procedure. Below it the request's subName counts,
    // and without one the name in the position, which has no extension and gets that of a waveform
    // or a procedure.
    if (position.SubLvl == 0)
        return request.PName;
    if (!request.subName.isEmpty())
        return request.subName;
    return platform::trimmedText(position.ProcName)
           + (runsWaveform(channel) ? waveformExtension : procedureExtension);
}

QByteArray calledContent(int channel, const QString &fileName)
{
    if (fileName.endsWith(waveformExtension))
        return presentContent(playedWaveformPath(channel, withoutExtension(fileName)));
    // The value is absent on two levels, outside and inside; in both cases the result is empty
    // content.
    return calledFile(channel, fileName).value_or(std::nullopt).value_or(QByteArray());
}

QString restartDescription(const StartRequest &request, int channel, const QString &path)
{
    // SubLvl is lowered only after a return has been prepared.
    const int level = shared().positions[channel].SubLvl - (request.kind == StartKind::LeaveSubroutine);
    // The subtraction takes 1 off for a return. At SubLvl 1 a return gives 0, so the main
    // procedure's own description is read; at SubLvl 2 it gives 1 and the text for a running
    // subroutine is used.
    if (level <= 0)
        return formats::ReadProcDescFast(path);
    const QString text = runsWaveform(channel) ? "Waveform running" : "Sub routine running";
    // The test's own procedure names the library for all that it calls.
    const QString library =
        formats::GetKeyString(platform::trimmedText(shared().positions[channel].ProcComment), u"DLL");
    return library.isEmpty() ? text : text + QString(" [DLL=%1]").arg(library);
}

// Whether the jump stays in the procedure that the test has called. Any other leads into the main one.
bool staysInCall(const StartRequest &request, int channel)
{
    const VBPositionData &position = shared().positions[channel];
    const QString running = platform::trimmedText(position.ProcName);
    // The position holds the name without its extension, so the request's is cut off too; upper
    // and lower case count as equal.
    return position.SubLvl != 0 && !runsWaveform(channel)
           && withoutExtension(request.PName).compare(running, Qt::CaseInsensitive) == 0;
}

} // namespace

Checked prepareAdvancedStart(const StartRequest &request, const TAdvancedStartData &advanced)
{
    const int channel = advanced.AdvChannel;
    const QString source = inProcedureFolder(request.PName);
    const QString testName = testNameOf(request, advanced);
    const QString fileName = testName + "." + base::FormatChannelNumber(channel);
    // Fetching from the archive comes last, so that no file is fetched for a start that one of the
    // other checks refuses.
    const Checked checked =
        checkChamberIsFree(request.ChamberNum, StartResult::ChamberInUseForOne)
            .and_then([&] { return checkCANPositionIsFree(request.CANpos, request.CANprof); })
            .and_then([&] { return checkProcedureName(request.PName); })
            .and_then([&] { return checkTestName(testName); })
            .and_then([&] {
                // The cycle is checked against the total only when a total is given; 0 stands for
                // none here.
                return request.TotCycles > 0 ? checkCycles(advanced.Cycle, request.TotCycles) : Checked();
            })
            .and_then([&]() -> Checked {
                if (!advanced.AppendToArchive)
                    return {};
                return fetchFromArchive(channel, request.TName, fileName, advanced.SelectedRecord)
                    .map_error(fileFailure);
            });
    if (!checked)
        return checked;

    enterOptions(request, channel);
    enterStart(request, channel, StartFlag::Advanced, request.PName);
    const QByteArray procedure = presentContent(source);
    pendingStart(channel) = {.kind = request.kind,
                             .advanced = advanced,
                             .procedure = procedure,
                             .calledFiles = presentCalledFiles(procedure)};
    link::SendRelayDefault(channel);
    // Reset before beginTestMidway, which may enter the kind for tare again.
    shared().positions[channel].AddInitInfo = 0;
    SetChannelProcDesc(channel, formats::ReadProcDescFast(source));
    // Entered before the archived test is taken over, because takeOverArchivedTest gets only the
    // channel and has to find the fetched file through it.
    SetChannelDataFileName(channel, fileName);
    neighbours::devices().LoadCANProfile(request.CANpos, -1, request.CANprof);
    keepCANProfile(channel);
    if (!advanced.UseSMBRefresh)
        neighbours::devices().stopRefresh(channel);
    if (advanced.AppendToArchive)
        takeOverArchivedTest(channel);
    else
        beginTestMidway(request, channel, advanced);
    // Comes after the take-over, which loads the position from the file and could otherwise
    // overwrite the cycle.
    if (advanced.AppendToArchive || advanced.Cycle >= 1)
        enterLastCycle(channel, advanced.Cycle, request.TotCycles);
    keepProcedureCopy(channel, procedure);
    // Stored only now that the name, cycles, mass and comment are complete.
    base::storePosition(channel);
    tellMissingValues(request.PName, procedure, {channel});
    return {};
}

Checked prepareJumpStart(const StartRequest &request, const TAdvancedStartData &advanced)
{
    const int channel = advanced.AdvChannel;
    const QString source = jumpProcedurePath();
    // The new procedure is read before the channel is stopped: if it can't be read, the test runs
    // on undisturbed.
    const auto jump = checkChamberIsFree(request.ChamberNum, StartResult::ChamberInUseForOne)
                          .and_then([&] { return checkProcedureName(request.PName); })
                          .and_then([&] { return readProcedureFile(source).map_error(fileFailure); });
    if (!jump)
        return tl::unexpected(jump.error());

    VBPositionData &position = shared().positions[channel];
    // An EDA step is run by an instrument and is suspended there; in the other states the board is
    // stopped and gets a moment before the relay command.
    if (position.Stat == ChannelState::EDA) {
        neighbours::instruments().SuspendFRAStep(channel);
    } else {
        link::stopChannel(channel, link::Until::NextStart);
        link::WaitPolling(0.013);
        link::SendRelayDefault(channel);
    }
    // Taken after the stop and before SubLvl, the flags and the name are changed below, so that it
    // shows the test as it stood.
    auto before = std::make_shared<StoppedTest>(channel);
    before->position.Stat = ChannelState::Suspended; // its board may not have answered yet
    before->position.PendingFlags |= mustStandFlag;
    CalledFiles changed;
    // If the test is in a called procedure "A" and the jump names "A" again, the level is kept and
    // the new text replaces the called one. Any other name puts the test back on level 0.
    if (staysInCall(request, channel))
        changed[request.PName] = jump->content; // the next calls get it too
    else
        position.SubLvl = 0;
    position.StSubFlag = 0;
    position.Flags &= ~(waveformRunsFlag | waveformReturnFlag);
    enterStart(request, channel, StartFlag::Restart, request.PName);
    pendingStart(channel) = {.kind = request.kind,
                             .advanced = advanced,
                             .procedure = jump->content,
                             .calledFiles = std::move(changed),
                             .initialData = enteredInitialData(initialDataKind(request)),
                             .before = std::move(before)};
    // Must follow the assignment above, which would wipe out what is added to the entry here.
    completeCalledFiles(channel, *jump);
    enterRestartOptions(request, channel);
    SetChannelProcDesc(channel, restartDescription(request, channel, source));
    // Comes last because the description may still be read from this file. Its content lives on in
    // the pending start.
    removeFiles(activeProceduresFolder(), {platform::fileNameOf(source)});
    return {};
}

Checked prepareRestart(StartRequest request)
{
    // The request is a copy of its own, as gain and CAN position may be replaced below.
    const int channel = addressedChannel(request);
    VBPositionData &position = shared().positions[channel];
    const QString procedure = restartedProcedure(request, channel);
    const QString source =
        procedure.endsWith(waveformExtension) ? inWaveformFolder(procedure) : inProcedureFolder(procedure);
    const Checked checked =
        checkChamberIsFree(request.ChamberNum, StartResult::ChamberInUseForOne).and_then([&] {
            return checkCalledName(procedure);
        });
    // A move between levels can arrive in a state other than Suspended. Then nothing is changed,
    // and the result of the checks is returned.
    if (!checked || position.Stat != ChannelState::Suspended)
        return checked;

    std::shared_ptr<const StoppedTest> before;
    if (request.kind == StartKind::SuspendModifyResume) {
        // Made before the flags and the name change. Its presence also marks a modified test in
        // the rest of the method.
        before = std::make_shared<const StoppedTest>(channel);
        position.StSubFlag = u8(SubroutineMove::None); // else a subroutine would be entered anew
        if (procedure.endsWith(procedureExtension))    // which begins its waveform anew
            position.Flags &= u8(~waveformRunsFlag);
    } else {
        // Only a modified test may change these two; all others go on with the values of the
        // position.
        request.VGain = position.VGain;
        request.CANpos = position.CANpos;
    }
    enterStart(request, channel, StartFlag::Restart, procedure);
    // A subroutine is entered with the content that the channel has kept for its calls, not with
    // what lies in the folder now.
    const QByteArray content = request.kind == StartKind::EnterSubroutine ? calledContent(channel, procedure)
                                                                          : presentContent(source);
    CalledFiles calledFiles = before ? presentCalledFiles(content) : CalledFiles();
    // Example: a test modified while at SubLvl 1 in a subroutine gets the new text for this run
    // and, under the same name, for later calls.
    if (before && position.SubLvl != 0 && procedure.endsWith(procedureExtension))
        calledFiles[procedure] = content; // the next calls get the changed one too
    pendingStart(channel) = {.kind = request.kind,
                             .procedure = content,
                             .calledFiles = std::move(calledFiles),
                             .initialData = enteredInitialData(initialDataKind(request)),
                             .before = before};
    // Comes before the loading of a missing profile, so the comparison is with signals that the
    // test already had.
    if (before)
        tellOfChangedCANProfile(channel);
    loadMissingCANProfile(request, channel);
    enterRestartOptions(request, channel);
    SetChannelProcDesc(channel, restartDescription(request, channel, source));
    // The same content as in the pending start, so the channel's copy matches what will be loaded.
    keepProcedureCopy(channel, content);
    return {};
}

} // namespace engine::start
