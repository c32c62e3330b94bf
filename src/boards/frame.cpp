#include "boards/frame.h"

#include "platform/checked.h"
#include "records/boardmessage.h"
#include "records/fields.h"
#include "records/status.h"

namespace boards {
namespace {

#pragma pack(push, 1)
struct ReplyHeader {
    records::Text8<6> tag; // "RETSAM"
    records::Text8<6> sender;
    quint8 unused;
    quint8 kind;
};
#pragma pack(pop)
static_assert(sizeof(ReplyHeader) == 14 && offsetof(ReplyHeader, kind) == 13);

using platform::valueAt;

constexpr QByteArrayView boardTag = "B000";
constexpr QByteArrayView firingControllerTag = "M00FC";
constexpr int lengthWordSize = sizeof(quint16);
constexpr int positionOffset = 32;
constexpr quint8 statusClassBit = 0x80;

// `tag` is the six bytes that name a station in either direction.
Station stationOf(QByteArrayView tag)
{
    if (tag.startsWith(firingControllerTag))
        return {quint8(tag[5]), true};
    return {quint8(tag[4] - '0'), false};
}

quint8 classOf(const Reply &reply)
{
    return valueAt<quint8>(reply.data, 1) & replyClassMask;
}

Outcome outcomeByClass(const Reply &reply)
{
    if (classOf(reply) & statusClassBit)
        return Outcome::Status;
    return classOf(reply) ? Outcome::Class3 : Outcome::DataPoint;
}

} // namespace

void putBytes(MsgType &message, int offset, QByteArrayView bytes)
{
    if (offset < 0 || offset + bytes.size() > qsizetype(sizeof message))
        platform::throwBadIndex(offset + bytes.size(), sizeof message);
    std::ranges::copy(bytes, platform::writableBytesOf(message).begin() + offset);
}

void setLengths(MsgType &message, qsizetype size, int uncounted)
{
    message.NormMsg.MsgLen = quint16(std::max<qsizetype>(size, shortRequestLength));
    message.NormMsg.ProgBrd.Len = quint16(message.NormMsg.MsgLen - uncounted);
}

void InitBoardMessage(MsgType &message)
{
    putBytes(message, lengthWordSize, "B00000MASTER");
    message.NormMsg.ProgBrd.Len = shortRequestLength;
}

void addressChannel(MsgType &message, const Place &place)
{
    put<std::array<char, lengthWordSize + shortRequestLength - parametersOffset>>(message, parametersOffset,
                                                                                  {});
    InitBoardMessage(message);
    put<quint8>(message, boardDigitOffset, quint8('0' + place.board));
    message.NormMsg.ProgBrd.CMD = quint8(place.position);
    if (hasWideBoards(place.systemType))
        put<quint8>(message, positionOffset, quint8(place.position));
}

void BuildPollMessage(int board, MsgType &message)
{
    message = boardRequest(board, pollCommand);
    put<std::array<quint8, 4>>(message, parametersOffset, {0xFF, 0x80, quint8(board), 0xF0});
}

MsgType boardRequest(int board, quint8 command)
{
    MsgType message{};
    InitBoardMessage(message);
    put<quint8>(message, boardDigitOffset, quint8('0' + board));
    message.NormMsg.MsgLen = shortRequestLength;
    message.NormMsg.ProgBrd.CMD = command;
    return message;
}

MsgType channelRequest(const Place &place, ChannelCommand command)
{
    MsgType message{};
    addressChannel(message, place);
    message.NormMsg.MsgLen = shortRequestLength;
    message.NormMsg.ProgBrd.CMD =
        quint8(quint8(command) + (hasWideBoards(place.systemType) ? 0 : message.NormMsg.ProgBrd.CMD));
    return message;
}

Station addresseeOf(const MsgType &message)
{
    return stationOf(platform::bytesOf(message).sliced(lengthWordSize));
}

bool isCommandTo(const Place &place, ChannelCommand command, const MsgType &message)
{
    const MsgType expected = channelRequest(place, command);
    const auto position = [](const MsgType &of) {
        return valueAt<quint8>(platform::bytesOf(of), positionOffset);
    };
    return addresseeOf(message) == addresseeOf(expected)
           && message.NormMsg.ProgBrd.CMD == expected.NormMsg.ProgBrd.CMD
           && (!hasWideBoards(place.systemType) || position(message) == position(expected));
}

bool isPoll(const MsgType &message)
{
    return valueAt<quint16>(platform::bytesOf(message), commandOffset) == 0xFFFF;
}

QByteArrayView datagramOf(const MsgType &message)
{
    const qsizetype size = lengthWordSize + message.NormMsg.MsgLen;
    return size <= qsizetype(sizeof message) ? platform::bytesOf(message).first(size) : QByteArrayView();
}

QByteArrayView ethernetFrameOf(const MsgType &message)
{
    const QByteArrayView all = platform::bytesOf(message).sliced(lengthWordSize);
    const qsizetype evenSize = (message.NormMsg.MsgLen + 1) & ~1;
    return evenSize <= all.size() ? all.first(evenSize) : QByteArrayView();
}

std::optional<Reply> decodeEthernetFrame(QByteArrayView frame)
{
    if (frame.size() < qsizetype(sizeof(ReplyHeader)) || !frame.startsWith("RETSAM"))
        return std::nullopt;
    const auto header = valueAt<ReplyHeader>(frame);
    return Reply{stationOf(platform::bytesOf(header.sender)), header.kind, frame.sliced(sizeof header)};
}

std::optional<Reply> decodeDatagram(QByteArrayView datagram)
{
    if (datagram.size() != lengthWordSize + valueAt<quint16>(datagram))
        return std::nullopt;
    const QByteArrayView frame = datagram.sliced(lengthWordSize);
    const auto header = valueAt<ReplyHeader>(frame);
    if (!platform::bytesOf(header.sender).startsWith(boardTag) || header.sender.back() != '0')
        return std::nullopt;
    return decodeEthernetFrame(frame);
}

bool hasEmptyMark(const Reply &reply, bool listenOnly)
{
    return valueAt<quint8>(reply.data) == 0xFF && (listenOnly || reply.kind == emptyReplyKind);
}

Outcome outcomeOf(const Reply &reply)
{
    switch (reply.kind) {
    case 0:
        return Outcome::WantsFirmware;
    case 4:
        return Outcome::Acknowledged4;
    case 6:
        return Outcome::Acknowledged6;
    case 9:
        return Outcome::Information;
    case 10:
        return Outcome::HighSpeedBlock;
    case 11:
        return Outcome::Acknowledged11;
    case 12:
        return Outcome::Acknowledged12;
    case 32:
        return Outcome::Acknowledged32;
    default:
        return outcomeByClass(reply);
    }
}

bool wasOvertaken(const Reply &second, const Reply &first)
{
    if (second.kind != channelReplyKind || classOf(second) != 0)
        return false;
    if (classOf(first) == replyClassMask)
        return true;
    const auto one = valueAt<records::chInfoType>(first.data);
    const auto other = valueAt<records::chInfoType>(second.data);
    return classOf(first) == 0 && other.Chan == one.Chan && other.Rec_Number < one.Rec_Number;
}

} // namespace boards
