#include "engine/link/commands/shellstatus.h"

#include "boards/configuration.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "memshare/memshare.h"
#include "platform/oneof.h"
#include "records/channel.h"
#include "records/status.h"
#include "records/system.h"

namespace engine::link {
namespace {

const memshare::TMemShareData *handle()
{
    return static_cast<const memshare::TMemShareData *>(base::shared().memShare);
}

} // namespace

records::chInfoType sharedChannelStatus(int channel)
{
    records::chInfoType status{};
    memshare::GetChInfo(handle(), channel + 1, &status);
    return status;
}

void publishChannelStatus(int channel, const records::chInfoType &status)
{
    memshare::SetChInfo(handle(), channel + 1, &status);
}

void renewShellOutputs(int board)
{
    memshare::RenewOutByte(handle(), quint8(board + 1));
}

bool restoreShellOutputs(int board)
{
    const auto number = quint8(board + 1);
    quint8 flag = 0, output = 0, blink = 0;
    memshare::GetOutByte(handle(), &number, &flag, &output, &blink);
    if ((output == 0 && blink == 0) || !platform::isOneOf(+base::settings().SystemType, 1, 2))
        return false;
    const MsgType request = boards::outputsRequest(board, base::shared().boards[board], output, blink);
    if (!wasAnswered(SendBoardMessage(request)) && !wasAnswered(SendBoardMessage(request)))
        renewShellOutputs(board);
    return true;
}

quint64 contactDelayMs()
{
    quint32 seconds = 0;
    memshare::GetOutDelay(handle(), &seconds);
    return seconds * 1000ull;
}

int contactBoardOf(int channel)
{
    quint8 number = 0;
    memshare::GetContactBoard(handle(), channel + 1, &number);
    return base::shared().boards.has(number - 1) ? number - 1 : boardNumberOf(channel);
}

bool ContactWait::isOver()
{
    const auto number = quint8(m_board + 1);
    quint8 isNew = 0, output = 0, blink = 0;
    memshare::GetOutByte(handle(), &number, &isNew, &output, &blink);
    const quint64 now = base::GetTickCount64ms();
    if (isNew & 1)
        m_closedAtMs = now + contactDelayMs();
    return !(isNew & 1) && now >= m_closedAtMs;
}

} // namespace engine::link
