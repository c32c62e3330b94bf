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

} // namespace engine::link
