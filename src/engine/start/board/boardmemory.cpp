#include "engine/start/board/boardmemory.h"

#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/link/commands/memory.h"
#include "engine/link/polling/polling.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "engine/start/board/calibration.h"
#include "engine/start/board/dumps.h"
#include "engine/start/events.h"
#include "platform/texts/hexdigits.h"
#include "records/channel.h"
#include "records/status.h"

namespace engine::start {
namespace {

using namespace records;
using link::Outcome;

enum Event : int {
    UploadError = 548,
    StatusInPlaceOfBlock = 549,
    SkippedReply = 550,
    AskedAgain = 553,
    RecheckPassed = 561,
    RecheckFailed = 562,
    OrphanStatus = 563,
    OrphanDataPoint = 564,
    NoDirectReply = 565,
    NoReply = 566,
};

constexpr link::RequestOptions listenOnly{.TimeOutMS = 1, .CheckOnceOnly = true, .NoPing = true};
constexpr u16 memoryBlockType = 6;
constexpr qsizetype type1DataOffset = 6; // these boards echo nothing
constexpr qsizetype checksumOffset = 93;

enum ReadErrorCode : int {
    NotAsked = 1,
    Type1NoBlock = 2,
    Type1WrongType = 4,
    WrongEcho = 8,
    WrongType = 16,
    NoBlock = 32,
};

#pragma pack(push, 1)

struct Extent {
    u16 address;
    u16 count;
    u16 segment;
};

struct ChecksumRequest {
    Extent extent;
    u8 mode;
    u8 fixed = 15;
};

struct MemoryBlockReply {
    u16 unused0;
    u16 MessageType;
    u16 unused4;
    u16 segment;
    u16 address;
    u16 count;
    char data[maxSegmentRead];
};

#pragma pack(pop)

static_assert(sizeof(MemoryBlockReply) == 518 && offsetof(MemoryBlockReply, data) == 12);

u16 segmentOf(int channel)
{
    constexpr int firstSegment = 16384;
    const int spacing = base::settings().SystemType == 1 ? 64 : 2048;
    return u16(firstSegment + base::shared().extParams[channel].BrdPos * spacing);
}

// The command and its parameters, followed by their complements.
MsgType guardedRequest(int channel, link::ChannelCommand command, QByteArrayView parameters)
{
    const int guarded = 1 + int(parameters.size());
    MsgType message = link::channelRequest(channel, command);
    link::putBytes(message, link::commandOffset + 1, parameters);
    for (int offset = link::commandOffset; offset < link::commandOffset + guarded; ++offset)
        link::put<u8>(message, offset + guarded, u8(~platform::bytesOf(message)[offset]));
    return message;
}

// Boards of the first generation take the request inside a calibration message.
MsgType calibrationStyleRequest(int channel, Extent extent)
{
    MsgType message = calibrationRequest(channel, CalMessageType::ReadMemory);
    message.NormMsg.ProgBrd.StartAddr = extent.address;
    if (boardsAreVerified() || base::settings().SystemType == 1)
        message.CalMsg.Msg.cal.SourceSegment = extent.segment;
    message.CalMsg.Msg.cal.TransferCount = extent.count;
    return message;
}

Outcome exchange(int channel, Extent extent, bool direct)
{
    const MsgType request =
        direct ? guardedRequest(channel, link::ChannelCommand::ReadSegment, platform::bytesOf(extent))
               : calibrationStyleRequest(channel, extent);
    const auto send = [&](quint16 timeOutMs) {
        return link::SendBoardMessage(request, {.TimeOutMS = timeOutMs});
    };
    const auto logged = [&](Event event, Outcome outcome) {
        reportChannelEvent(channel, event, int(outcome), extent.address, extent.count);
        return outcome;
    };
    const auto dumpReply = [&](DumpKind kind) {
        DumpBoardTransfer(channel, kind, platform::bytesOf(link::GetLastReplyBlock()), {}, extent.address,
                          extent.count);
    };

    const Outcome waiting = link::SendBoardMessage(request, listenOnly);
    if (direct && (waiting == Outcome::Status || waiting == Outcome::DataPoint)) {
        dumpReply(DumpKind::WaitingReply);
        const chInfoType orphan = link::GetLastReplyBlock();
        reportChannelEvent(channel, waiting == Outcome::Status ? OrphanStatus : OrphanDataPoint, orphan.Chan,
                           orphan.Rec_Number, orphan.Step);
    }

    Outcome outcome = send(direct ? 100 : 300);
    if (outcome == Outcome::TimeOut) {
        reportChannelEvent(channel, direct ? NoDirectReply : NoReply);
        outcome = send(direct ? 100 : 50);
    }
    if (outcome == Outcome::Status) {
        dumpReply(DumpKind::StatusInPlaceOfBlock);
        logged(StatusInPlaceOfBlock, outcome);
        outcome = logged(SkippedReply, link::SendBoardMessage(request, listenOnly));
        if (!link::wasAnswered(outcome))
            outcome = logged(AskedAgain, send(300));
    }
    return outcome;
}

std::optional<ReadError> checkReply(Outcome outcome, const MemoryBlockReply &reply, Extent extent)
{
    const auto hex = [](u16 value) { return platform::hexDigits(value, 4); };
    const bool type1 = base::settings().SystemType == 1;
    if (outcome != Outcome::Information)
        return ReadError{type1 ? Type1NoBlock : NoBlock, QString("CheckMsg replied %1").arg(int(outcome))};
    if (reply.MessageType != memoryBlockType)
        return ReadError{type1 ? Type1WrongType : WrongType,
                         QString("SpecialMsg.MessageType is %1").arg(+reply.MessageType)};
    if (type1)
        return std::nullopt;

    QString wrong;
    if (reply.segment != extent.segment)
        wrong += " Segment is wrong.";
    if (reply.address != extent.address)
        wrong +=
            " Offset is wrong. Requested: 0x" + hex(extent.address) + "; Received: 0x" + hex(reply.address);
    if (reply.count != extent.count)
        wrong += " Size is wrong.";
    return wrong.isEmpty() ? std::nullopt : std::optional(ReadError{WrongEcho, "Incorrect reply." + wrong});
}

tl::expected<QByteArray, ReadError> readSegment(int channel, quint16 address, int count, bool direct)
{
    if (count < 0 || count > maxSegmentRead)
        return tl::unexpected(
            ReadError{NotAsked, QString("A board can't send %1 bytes at once.").arg(count)});

    const Extent extent{address, u16(count), segmentOf(channel)};
    const Outcome outcome = exchange(channel, extent, direct);
    const auto reply = link::lastReplyAs<MemoryBlockReply>();
    if (const std::optional<ReadError> error = checkReply(outcome, reply, extent)) {
        reportChannelEvent(channel, {.SysEventType = EventType::Normal,
                                     .SysEventID = UploadError,
                                     .P1 = error->code,
                                     .P2 = address,
                                     .P3 = count,
                                     .WinErrorStr = error->text});
        return tl::unexpected(*error);
    }
    const qsizetype offset =
        base::settings().SystemType == 1 ? type1DataOffset : offsetof(MemoryBlockReply, data);
    return platform::bytesOf(reply).sliced(offset, count).toByteArray();
}

} // namespace

bool boardsAreVerified()
{
    return base::settings().SystemType < 1 || base::settings().SystemType > 4;
}

tl::expected<QByteArray, ReadError> TransferBoardSegment(int channel, quint16 address, int count)
{
    return readSegment(channel, address, count, link::IsSecondGenBoard(channel));
}

tl::expected<QByteArray, ReadError> ReadBoardSegmentDirect(int channel, quint16 address, int count)
{
    if (base::settings().SystemType != 0)
        return tl::unexpected(ReadError{NotAsked, "Only the boards of system type 0 know this request."});
    return readSegment(channel, address, count, true);
}

tl::expected<QByteArray, ReadError> readBoardMemoryInPieces(int channel, quint16 address, qsizetype count,
                                                            int pieceSize)
{
    QByteArray bytes;
    while (bytes.size() < count) {
        if (!bytes.isEmpty())
            link::pollDuringLongSteps();
        const auto piece = TransferBoardSegment(channel, quint16(address + bytes.size()),
                                                int(std::min<qsizetype>(pieceSize, count - bytes.size())));
        if (!piece)
            return piece;
        bytes += *piece;
    }
    return bytes;
}

Result<QByteArray> readBoardMemory(int channel, quint16 address, qsizetype count)
{
    constexpr int pieceSize = 256;
    return readBoardMemoryInPieces(channel, address, count, pieceSize).map_error([&](const ReadError &) {
        return QString("The memory of channel %1 could not be read from its board.")
            .arg(base::shownNumber(channel));
    });
}

Result<void> writeBoardMemory(int channel, quint16 address, QByteArrayView bytes, float pauseSeconds)
{
    return link::SendChannelDataSegments(channel, bytes, address, pauseSeconds);
}

std::optional<quint16> ReadBoardChecksum(int channel, ChecksumArea area)
{
    if (!link::IsSecondGenBoard(channel))
        return std::nullopt;
    const ChecksumRequest request{{area.address, area.count, segmentOf(channel)}, area.mode};
    const MsgType message =
        guardedRequest(channel, link::ChannelCommand::Checksum, platform::bytesOf(request));
    if (link::SendBoardMessage(message) != Outcome::Status)
        return std::nullopt;
    return link::lastReplyAs<u16>(checksumOffset);
}

ChecksumResult CheckBoardChecksum(int channel, ChecksumArea area, quint16 expected)
{
    const std::optional<quint16> first = ReadBoardChecksum(channel, area);
    if (!first)
        return ChecksumResult::RequestFailed;
    if (first == expected)
        return ChecksumResult::Equal;
    const std::optional<quint16> second = ReadBoardChecksum(channel, area);
    if (!second)
        return ChecksumResult::SecondRequestFailed;
    reportChannelEvent(channel, second == expected ? RecheckPassed : RecheckFailed);
    return second == expected ? ChecksumResult::Equal : ChecksumResult::Different;
}

} // namespace engine::start
