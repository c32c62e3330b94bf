#include "engine/link/polling/decoding.h"

#include "boards/logging.h"
#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/neighbours/dialogs.h"
#include "engine/base/neighbours/exec.h"
#include "engine/base/neighbours/watchdogs.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/callbacks.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/configstores.h"
#include "engine/base/timing/profiling.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/pendingstops.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/polling/completion.h"
#include "engine/link/polling/currentfilter.h"
#include "engine/link/polling/highspeed.h"
#include "engine/link/polling/markers.h"
#include "engine/link/polling/polling.h"
#include "engine/link/polling/schedule.h"
#include "engine/link/polling/sections.h"
#include "engine/link/polling/steptime.h"
#include "engine/link/polling/storedreadings.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/readings/measurements.h"
#include "engine/link/supervision/handover/type1steps.h"
#include "engine/link/supervision/handover/waitingsteps.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/devices/auxiliary.h"
#include "records/layouts.h"
#include "records/position.h"
#include "records/positionflags.h"
#include "records/system.h"
#include "records/vocabulary.h"

#include <bitset>
#include <map>
#include <set>

namespace engine::link {
namespace {

using base::shared;
using records::VBchInfoType;

enum ProfileSlot { StatusStepSlot = 47, DataPointStepSlot = 48 };

constexpr quint8 powerFailBit = 0x20; // of RF1
constexpr int highestKeyByte = 31;
constexpr int lastBoardOfLowKeys = 31;

struct Notes {
    // Boards whose cut status was reported, once: a high rate of events ends the tests of all boards.
    std::bitset<maxBoards> boardsWithCutStatus;
    std::bitset<maxBoards> boardsWithForeignChannel; // reported, once
    std::set<int> channelsWithLargeFile;

    std::map<int, qint64> statusTimesUs; // by channel
};

constinit UnitOf<Notes> notes;

struct Reading {
    int channel = 0;
    VBchInfoType status{};
};

// A board that has another's number answers with the channels of that one.
std::optional<int> channelOf(int board, int keyByte, int highKeyByte)
{
    const int high = highKeyByte <= highestKeyByte ? highKeyByte : 0;
    const std::optional<int> channel =
        channelOfKey((high | (board > lastBoardOfLowKeys && !hasWideBoards())) << 8 | keyByte);
    if (!channel || boardNumberOf(*channel) == board)
        return channel;
    if (!notes->boardsWithForeignChannel.test(board)) {
        notes->boardsWithForeignChannel.set(board);
        base::reportFailure(pollingPlace,
                            QString("Board %1 answers for channel %2, which is on board %3. Check "
                                    "the numbers that are set on these boards.")
                                .arg(board + 1)
                                .arg(base::shownNumber(*channel))
                                .arg(boardNumberOf(*channel) + 1));
    }
    return std::nullopt;
}

// A safety stop is one whose reason this run of the program knows, or of which the last record tells.
bool isSafetyStop(int channel, const VBchInfoType &stop)
{
    const VBchInfoType &known = shared().status[channel];
    return base::arrays().safety[channel].ProblemBM != 0
           || (known.Rec_Number == stop.Rec_Number && modeOf(known) == Mode::Problem
               && known.RF2 == records::StopReason::ForSafety);
}

// When a battery could not be woken up, the safety stop found a channel that stood, and the board tells
// nothing new.
bool stoodBeforeSafetyStop(int channel, const VBchInfoType &status)
{
    using enum records::ChannelState;
    return (base::arrays().safety[channel].ProblemBM & SmbRefreshFailed)
           && isOneOf(shared().positions[channel].Stat, Suspended, Problem)
           && isOneOf(modeOf(status), Mode::Idle, Mode::Suspended);
}

// The boards of system type 3 report a safety stop as an ordinary one.
void markSafetyStop(int channel, VBchInfoType &status)
{
    const bool looksOrdinary = base::settings().SystemType == 3 && modeOf(status) == Mode::Suspended
                               && status.RF2 == records::StopReason::Suspended;
    if ((looksOrdinary && isSafetyStop(channel, status)) || stoodBeforeSafetyStop(channel, status)) {
        status.RF1 = quint8((status.RF1 & ~records::modeCodeMask) | quint8(Mode::Problem));
        status.RF2 = records::StopReason::ForSafety;
    }
}

std::optional<Reading> readLastReply(int board, Outcome kind)
{
    shared().boards[board].PowerFailFlag |= BoardAnswers;
    const bool isCut = transport().lastReply().size() < qsizetype(sizeof(records::chInfoType));
    const bool wasCut = notes->boardsWithCutStatus.test(board);
    notes->boardsWithCutStatus.set(board, isCut);
    if (isCut && !wasCut)
        base::reportFailure(pollingPlace,
                            QString("Board %1 sent an incomplete status block.").arg(board + 1));
    if (isCut)
        return std::nullopt;
    records::chInfoType block = GetLastReplyBlock();
    block.RF1 &= quint8(~replyClassMask);
    const std::optional<int> channel = channelOf(board, block.Chan, block.HiChByte);
    if (!channel)
        return std::nullopt;
    Reading reading{*channel};
    records::UnpackStatusRecord(reading.status, block);
    const Mode mode = modeOf(reading.status);
    reading.status.LastFlow = records::movesCharge(mode) ? quint8(mode) : shared().status[*channel].LastFlow;
    checkPendingStop(reading.channel, reading.status, kind);
    markSafetyStop(reading.channel, reading.status);
    return reading;
}

// A high-power system gives the faults of its power stage as the reason of a data point.
void reportPowerStageFault(int channel, const VBchInfoType &point)
{
    constexpr int firstFault = 248, lastFault = 252, firstFaultEvent = 140;
    if (!isHighPowerSystem() || point.RF2 < firstFault || point.RF2 > lastFault)
        return;
    base::ReportSysEvent({.SysEventType = base::EventType::Normal,
                          .SysEventID = firstFaultEvent + point.RF2 - firstFault,
                          .P1 = platform::valueAt<qint32>(platform::bytesOf(point.aux_data),
                                                          offsetof(records::TAuxBlockSettings, PortA)),
                          .Brd = boardNumberOf(channel),
                          .Chan = channel});
}

void showInQuickView(int channel)
{
    try {
        base::frontEnd().InsertQuickViewData(channel);
    } catch (const std::exception &error) {
        qCWarning(lcBoardLink) << "The quick view failed:"
                               << error.what(); // a chart must not stop the polling
    }
}

// Whether the channel has the lowest position that is taken: a board may have no channel at its first.
bool isFirstOnItsBoard(int channel)
{
    const records::TVBExtParam &place = shared().extParams[channel];
    int position = 0;
    while (position < place.BrdPos && !channelAt(place.BrdNr, position))
        ++position;
    return position == place.BrdPos;
}

void checkPowerFailure(int channel)
{
    // No stop may fall into the middle of a transfer. The next reply after it tells the same.
    if (isWaitingForBoard())
        return;
    if ((shared().status[channel].RF1 & powerFailBit) && (boardOf(channel).PowerFailFlag & SensesPowerFailure)
        && isFirstOnItsBoard(channel))
        neighbours::watchdogs().CheckPowerFailFlag(channel);
}

neighbours::StepPass executeAfterDataPoint(int channel, const ReplyCounts &counts)
{
    constexpr qint64 slowUs = 9000, slowWithTransferUs = 600'000;
    constexpr int slowEvent = 215, slowWithTransferEvent = 229;

    const base::ProfileBracket bracket(DataPointStepSlot);
    const StepTime time;
    const neighbours::StepPass pass = neighbours::exec().ExecuteChan(channel, true);
    const qint64 limit = pass.transferredData ? slowWithTransferUs : slowUs;
    if (const qint64 took = time.took(); took >= limit) {
        base::ReportSysEvent({.SysEventID = pass.transferredData ? slowWithTransferEvent : slowEvent,
                              .P1 = qint32(took),
                              .P2 = counts.statusReplies,
                              .P3 = counts.dataPoints,
                              .Brd = boardNumberOf(channel),
                              .Chan = channel,
                              .isCausedOutside = time.tookByItself() < limit});
    }
    return pass;
}

// Returns the size of the data file.
qint64 record(int channel, bool replacesLast)
{
    const VBchInfoType &status = shared().status[channel];
    const QByteArray sections = takeExtraSections(channel, replacesLast);
    const base::DataExtension extension{extraSectionsType, sections};
    const platform::DateTime time = platform::now();
    const qint64 size = base::WriteStatusDataRecord(channel, status, time, extension, replacesLast);
    // A waveform gets this point when it goes on after its board's reset. It is not to be lost.
    if (replacesLast && (shared().positions[channel].Flags & records::waveformRunsFlag)
        && status.RF2 == records::StopReason::BoardReset)
        return base::WriteStatusDataRecord(channel, status, time, extension);
    return size;
}

// Copies the state of the mains and of the alarm inputs, of which one channel of a board tells beside its own
// state.
void takeInputs(VBchInfoType &status, const VBchInfoType &from)
{
    status.RF1 = quint8((status.RF1 & ~powerFailBit) | (from.RF1 & powerFailBit));
    status.cycle = (status.cycle & cycleMask) | (from.cycle & ~cycleMask);
}

void storeStatus(int channel, VBchInfoType &reading)
{
    const int systemType = base::settings().SystemType;
    VBchInfoType &status = shared().status[channel];
    const records::Taux_data measured = status.aux_data;
    const bool hidesAuxValues = carriesImpedance(reading);
    if (systemType == 1)
        StoreType1Status(channel, reading, Outcome::Status);
    else if (systemType != 5 || filterCurrent(channel, reading))
        status = reading;
    else
        takeInputs(status, reading);
    if (hidesAuxValues)
        status.aux_data = measured;
}

// Shows a test that has begun at once. Its first steps, or those behind its chamber's, may be over before the
// states of all channels are followed, and with them what they should have switched or set.
void showStart(int channel, const VBchInfoType &point)
{
    using enum records::ChannelState;
    const records::ChannelState state = shared().positions[channel].Stat;
    const bool begins = state == Starting || (state == Waiting && modeOf(point) != Mode::WaitingForChamber);
    if (begins && runs(modeOf(point)) && !isStopPending(channel) && !mustStand(channel))
        base::publishState(channel, Active);
}

// Returns the size of the data file.
qint64 storeDataPoint(int channel, VBchInfoType &point, const ReplyCounts &counts)
{
    const int systemType = base::settings().SystemType;
    if (systemType == 5)
        filterCurrent(channel, point);
    showStart(channel, point);
    VBchInfoType &status = shared().status[channel];
    const VBchInfoType before = std::exchange(status, point);
    const qint64 fileSize = record(channel, executeAfterDataPoint(channel, counts).replacesLastPoint);
    if (isOneOf(systemType, 0, 6, 7) && isPulseBoard(boardOf(channel)))
        FlushHighSpeedDPBuffer(channel);

    // A data point may be old: it says nothing about the mains and the alarm inputs now.
    takeInputs(status, before);
    if (carriesImpedance(point))
        status.aux_data = before.aux_data;
    return fileSize;
}

void storeType1Point(int channel, const VBchInfoType &point)
{
    const VBchInfoType before = shared().status[channel];
    StoreType1Status(channel, point, Outcome::DataPoint);
    takeInputs(shared().status[channel], before);
}

void noteFirmwareVersion(int board)
{
    constexpr qsizetype versionOffset = 7;
    auto &version = shared().boards[board].BrdVersion;
    if (platform::fieldText(version) != selfNamingModel)
        platform::setField(version, platform::fieldText(lastReplyAs<records::Text8<4>>(versionOffset)));
    base::guarded(pollingPlace, [&] { return base::StoreBrdCfg(board); });
}

void showChannelDetails()
{
    struct Details {
        std::array<quint16, 3> words; // the last is the channel
        std::array<quint8, 8> bytes;
    };
    const auto details = lastReplyAs<Details>();
    QStringList values;
    const auto add = [&](unsigned value) { values << QString::asprintf("0x%02X", value); };
    std::ranges::for_each(details.words, add);
    std::ranges::for_each(details.bytes, add);
    neighbours::dialogs().showDownloadStatus(details.words.back(), values);
}

// When the warning comes, a test that records once a second has days left.
void warnOfLargeFile(int channel, qint64 fileSize)
{
    constexpr int largeFileEvent = 573;
    if (fileSize <= base::settings().MaxFileSize / 10 * qint64(9)) {
        notes->channelsWithLargeFile.erase(channel);
    } else if (notes->channelsWithLargeFile.insert(channel).second) {
        base::ReportSysEvent({.SysEventType = base::EventType::Normal,
                              .SysEventID = largeFileEvent,
                              .Brd = boardNumberOf(channel),
                              .Chan = channel,
                              .DisplayedEvent = true});
        base::showNextEvent();
    }
}

} // namespace

Unit &decodingUnit()
{
    return notes;
}

void actOnStatus(int board, bool beingFollowed)
{
    std::optional<Reading> reading = readLastReply(board, Outcome::Status);
    if (!reading)
        return;
    auto &[channel, status] = *reading;
    notes->statusTimesUs[channel] = timeOfLastReplyUs(board);
    if (!beingFollowed)
        noteWaveformSteps(channel, status);
    completeFields(channel, status, false);
    storeStatus(channel, status);
    noteStatus(channel);

    showInQuickView(channel);
    if (!beingFollowed) {
        const base::ProfileBracket bracket(StatusStepSlot);
        neighbours::exec().ExecuteChan(channel, false);
    }
    checkPowerFailure(channel);
}

qint64 timeOfLastStatusUs(int channel)
{
    const auto time = notes->statusTimesUs.find(channel);
    return time != notes->statusTimesUs.end() ? time->second : 0;
}

std::optional<int> actOnDataPoint(int board, const ReplyCounts &counts)
{
    std::optional<Reading> reading = readLastReply(board, Outcome::DataPoint);
    if (!reading)
        return std::nullopt;
    auto &[channel, point] = *reading;
    noteDataPoint(channel, ChannelTestTime(channel, point));
    reportPowerStageFault(channel, point);
    completeFields(channel, point, true);
    if (carriesImpedance(point))
        point.step_time = 0;

    recordReportBefore(channel, point);
    qint64 fileSize = 0;
    if (base::settings().SystemType == 1)
        storeType1Point(channel, point);
    else
        fileSize = storeDataPoint(channel, point, counts);
    showInQuickView(channel);
    neighbours::dialogs().UpdatePelmarData(channel);
    checkPowerFailure(channel);
    stopIfFileIsTooLarge(channel, fileSize);
    return channel;
}

void enterStatus(int channel, const records::chInfoType &block)
{
    VBchInfoType &status = shared().status[channel];
    const VBchInfoType before = status;
    records::UnpackStatusRecord(status, block);
    takeInputs(status, before);
    status.aux_data = before.aux_data;
}

void noteBoardInformation(int board)
{
    enum SubType : quint16 { ResistanceMeasurement = 1, FirmwareVersion = 2, ChannelDetails = 7 };
    constexpr qsizetype subTypeOffset = 2, inProgressOffset = 6;
    const auto subType = lastReplyAs<quint16>(subTypeOffset);
    if (subType == ResistanceMeasurement)
        noteResistanceMeasurement(lastReplyAs<quint8>(inProgressOffset) != 0);
    else if (subType == FirmwareVersion)
        noteFirmwareVersion(board);
    else if (subType == ChannelDetails && base::settings().SystemType == 5)
        showChannelDetails();
}

void recordHighSpeedBlock(int board)
{
    noteSamples(board);
    if (const std::optional<int> channel = channelOf(board, lastReplyAs<quint8>(), 0))
        StoreHighSpeedBlock(*channel);
}

void stopIfFileIsTooLarge(int channel, qint64 fileSize)
{
    if (fileSize > 0) // something was written
        warnOfLargeFile(channel, fileSize);
    // A stop brings a data point of its own, and more may be waiting; they must not bring further stops.
    if (fileSize > base::settings().MaxFileSize && modeOf(shared().status[channel]) != Mode::Problem
        && !hasBeenStopped(channel))
        stopForSafety(channel, DataFileTooLarge);
}

} // namespace engine::link
