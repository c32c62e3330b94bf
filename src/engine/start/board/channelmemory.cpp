#include "engine/start/board/channelmemory.h"
#include "engine/base/state/channelnumbers.h"

#include "engine/link/wire/requests.h"

namespace engine::start {
namespace {

using namespace records;

constexpr qsizetype maxBlockSize = 1000;
constexpr u8 readOperation = 1;

#pragma pack(push, 1)
struct BlockRequest {
    u8 operation;
    MemoryArea area;
    u16 address;
    u16 length;
};
#pragma pack(pop)

constexpr int requestDataOffset = link::commandOffset + 1 + sizeof(BlockRequest);
constexpr qsizetype replyDataOffset = 8;

link::Outcome send(int channel, BlockRequest block, QByteArrayView data = {})
{
    MsgType message = link::channelRequest(channel, link::ChannelCommand::UploadMemory);
    const qsizetype length = requestDataOffset - sizeof(u16) + data.size();
    message.NormMsg.MsgLen = u16(std::max<qsizetype>(length, link::shortRequestLength));
    message.NormMsg.ProgBrd.Len = block.length;
    link::put<BlockRequest>(message, link::commandOffset + 1, block);
    if (!data.isEmpty())
        link::putBytes(message, requestDataOffset, data);
    return link::SendBoardMessage(message);
}

} // namespace

Result<void> WriteChannelMemory(int channel, QByteArrayView data, MemoryArea area, quint16 address,
                                WriteForm form)
{
    for (qsizetype offset = 0; offset < data.size(); offset += maxBlockSize) {
        const QByteArrayView block = data.sliced(offset, std::min(maxBlockSize, data.size() - offset));
        if (!link::wasAnswered(
                send(channel, {u8(form), area, u16(address + offset), u16(block.size())}, block)))
            return failure(QString("The board of channel %1 did not take its pulse data.")
                               .arg(base::shownNumber(channel)));
    }
    return {};
}

Result<QByteArray> UploadChannelMemory(int channel, MemoryArea area, quint16 address, qsizetype length)
{
    QByteArray bytes;
    while (bytes.size() < length) {
        const qsizetype size = std::min(maxBlockSize, length - bytes.size());
        const link::Outcome outcome =
            send(channel, {readOperation, area, u16(address + bytes.size()), u16(size)});
        const QByteArrayView reply = link::transport().lastReply();
        if (!link::wasAnswered(outcome) || reply.size() < replyDataOffset + size)
            return failure(QString("The board of channel %1 did not send its pulse data.")
                               .arg(base::shownNumber(channel)));
        bytes.append(reply.sliced(replyDataOffset, size));
    }
    return bytes;
}

} // namespace engine::start
