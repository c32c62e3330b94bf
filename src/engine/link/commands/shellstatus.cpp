#include "engine/link/commands/shellstatus.h"

#include "engine/base/state/shared.h"
#include "memshare/memshare.h"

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

void renewShellOutputs()
{
    memshare::RenewOutBytes(handle());
}

bool awaitsShellOutputs(int board)
{
    const auto number = quint8(board + 1);
    quint8 isNew = 0, output = 0, blink = 0;
    memshare::GetOutByte(handle(), &number, &isNew, &output, &blink);
    return isNew & 1;
}

quint64 shellOutputDelayMs()
{
    quint32 seconds = 0;
    memshare::GetOutDelay(handle(), &seconds);
    return seconds * 1000ull;
}

} // namespace engine::link
