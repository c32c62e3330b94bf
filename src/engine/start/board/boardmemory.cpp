#include "engine/start/board/boardmemory.h"

#include "engine/base/state/shared.h"
#include "engine/link/commands/memory.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "engine/start/board/calibration.h"
#include "engine/start/events.h"

namespace engine::start {
namespace {

using namespace records;
using link::Outcome;

enum Event : int {
    UploadError = 548,
    StatusInPlaceOfBlock = 549,
    SkippedReply = 550,
    AskedAgain = 553,
    OrphanStatus = 563,
    OrphanDataPoint = 564,
    NoDirectReply = 565,
    NoReply = 566,
};

constexpr link::RequestOptions listenOnly{.TimeOutMS = 1, .CheckOnceOnly = true, .NoPing = true};
constexpr u16 memoryBlockType = 6;

#pragma pack(push, 1)

struct Extent {
    u16 address;
    u16 count;
    u16 segment;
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

MsgType directRequest(int channel, Extent extent)
{
    constexpr int protectedBytes = 1 + sizeof extent;
    MsgType message = link::channelRequest(channel, link::ChannelCommand::ReadSegment);
    link::put<Extent>(message, link::commandOffset + 1, extent);
    for (int offset = link::commandOffset; offset < link::commandOffset + protectedBytes; ++offset)
        link::put<u8>(message, offset + protectedBytes, u8(~platform::bytesOf(message)[offset]));
    return message;
}

// Boards of the first generation take the request inside a calibration message.
MsgType calibrationStyleRequest(int channel, Extent extent)
{
    MsgType message = calibrationRequest(channel, CalMessageType::ReadMemory);
    message.NormMsg.ProgBrd.StartAddr = extent.address;
    message.CalMsg.Msg.cal.SourceSegment = extent.segment;
    message.CalMsg.Msg.cal.TransferCount = extent.count;
    return message;
}

Outcome exchange(int channel, Extent extent)
{
    const bool direct = link::IsSecondGenBoard(channel);
    const MsgType request =
        direct ? directRequest(channel, extent) : calibrationStyleRequest(channel, extent);
    const auto send = [&](quint16 timeOutMs) {
        return link::SendBoardMessage(request, {.TimeOutMS = timeOutMs});
    };
    const auto logged = [&](Event event, Outcome outcome) {
        reportChannelEvent(channel, event, int(outcome), extent.address, extent.count);
        return outcome;
    };

    const Outcome waiting = link::SendBoardMessage(request, listenOnly);
    if (direct && (waiting == Outcome::Status || waiting == Outcome::DataPoint)) {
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
        logged(StatusInPlaceOfBlock, outcome);
        outcome = logged(SkippedReply, link::SendBoardMessage(request, listenOnly));
        if (!link::wasAnswered(outcome))
            outcome = logged(AskedAgain, send(300));
    }
    return outcome;
}

struct ReadError {
    int code;
    QString text;
};

std::optional<ReadError> checkReply(Outcome outcome, const MemoryBlockReply &reply, Extent extent)
{
    const auto hex = [](u16 value) { return QString("%1").arg(value, 4, 16, QChar(u'0')).toUpper(); };
    if (outcome != Outcome::Information)
        return ReadError{32, QString("CheckMsg replied %1").arg(int(outcome))};
    if (reply.MessageType != memoryBlockType)
        return ReadError{16, QString("SpecialMsg.MessageType is %1").arg(+reply.MessageType)};

    QString wrong;
    if (reply.segment != extent.segment)
        wrong += " Segment is wrong.";
    if (reply.address != extent.address)
        wrong +=
            " Offset is wrong. Requested: 0x" + hex(extent.address) + "; Received: 0x" + hex(reply.address);
    if (reply.count != extent.count)
        wrong += " Size is wrong.";
    return wrong.isEmpty() ? std::nullopt : std::optional(ReadError{8, "Incorrect reply." + wrong});
}

} // namespace

Result<QByteArray> TransferBoardSegment(int channel, quint16 address, int count)
{
    if (count < 0 || count > maxSegmentRead)
        return failure(QString("A board can't send %1 bytes at once.").arg(count));

    const Extent extent{address, u16(count), u16(base::shared().extParams[channel].BrdPos * 2048 + 16384)};
    const Outcome outcome = exchange(channel, extent);
    const auto reply = link::lastReplyAs<MemoryBlockReply>();
    const std::optional<ReadError> error = checkReply(outcome, reply, extent);
    if (!error)
        return QByteArray(reply.data, count);

    reportChannelEvent(channel, {.SysEventType = EventType::Normal,
                                 .SysEventID = UploadError,
                                 .P1 = error->code,
                                 .P2 = address,
                                 .P3 = count,
                                 .WinErrorStr = error->text});
    return failure(QString("The memory of channel %1 could not be read from its board.").arg(channel + 1));
}

Result<QByteArray> readBoardMemory(int channel, quint16 address, qsizetype count)
{
    constexpr qsizetype pieceSize = 256;
    QByteArray bytes;
    while (bytes.size() < count) {
        const Result<QByteArray> piece = TransferBoardSegment(channel, quint16(address + bytes.size()),
                                                              int(std::min(pieceSize, count - bytes.size())));
        if (!piece)
            return piece;
        bytes += *piece;
    }
    return bytes;
}

Result<void> writeBoardMemory(int channel, quint16 address, QByteArrayView bytes)
{
    return link::SendChannelDataSegments(channel, bytes, address, {.pauseSeconds = 0.02f});
}

} // namespace engine::start
