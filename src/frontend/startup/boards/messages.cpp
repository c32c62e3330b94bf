/*
 * Builds board requests as bytes and passes them to the engine's CheckMsg, whose outcome isTaken
 * reduces to yes or no. Short requests are fixed 64-byte values; long ones carry a 17-byte header
 * and data of varying length. Both start with the same 12-byte address, and SendMsgText puts
 * either into the engine's frame. Controller outputs go to CheckMsg directly, as a ready-made
 * record.
 */
#include "frontend/startup/boards/messages.h"

#include "boards/configuration.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/engine/events.h"
#include "frontend/startup/engine/mainloop.h"
#include "frontend/startup/state/state.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/oneof.h"
#include "records/boardmessage.h"
#include "records/channel.h"

namespace frontend {
namespace {

constexpr int replyTimeOutMs = 300;
constexpr int shortLength = 64;
constexpr int longHeaderLength = 17;
constexpr int blockSize = 1000;
// At 66,000 bytes the last block starts at 65,000, which still fits; one byte more would need a
// block at 66,000, past 65,535.
constexpr int largestDownload = 66'000; // a block's offset has 16 bits
constexpr int widePositions = 256;

enum Command : quint8 { SetOutputs = 6, Block = 16, LastBlock = 17 };

QByteArray addressOf(int board, const char *subAddress)
{
    // One character holds the board: 3 with MASTER gives B00030MASTER, 12 bytes.
    return QByteArray("B000") + char('0' + board) + '0' + subAddress;
}

QByteArray word(int value)
{
    // Low byte first: 1000 (0x03E8) becomes E8 03.
    return QByteArray() + char(value & 0xFF) + char(value >> 8);
}

// Blanks fill a short one up, and count as its data.
QByteArray longMessage(const QByteArray &address, Command command, int argument, const QByteArray &data)
{
    // Pads to 47 bytes, so that header and data make 64; longer data is left whole.
    const QByteArray filled = data.leftJustified(shortLength - longHeaderLength, ' ');
    return address + word(int(filled.size())) + char(command) + word(argument) + filled;
}

bool sendControllerOutputs(int board, quint8 output1, quint8 output2)
{
    // Each board has 256 entries in the table, so board 2 is looked up at 513.
    const int entry = board * widePositions + 1;
    const int channel =
        state().BoardPositionTable.has(entry) ? state().BoardPositionTable[entry] : records::noChannel;
    // A board without a known channel there has nothing to set, which counts as success.
    if (!state().extParams.has(channel))
        return true;
    if (dll::BoardStatusFailed(board)) // waiting for its answer would hold up the others
        return false;
    const records::MsgType message = boards::outputsRequest(board, state().boards[board], output1, output2);
    const quint16 timeOut = replyTimeOutMs;
    return isTaken(dll::CheckMsg(&message, &timeOut, 0));
}

} // namespace

MasterMessage::MasterMessage(int board)
{
    // Fills the first 14 bytes, up to commandAt; the length is that of the whole message, unlike
    // in longMessage, where it covers the data alone.
    std::ranges::copy(addressOf(board, "MASTER") + word(shortLength), bytes.begin());
}

MasterMessage &MasterMessage::set(quint8 command, std::initializer_list<int> parameters)
{
    bytes[commandAt] = command;
    // Each parameter is cut to its low byte. The 64 bytes leave room for 49; at() throws on one
    // more.
    for (std::size_t at = parametersAt; const int parameter : parameters)
        bytes.at(at++) = quint8(parameter);
    return *this;
}

std::optional<MasterMessage> BuildMasterMessage(int channel)
{
    if (!state().extParams.has(channel))
        return std::nullopt;
    const records::TVBExtParam &place = state().extParams[channel];
    return MasterMessage(place.BrdNr).set(quint8(place.BrdPos));
}

bool isTaken(quint16 outcome)
{
    // Lists the failures, so an outcome unknown here counts as taken.
    return !platform::isOneOf(outcome, TimedOut, AnsweredByLoader, BoardIsDown, NotSent, NoSecondReply);
}

quint16 SendMsgText(QByteArrayView message, int timeOutMs, bool noPing)
{
    records::MsgType frame{};
    // Text longer than the frame's buffer is cut off without an error.
    frame.NormMsg.MsgLen = quint16(std::min<qsizetype>(message.size(), sizeof frame.NormMsg.Msg));
    std::copy_n(message.begin(), frame.NormMsg.MsgLen, frame.NormMsg.Msg);
    const auto timeOut = quint16(timeOutMs);
    return dll::CheckMsg(&frame, &timeOut, noPing);
}

quint16 SendPreparedMessage(const MasterMessage &message)
{
    return SendMsgText(platform::bytesOf(message.bytes), replyTimeOutMs);
}

bool SendDigitalOutputs(int board, quint8 output1, quint8 output2)
{
    constexpr int oneOutputByte = 0x0200;
    if (board >= settings().Channel_Controller_Boards) {
        // These boards get output1 alone, and the outcome of sending isn't reported: the result is
        // true even after a timeout.
        const QByteArray data = QByteArray("\x01") + char(output1);
        SendMsgText(longMessage(addressOf(board, "DIGOUT"), SetOutputs, oneOutputByte, data), replyTimeOutMs);
    } else if (settings().SystemType == 1 || settings().SystemType == 2) {
        return sendControllerOutputs(board, output1, output2);
    }
    return true;
}

Result<void> DownloadFileToBoard(int board, const QString &path, int timeOutMs)
{
    const auto image = platform::readFile(path);
    if (!image)
        return failure(image.error());
    if (image->size() > largestDownload)
        return failure(QString("%1 is too large for a board.").arg(path));

    // An empty file sends nothing and succeeds.
    for (int sent = 0; sent < image->size(); sent += blockSize) {
        // Exactly 1000 bytes left is already the last block: 2000 bytes go as one Block and one
        // LastBlock.
        const Command command = image->size() - sent > blockSize ? Block : LastBlock;
        const quint16 outcome = SendMsgText(
            longMessage(addressOf(board, "MASTER"), command, sent, image->mid(sent, blockSize)), timeOutMs);
        if (!isTaken(outcome) && outcome != AnsweredByLoader) // it takes them
            return failure(QString("Board %1 did not take the block at byte %2.").arg(board + 1).arg(sent));
    }
    return {};
}

int UpdateChannelCal(int channel)
{
    if (settings().hasWideBoards())
        return 0;
    const int rangeError = dll::CheckCal(channel);
    // Zero or a negative result is returned without sending anything. After a resend the caller
    // still gets the error found before it, as the calibration isn't checked again.
    if (rangeError > 0) {
        DelaySeconds(0.1);
        dll::SendCal(channel);
        reportEvent({.type = 0,
                     .code = 67,
                     .p1 = rangeError,
                     .board = state().extParams[channel].BrdNr,
                     .channel = channel});
    }
    return rangeError;
}

} // namespace frontend
