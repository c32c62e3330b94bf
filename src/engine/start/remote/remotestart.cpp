/*
 * Starts a test on one channel for a remote request, either afresh or appended to an archived
 * test. The request is a copy that is completed on its way: checkRequest settles the names,
 * advancedStartOf takes missing start values from the end of the archived file and checks the
 * first step, and startAlone selects the channel and hands over to the regular start. Negative
 * start values count as not given. The first two only read the channel's state, so their refusals
 * leave it as it was.
 */
#include "engine/start/remote/remotestart.h"

#include "engine/base/recording/procedurename.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/callbacks.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/link/polling/longwork.h"
#include "engine/link/vocabulary.h"
#include "engine/start/compiler/kinds.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/files/datafile.h"
#include "engine/start/preparation/recorder.h"
#include "engine/start/preparation/statusblocks.h"
#include "engine/start/procedures/calltree.h"
#include "engine/start/request/request.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "records/position.h"
#include "records/starttest.h"

namespace engine::start {
namespace {

using namespace records;
using base::shared;
using enum RemoteStartResult;

template<typename T>
using Answer = tl::expected<T, RemoteStartResult>;

constexpr int lastStep = 127;

// `record` may lie before the last record while `last` still describes the last one.
struct ArchivePoint {
    qint32 record = 0;
    TAdvancedStartData last{}; // what the file's last record says
};

// What stands at the end of an archived test.
struct ArchiveEnd {
    CompileTarget recorder;
    qint64 firstNumber = 0; // of the records in its last section
    chInfoType last{};
    Mode lastFlow = Mode::Idle;
};

// Errors are handed on from call to call, so the one test below covers a file that can't be opened
// as well as a missing section or record. The first record of the last section is read for its
// number alone.
std::optional<ArchiveEnd> readEnd(const QString &path)
{
    const Result<DataFile> file = DataFile::open(path);
    const Result<PlacedRecord> last = file.and_then(&DataFile::lastRecord);
    const Result<Mode> lastFlow = file.and_then(&DataFile::lastFlow);
    const Result<CompileTarget> recorder = file.and_then(recorderOf);
    const Result<dtType> first =
        file.and_then(&DataFile::lastSection).and_then([&](const FileSection &section) {
            return file->file().recordAt<dtType>(section.firstRecord());
        });
    if (!last || !first || !lastFlow || !recorder)
        return std::nullopt;
    return ArchiveEnd{*recorder, first->chInfo.Rec_Number, last->record.chInfo, *lastFlow};
}

// Nothing when the last section of the file has too few records.
std::optional<ArchivePoint> FindArchiveRecord(const QString &path, qint32 recordsBack)
{
    // The first record of the section can't be chosen: with numbers 10 to 15, going 4 back gives
    // record 11 and 5 back gives nothing. A negative `recordsBack` passes the test and means the
    // last record.
    std::optional<ArchiveEnd> end = link::whilePolling([path] { return readEnd(path); });
    if (!end || recordsBack >= qint64(end->last.Rec_Number) - end->firstNumber)
        return std::nullopt;
    end->recorder.settings = base::settings();
    return ArchivePoint{end->last.Rec_Number - std::max(recordsBack, 0),
                        advancedStartAt(end->recorder, end->last, end->lastFlow)};
}

// Nothing without the file.
std::optional<QString> ReadArchivedProcName(const QString &path)
{
    return link::whilePolling([path]() -> std::optional<QString> {
        if (!platform::fileExists(path))
            return std::nullopt;
        // A file that is there but can't be read gives an empty name and not nothing, so
        // NoArchivedFile is kept for a missing file.
        const Result<DataFile> file = DataFile::open(path);
        return withoutExtension(file.and_then(&DataFile::lastSection)
                                    .and_then([&](const FileSection &last) {
                                        return base::procedureNameIn(file->file(), last.header);
                                    })
                                    .value_or(QString()));
    });
}

// Changes `start` as it goes, and the order counts: when appending, the archived name first
// becomes the test name, so the test for a plain name covers it before it is used in a path. A
// negative step passes, as it can still be filled in; 0 and numbers above 127 are refused.
Answer<void> checkRequest(RemoteStart &start)
{
    const bool appends = start.options & RemoteStart::AppendToArchived;
    if (!shared().positions.has(start.channel))
        return tl::unexpected(NoSuchChannel);
    // Relies on the order of ChannelState: whatever comes after Selected counts as busy.
    if (shared().positions[start.channel].Stat > ChannelState::Selected
        || base::isUnderMaintenance(start.channel))
        return tl::unexpected(ChannelBusy);
    if (!appends && (start.options & (RemoteStart::ArchivedProcedure | RemoteStart::AddShelfTime)))
        return tl::unexpected(OptionNeedsArchive);
    if (appends)
        start.testName = start.archivedName;
    if (!platform::isPlainFileName(start.testName))
        return tl::unexpected(NoProcedure);
    if (start.options & RemoteStart::ArchivedProcedure) {
        const std::optional<QString> procedure = ReadArchivedProcName(inArchive(start.archivedName));
        if (!procedure)
            return tl::unexpected(NoArchivedFile);
        start.procedure = *procedure;
    }
    // The request names its procedure without the extension, and ReadArchivedProcName cuts it off
    // as well.
    start.procedure += procedureExtension;
    if (!platform::isPlainFileName(start.procedure)
        || !platform::fileExists(inProcedureFolder(start.procedure)))
        return tl::unexpected(NoProcedure);
    if (start.step == 0 || start.step > lastStep)
        return tl::unexpected(StepOutOfRange);
    return {};
}

// Zero is a value of its own and is kept. The archived loops are counted from 1, so loops[0] is
// filled from Loops[1].
void fillInFromArchive(RemoteStart &start, const TAdvancedStartData &archived)
{
    const auto fillIn = []<typename T>(T &value, auto fallback) { value = value < 0 ? T(fallback) : value; };
    fillIn(start.testTime, archived.TestTime);
    fillIn(start.stepTime, archived.StepTime);
    fillIn(start.step, archived.Step);
    fillIn(start.cycle, archived.Cycle);
    fillIn(start.capacity, archived.Capacity);
    fillIn(start.energy, archived.Energy);
    for (std::size_t index = 0; index < start.loops.size(); ++index)
        fillIn(start.loops[index], archived.Loops[index + 1]);
}

// Decides by exclusion: a kind that isn't listed here is allowed as the first step.
bool canBeginIn(int kind)
{
    using namespace StepKind;
    return !isDo(kind) && !isLoop(kind) && !isPulse(kind)
           && !link::isOneOf(kind, AdvanceCycle, Pause, GsmDischarge, End, ExternalCharge, ExternalDischarge,
                             Scan, Subroutine, Analyzer, Impedance, SetSmb, GetSmb, BoardWaveform, Waveform,
                             ChargeFunction, DischargeFunction, ChargeImpedance, SmbCharge);
}

// Steps begin at row 1, so a step that wasn't given becomes 1. An unreadable procedure gets the
// same answer as a step past its end.
Answer<StepParam> firstStep(const RemoteStart &start)
{
    const Result<ProcedureFile> procedure = readProcedureFile(inProcedureFolder(start.procedure));
    const int number = std::max<int>(start.step, 1);
    if (!procedure || number >= std::ssize(procedure->rows) || isBlank(procedure->rows[number].SType))
        return tl::unexpected(NoSuchStep);
    if (!canBeginIn(stepKindOf(procedure->rows[number])))
        return tl::unexpected(StepNotAllowed);
    return procedure->rows[number];
}

// 'A' gives 0 and '1' gives 1, while other characters that aren't digits count as the full range,
// 4.
u8 rangeOf(const StepParam &step)
{
    constexpr u8 automatic = 0, fullRange = 4;
    return step.Range == 'A' ? automatic : QChar(step.Range).isDigit() ? u8(step.Range - '0') : fullRange;
}

Answer<TAdvancedStartData> advancedStartOf(RemoteStart &start)
{
    const bool appends = start.options & RemoteStart::AppendToArchived;
    // A test that isn't appended gets an empty point, so having none means that the archive didn't
    // yield the record.
    const std::optional<ArchivePoint> archived =
        appends ? FindArchiveRecord(inArchive(start.archivedName), start.recordsBack) : ArchivePoint{};
    if (appends && archived)
        fillInFromArchive(start, archived->last);
    // Without an archived record nothing tells which step is meant. If the request gave one, it is
    // checked first, and its fault goes before TooFewRecords.
    if (!archived && start.step < 0)
        return tl::unexpected(TooFewRecords);
    const Answer<StepParam> step = firstStep(start);
    if (!step || !archived)
        return tl::unexpected(step ? TooFewRecords : step.error());

    // What is still negative by now came from neither the request nor the archive. It becomes 0,
    // or 1 for the step.
    const auto loop = [&](int index) { return std::max(start.loops[index], 0); };
    return TAdvancedStartData{.AdvStart = wordTrue,
                              .AdvChannel = i16(start.channel),
                              .AppendToArchive = wordBool(appends),
                              .TestTime = std::max(start.testTime, 0.0f),
                              .StepTime = std::max(start.stepTime, 0.0f),
                              .Step = std::max<i16>(start.step, 1),
                              .Cycle = std::max(start.cycle, 0),
                              .Loops = {0, loop(0), loop(1), loop(2), loop(3)},
                              .Capacity = std::max(start.capacity, 0.0f),
                              .Energy = std::max(start.energy, 0.0f),
                              .Range = rangeOf(*step),
                              .StepTypeIndex = u8(std::max(stepKindOf(*step), 0)),
                              .SelectedRecord = archived->record,
                              .AddShelfTime = wordBool(start.options & RemoteStart::AddShelfTime)};
}

RemoteStartResult startAlone(const RemoteStart &start, const TAdvancedStartData &advanced)
{
    const VBPositionData &position = shared().positions[start.channel];
    // Copied before deselectChannels, because `position` refers to shared state that the following
    // calls may change. A start that isn't accepted puts this state back.
    const ChannelState before = position.Stat;
    base::deselectChannels();
    base::publishState(start.channel, ChannelState::Selected, base::Stored::Later);
    // Comes before the new data is written, so that the clearing can't wipe it.
    base::frontEnd().ClearAdvancedStartDataVB();
    *shared().advancedStart = advanced;

    const StartResult result = StartTestOnChannels({.TestComment = start.comment,
                                                    .CANpos = position.CANpos - 1,
                                                    .ChamberNum = start.chamber,
                                                    .Crate = start.Crate,
                                                    .PName = start.procedure,
                                                    .TName = start.testName});
    if (result != StartResult::Accepted)
        base::publishState(start.channel, before);
    // Converted by number, so a value of StartResult has to mean the same in RemoteStartResult.
    return RemoteStartResult(result);
}

} // namespace

RemoteStartResult StartTestFromRemote(RemoteStart start)
{
    // Trimmed before the checks, so that the names tested are the ones that go into the paths.
    for (QString *name : {&start.testName, &start.procedure, &start.archivedName})
        *name = platform::trim(*name);
    const Answer<TAdvancedStartData> advanced =
        checkRequest(start).and_then([&] { return advancedStartOf(start); });
    return advanced ? startAlone(start, *advanced) : advanced.error();
}

} // namespace engine::start
