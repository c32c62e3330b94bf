#include "engine/link/commands/memory.h"

#include "boards/naming.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/link/commands/pendingstops.h"
#include "engine/link/polling/polling.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "records/channel.h"

namespace engine::link {
namespace {

constexpr int segmentHeaderSize = 17; // both without the length word
constexpr int extendedHeaderSize = 30;
constexpr quint8 extendedCommand = 255;

#pragma pack(push, 1)
struct ExtendedFields {
    quint8 subCommand;
    quint16 length;
    quint8 position;
    quint16 address;
};
#pragma pack(pop)

quint8 positionOf(int channel)
{
    return quint8(base::shared().extParams[channel].BrdPos);
}

// What pads a short frame doesn't count, or the board would write it behind the segment.
void setSegmentLengths(MsgType &message, int headerSize, QByteArrayView segment)
{
    setLengths(message, headerSize + segment.size(), headerSize);
    message.NormMsg.ProgBrd.Len = quint16(segment.size());
}

MsgType plainFrame(int channel, QByteArrayView segment, quint16 address)
{
    MsgType message = boardRequest(boardNumberOf(channel), positionOf(channel));
    setSegmentLengths(message, segmentHeaderSize, segment);
    put<quint16>(message, 17, address);
    putBytes(message, 19, segment);
    return message;
}

MsgType wideBoardFrame(int channel, QByteArrayView segment, quint16 address)
{
    MsgType message = boardRequest(boardNumberOf(channel), quint8(ChannelCommand::WriteMemory));
    setSegmentLengths(message, segmentHeaderSize, segment);
    // The position takes a byte more than the header of other boards, or the last byte would stay behind.
    message.NormMsg.MsgLen =
        std::max(message.NormMsg.MsgLen, quint16(segmentHeaderSize + 1 + segment.size()));
    put<quint8>(message, 17, positionOf(channel));
    put<quint16>(message, 18, address);
    putBytes(message, 20, segment);
    return message;
}

MsgType extendedFrame(int channel, QByteArrayView segment, quint16 address, FastFrame form)
{
    MsgType message = boardRequest(boardNumberOf(channel), extendedCommand);
    setSegmentLengths(message, extendedHeaderSize, segment);
    const ExtendedFields fields{quint8(form), message.NormMsg.ProgBrd.Len, positionOf(channel), address};
    int offset = 20;
    for (const char byte : platform::bytesOf(fields))
        put<char>(message, offset++, char(~byte));
    put<ExtendedFields>(message, 26, fields);
    putBytes(message, 32, segment);
    return message;
}

// `send` gets each segment with its address, and says whether the transfer may go on.
Result<void> forEachSegment(int channel, QByteArrayView data, quint16 address, const auto &send)
{
    for (qsizetype offset = 0; offset < data.size(); offset += maxSegmentSize) {
        const QByteArrayView segment = data.sliced(offset, std::min(maxSegmentSize, data.size() - offset));
        if (!send(segment, quint16(address + offset))) {
            return failure(boards::boardWithAddress(boardNumberOf(channel))
                           + QString(" did not take the data for channel %1. Check its connection.")
                                 .arg(base::shownNumber(channel)));
        }
    }
    return {};
}

} // namespace

Result<void> SendChannelDataSegments(int channel, QByteArrayView data, quint16 address, float pauseSeconds)
{
    return forEachSegment(channel, data, address, [&](QByteArrayView segment, quint16 at) {
        const MsgType message = (hasWideBoards() ? wideBoardFrame : plainFrame)(channel, segment, at);
        if (!wasAnswered(SendBoardMessage(message)))
            return false;
        cancelPendingTerminate(channel);
        waitForBoardOf(channel, pauseSeconds);
        return true;
    });
}

Result<void> SendChannelDataFast(int channel, QByteArrayView data, quint16 address, qint32 pauseUs,
                                 FastFrame form)
{
    return forEachSegment(channel, data, address, [&](QByteArrayView segment, quint16 at) {
        const MsgType message = form == FastFrame::FirstGeneration
                                    ? plainFrame(channel, segment, at)
                                    : extendedFrame(channel, segment, at, form);
        const Outcome outcome = SendBoardMessage(message, {.TimeOutMS = 0});
        waitForBoardOf(channel, pauseUs / 1e6);
        return outcome != Outcome::TransmitFailed;
    });
}

} // namespace engine::link
