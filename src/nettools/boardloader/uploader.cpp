#include "nettools/boardloader/uploader.h"

#include "boards/repeatedblocks.h"
#include "nettools/boardloader/boardsocket.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/oneof.h"
#include "platform/time/ticker.h"
#include "records/devices/r950.h"

namespace boardloader {
namespace {

using namespace records;
using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;
using enum R950LoaderCommand;

constexpr int sendsPerBlock = 3;
constexpr int paddedPathLength = 29;

class Conversation
{
public:
    Conversation(BoardSocket socket, platform::Endpoint board, const Pace &pace, std::stop_token stop)
        : m_socket(std::move(socket)), m_board(board), m_pace(pace), m_stop(std::move(stop))
    {}

    bool identify()
    {
        const auto sent = Clock::now();
        m_socket.send(m_board, platform::bytesOf(m_head));
        rest();
        const auto reply = m_socket.receive(sent + m_pace.identify, m_stop);
        if (reply)
            m_head.Target_ID = platform::valueAt<R950LoaderReply>(*reply).Target_ID;
        return reply.has_value();
    }

    bool begin() { return exchange(next(Begin), m_pace.begin); }

    Result<void> sendImage(const QByteArray &image, UploadProgress &progress)
    {
        const int blocks = int((image.size() + r950BlockSize - 1) / r950BlockSize);
        progress.Blocks = blocks;
        for (qsizetype offset = 0; offset < image.size(); offset += r950BlockSize) {
            const int block = ++progress.Block;
            const QByteArray data = image.mid(offset, r950BlockSize);
            if (!sendBlock(data.leftJustified(r950BlockSize, 0), progress))
                return failure(QString("No Resp. packet [%1 of %2]").arg(block).arg(blocks));
            progress.Progress = float(100.0 * double(offset + data.size()) / double(image.size()));
            std::this_thread::sleep_for(1ms);
        }
        return {};
    }

    bool end()
    {
        if (!rest())
            return false;
        m_socket.send(m_board, next(End));
        rest();
        return true;
    }

private:
    bool rest() { return platform::sleepUnlessStopped(m_pace.rest, m_stop); }

    QByteArray next(R950LoaderCommand command)
    {
        ++m_head.Control_seq;
        m_head.Command = command;
        return platform::bytesOf(m_head).toByteArray();
    }

    bool sendBlock(const QByteArray &data, UploadProgress &progress)
    {
        const QByteArray frame = next(Block) + data;
        for (int repeats = 0; repeats < sendsPerBlock && !m_stop.stop_requested(); ++repeats) {
            ++progress.Tries;
            if (exchange(frame, m_pace.block)) {
                m_repeated.add(m_head.Control_seq, repeats);
                return true;
            }
        }
        return false;
    }

    bool exchange(const QByteArray &frame, Pace::Time wait)
    {
        const auto deadline = Clock::now() + wait;
        m_socket.send(m_board, frame);
        while (const auto reply = m_socket.receive(deadline, m_stop)) {
            if (!m_repeated.takeLate(*reply, m_head.Control_seq))
                return true;
        }
        return false;
    }

    BoardSocket m_socket;
    platform::Endpoint m_board;
    const Pace &m_pace;
    std::stop_token m_stop;
    TCPDU m_head;
    boards::RepeatedBlocks m_repeated;
};

Result<QByteArray> readImage(const QString &path)
{
    if (!platform::fileExists(path))
        return failure(QString("file [%1] not found!").arg(path));
    Result<QByteArray> image = platform::readFile(path);
    if (image && image->isEmpty())
        return failure(QString("file [%1] is empty!").arg(path));
    return image;
}

} // namespace

Result<void> UploadBoard(const UploadOrder &order, const Pace &pace, UploadProgress &progress,
                         const std::stop_token &stop)
{
    // Read first: "begin" erases the board's firmware.
    const Result<QByteArray> image = readImage(order.BinFile);
    if (!image)
        return failure(image.error());
    Result<BoardSocket> socket = BoardSocket::open(order.localPort);
    if (!socket)
        return failure(socket.error());

    Conversation board(std::move(*socket), order.board, pace, stop);
    if (!board.identify() || !board.begin())
        return failure({});
    const Result<void> sent = board.sendImage(*image, progress);
    return board.end() ? sent : failure({});
}

QString ProgressBarText(float percent)
{
    constexpr int width = 10;
    const QString bar = percent > 5 && percent < 10
                            ? QString(u'▏')
                            : QString(std::clamp(int(std::nearbyint(percent / width)), 0, width), u'█');
    return bar.leftJustified(width, u'-');
}

void TUploaderThread::start(const Pace &pace)
{
    m_thread = std::jthread([this, pace](const std::stop_token &stop) {
        m_outcome = UploadBoard(m_order, pace, m_progress, stop);
        m_isDone = true;
    });
}

bool TUploaderThread::isBrick() const
{
    return platform::isOneOf(R950Product(m_order.product), R950Product::Brick, R950Product::MiniBrick);
}

bool TUploaderThread::isCtlr() const
{
    return platform::isOneOf(R950Product(m_order.product), R950Product::Controller, R950Product::Pic);
}

QString TUploaderThread::statusText() const
{
    const QString PaddedBinName =
        platform::fileNameOf(m_order.BinFile)
        + QString(std::max<qsizetype>(0, paddedPathLength - m_order.BinFile.size()), u' ');
    const QString start =
        QString("Uploading \"%1\" @ %2... ").arg(PaddedBinName, platform::addressText(m_order.board.address));
    if (Failed())
        return start + " Failed! [R: " + m_outcome.error() + ']';
    const float percent = m_progress.Progress;
    return start + "Status: {" + ProgressBarText(percent)
           + QString::asprintf("} %6.1f%% [Block: %.4d of %.4d (%d)]", percent, m_progress.Block.load(),
                               m_progress.Blocks.load(), m_progress.Tries.load());
}

} // namespace boardloader
