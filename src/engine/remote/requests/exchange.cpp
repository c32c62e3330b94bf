#include "engine/remote/requests/exchange.h"

#include "engine/base/state/shared.h"
#include "engine/remote/direct/directmode.h"
#include "platform/texts/text.h"
#include "records/remote/payload.h"

namespace engine::remote {

using namespace records::remote;

void Exchange::feedWatchdog(int channel) const
{
    if (UserLockAccess(Request::SetDirectOutput, channel, client) == ChannelAccess::Full)
        TouchDirectMode(channel);
}

QString Exchange::text(qsizetype offset, qsizetype count) const
{
    return platform::trim(platform::fromAnsi(payloadBytes(request, offset, count)));
}

void Exchange::setLength(qsizetype bytes)
{
    setEntries(int(std::min<qsizetype>(bytes, payloadSize)), 1);
}

void Exchange::setEntries(int count, std::size_t entrySize)
{
    reply.message.Len = u16(count);
    reply.length = headerSize + count * int(entrySize);
}

int ClampChannelRange(Exchange &exchange, int most)
{
    constexpr u16 unspecified = 0xFFFF;
    const TUDPData &request = exchange.request;
    // The network library asks for the settings of a channel without a count.
    const bool isForOne =
        request.Len == unspecified || (request.Len == 0 && groupOf(request.request()) == Group::ChannelInfo);
    const int available = base::channelCount() - exchange.channel();
    if (available <= 0) {
        exchange.reply.message.Chan = 0;
        return 0;
    }
    return std::min({isForOne ? 1 : int(request.Len), most, available});
}

bool areFinite(std::initializer_list<float> values)
{
    return std::ranges::all_of(values, [](float value) { return std::isfinite(value); });
}

} // namespace engine::remote
