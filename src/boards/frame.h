#pragma once

#include "platform/bytes.h"
#include "records/forward.h"

#include <optional>

// The requests that go to the boards, and their replies. Offsets into a request count from the
// start of its MsgType, length word included.
namespace boards {

using records::MsgType;

// How a transaction ended. The numbers reach the front end, the statistics and the event log.
enum class Outcome : quint16 {
    Status = 0,
    DataPoint = 1,
    TimeOut = 2,
    Class3 = 3, // also a poll's time-out right after two foreign frames
    WantsFirmware = 4,
    BoardDown = 5,
    Acknowledged4 = 6,
    Acknowledged6 = 10,
    Information = 11, // also a block of the board's memory
    TransmitFailed = 12,
    NoSecondReply = 13,
    HighSpeedBlock = 15,
    Acknowledged11 = 16,
    Acknowledged12 = 17,
    Acknowledged32 = 32,
    Empty = 127,
};

// The bases of the commands that go to one channel.
enum class ChannelCommand : quint8 {
    WriteMemory = 0,
    Goto = 16,
    Start = 24,
    Stop = 32,
    Maintenance = 40,
    ReadSegment = 48,
    Terminate = 64,
    UploadMemory = 72,
    CalibrationConstants = 88,
    ToggleProcessorLink = 104,
    Calibration = 112,
    PrepareDownload = 120,
    Checksum = 128,
    Relay = 152,
};

inline constexpr quint8 resetCommand = 248;
inline constexpr quint8 pollCommand = 255;

inline constexpr int shortRequestLength = 64;
inline constexpr int boardDigitOffset = 6;
inline constexpr int commandOffset = 16;
inline constexpr int parametersOffset = 17;
inline constexpr int edaBoardNumber = 63;

// Whom a request is for, or a reply from.
struct Station {
    quint8 number = 0;
    bool isFiringController = false;
    bool operator==(const Station &) const = default;
};

// Throws when the bytes don't fit into the message.
void putBytes(MsgType &message, int offset, QByteArrayView bytes);

template<platform::Record T>
void put(MsgType &message, int offset, std::type_identity_t<T> value)
{
    putBytes(message, offset, platform::bytesOf(value));
}

// Of a request of `size` bytes behind the length word, or 64 if it is shorter. Its Len leaves `uncounted`
// out.
void setLengths(MsgType &message, qsizetype size, int uncounted);

// Where a channel is.
struct Place {
    int systemType = 0;
    int board = 0;
    int position = 0;
};

// System types 1 to 3: the boards have too many channels to add the position to the command.
constexpr bool hasWideBoards(int systemType)
{
    return systemType >= 1 && systemType <= 3;
}

// Writes the header for board 0 and touches nothing else.
void InitBoardMessage(MsgType &message);
// Clears the parameters and addresses the channel; the command byte is left at its position on the board.
void addressChannel(MsgType &message, const Place &place);
void BuildPollMessage(int board, MsgType &message);

// Complete short requests with all parameters zero.
MsgType boardRequest(int board, quint8 command);
MsgType channelRequest(const Place &place, ChannelCommand command);

Station addresseeOf(const MsgType &message);
bool isCommandTo(const Place &place, ChannelCommand command, const MsgType &message);
bool isPoll(const MsgType &message);

// What goes on the wire; empty when the length word is beyond the buffer.
QByteArrayView datagramOf(const MsgType &message);
QByteArrayView ethernetFrameOf(const MsgType &message);

inline constexpr quint8 channelReplyKind = 1;
inline constexpr quint8 emptyReplyKind = 3;
inline constexpr quint8 replyClassMask = 0xC0; // of data byte 1

struct Reply {
    Station from;
    quint8 kind = 0;
    QByteArrayView data; // points into the bytes that were decoded
};

// Nothing for bytes that are no reply: the network carries other traffic too.
std::optional<Reply> decodeEthernetFrame(QByteArrayView frame);
std::optional<Reply> decodeDatagram(QByteArrayView datagram);

// By the reply's kind and class; never Empty.
Outcome outcomeOf(const Reply &reply);
// Whether it begins with the byte by which a board says that it has nothing more. A channel's key can look
// the same.
bool hasEmptyMark(const Reply &reply, bool listenOnly);

// Of two replies in one burst: whether the second tells of an earlier moment than the first.
bool wasOvertaken(const Reply &second, const Reply &first);

} // namespace boards
