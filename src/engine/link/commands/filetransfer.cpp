/*
 * Turns a whole file into frames before the first one goes out, then sends them spaced in time.
 * SendFileToBoard is a coroutine that gives way after each block, while SendBinSegmentFile holds
 * its thread until the last frame.
 */
#include "engine/link/commands/filetransfer.h"

#include "engine/base/timing/clocks.h"
#include "engine/link/polling/polling.h"
#include "engine/link/wire/requests.h"

namespace engine::link {

BoardWork SendFileToBoard(int board, QString path)
{
    const Result<std::vector<MsgType>> frames = fileFrames(board, path);
    if (!frames)
        co_return failure(frames.error());
    for (const MsgType &frame : *frames) {
        waitForTurn(board, Request::Command); // or the wait would count as this block's time
        // Counted from before the sending: a reply after 10 ms leaves the block interval less 9 ms
        // as the pause.
        const qint64 next = base::PerfCounterMs() + blockIntervalMs + 1;
        SendBoardMessage(frame, {.TimeOutMS = blockIntervalMs});
        pauseBoard(board, double(next - base::PerfCounterMs()) / 1000);
        co_await Rest();
    }
    co_return {};
}

Result<void> SendBinSegmentFile(int board, Processor target, const QString &path)
{
    constexpr int imagePauseMs = 100;
    return imageFrames(board, target, path).map([&](const std::vector<MsgType> &frames) {
        for (const MsgType &frame : frames) {
            SendBoardMessage(frame, {.TimeOutMS = blockIntervalMs});
            platform::sleepMs(imagePauseMs);
        }
    });
}

} // namespace engine::link
