/*
 * Writes each channel's data points to the data file of its test, and keeps them in memory while
 * that file can't take them. A new point first lets the older held ones go out, then finds and
 * opens the file and is appended or put over the last point; if opening or writing fails, it joins
 * the held ones. A periodic pass tries held points again, syncs written files and closes idle
 * ones. All this shares one slot per channel, for which InitDataFileSlots must run before points
 * are written, and one byte count that limits what all channels hold together.
 */
#include "engine/base/recording/datafiles.h"

#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/neighbours/link.h"
#include "engine/base/recording/heldpoints.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/configstores.h"
#include "engine/base/stores/disksync.h"
#include "engine/base/stores/positions.h"
#include "engine/base/stores/runningsteps.h"
#include "engine/base/timing/clocks.h"
#include "engine/base/timing/profiling.h"
#include "platform/files/fileidentity.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/channelstate.h"
#include "records/layouts.h"
#include "records/position.h"
#include "records/positionflags.h"
#include "records/suspending.h"

namespace engine::base {
namespace {

using platform::File;

constexpr int writerPlace = 260;
constexpr int pointNotWrittenEvent = 103;
constexpr int outageEndedEvent = 105;
constexpr int slowWriteEvent = 218;
constexpr int diskStalledEvent = 221;
// Counted in ticks of platform::counter(), unlike the limits in ms and µs below: 20 times the
// frequency is 20 seconds.
constexpr qint64 flushInterval = 20 * platform::counterFrequency;
constexpr qint64 idleTime = 100 * platform::counterFrequency;
constexpr quint64 manageBudgetMs = 500;
constexpr qint64 slowWriteUs = 500'000;
constexpr qint64 stalledDiskUs = 60'000'000;
constexpr qint64 outageReportInterval = 60 * platform::counterFrequency;

enum ProfileSlot { Managing = 16, Writing = 52, FlushingAll = 80, ClosingAll, FlushingOne, ClosingOne };

struct Outage {
    int type, code;         // of its event
    int heldMegabytes = 64; // up to which its points wait in the memory that all channels share
    // Compares all three fields. A file that is away and one that was never found share type and
    // code, and differ only in their 48 and 0 megabytes.
    bool operator==(const Outage &) const = default;
};
// A file may be away for weeks, and must leave room for all channels whose disk is out of reach for a minute.
constexpr Outage cannotOpen{1, 20}, fileIsAway{1, 21, 48}, noFile{1, 21, 0}, cannotWrite{0, 103};

// What is known of a channel's file beyond its handle. writtenPath and written outlive a close,
// since a file that was moved or renamed is recognized by them.
struct Slot : TDataFileSlot {
    QString writtenPath;
    std::optional<platform::FileIdentity> written;
    std::optional<Outage> outage;
    bool isOutageTold = false;
    bool syncFails = false;
    HeldPoints held;
    std::vector<HeldPoints> formerLines; // of a regime that has gone on without their files
    // The newest point reached neither the file nor the memory. A point meant to replace it is
    // then appended, or it would overwrite an older one.
    bool lastPointIsLost = false;
};

struct DataFiles {
    Array<Slot> table;
    RecordAssembler assembler;
    // The sum over held and formerLines of all slots. hold adds to it and settle takes off; a
    // change that bypassed them would report the end of an outage too early or not at all.
    qint64 heldBytes = 0;
    qint64 lostPoints = 0; // in the outage that is going on
    qint64 lastOutageReport = TDataFileSlot::never;
};

constinit UnitOf<DataFiles> state;

// In the order in which write takes its stamps, because checkWriteTime measures each phase from
// the one before it.
enum Phase { Begun, Assembled, Located, Found, Opened, Positioned, Written, Closed, PhaseCount };
using Stamps = std::array<qint64, PhaseCount>; // µs

bool holdsFiles()
{
    return settings().SystemType == 0;
}

qint32 boardOf(int channel)
{
    return shared().extParams[channel].BrdNr;
}

// The event parameters have 32 bits. Anything above 2,147,483,647 µs, nearly 36 minutes, is given
// as that value instead of turning negative.
qint32 asParameter(qint64 microseconds)
{
    return qint32(std::min<qint64>(microseconds, std::numeric_limits<qint32>::max()));
}

void checkForStall(int channel, qint64 microseconds)
{
    if (microseconds > stalledDiskUs)
        ReportSysEvent({.SysEventID = diskStalledEvent,
                        .P1 = asParameter(microseconds),
                        .Brd = boardOf(channel),
                        .Chan = channel});
}

// A write of less than half a second leaves no event. A total of 750,000 µs is told as 750.0 ms
// and split into T1 to T7, each the time since the stamp before; T1 includes the writing of points
// held earlier.
void checkWriteTime(int channel, const Stamps &stamps, int dataType)
{
    const qint64 total = stamps[Closed] - stamps[Begun];
    if (total < slowWriteUs)
        return;
    checkForStall(channel, total);

    const auto inMs = [](qint64 us) { return platform::formatFixed(double(us) / 1000, 1) + " ms"; };
    QString details = "Tot time: " + inMs(total);
    for (int phase = Assembled; phase < PhaseCount; ++phase)
        details += QString("; T%1: ").arg(phase) + inMs(stamps[phase] - stamps[phase - 1]);
    ReportSysEvent({.SysEventID = slowWriteEvent,
                    .P1 = asParameter(total),
                    .P2 = asParameter(stamps[Written] - stamps[Positioned]),
                    .P3 = asParameter(stamps[Closed] - stamps[Written]),
                    .Brd = boardOf(channel),
                    .Chan = channel,
                    .WinErrorStr = details + QString("; DataType: %1").arg(dataType)});
}

void report(int channel, Outage outage, const QString &sentence)
{
    ReportSysEvent({.SysEventType = outage.type,
                    .SysEventID = outage.code,
                    .Brd = boardOf(channel),
                    .Chan = channel,
                    .WinErrorStr = sentence});
}

QString adviceFor(Outage outage)
{
    if (outage == noFile)
        return "They are lost until the file is back in its folder.";
    const QString remedy = outage == fileIsAway ? "Put the file back into its folder, under its name"
                                                : "Make room on the disk, or connect it again";
    return QString(
               "The tests go on, and their data points wait in memory, which takes %1 MB of them. %2: they "
               "are then written by themselves.%3")
        .arg(QString::number(outage.heldMegabytes), remedy,
             outage == cannotWrite ? " On a full disk the tests are soon suspended, but not again before "
                                     "there was room: resume them only then."
                                   : "");
}

// A full disk hits every channel at once, and events feed the events-per-hour shutdown. The log may lie on
// the same disk, so the operator is told directly.
void beginOutage(int channel, Outage outage, const QString &sentence)
{
    Slot &slot = state->table[channel];
    // Every further point that fails comes here again, and must stay silent while the cause is the
    // same.
    if (slot.outage == outage)
        return;
    // Asked before this slot takes on the outage, so that it can't find itself. The first channel
    // tells the operator; those that follow stay untold until reportSpread gathers them.
    slot.isOutageTold = std::ranges::none_of(state->table, [&](const Slot &s) { return s.outage == outage; });
    slot.outage = outage;
    if (!slot.isOutageTold)
        return;
    // Puts off the collective event by a full interval, in which more channels can join it.
    state->lastOutageReport = platform::counter();
    report(channel, outage, sentence);
    ShowSafeMessage(QString("The data points of channel %1 are not being written. %2\n%3\n"
                            "If it lasts, the system event log names the other channels that are affected.")
                        .arg(base::shownNumber(channel))
                        .arg(sentence, adviceFor(outage)));
}

// The channels that an outage has reached since it was told, all in one event.
void reportSpread(Outage outage, qint64 now)
{
    QStringList channels;
    for (int channel = 0; channel < state->table.count(); ++channel) {
        Slot &slot = state->table[channel];
        // The exchange runs only for a slot that has this outage, and marks it while it is being
        // listed, so that the next event doesn't name the channel again.
        if (slot.outage == outage && !std::exchange(slot.isOutageTold, true))
            channels << QString::number(base::shownNumber(channel));
    }
    if (channels.isEmpty())
        return;
    state->lastOutageReport = now;
    ReportSysEvent(
        {.SysEventType = outage.type,
         .SysEventID = outage.code,
         .WinErrorStr = "Nor are the data points written of channel " + channels.join(", ") + u'.'});
}

// A file that is out of reach with its whole folder, as on a disk that was unplugged, is not gone: it comes
// back.
bool isGone(const QString &path)
{
    return platform::isMissing(path) && platform::folderExists(platform::folderOf(path));
}

// Finds the channel's file. It is sought only when it has left its last place: a folder search for each point
// would be slow.
bool locate(int channel, Slot &slot)
{
    // A path whose folder is out of reach is kept, since isGone is false for it: a search there
    // would find nothing and lose the path.
    if (slot.FilePath.isEmpty() || isGone(slot.FilePath))
        slot.FilePath = findActiveDataFile(channel);
    return !slot.FilePath.isEmpty();
}

QString pathOfTest(int channel)
{
    const QString name = platform::trimmedText(shared().positions[channel].DataFileName);
    return name.isEmpty() ? QString() : activeDataFolder(channel) + u'\\' + name;
}

// A missing file still belongs to its test: somebody may have dragged it away, and will put it back. A regime
// archives the file of its last line before the next one is loaded.
bool belongsToTest(int channel, const QString &path)
{
    const records::VBPositionData &position = shared().positions[channel];
    // While a regime's next line is due, the position still names the file of the line before,
    // which has been archived and won't come back.
    return position.HdrPtr != 0 && position.Stat != records::ChannelState::Reset && !isLineDue(position)
           && path == pathOfTest(channel);
}

// The path of a file that is missing and will come back; empty behind an archiving. With its disk out of
// reach, a file that was closed meanwhile is known by its name alone.
QString awaitedPath(int channel)
{
    const QString path = pathOfTest(channel);
    const bool isAwaited = belongsToTest(channel, path) || !platform::folderExists(activeDataFolder(channel));
    return isAwaited ? path : QString();
}

// Finds a file that somebody has renamed, and gives it its name again.
void giveNameBack(const Slot &slot)
{
    const QString folder = platform::folderOf(slot.writtenPath);
    // Once the file was closed, a new one of another channel could pass for it.
    const QString mask = slot.Handle ? "*" : "*" + platform::extensionOf(slot.writtenPath);
    for (const QString &name : platform::findFiles(folder, mask)) {
        const QString path = folder + u'\\' + name;
        // The identity decides and not the name, so a file that merely looks alike is left alone.
        // A rename that fails needs no message here: the file then can't be opened under its path,
        // which begins an outage.
        if (slot.written && platform::identityOf(path) == slot.written) {
            std::ignore = platform::moveFile(path, slot.writtenPath);
            return;
        }
    }
}

// Chooses the path for the next point. Points that are held bind it to their own file, so that one
// queue never spans two. A file that was written before is awaited at its path even while it is
// missing, because a search could turn up a different one. Only a file that isn't known yet is
// searched for. The result is empty when there is none to find or to await.
QString preparePathForPoint(int channel, Slot &slot)
{
    if (!slot.held.isEmpty())
        return slot.held.filePath();
    const QString awaited = awaitedPath(channel);
    const bool isKnown = !awaited.isEmpty() && slot.writtenPath == awaited;
    if (isKnown && isGone(awaited))
        giveNameBack(slot);
    return !isKnown && locate(channel, slot) ? slot.FilePath : awaited;
}

void reportMissingFile(int channel)
{
    // A channel that isn't active may well be without a file, and gives no alarm.
    if (shared().positions[channel].Stat == records::ChannelState::Active)
        beginOutage(channel, noFile,
                    QString("There is no file \"*.%1\" in \"%2\".")
                        .arg(FormatChannelNumber(channel), activeDataFolder(channel)));
}

// Returns the file's size.
std::optional<qint64> open(int channel, Slot &slot)
{
    const auto size = File::open(slot.FilePath, File::Mode::Update).and_then([&](File file) {
        slot.writtenPath = slot.FilePath;
        slot.written = platform::identityOf(slot.FilePath);
        slot.Handle = std::make_shared<File>(std::move(file));
        return slot.Handle->size();
    });
    if (size)
        return *size;
    // The handle is stored before the size is read. If that reading fails, the slot would
    // otherwise keep a file that counts as not opened.
    slot.Handle.reset();
    beginOutage(channel, isGone(slot.FilePath) ? fileIsAway : cannotOpen, size.error());
    return std::nullopt;
}

void copyRawReply(const Slot &slot)
{
    (void)platform::appendToFile(systemFile(u"active\\RawLog\\RawLog_") + platform::fileNameOf(slot.FilePath),
                                 platform::bytesOf(neighbours::link().GetLastReplyBlock()));
}

// Keeps the records for later, or drops them when the memory that all channels share is used up.
// The slot's FilePath must be set, since the points will be written there and nowhere else.
void hold(Slot &slot, QByteArrayView records, std::size_t points, bool replacesLast)
{
    constexpr qint64 megabyte = 1024 * 1024;
    // For a file that is away the limit is 48 MB, or 50,331,648 bytes: records that would bring
    // heldBytes one byte above that are dropped. Without an outage in the slot, the 64 MB of
    // cannotWrite apply.
    slot.lastPointIsLost =
        state->heldBytes + records.size() > slot.outage.value_or(cannotWrite).heldMegabytes * megabyte;
    if (slot.lastPointIsLost) {
        state->lostPoints += qint64(points);
    } else if (!records.isEmpty()) {
        slot.held.add(slot.FilePath, records, replacesLast);
        state->heldBytes += records.size();
    }
}

// Reports the end once for all channels, when the last of them has caught up.
void reportEndOfOutage()
{
    // Taken and zeroed in one step, so that the next outage counts from nothing.
    const qint64 lost = std::exchange(state->lostPoints, 0);
    ReportSysEvent({.SysEventID = outageEndedEvent, .P1 = asParameter(lost)});
    if (lost > 0)
        ShowSafeMessage(
            QString("The data files are being written again. %1 data points were lost.").arg(lost));
}

// Takes bytes that have left the memory off the shared count. Zero means that nothing has moved,
// as when a retry failed, and must not be reported as an end.
void settle(qint64 bytes)
{
    state->heldBytes -= bytes;
    if (bytes > 0 && state->heldBytes == 0)
        reportEndOfOutage();
}

Result<void> writeOut(HeldPoints &points, records::FilePointer header)
{
    const qint64 before = points.bytes();
    const Result<void> written = File::open(points.filePath(), File::Mode::Update).and_then([&](File file) {
        return points.writeTo(file, header);
    });
    // The difference is settled even after a failure, since part of the points may have been
    // written before it.
    settle(before - points.bytes());
    return written;
}

// The size is read before discard empties the points, and the loss is counted before settle, which
// may report the end of the outage together with that count.
void giveUp(HeldPoints &points)
{
    const qint64 bytes = points.bytes();
    state->lostPoints += points.discard();
    settle(bytes);
}

// Writes the points that were held into the file that they were meant for and no other: the channel may have
// another test by now.
Result<void> catchUp(int channel)
{
    Slot &slot = state->table[channel];
    // An outage isn't ended here: with nothing to write, nothing has shown that the file takes
    // points again.
    if (slot.held.isEmpty())
        return {};
    Result<void> outcome;
    // Only a file that is gone and that the test no longer claims ends the waiting. On a disk that
    // is out of reach it isn't gone, so the write is tried, fails, and leaves the points where
    // they are.
    if (!isGone(slot.held.filePath()) || belongsToTest(channel, slot.held.filePath())) {
        outcome = writeOut(slot.held, shared().positions[channel].HdrPtr);
        slot.LastWriteStamp = platform::counter();
    } else {
        // The next point goes into another file, where the last one isn't the point that it would
        // repeat.
        slot.lastPointIsLost = true;
        if (isLineDue(shared().positions[channel]))
            slot.formerLines.push_back(std::exchange(slot.held, {}));
        else
            giveUp(slot.held);
    }
    // This also applies to points that were given up or moved to formerLines. The slot then owes
    // nothing, and its next failure is told as a new outage.
    if (outcome)
        slot.outage.reset();
    return outcome;
}

// Tries the files of earlier regime lines. One that is away is waited for until the channel is
// reset, and then its points are given up. What a failed write leaves behind stays in the list for
// the next pass.
void catchUpFormerLines(int channel)
{
    std::erase_if(state->table[channel].formerLines, [&](HeldPoints &points) {
        const bool isAway = isGone(points.filePath());
        if (isAway && shared().positions[channel].Stat != records::ChannelState::Reset)
            return false;
        if (isAway || belongsToTest(channel, points.filePath())) // the regime has gone back to that line
            giveUp(points);
        else
            std::ignore = writeOut(points, 0);
        return points.isEmpty();
    });
}

// Returns the size that the file had before these points, even if they could only be held, or 0
// when that isn't known.
qint64 write(int channel, std::span<const records::dtType> points, const DataExtension &extension,
             bool replaceLast)
{
    const ProfileBracket bracket(Writing);
    Stamps stamps{PerfCounterUs()};
    Slot &slot = state->table[channel];
    const QByteArrayView records = state->assembler.assemble(points, extension);
    // Older points go first, or the file would have them behind the new ones.
    const bool isBehind = !catchUp(channel);
    // Must follow catchUp, which can set lastPointIsLost when it gives up the points that were
    // waiting.
    const bool replaces = replaceLast && !points.empty() && !slot.lastPointIsLost;
    stamps[Assembled] = PerfCounterUs();

    // An open file can be archived or deleted, and the points would follow it there.
    std::optional<qint64> size = slot.Handle ? slot.Handle->sizeIfStillAtPath() : std::nullopt;
    if (!size) {
        slot.FilePath = preparePathForPoint(channel, slot);
        slot.Handle.reset();
        if (slot.FilePath.isEmpty()) {
            reportMissingFile(channel);
            slot.lastPointIsLost = true;
            return 0;
        }
    }
    // Both phases end together here, so T3 is zero in the details of a slow write.
    stamps[Located] = stamps[Found] = PerfCounterUs();
    // While older points wait, the new ones queue behind them even if the file is open, and no
    // opening is tried. Otherwise a file of unknown size is opened first.
    if (isBehind || (!size && !(size = open(channel, slot)))) {
        hold(slot, records, points.size(), replaces);
        return size.value_or(0);
    }
    stamps[Opened] = PerfCounterUs();

    // With a file of 5,000 bytes, new points are written from offset 5,000 on, while a replacing
    // one starts where the last point in the file does.
    const qint64 offset =
        replaces ? lastDataPointOffset(*slot.Handle, *size, shared().positions[channel].HdrPtr) : *size;
    stamps[Positioned] = PerfCounterUs();
    const Result<void> written = writeRecords(*slot.Handle, records, offset, *size);
    stamps[Written] = PerfCounterUs();
    slot.LastWriteStamp = platform::counter();
    // Elsewhere than on system type 0, the file is opened and closed again for every write.
    if (!holdsFiles())
        slot.Handle.reset();
    stamps[Closed] = PerfCounterUs();

    if (written) {
        slot.outage.reset();
        slot.lastPointIsLost = false;
    } else {
        beginOutage(channel, cannotWrite, written.error());
        // The outage has to be set before this call, as its limit decides whether the points still
        // fit.
        hold(slot, records, points.size(), replaces);
    }
    checkWriteTime(channel, stamps, extension.DataType);
    if (shared().debugSwitches->LogRawData)
        copyRawReply(slot);
    return *size;
}

void flush(int channel, qint64 now)
{
    Slot &slot = state->table[channel];
    if (!slot.Handle)
        return;
    const ProfileBracket bracket(FlushingOne);
    // Stamped when the sync is ordered and not when it is done, so that the periodic pass doesn't
    // order another one meanwhile.
    slot.LastFlushStamp = now;
    syncLater(slot.Handle, channel);
}

void close(int channel)
{
    Slot &slot = state->table[channel];
    // Forgotten even if no file is open, so that the next point or query looks for the file anew.
    slot.FilePath.clear();
    if (!slot.Handle)
        return;
    const ProfileBracket bracket(ClosingOne);
    const qint64 start = PerfCounterUs();
    // Giving up the handle can close the file, which may block on a disk that hangs. That is why
    // the time is taken around it.
    slot.Handle.reset();
    checkForStall(channel, PerfCounterUs() - start);
}

void checkFinishedSyncs()
{
    for (const FinishedSync &sync : takeFinishedSyncs()) {
        // A sync finishes some time after it was ordered, and by then the table may have a
        // different size.
        if (!state->table.has(sync.channel))
            continue;
        checkForStall(sync.channel, sync.microseconds);
        // Asked before this result is entered. While any channel's sync still fails, further
        // failures add no event; after all have succeeded, the next one is told again.
        const bool isNews = std::ranges::none_of(state->table, &Slot::syncFails);
        state->table[sync.channel].syncFails = !sync.outcome;
        if (!sync.outcome && isNews)
            report(sync.channel, cannotWrite, sync.outcome.error());
    }
}

// Mends a write to the channel's file that was cut short. Returns whether there was one.
Result<bool> mendFileOf(int channel)
{
    const QString path = findActiveDataFile(channel);
    if (path.isEmpty())
        return false;
    return File::open(path, File::Mode::Update).and_then([&](File file) {
        return mendInterruptedWrite(file, shared().positions[channel].HdrPtr);
    });
}

void flushOrClose(int channel, int mode)
{
    // Held points get their chance before the file is synced or closed. If they still can't be
    // written, the outage stays, because its limit governs their memory.
    const bool isBehind = !catchUp(channel);
    if (mode == flushDataFile) {
        flush(channel, platform::counter());
    } else {
        close(channel);
        if (!isBehind)
            state->table[channel].outage.reset(); // what comes next may be another test
    }
}

} // namespace

Unit &dataFilesUnit()
{
    return state;
}

// Drops all slots with their handles and held points and sets the counts back, so points that
// should survive have to be written before.
void InitDataFileSlots()
{
    *state = {};
    state->table.assign(std::size_t(channelCount()), {});
}

// Reports all mended files in one event: a power cut can hit every channel. A file out of reach is reported
// with its next point.
void mendInterruptedWrites()
{
    QStringList mended;
    for (int channel = 0; channel < channelCount(); ++channel) {
        // A file that couldn't be opened or mended counts as not mended, and doesn't keep the
        // others from their turn.
        if (mendFileOf(channel).value_or(false))
            mended << QString::number(base::shownNumber(channel));
    }
    if (mended.isEmpty())
        return;
    ReportSysEvent({.SysEventID = cannotWrite.code,
                    .WinErrorStr = "The rest of an interrupted write was cut off the data file of channel "
                                   + mended.join(", ") + u'.'});
}

const TDataFileSlot &dataFileSlot(int channel)
{
    return state->table[channel];
}

// Exceptions must end here, since one that left a noexcept function would end the program. The 0
// that is then returned also stands for a file of unknown size, so it doesn't prove a failure.
qint64 WriteDataRecord(int channel, std::span<const records::dtType> points, const DataExtension &extension,
                       bool ReplaceLast) noexcept
{
    try {
        return write(channel, points, extension, ReplaceLast);
    } catch (const std::exception &error) {
        reportFailure(writerPlace, error.what(), channel);
        ReportSysEvent({.SysEventID = pointNotWrittenEvent, .Chan = channel, .WinErrorStr = error.what()});
        return 0;
    }
}

qint64 WriteStatusDataRecord(int channel, const records::VBchInfoType &status, platform::DateTime time,
                             const DataExtension &extension, bool ReplaceLast) noexcept
{
    records::dtType point{.dt = time};
    PackStatusRecord(status, point.chInfo);
    return WriteDataRecord(channel, {&point, 1}, extension, ReplaceLast);
}

Result<void> writeHeldPoints(int channel)
{
    // A failure here isn't part of the result, which speaks only of the current file. Whether
    // points of former lines still wait is told by holdsDataPoints.
    catchUpFormerLines(channel);
    return catchUp(channel).map_error([&](const QString &sentence) {
        return QString("Data points of channel %1 are still waiting to be written. ")
                   .arg(base::shownNumber(channel))
               + sentence;
    });
}

bool holdsDataPoints(int channel)
{
    const Slot &slot = state->table[channel];
    return !slot.held.isEmpty() || !slot.formerLines.empty();
}

bool hasActiveDataFile(int channel)
{
    Slot &slot = state->table[channel];
    // A path that is already known is believed without asking the disk. Only without one, and with
    // no points held, is the file searched for.
    return !slot.FilePath.isEmpty() || !slot.held.isEmpty() || locate(channel, slot);
}

Result<std::optional<File>> openActiveDataFile(int channel)
{
    const QString path = findActiveDataFile(channel);
    if (path.isEmpty())
        return std::nullopt;
    // Writes the held points where possible and gives up the writer's handle, so that the reader
    // gets the file as complete as it can be. An empty optional means that there is no file, an
    // error that it can't be opened.
    FlushCloseDataFile(qint16(channel), closeDataFile);
    return File::open(path, File::Mode::Read);
}

// Leaves the writer's handle and the held points alone, so the newest points may be missing from
// what is read.
Result<std::optional<File>> lookIntoActiveDataFile(int channel)
{
    Slot &slot = state->table[channel];
    if (!locate(channel, slot))
        return std::nullopt;
    return File::open(slot.FilePath, File::Mode::Read);
}

void manageDataFilesAt(qint64 now)
{
    const ProfileBracket bracket(Managing);
    const quint64 start = GetTickCount64ms();
    checkFinishedSyncs();
    if (state->lastOutageReport < now - outageReportInterval) {
        // All four kinds are gone through in one pass, even after the first has renewed
        // lastOutageReport; otherwise the others would wait another minute.
        for (const Outage outage : {cannotOpen, fileIsAway, noFile, cannotWrite})
            reportSpread(outage, now);
    }
    for (int channel = 0; channel < state->table.count(); ++channel) {
        const Slot &slot = state->table[channel];
        (void)catchUp(channel);
        catchUpFormerLines(channel);
        if (!slot.Handle)
            continue;
        // A file synced at second 5 and written at second 12 is synced again once second 25 has
        // passed. Without a write since the last sync there is nothing to do.
        if (slot.LastFlushStamp < slot.LastWriteStamp && slot.LastFlushStamp < now - flushInterval)
            flush(channel, now);
        if (slot.LastWriteStamp < now - idleTime)
            close(channel);
        // Bounds the time that slow disks can take from the caller. The remaining channels wait
        // for a later call.
        if (GetTickCount64ms() - start > manageBudgetMs)
            break;
    }
}

extern "C" void ManageDataFiles()
{
    guarded(writerPlace, [] {
        manageDataFilesAt(platform::counter());
        storeMissedGlobalFlags();
    });
    storeChangedExtensions();
    storeChangedRunningSteps();
}

extern "C" void FlushCloseDataFile(qint16 channel, qint16 mode)
{
    // An unknown mode must be refused here, because flushOrClose takes everything but a flush for
    // a close.
    if (mode != flushDataFile && mode != closeDataFile)
        return;
    guarded(writerPlace, [&] {
        // A negative number stands for all channels; one beyond the table is ignored.
        if (channel < 0) {
            const ProfileBracket bracket(mode == flushDataFile ? FlushingAll : ClosingAll);
            for (int each = 0; each < state->table.count(); ++each)
                flushOrClose(each, mode);
        } else if (state->table.has(channel)) {
            flushOrClose(channel, mode);
        }
    });
}

} // namespace engine::base
