#include "engine/devices/smb4/firmware/check.h"

#include "engine/devices/smb4/firmware/loader.h"
#include "engine/devices/smb4/link/linkstate.h"
#include "engine/devices/smb4/windows/checkwindow.h"
#include "platform/oneof.h"
#include "widgets/program.h"

#include <QEventLoop>
#include <QTimer>

namespace engine::devices::smb4 {
namespace {

constexpr int linkTickMs = 100, checkTickMs = 500;
constexpr int ticksUntilAskedAgain = 5;

// Without a display nobody could close the window, so a silent board is given one round.
void waitWithoutWindow(const FirmwareCheck &check, const QTimer &timer)
{
    QEventLoop loop;
    int ticks = 0;
    QObject::connect(&timer, &QTimer::timeout, &loop, [&] {
        if (check.allAreReady() || (++ticks > ticksUntilAskedAgain && BoardDownloading() < 0))
            loop.quit();
    });
    loop.exec();
}

void waitInWindow(const FirmwareCheck &check, const QTimer &timer)
{
    TCheckFWForm window(check);
    QObject::connect(&timer, &QTimer::timeout, &window, &TCheckFWForm::follow);
    widgets::runModal(window);
}

} // namespace

FirmwareCheck::Board FirmwareCheck::next(Board board, int index)
{
    ServerBoard &server = *serverBoard(index);
    switch (board.state) {
    case Waiting:
    case ReadyToAskAgain:
        server.changeIdentity([](BoardIdentity &identity) { identity.controlDataTime = 0; });
        RequestCtrlDataDirect(index);
        return {board.state == Waiting ? Asked : AskedAgain};
    case Asked:
    case AskedAgain:
        if (server.identity().controlDataTime > 0)
            return {Ready};
        if (server.SMB4BoardState == BoardState::InBootLoader)
            return {InBootLoader};
        return ++board.PingFailCount < ticksUntilAskedAgain ? board : Board{Waiting};
    case InBootLoader:
        if (server.SMB4BoardState == BoardState::NotResponding) // it fell silent in the download
            return {Waiting};
        return server.SMB4BoardState == BoardState::Normal ? Board{Ready} : board;
    case Ready:
        break;
    }
    return ++board.GoodCount < ticksUntilAskedAgain ? board : Board{ReadyToAskAgain};
}

void FirmwareCheck::tick()
{
    for (int index = 0; index < boards(); ++index)
        m_boards[index] = next(m_boards[index], index);
}

bool FirmwareCheck::allAreReady() const
{
    return std::ranges::all_of(m_boards, [](const Board &board) {
        return platform::isOneOf(board.state, ReadyToAskAgain, AskedAgain, Ready);
    });
}

FirmwareCheck::Status FirmwareCheck::statusOf(int board) const
{
    if (m_boards[board].PingFailCount > 0)
        return {"No reply", Qt::red};
    switch (m_boards[board].state) {
    case Waiting:
        return {"Waiting...", Qt::white};
    case Asked:
        return {"Checking board", Qt::cyan};
    case InBootLoader:
        return {"In bootloader", Qt::cyan};
    default:
        return {"Ready", Qt::green};
    }
}

void runFirmwareCheck(const std::function<void()> &everyTick)
{
    FirmwareCheck check(int(linkState().boards.size()));
    QTimer linkTimer, checkTimer;
    linkTimer.callOnTimeout(everyTick);
    checkTimer.callOnTimeout([&] {
        checkTimer.setInterval(checkTickMs);
        check.tick();
    });
    linkTimer.start(linkTickMs);
    checkTimer.start(linkTickMs);
    if (widgets::hasDisplay())
        waitInWindow(check, checkTimer);
    else
        waitWithoutWindow(check, checkTimer);
}

} // namespace engine::devices::smb4
