#include "engine/link/commands/filetransfer.h"

#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/wire/requests.h"
#include "platform/files.h"

namespace engine::link {
namespace {

enum Command : quint8 { FileBlock = 16, LastFileBlock = 17, ImageBlock = 19 };
enum class Sequel : quint8 { MoreBlocks = 1, None = 2 };

constexpr qsizetype blockSize = 1000;
constexpr int imagePauseMs = 100;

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

Result<void> forEachBlock(const QString &path, const auto &send)
{
    return platform::readFile(path).map([&](const QByteArray &file) {
        for (qsizetype offset = 0; offset < file.size(); offset += blockSize) {
            const qsizetype rest = file.size() - offset;
            send(Block{QByteArrayView(file).sliced(offset, std::min(rest, blockSize)), quint16(offset),
                       rest <= blockSize});
        }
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

// A poll must not reach a board between two of its blocks.
void pause(int board, qint64 milliseconds)
{
    if (milliseconds <= 0)
        return;
    if (board == *base::shared().downloadBoard)
        WaitPolling(double(milliseconds) / 1000);
    else
        platform::sleepMs(milliseconds);
}

} // namespace

Result<void> SendFileToBoard(int board, const QString &path)
{
    return forEachBlock(path, [&](const Block &block) {
        const qint64 start = base::PerfCounterMs();
        SendBoardMessage(fileFrame(board, block), {.TimeOutMS = blockIntervalMs});
        pause(board, start + blockIntervalMs + 1 - base::PerfCounterMs());
    });
}

Result<std::vector<MsgType>> fileFrames(int board, const QString &path)
{
    std::vector<MsgType> frames;
    return forEachBlock(path, [&](const Block &block) { frames.push_back(fileFrame(board, block)); })
        .map([&] { return std::move(frames); });
}

Result<void> SendBinSegmentFile(int board, Processor target, const QString &path)
{
    return forEachBlock(path, [&](const Block &block) {
        SendBoardMessage(imageFrame(board, target, block), {.TimeOutMS = blockIntervalMs});
        pause(board, imagePauseMs);
    });
}

} // namespace engine::link
