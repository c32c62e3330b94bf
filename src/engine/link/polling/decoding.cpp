#include "engine/link/polling/decoding.h"

#include "engine/base/events/guard.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/neighbours/dialogs.h"
#include "engine/base/neighbours/exec.h"
#include "engine/base/neighbours/watchdogs.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/callbacks.h"
#include "engine/base/state/layouts.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/configstores.h"
#include "engine/base/timing/clocks.h"
#include "engine/base/timing/profiling.h"
#include "engine/link/commands/commands.h"
#include "engine/link/logging.h"
#include "engine/link/polling/completion.h"
#include "engine/link/unserved.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "platform/text.h"

namespace engine::link {
namespace {

using base::shared;
using records::VBchInfoType;

enum ProfileSlot { StatusStepSlot = 47, DataPointStepSlot = 48 };

constexpr int decodingPlace = 830;
constexpr quint8 powerFailBit = 0x20;      // of RF1
constexpr quint8 waveformEndReason = 0xF7; // in RF2
constexpr quint16 extraSectionsType = 1;
constexpr int highestKeyByte = 31;
constexpr int lastBoardOfLowKeys = 31;

struct Reading {
    int channel = 0;
    VBchInfoType status{};
};

std::optional<int> channelOf(int board, int keyByte, int highKeyByte)
{
    const int high = highKeyByte <= highestKeyByte ? highKeyByte : 0;
    return channelOfKey((high | (board > lastBoardOfLowKeys)) << 8 | keyByte);
}

std::optional<Reading> readLastReply(int board)
{
    shared().boards[board].PowerFailFlag |= BoardAnswers;
    if (transport().lastReply().size() < qsizetype(sizeof(records::chInfoType))) {
        base::reportFailure(decodingPlace,
                            QString("Board %1 sent an incomplete status block.").arg(board + 1));
        return std::nullopt;
    }
    records::chInfoType block = GetLastReplyBlock();
    block.RF1 &= quint8(~replyClassMask);
    const std::optional<int> channel = channelOf(board, block.Chan, block.HiChByte);
    if (!channel)
        return std::nullopt;
    Reading reading{*channel};
    base::UnpackStatusRecord(reading.status, block);
    completeFields(reading.channel, reading.status);
    return reading;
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

void checkPowerFailure(int channel)
{
    if (shared().extParams[channel].BrdPos == 0 && (shared().status[channel].RF1 & powerFailBit)
        && (boardOf(channel).PowerFailFlag & SensesPowerFailure))
        neighbours::watchdogs().CheckPowerFailFlag(channel);
}

neighbours::StepPass executeAfterDataPoint(int channel, const ReplyCounts &counts)
{
    constexpr qint64 slowUs = 9000, slowWithTransferUs = 600'000;
    constexpr int slowEvent = 215, slowWithTransferEvent = 229;

    const base::ProfileBracket bracket(DataPointStepSlot);
    const qint64 start = base::PerfCounterUs();
    const neighbours::StepPass pass = neighbours::exec().ExecuteChan(channel, true);
    const qint64 took = base::PerfCounterUs() - start;
    if (took >= (pass.transferredData ? slowWithTransferUs : slowUs)) {
        base::ReportSysEvent({.SysEventID = pass.transferredData ? slowWithTransferEvent : slowEvent,
                              .P1 = qint32(took),
                              .P2 = counts.statusReplies,
                              .P3 = counts.dataPoints,
                              .Brd = boardNumberOf(channel),
                              .Chan = channel});
    }
    return pass;
}

// Returns the size of the data file.
qint64 record(int channel, bool replacesLast)
{
    const VBchInfoType &status = shared().status[channel];
    const QByteArray sections = takeExtraSections(channel);
    const base::DataExtension extension{extraSectionsType, sections};
    const platform::DateTime time = platform::now();
    const qint64 size = base::WriteStatusDataRecord(channel, status, time, extension, replacesLast);
    if (replacesLast && (shared().positions[channel].Flags & records::waveformRunsFlag)
        && status.RF2 == waveformEndReason)
        return base::WriteStatusDataRecord(channel, status, time, extension);
    return size;
}

} // namespace

void decodeStatus(int board, bool beingFollowed)
{
    std::optional<Reading> reading = readLastReply(board);
    if (!reading)
        return;
    auto &[channel, status] = *reading;
    if (carriesImpedance(status))
        status.aux_data = shared().status[channel].aux_data;
    shared().status[channel] = status;

    showInQuickView(channel);
    if (!beingFollowed) {
        const base::ProfileBracket bracket(StatusStepSlot);
        neighbours::exec().ExecuteChan(channel, false);
    }
    checkPowerFailure(channel);
}

std::optional<int> decodeDataPoint(int board, const ReplyCounts &counts)
{
    const std::optional<Reading> reading = readLastReply(board);
    if (!reading)
        return std::nullopt;
    const auto &[channel, point] = *reading;
    VBchInfoType &status = shared().status[channel];
    const VBchInfoType before = std::exchange(status, point);
    if (carriesImpedance(point))
        status.step_time = 0;

    const qint64 fileSize = record(channel, executeAfterDataPoint(channel, counts).replacesLastPoint);

    // A data point may be old: it says nothing about the mains now.
    status.RF1 = quint8((status.RF1 & ~powerFailBit) | (before.RF1 & powerFailBit));
    if (carriesImpedance(point))
        status.aux_data = before.aux_data;
    showInQuickView(channel);
    neighbours::dialogs().UpdatePelmarData(channel);
    checkPowerFailure(channel);

    // The stop brings a data point of its own, which must not bring another stop.
    if (fileSize > base::settings().MaxFileSize && modeOf(point) != Mode::Problem)
        stopForSafety(channel, DataFileTooLarge);
    return channel;
}

void decodeBoardInformation(int board)
{
    constexpr quint16 firmwareVersion = 2;
    constexpr qsizetype subTypeOffset = 2, versionOffset = 7;
    if (lastReplyAs<quint16>(subTypeOffset) != firmwareVersion)
        return;
    auto &version = shared().boards[board].BrdVersion;
    if (platform::fieldText(version) != u"R358")
        platform::setField(version, platform::fieldText(lastReplyAs<records::Text8<4>>(versionOffset)));
    base::guarded(decodingPlace, [&] { return base::StoreBrdCfg(board); });
}

void decodeHighSpeedBlock(int board)
{
    if (const std::optional<int> channel = channelOf(board, lastReplyAs<quint8>(), 0)) {
        reportUnserved(QString("Channel %1 was suspended: it sends high-speed data").arg(*channel + 1),
                       *channel);
        ChStopDLL(*channel, records::wordTrue, 0);
    }
}

} // namespace engine::link
