/*
 * Takes a channel from a requested start to a loaded board, or to a refusal with its events and
 * sentence. ChannelDownload drives it: run() has prepareTest read, check and compile the procedure
 * and write it to the data file, then waits for the board to be loaded from there. Its steps share
 * the channel's position record and its pending start, and most of them return a Refusable, so
 * that the first refusal ends the chain. advance() carries the work on, and conclude() may follow
 * only when run() has set its result. prepareCall stands apart: it tries a subroutine's procedure
 * and keeps the text that compiled.
 */
#include "engine/start/loading/download.h"

#include "engine/api/start.h"
#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/neighbours/exec.h"
#include "engine/base/neighbours/remote.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/configstores.h"
#include "engine/base/stores/runningsteps.h"
#include "engine/link/commands/commands.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/supervision/chambers.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/board/reload.h"
#include "engine/start/compiler/kinds.h"
#include "engine/start/events.h"
#include "engine/start/files/archive.h"
#include "engine/start/files/calledfiles.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/files/datafile.h"
#include "engine/start/files/passedsteps.h"
#include "engine/start/files/regimefiles.h"
#include "engine/start/files/setpoints.h"
#include "engine/start/files/testfile.h"
#include "engine/start/loading/startmessage.h"
#include "engine/start/preparation/changedloops.h"
#include "engine/start/preparation/channelcompile.h"
#include "engine/start/preparation/channeltarget.h"
#include "engine/start/preparation/startchecks.h"
#include "engine/start/preparation/startingstatus.h"
#include "engine/start/preparation/voltagedivider.h"
#include "engine/start/procedures/formulachecks.h"
#include "engine/start/procedures/missingvalues.h"
#include "engine/start/procedures/scans.h"
#include "engine/start/request/chamber.h"
#include "engine/start/request/pendingstart.h"
#include "engine/start/request/startflags.h"
#include "engine/start/waveform/waveformdata.h"
#include "formats/procedure/reader.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "records/positionext.h"

namespace engine::start {
namespace {

using namespace records;
using base::shared;

// logRefusal passes these numbers on as SysEventID, so a number has to stay with its meaning.
enum Event : int {
    NoProcedure = 10,
    InvalidChannel = 11,
    TestStillActive = 13,
    VoltagesDiffer = 14,
    CouldNotCompile = 23,
    NoTestFile = 25,
    ReloadFailed = 26,
    UserLibraryRefused = 34,
    TooManyDataPoints = 36,
    VoltageTooLow = 37,
};

// Lets steps that fail with a plain text join a chain of refusals: the text goes into a refusal
// under the given event, and a success passes through unchanged.
template<typename T>
Refusable<T> orEvent(Result<T> result, Event event)
{
    // map_error wraps what the lambda returns, so the bare refusal is taken out of its wrapper
    // first.
    return std::move(result).map_error([=](const QString &text) { return refusal(event, text).value(); });
}

// The level decides for a regime's later lines: with RegimePos 3 and SubLvl 0 the path is that of
// the regime's copy, while with SubLvl 1 the called procedure is looked up by its name. The line
// at RegimePos 1 goes by its name as well.
QString sourcePath(int channel)
{
    const VBPositionData &position = shared().positions[channel];
    const QString name = platform::trimmedText(position.ProcName);
    // A regime has copies of its own lines only: not of what they call, nor of what an operator puts in their
    // place.
    const StartKind kind = pendingStart(channel).kind;
    if (position.RegimePos > 1 && position.SubLvl == 0 && kind != StartKind::SuspendModifyResume)
        return regimeEntryPath(channel);
    if (runsWaveform(channel))
        return inWaveformFolder(name + waveformExtension);
    return inProcedureFolder(name + procedureExtension);
}

// The caller goes on as it was started, whoever has edited its file meanwhile.
Result<ProcedureFile> readCaller(int channel)
{
    // Works only while HdrPtr still leads to the section of the called procedure, whose LastHdr
    // leads to the caller. It must therefore run before MakeTestFile appends the new section and
    // moves HdrPtr.
    return DataFile::ofChannel(channel).and_then([&](const DataFile &file) {
        return file.currentSection()
            .and_then([&](const FileSection &called) { return file.sectionAt(called.header.LastHdr); })
            .and_then([&](const FileSection &caller) {
                return file.read(caller.header.XMLProcPtr, caller.header.XMLProcSize);
            })
            .and_then([&](const QByteArray &content) {
                // Built from the position record, which must name the caller again by now. The
                // path gives the procedure its file name even when the text comes from the data
                // file.
                const QString path = sourcePath(channel);
                return content.isEmpty() // as older programs wrote it
                           ? readProcedureFile(path)
                           : procedureFrom(platform::fileNameOf(path), content);
            });
    });
}

// The procedure as it was when the start was asked for, whoever edits its file meanwhile. The copies also
// serve a start that outlives the program.
QByteArray contentAsked(int channel, const QString &fileName)
{
    // A text in the pending start goes before all others. takeCorrectedLine relies on this to have
    // its corrected text tried.
    if (const std::optional<QByteArray> &asked = pendingStart(channel).procedure)
        return *asked;
    // The first value_or turns a failed read into "no file", the second turns "no file" into an
    // empty text. readProcedure takes an empty text as the sign to read the file itself.
    if (subroutineMoveOf(shared().positions[channel]) == SubroutineMove::Entry)
        return calledFile(channel, fileName).value_or(std::nullopt).value_or(QByteArray());
    return procedureCopyOf(channel);
}

// The file is read once, so that what is compiled is what the data file keeps. A waveform has no rows.
Refusable<ProcedureFile> readProcedure(int channel)
{
    if (subroutineMoveOf(shared().positions[channel]) == SubroutineMove::Return) {
        return orEvent(readCaller(channel), CouldNotCompile).map([&](ProcedureFile caller) {
            // On a return SubLvl is already that of the caller. Only at level 0 is the caller the
            // test's own procedure, whose description the channel shows; a return from level 2 to
            // level 1 leaves the description alone.
            if (shared().positions[channel].SubLvl == 0)
                SetChannelProcDesc(channel, caller.description);
            return caller;
        });
    }
    const QString path = sourcePath(channel);
    // A waveform that exists gives an empty procedure, which then passes through the same checks
    // as any other.
    if (path.endsWith(waveformExtension)) {
        const QString played = playedWaveformPath(channel, withoutExtension(platform::fileNameOf(path)));
        return platform::fileExists(played) ? Refusable<ProcedureFile>() : refusal(NoProcedure);
    }
    const QByteArray asked = contentAsked(channel, platform::fileNameOf(path));
    // A missing file matters only when no text is held: a procedure deleted after the start was
    // asked for can still be run.
    if (asked.isEmpty() && !platform::fileExists(path))
        return refusal(NoProcedure);
    return orEvent(asked.isEmpty() ? readProcedureFile(path)
                                   : procedureFrom(platform::fileNameOf(path), asked),
                   CouldNotCompile);
}

// Checks of what was entered for this one start, as opposed to the text itself. checkNewTexts
// leaves them out for a test that goes on.
Refusable<void> checkNewTest(int channel, const ProcedureFile &procedure)
{
    return checkPulseEnds(compileTarget(channel), procedure)
        .and_then([&] { return checkCRate(procedure, shared().positions[channel].CrateVal); })
        .and_then([&] { return checkEnteredValues(channel, procedure); });
}

// A test that goes on keeps what was entered for it, and what it was started with.
Refusable<void> checkNewTexts(int channel, const ProcedureFile &procedure)
{
    const VBPositionData &position = shared().positions[channel];
    // On the way into or out of a subroutine none of the checks below runs. The scan and the
    // compilation still do.
    if (subroutineMoveOf(position) != SubroutineMove::None)
        return {};
    // An advanced start counts as going on only if it appends to the archive. Without that its
    // entered values are checked like those of a new test.
    const bool goesOn =
        startFlagOf(position) == StartFlag::Restart || pendingStart(channel).advanced.AppendToArchive;
    return checkLostParts(procedure)
        .and_then([&] { return checkFormulas(procedure); })
        .and_then([&] { return checkPulseFormulas(procedure); })
        .and_then([&] { return checkFunctions(procedure); })
        .and_then([&] { return checkSetPointValues(channel, procedure); })
        .and_then([&] { return goesOn ? Refusable<void>() : checkNewTest(channel, procedure); });
}

// Both scans work on the same rates, the waveforms first. compile later holds the result against
// what the channel can take and enters it in the compiled procedure.
Refusable<WaveformRates> scanProcedure(int channel, const ProcedureFile &procedure)
{
    WaveformRates rates;
    return ScanProcedureWaveforms(procedure, channel, rates)
        .and_then([&] { return orEvent(ScanProcedureReportRate(procedure, rates), CouldNotCompile); })
        .map([&] { return rates; });
}

// Sees to it that the active data file is one that this start may write to. No file, or the test's
// own file when the start isn't a new test, is fine. For a new test, a file of the same name that
// holds no test is removed. What is left is archived if a regime's line is due, and otherwise
// refuses the start.
Refusable<void> checkActiveFile(int channel)
{
    const VBPositionData &position = shared().positions[channel];
    const QString active = base::ActiveDataFileMask(channel);
    const bool hasItsName =
        active.compare(platform::trimmedText(position.DataFileName), Qt::CaseInsensitive) == 0;
    if (active.isEmpty() || (hasItsName && startFlagOf(position) != StartFlag::NewTest))
        return {};
    // A file that can't be read counts as holding a test, so it is not removed here.
    if (hasItsName && DataFile::ofChannel(channel).map(&DataFile::holdsNoTest).value_or(false))
        return orEvent(platform::removeFile(dataFilePath(channel)), NoTestFile);
    // The file is that of a regime's former line, which went on without it: somebody has put it back since.
    if (isLineDue(position))
        return orEvent(archiveDataFiles(channel), NoTestFile);
    return tl::unexpected(Refusal{.events = {TestStillActive}, .name = active});
}

Refusable<void> checkCell(int channel)
{
    constexpr double leastShareOfFullScale = 0.02;
    const StartFlag flag = startFlagOf(shared().positions[channel]);
    // A restart skips this comparison, and the one below is for new tests only: a test that was
    // interrupted goes on with the cell as it is.
    if (flag != StartFlag::Restart && !CombinedVoltagesAgree(channel))
        return refusal(VoltagesDiffer);
    // With a maxV of 5 the limit is 0.02 * 5 = 0.1: a new test is refused below that and accepted
    // from there on.
    if (flag == StartFlag::NewTest && base::settings().SystemType == 5
        && link::ChannelVoltage(channel, shared().status[channel])
               < leastShareOfFullScale * shared().chParms[channel].maxV)
        return refusal(VoltageTooLow);
    return {};
}

// A board tells of one channel a poll: just after the program's start it may not have told of this one yet.
Refusable<void> checkCellAsBoardTells(int channel)
{
    constexpr int roundsOfBoard = 2;
    constexpr qint16 caller = 4;
    const int board = link::boardNumberOf(channel);
    Refusable<void> fits = checkCell(channel);
    // With 8 channels on the board there are up to 2 * 8 = 16 polls, enough to hear of each
    // channel twice. A cell that fits at once costs no poll, and the loop ends with the first
    // check that passes. A cell that really doesn't fit is refused only after the last poll.
    for (int polls = roundsOfBoard * int(link::channelsOf(board).size()); !fits && polls > 0; --polls) {
        PollTester(qint16(board), 0, caller);
        fits = checkCell(channel);
    }
    return fits;
}

// Done before the procedure's steps are checked and compiled: behind a divider the channel may have the
// voltage and power of a whole pack.
Refusable<void> scaleForDivider(int channel)
{
    // This may run three times in one start, since takeCorrectedLine can try the procedure twice
    // before prepareTest checks it. Repeating it must therefore lead to the same scale. A restart
    // doesn't ask whether the divider's specification was read.
    const bool isNew = startFlagOf(shared().positions[channel]) != StartFlag::Restart;
    return orEvent((isNew ? base::checkVoltDivSpecWasRead() : Result<void>())
                       .and_then([&] { return RestoreVoltageDivider(channel); })
                       .and_then([&] { return ApplyVoltageDivider(channel); }),
                   CouldNotCompile);
}

Refusable<void> prepareChannel(int channel)
{
    VBPositionData &position = shared().positions[channel];
    // The flag is in the position record and the details are in the pending start. With the flag
    // alone nothing tells where the test is to begin.
    if (startFlagOf(position) == StartFlag::Advanced && !pendingStart(channel).advanced.AdvStart)
        return refusal(
            "The program was ended before the advanced start could be carried out. Start it again.");
    // The date and the command come only after both checks, so a refused start leaves them as they
    // were.
    return checkActiveFile(channel).and_then([&] { return checkCellAsBoardTells(channel); }).map([&] {
        const bool goesOn = startFlagOf(position) == StartFlag::Restart;
        if (!goesOn)
            platform::setField(position.datestart, platform::formatDateTime(u"M/d/yyyy", platform::now()));
        // Left out only for a plain restart. A restart that is also a return from a subroutine
        // keeps its start date but does send the command.
        if (!goesOn || subroutineMoveOf(position) != SubroutineMove::None)
            link::SendChannelCommand120(channel, 0);
    });
}

Refusable<CompiledProcedure> compile(int channel, const ProcedureFile &procedure, const WaveformRates &rates)
{
    // A waveform has no steps to compile, and its data rate isn't checked here either.
    if (runsWaveform(channel))
        return CompiledProcedure();
    // Cleared before each compilation, so that the bit can't be left over from the channel's
    // previous procedure.
    shared().positions[channel].Flags &= ~1;
    Refusable<CompiledProcedure> compiled = compileForChannel(channel, procedure);
    if (!compiled)
        return compiled;
    neighbours::exec().LoadCurrentAdjustSettings();
    // The rates are those of scanProcedure. They are checked before they are entered, so a
    // compiled procedure that is returned has passed the check.
    if (!CheckSystemType5DataRate(channel, rates.RecordRate, rates.LevelRate))
        return refusal(TooManyDataPoints);
    compiled->MaxStepsPerSec = rates.LevelRate;
    compiled->MaxDataRate = rates.RecordRate;
    return compiled;
}

// Asks the user library, which refuses with an answer above 0. A compiled procedure that is merely
// restarted isn't announced again, but a waveform is announced at a restart too.
Refusable<void> announceStart(int channel, const chInfoType &status)
{
    constexpr int compiledProcedure = 1, waveform = 2;
    if (!runsWaveform(channel) && startFlagOf(shared().positions[channel]) == StartFlag::Restart)
        return {};
    const int kind = runsWaveform(channel) ? waveform : compiledProcedure;
    if (neighbours::exec().TestStartEvent(channel, status.Step, i64(status.test_time), kind) > 0)
        return refusal(UserLibraryRefused);
    return {};
}

// The chamber may be on its way to the temperature that the step had before. At another kind of step it is
// left alone: other cells may be in it.
void renewSetPoint(int channel, const ProcedureFile &procedure, int step)
{
    const auto steps = procedure.steps();
    if (step < std::ssize(steps) && stepKindOf(steps[step]) == StepKind::Chamber)
        resetChamberState(shared().positions[channel].EVchamber);
}

Refusable<chInfoType> writeTestFile(int channel, const ProcedureFile &procedure, const WaveformRates &rates)
{
    // The status becomes the start record in the data file. Whatever still changes it, as the
    // loops and the half cycle below do, has to come before MakeTestFile.
    Refusable<chInfoType> status = orEvent(prepareStartingStatus(channel, procedure.steps()), NoTestFile);
    if (!status)
        return status;
    const Refusable<CompiledProcedure> compiled = compile(channel, procedure, rates);
    if (!compiled)
        return tl::unexpected(compiled.error());
    const PendingStart &start = pendingStart(channel);
    if (start.kind == StartKind::SuspendModifyResume)
        enterChangedLoops(channel, *compiled, *status);
    beginHalfCycleBehindLoop(*compiled, *status);
    // When a running test is changed, the copies of its called files are set aside before
    // keepCalledFiles replaces them. If the data file can't be written, putBack returns them, so
    // that the old procedure keeps the subroutines it was started with.
    CopiesAside copies(channel, start.before ? start.calledFiles : CalledFiles());
    const Result<void> written = keepCalledFiles(channel, start.calledFiles).and_then([&] {
        link::pollDueBoards();
        // A failure that will be tried again is passed as known, so that MakeTestFile doesn't
        // report it as an event at each attempt.
        return MakeTestFile(channel, procedure, *compiled, *status, willPrepareAgain(channel));
    });
    if (!written) {
        copies.putBack();
        return refusal(NoTestFile, written.error());
    }
    // Only for a change to a running test, and only once the file is written: after a failure the
    // old step still applies, and so does its set point.
    if (start.before)
        renewSetPoint(channel, procedure, status->Step);
    keepProcedureCopy(channel, procedure.content); // a jump and a return have brought their own
    return status;
}

Refusable<WaveformRates> checkProcedure(int channel, ProcedureFile &procedure)
{
    // The channel and the called files are entered in the caller's own object, since the checks
    // below and later the compilation and the data file all work on it.
    procedure.channel = channel;
    completeCalledFiles(channel, procedure);
    return checkNewTexts(channel, procedure).and_then([&] { return scaleForDivider(channel); }).and_then([&] {
        return scanProcedure(channel, procedure);
    });
}

// A trial that ends before the data file: it reads, checks and compiles, and tells only whether
// that succeeded. It does set the scale for the divider on the way.
bool tryProcedure(int channel)
{
    Refusable<ProcedureFile> procedure = readProcedure(channel);
    return procedure && checkProcedure(channel, *procedure).and_then([&](const WaveformRates &rates) {
        return compile(channel, *procedure, rates);
    });
}

// For a regime's line that was refused, when somebody has seen to the cause in the installation's file.
void takeCorrectedLine(int channel)
{
    const QString name = platform::trimmedText(shared().positions[channel].ProcName);
    const QString source = inProcedureFolder(name + procedureExtension);
    const QByteArray corrected = presentContent(source);
    // Nothing changes if the installation has no text for the line, or if the regime's own copy
    // can be run as it is.
    if (corrected.isEmpty() || tryProcedure(channel))
        return;
    pendingStart(channel).procedure = corrected; // also to tell what is still wrong with it
    // If the corrected text fails too, it stays in the pending start and the regime's copy stays
    // as it was. prepareTest then refuses with what is wrong in the corrected text.
    if (!tryProcedure(channel))
        return;
    replaceRegimeEntry(channel, corrected);
    SetChannelProcDesc(channel, formats::ReadProcDescFast(source));
}

// Returns the status that the test begins with.
Refusable<chInfoType> prepareTest(int channel)
{
    if (!shared().positions.has(channel))
        return refusal(InvalidChannel);
    if (pendingStart(channel).isResumedLine)
        takeCorrectedLine(channel);
    // The procedure is read once and handed from step to step, so what was checked is what is
    // written. prepareChannel comes after the checks of the text because it may remove or archive
    // the active data file: a procedure that is refused must leave that file alone.
    return readProcedure(channel).and_then([&](ProcedureFile procedure) {
        return checkProcedure(channel, procedure).and_then([&](const WaveformRates &rates) {
            return prepareChannel(channel).and_then([&] { return writeTestFile(channel, procedure, rates); });
        });
    });
}

// What the next run of the program needs to leave the calling step, if this one ends before it looks at the
// subroutine.
CallingStep callingStep(int channel, FilePointer header)
{
    const RunningStep &last = base::runningStep(channel);
    if (!(shared().positions[channel].StSubFlag & leftForCallFlag))
        return {};
    // If the last step hasn't begun, a call has led straight to another one, and the step that was
    // left first is still the one to remember. Otherwise the note is made from the last step: one
    // left at Step 4 is noted as 5, with the header of the section it ran in.
    return last.hasYetToBegin
               ? last.procedure.calling
               : CallingStep{.test_time = last.test_time, .HdrPtr = header, .step = u8(last.Step + 1)};
}

// Returns the content of the file that the channel can run: that of its test, or that in the installation.
Refusable<QByteArray> tryCall(int channel, const QString &procedure, std::optional<int> fileOf)
{
    // With a channel in fileOf the test's own copy is read, without one the installation's file. A
    // file that isn't there gives an empty text, and procedureFrom decides what becomes of it.
    const Result<ProcedureFile> read = calledFile(fileOf, procedure).and_then([&](const auto &content) {
        return procedureFrom(procedure, content.value_or(QByteArray()));
    });
    return orEvent(read, CouldNotCompile).and_then([&](ProcedureFile file) {
        file.channel = channel;
        return checkLostParts(file)
            .and_then([&] { return scanProcedure(channel, file); })
            .and_then([&](const WaveformRates &) { return compileForChannel(channel, file); })
            .map([&](const CompiledProcedure &) { return file.content; });
    });
}

// Gives, for instance, "Channel 5, step 3: " and the sentence. A step of 0 means that the refusal
// belongs to no step, and is left out. Without a sentence the result is empty, which callers take
// as nothing to tell.
QString sentenceOf(int channel, const Refusal &refusal)
{
    if (refusal.sentence.isEmpty())
        return {};
    return QString("Channel %1").arg(base::shownNumber(channel))
           + (refusal.step ? QString(", step %1").arg(refusal.step) : "") + ": " + refusal.sentence;
}

// The events are logged first, then the waiting event texts are told until an empty one ends the
// loop. The refusal's own sentence comes last.
void tellRefusal(int channel, const Refusal &refusal, bool isOfClient = false)
{
    logRefusal(channel, refusal, isOfClient);
    for (QString text; !(text = base::NextRecentSysEventText()).isEmpty();)
        tell(text);
    if (const QString sentence = sentenceOf(channel, refusal); !sentence.isEmpty())
        tell(sentence);
}

} // namespace

void tell(const QString &text)
{
    // Nobody sits before the screen of a tester that another program drives.
    if (base::settings().R340_Enabled || IsShellRunning() || neighbours::remote().isServingRequest())
        link::ShowStatusText(text);
    else
        base::ShowSafeMessage(text);
}

bool prepareCall(int channel, const QString &procedure)
{
    return base::guarded(Place::LoadAndDownloadProcedure, false, [&] {
        // The test's own copy goes first, so that a test keeps running what it began with. A
        // refusal of that copy isn't told, since the installation's file may still do.
        if (keepsCalledFile(channel, procedure) && tryCall(channel, procedure, channel))
            return true;
        // The installation's file may have been corrected since the test's copy was made.
        const Refusable<void> present =
            tryCall(channel, procedure, std::nullopt).and_then([&](const QByteArray &content) {
                // Kept only after it has compiled. contentAsked finds this copy when the channel
                // enters the subroutine.
                return orEvent(keepCalledFiles(channel, {{procedure, content}}), NoTestFile);
            });
        if (!present)
            tellRefusal(channel, present.error());
        return present.has_value();
    });
}

void logRefusal(int channel, const Refusal &refusal, bool isOfClient)
{
    // The loop must go by reference: the last event is recognised by its address, so the sentence
    // is attached once even if two events have the same number. Without events nothing is logged.
    for (const int &event : refusal.events) {
        reportChannelEvent(
            channel,
            {.SysEventType = EventType::Normal,
             .SysEventID = event,
             .UserID = refusal.name,
             .P1 = refusal.step,
             .P2 = refusal.detail,
             .WinErrorStr = &event == &refusal.events.back() ? sentenceOf(channel, refusal) : QString(),
             .DisplayedEvent = true,
             .isCausedOutside = isOfClient});
    }
}

// run() is a coroutine that works on this object through its members, so the object must stay in
// its place until the work has ended.
ChannelDownload::ChannelDownload(int channel) : m_channel(channel), m_work(run()) {}

link::BoardWork ChannelDownload::run()
{
    // Both are read before prepareTest, as MakeTestFile moves HdrPtr to the new section. What is
    // kept of the old step needs the old header.
    const SubroutineMove move = subroutineMoveOf(shared().positions[m_channel]);
    const FilePointer headerBefore = shared().positions[m_channel].HdrPtr;
    const Refusable<chInfoType> status = prepareTest(m_channel);
    if (!status) {
        m_result = tl::unexpected(status.error());
        co_return {};
    }
    pendingStart(m_channel).before.reset(); // from here on the data file holds the change
    // keptSetPoints and callingStep gather what must outlive the old step, and callingStep reads
    // the very record that clearRunningStep empties. They have to come before it.
    RunningStep::Procedure kept = keptSetPoints(m_channel, move, headerBefore);
    kept.calling = callingStep(m_channel, headerBefore);
    base::clearRunningStep(m_channel, kept);
    shared().positionExts[m_channel].EV_ReleasedStep = 0;
    shared().positionExts[m_channel].EV_ReleaseTime = 0; // the test's clocks may begin anew
    u8 &flags = shared().positions[m_channel].PendingFlags;
    const u8 lineWasDue = flags & lineIsDueFlag;
    // From here until the board has confirmed, the channel owes a load. The flag is set before the
    // position is stored, so that a program that ends during the load finds it at its next run.
    // The regime's line no longer counts as due, since it is now in the data file.
    flags = u8((flags | mustLoadFlag) & ~lineIsDueFlag);
    notePrepared(m_channel);
    base::storePosition(m_channel);
    // The work may pause here and go on at a later call of advance(). The reference to the flags
    // is used again afterwards, so the position record must stay where it is.
    const Result<void> loaded = co_await ReloadChannelProcedure(m_channel);
    m_isInReach = loaded.has_value();
    if (loaded)
        flags &= u8(~mustLoadFlag);
    // The user library is asked only once the board is loaded. After a failed load the result is
    // ReloadFailed and nothing is announced.
    m_result = orEvent(loaded, ReloadFailed).and_then([&] { return announceStart(m_channel, *status); });
    if (m_result && startFlagOf(shared().positions[m_channel]) == StartFlag::Advanced)
        link::setAsBehindSteps(shared().positions[m_channel].EVchamber,
                               passedChamberSteps(m_channel, status->Step));
    // A load that failed doesn't bring the line back: there mustLoadFlag stays set instead. If the
    // line wasn't due before, lineWasDue is 0 and changes nothing.
    if (loaded && !m_result) // by the user library, which may accept the line later
        flags |= lineWasDue;
    co_return {};
}

bool ChannelDownload::advance()
{
    return base::guarded(Place::LoadAndDownloadProcedure, false, [&] { return m_work.advance(); });
}

// Returns true also when the board was out of reach but the load has been put off until it is
// back. The pending start is dropped here, so this may be called only once for a start.
bool ChannelDownload::conclude()
{
    // Read first, because the next line drops the pending start that holds it.
    const bool isOfClient = pendingStart(m_channel).isOfClient;
    dropPendingStart(m_channel);
    if (m_result)
        return true;
    if (!m_isInReach && loadWhenInReach(m_channel, m_result.error().sentence))
        return true;

    // A start that will be prepared again stays silent, or each attempt would tell the same
    // refusal.
    if (!willPrepareAgain(m_channel))
        tellRefusal(m_channel, m_result.error(), isOfClient);
    return false;
}

} // namespace engine::start
