#include "engine/devices/smb4/firmware/check.h"

#include "engine/base/events/safemessage.h"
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

void waitWithoutWindow(const FirmwareCheck &check, const QTimer &timer)
{
    QEventLoop loop;
    QObject::connect(&timer, &QTimer::timeout, &loop, [&] {
        if (check.isOver())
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
    ++m_ticks;
    for (int index = 0; index < boards(); ++index)
        m_boards[index] = next(m_boards[index], index);
}

QStringList FirmwareCheck::silentBoards() const
{
    QStringList addresses;
    for (int index = 0; index < boards(); ++index) {
        if (!platform::isOneOf(m_boards[index].state, ReadyToAskAgain, AskedAgain, Ready))
            addresses << serverBoard(index)->address.IP;
    }
    return addresses;
}

bool FirmwareCheck::isOver() const
{
    constexpr int roundsForSilentBoards = 2;
    return silentBoards().isEmpty()
           || (m_ticks > roundsForSilentBoards * (ticksUntilAskedAgain + 1) && BoardDownloading() < 0);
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
    if (const QStringList silent = check.silentBoards(); check.isOver() && !silent.isEmpty())
        base::ShowSafeMessage(
            "No answer from the smart battery boards at " + silent.join(", ")
            + ". Check their power and network. Their batteries are read as soon as they answer.");
}

} // namespace engine::devices::smb4
