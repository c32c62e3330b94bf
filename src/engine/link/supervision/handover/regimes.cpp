/*
 * Takes a channel from the end of one regime line to the start of the next. The channel's list on
 * disk, or a jump in the last step's note, gives the next line; when there is none, the regime
 * ends and the chamber is released. Otherwise the new line number is stored as due before the old
 * test is archived, so a later run of the program can take up the same line. The position is then
 * cleared, the new test started and the old settings laid over the result. Copies of the position
 * and its extension, taken before each change, undo a failed attempt.
 */
#include "engine/link/supervision/handover/regimes.h"

#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/start.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/state/callbacks.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/polling/longwork.h"
#include "engine/link/supervision/chambers.h"
#include "engine/link/supervision/channelstate.h"
#include "engine/link/supervision/handover/waitingsteps.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/frame.h"
#include "formats/filenames.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/positionflags.h"
#include "records/startkind.h"
#include "records/starttest.h"
#include "records/suspending.h"

namespace engine::link {
namespace {

using base::shared;
using formats::procedureExtension;
using records::ChannelState;
using records::VBPositionData;
using records::VBPositionDataExt;

constexpr int regimePlace = 875;
constexpr int channelArchivedEvent = 5;
constexpr int notArchivedEvent = 546;

struct NextLine {
    int number = 0; // from 1
    QString procedure;
    QString entryFile; // the procedure's copy, made when the regime began
    QString dataName;
};

// Pads with zeros and never cuts: digits(7, 3) gives "007", digits(1234, 3) gives "1234".
QString digits(int number, int count)
{
    return QString::number(number).rightJustified(count, u'0');
}

QString regimeFile(const QString &name)
{
    return base::systemFile(u"Active\\RegimeFiles\\") + name;
}

// The last step's note can say "[REGIME GOTO n]" or "[REGIME TERMINATE]". Returns nothing when the regime is
// to end.
std::optional<int> nextLineNumber(int channel)
{
    // RegimePos is then the line to start, as moveOn stored it. Adding 1 once more would skip a
    // line.
    if (isLineDue(shared().positions[channel])) // since before the program ended
        return shared().positions[channel].RegimePos;
    constexpr QLatin1String terminate("[REGIME TERMINATE]"), jump("[REGIME GOTO");
    // Upper case and the joining of double blanks let the note be typed loosely.
    const QString note = platform::trim(currentStepRow(channel).Listing).toUpper().replace("  ", " ");
    if (note.startsWith(terminate))
        return std::nullopt;
    if (const QString rest = note.mid(jump.size() + 1, 10); note.startsWith(jump) && rest.contains(u']')) {
        if (const int line = platform::parseInt(rest.section(u']', 0, 0)).value_or(0); line > 0)
            return line;
    }
    return shared().positions[channel].RegimePos + 1;
}

// Returns nothing when the regime is to end. Fails when its list can't be read, which says nothing of its
// lines.
Result<std::optional<NextLine>> findNextLine(int channel)
{
    const std::optional<int> number = nextLineNumber(channel);
    if (!number)
        return std::nullopt;
    // The data file of a later line carries a suffix such as "_001", while the list keeps the
    // plain name for the whole regime.
    const QString base = base::withoutLineNumber(
        platform::baseNameOf(platform::trimmedText(shared().positions[channel].DataFileName)));
    const QString channelDigits = digits(channel + 1, hasWideBoards() ? 4 : 3);
    return platform::readLines(regimeFile(base + ".QRF." + channelDigits))
        .map([&](const QStringList &lines) -> std::optional<NextLine> {
            // The list counts from 0, the regime from 1. A number past the last line yields an
            // empty text here, so it ends the regime just as a blank line does.
            const QString line = platform::trim(lines.value(*number - 1));
            if (line.isEmpty())
                return std::nullopt;
            return NextLine{.number = *number,
                            .procedure = line.endsWith(procedureExtension) ? line : line + procedureExtension,
                            .entryFile = base + u'.' + digits(*number, 4) + u'.' + channelDigits,
                            .dataName = base + u'_' + digits(*number - 1, 3)};
        });
}

// RegimePos and the old data file stay untouched, so a later attempt looks for the same line.
void waitForList(int channel, const QString &reason)
{
    const QString sentence =
        QString("The regime on channel %1 waits, because its list cannot be read. See to "
                "the cause, then resume the channel. %2")
            .arg(QString::number(base::shownNumber(channel)), reason);
    base::publishState(channel, ChannelState::Problem);
    base::ShowSafeMessage(sentence);
}

// Stops the channel before its files are moved. False means only that the archiving failed; a file
// that is already gone counts as success, so that a line still due can go on.
bool archiveOldTest(int channel)
{
    neighbours::devices().ReleaseEVChamber(channel);
    stopChannel(channel, Until::NextStart);
    if (!base::hasActiveDataFile(channel)) // done before the program ended
        return true;
    const bool archived = neighbours::start().ArchiveChannelFiles(channel);
    base::ReportSysEvent({.SysEventType = archived ? base::EventType::Operation : base::EventType::Normal,
                          .SysEventID = archived ? channelArchivedEvent : notArchivedEvent,
                          .Brd = boardNumberOf(channel),
                          .Chan = channel,
                          .WinErrorStr = archived ? QString() : base::ActiveDataFileMask(channel)});
    return archived;
}

// Moves an archived file aside so that its name can be used again. Without such a file there is
// nothing to do.
Result<void> freeName(const QString &archive, const QString &name, const QString &extension)
{
    if (!platform::fileExists(archive + name + extension))
        return {};
    QString other;
    // Tries "Test_002_000", then "Test_002_001" and so on, until one is free. The test for an
    // empty name makes the first round run before any file is looked for.
    for (int count = 0; other.isEmpty() || platform::fileExists(archive + other); ++count)
        other = name + u'_' + digits(count, 3) + extension;
    Result<void> outcome = platform::moveFile(archive + name + extension, archive + other);
    // The copies go only after the move has succeeded, and the first failure keeps the remaining
    // ones and becomes the result.
    for (const QString &copy : platform::findFiles(archive + "testpro", name + ".*"))
        outcome = outcome.and_then([&] { return platform::removeFile(archive + "testpro\\" + copy); });
    return outcome;
}

// The selection isn't stored: if the program ends before the next line is prepared, its next run prepares it
// anew.
void selectChannel(int channel, int line)
{
    VBPositionData &position = shared().positions[channel];
    neighbours::start().ClearChannelPosition(channel);
    position.RegimePos = quint16(line); // never 0, which the start would take for no regime
    base::publishState(channel, ChannelState::Selected, base::Stored::Later);
}

// The start gets these two names through shared state and not in its request. They are filled just
// before the call and emptied after it, whether it was accepted or not.
void setRegimeSlot(int channel, const QString &entryFile, const QString &dataName)
{
    platform::setField(shared().regimeSlots[channel].RegimeEntryName, entryFile);
    platform::setField(shared().regimeSlots[channel].RegimeDataName, dataName);
}

// The position has been cleared by now, so the CAN position and the chamber must come from the
// copy `old`.
bool start(int channel, const NextLine &next, const VBPositionData &old)
{
    setRegimeSlot(channel, next.entryFile, next.dataName);
    const StartResult result =
        neighbours::start().StartTestOnChannels({.channel = channel,
                                                 .kind = records::StartKind::NextInRegime,
                                                 .CANpos = old.CANpos - 1,
                                                 .RegimeProcName = next.procedure,
                                                 .ChamberNum = old.EVchamber});
    setRegimeSlot(channel, {}, {});
    return result == StartResult::Accepted;
}

// A value that is new in a position goes on to the regime's next line, unless it is taken from `started`
// here. Whoever adds one decides that, and moves the number.
static_assert(offsetof(VBPositionData, Spare) == 2564);
static_assert(offsetof(VBPositionDataExt, Spare) == 337);

// What the operator entered for the regime holds for each of its lines; only the names are new.
void carryOver(int channel, const VBPositionData &old, const VBPositionDataExt &oldExt)
{
    VBPositionData &position = shared().positions[channel];
    VBPositionDataExt &ext = shared().positionExts[channel];
    // Asked before the position is replaced and applied again at the end, so that a stop which
    // came during the start isn't lost.
    const bool wasStopped = mustStand(channel); // meanwhile
    // From here the position is the old one, and the lines below take single values from the new
    // start. RegimePos needs no such line: moveOn had set it to the next line before `old` was
    // copied.
    const VBPositionData started = std::exchange(position, old);
    const VBPositionDataExt startedExt = std::exchange(ext, oldExt);
    position.HdrPtr = started.HdrPtr;
    position.AddInitInfo = started.AddInitInfo;
    position.test = started.test;
    position.testDef = started.testDef;
    position.datestart = started.datestart;
    // Not stored yet, because the position is still a mixture of both tests. prepare publishes it
    // when it is complete.
    base::publishState(channel, started.Stat, base::Stored::Later);
    position.SMRFlag = started.SMRFlag; // the old one may tell of a subroutine or an advanced start
    position.DataFileName = started.DataFileName;
    position.LongDref = started.LongDref;
    position.Dref = started.Dref;
    position.ProcName = started.ProcName;
    position.ProcComment = started.ProcComment;
    setEndDealtWith(position, true); // the board may tell of the old end once more
    position.Flags &= quint8(~records::waveformRunsFlag);
    if (std::ranges::any_of(ext.VarF, [](float value) { return value != 0; }))
        position.Flags |= records::variablesChangedFlag; // the line's own file has none yet
    ext.ProcName = startedExt.ProcName;
    ext.ProcDesc = startedExt.ProcDesc;
    if (wasStopped)
        keepStanding(channel);
}

// On failure this puts back only the extension; the position is left for moveOn, whose copy is
// older and still has the line that ended.
bool prepare(int channel, const NextLine &next)
{
    VBPositionData &position = shared().positions[channel];
    // Both copies must be taken before selectChannel clears the position.
    const VBPositionData old = position;
    const VBPositionDataExt oldExt = shared().positionExts[channel];
    selectChannel(channel, next.number);
    // A regime that jumps back would meet its earlier file under this name. The start is tried
    // whatever comes of this.
    base::guarded(regimePlace, [&] { return ArchiveRegimeName(next.dataName, channel); });
    if (!start(channel, next, old)) {
        shared().positionExts[channel] = oldExt;
        return false;
    }
    carryOver(channel, old, oldExt);
    // The next line keeps its chamber, so the set point is marked as due again. The number 0
    // stands for no chamber.
    if (old.EVchamber != 0 && shared().chambers.has(old.EVchamber)) {
        shared().chambers[old.EVchamber].ChamberState = SetPointDue;
        shared().chambers[old.EVchamber].ChamberSetTime = 0;
    }
    base::publishPosition(channel);
    // Comes last, when the new line's position has been published.
    terminateTest(channel, Afterwards::Unchanged);
    return true;
}

// While the old test was archived, the boards were polled, and the channel may have been stopped. Then the
// next line stays due until the resume. Returns whether it does.
bool leaveToResumeIfStopped(int channel)
{
    // A channel in power failure keeps that state, and its line stays due as well.
    if (!mustStand(channel))
        return shared().positions[channel].Stat == ChannelState::PowerFail;
    base::publishState(channel, ChannelState::Suspended);
    return true;
}

bool moveOn(int channel, const NextLine &next)
{
    VBPositionData &position = shared().positions[channel];
    // Holds the line that has ended, for the way back if the next can't be started.
    const VBPositionData old = position;
    position.RegimePos = quint16(next.number);
    position.PendingFlags |= records::lineIsDueFlag;
    setEndDealtWith(position, false);
    base::storePosition(channel);
    const bool isArchived = archiveOldTest(channel);
    // The order matters: a channel that has to stand must not be started, and neither is tried
    // while the old file is still in place. Leaving the line due counts as done.
    if (isArchived && (leaveToResumeIfStopped(channel) || prepare(channel, next)))
        return true;
    position = old;
    // The old test is archived but the next didn't start, so the channel shows Problem. The result
    // is still true, since false is kept for a failed archiving.
    if (isArchived)
        base::publishState(channel, ChannelState::Problem);
    return isArchived;
}

} // namespace

bool HandleRegimeStep(int channel)
{
    VBPositionData &position = shared().positions[channel];
    const Result<std::optional<NextLine>> found = findNextLine(channel);
    if (!found) {
        waitForList(channel, found.error());
        return true;
    }
    const std::optional<NextLine> &next = *found;
    if (!next) {
        // 0 means that no regime runs.
        position.RegimePos = 0;
        neighbours::devices().ReleaseEVChamber(channel);
        position.EVchamber = 0;
    } else if (!platform::fileExists(regimeFile(next->entryFile))) {
        // Checked before the old test is touched: its data file stays where it is, and RegimePos
        // still names the line that ended.
        base::publishState(channel, ChannelState::Problem);
    } else {
        return moveOn(channel, *next);
    }
    return true;
}

bool hasNextRegimeLine(int channel)
{
    const auto next = findNextLine(channel);
    // The first test is for a list that can't be read, the second for a line that was found.
    // Whether the line's entry file exists isn't asked here.
    return !next || *next;
}

Result<void> ArchiveRegimeName(const QString &name, int channel)
{
    // The folder and the extension are worked out before the work begins, and the name is copied,
    // so the file work itself needs nothing from the shared state.
    return whilePolling([name, archive = base::systemFile(u"Archive\\"),
                         extension = u'.' + base::FormatChannelNumber(channel)] {
        return freeName(archive, name, extension);
    });
}

} // namespace engine::link
