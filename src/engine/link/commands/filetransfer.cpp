#include "engine/link/commands/filetransfer.h"

#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/wire/requests.h"

namespace engine::link {
namespace {

constexpr int imagePauseMs = 100;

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
    return fileFrames(board, path).map([&](const std::vector<MsgType> &frames) {
        for (const MsgType &frame : frames) {
            const qint64 start = base::PerfCounterMs();
            SendBoardMessage(frame, {.TimeOutMS = blockIntervalMs});
            pause(board, start + blockIntervalMs + 1 - base::PerfCounterMs());
        }
    });
}

Result<void> SendBinSegmentFile(int board, Processor target, const QString &path)
{
    return imageFrames(board, target, path).map([&](const std::vector<MsgType> &frames) {
        for (const MsgType &frame : frames) {
            SendBoardMessage(frame, {.TimeOutMS = blockIntervalMs});
            pause(board, imagePauseMs);
        }
    });
}

} // namespace engine::link
