#include "boards/firmware.h"

#include "platform/files/files.h"
#include "records/boardmessage.h"
#include "records/channel.h"

namespace boards {
namespace {

enum Command : quint8 { FileBlock = 16, LastFileBlock = 17, ImageBlock = 19 };
enum class Sequel : quint8 { MoreBlocks = 1, None = 2 };

constexpr qsizetype blockSize = 1000;

#pragma pack(push, 1)
struct ImageFields {
    quint16 offset;
    Processor target;
    Sequel sequel;
    quint16 unused = 0;
    std::array<quint64, 2> allOnes{~0ull, ~0ull};
};
#pragma pack(pop)
static_assert(parametersOffset + sizeof(ImageFields) == 39);

struct Block {
    QByteArrayView bytes;
    quint16 offset = 0; // wraps in a long file
    bool isLast = false;
};

Result<std::vector<MsgType>> framesOf(const QString &path, const auto &frameOf)
{
    return platform::readFile(path).map([&](const QByteArray &file) {
        std::vector<MsgType> frames;
        for (qsizetype offset = 0; offset < file.size(); offset += blockSize) {
            const qsizetype rest = file.size() - offset;
            frames.push_back(frameOf(Block{QByteArrayView(file).sliced(offset, std::min(rest, blockSize)),
                                           quint16(offset), rest <= blockSize}));
        }
        return frames;
    });
}

MsgType fileFrame(int board, const Block &block)
{
    constexpr int headerSize = 17;
    MsgType message = boardRequest(board, block.isLast ? LastFileBlock : FileBlock);
    setLengths(message, headerSize + block.bytes.size(), headerSize);
    put<quint16>(message, parametersOffset, block.offset);
    putBytes(message, parametersOffset + sizeof block.offset, block.bytes);
    return message;
}

MsgType imageFrame(int board, Processor target, const Block &block)
{
    constexpr int overhead = 38, uncounted = 22;
    MsgType message = boardRequest(board, ImageBlock);
    setLengths(message, overhead + block.bytes.size(), uncounted);
    put<ImageFields>(message, parametersOffset,
                     {block.offset, target, block.isLast ? Sequel::None : Sequel::MoreBlocks});
    putBytes(message, parametersOffset + sizeof(ImageFields), block.bytes);
    return message;
}

} // namespace

const char *commonChannelImage(int systemType)
{
    constexpr const char *byType[] = {nullptr,        "v5_cn256.bin", "v5_cn256.bin",
                                      "v5_ctl32.bin", "v5_R950.bin",  "v5_R950m.bin"};
    return std::size_t(systemType) < std::size(byType) ? byType[systemType] : nullptr;
}

const char *channelBoardImage(int systemType, const records::TVBBrdTypeStruct &board, bool isOnUdp)
{
    if (const char *name = commonChannelImage(systemType))
        return name;
    if (systemType == 6)
        return "v5_cntl8.bin";
    if (!takesSecondGenImage(board))
        return "v5_cntl1.bin";
    return isOnUdp ? "v5_cntl8_nice32.bin" : "v5_cntl8.bin";
}

bool takesSecondGenImage(const records::TVBBrdTypeStruct &board)
{
    constexpr int secondGenerationRange = 4; // of SpecialRange
    return board.activeChan > 0 || board.SpecialRange == secondGenerationRange;
}

Result<std::vector<MsgType>> fileFrames(int board, const QString &path)
{
    return framesOf(path, [&](const Block &block) { return fileFrame(board, block); });
}

Result<std::vector<MsgType>> imageFrames(int board, Processor target, const QString &path)
{
    return framesOf(path, [&](const Block &block) { return imageFrame(board, target, block); });
}

} // namespace boards
