#include "engine/remote/requests/dispatch.h"

#include "engine/base/state/shared.h"
#include "engine/base/timing/profiling.h"
#include "engine/remote/events.h"
#include "engine/remote/requests/handlers.h"
#include "platform/oneof.h"

namespace engine::remote {
namespace {

using namespace records::remote;

const Handler *handlerOf(Request request)
{
    for (const Handlers handlers :
         {statusHandlers(), transferHandlers(), commandHandlers(), startHandlers(), startDataHandlers(),
          batteryHandlers(), channelInfoHandlers(), listingHandlers(), systemHandlers()}) {
        if (const auto found = std::ranges::find(handlers, request, &Handler::request);
            found != handlers.end())
            return &*found;
    }
    return nullptr;
}

// Completed with zeros it would be a command to channel 0.
bool lacksItsChannel(const TUDPData &request, qsizetype size)
{
    return platform::isOneOf(groupOf(request.request()), Group::ChannelCommand, Group::SmartBattery)
           && size < qsizetype(offsetof(TUDPData, Len));
}

void refuseForLogIn(Exchange &exchange)
{
    exchange.reply.message.DataType = u16(groupOf(Request::NotLoggedIn));
    exchange.reply.message.SubType = subTypeOf(Request::NotLoggedIn);
    exchange.setLength(1);
}

void serve(const Handler &handler, Exchange &exchange)
{
    if ((handler.rules & OneChannel) && !base::shared().positions.has(exchange.channel()))
        return;
    const base::ProfileBracket bracket(ProfileSlot::Dispatch);
    if (handler.rules & FeedsWatchdog)
        exchange.feedWatchdog(exchange.channel());
    handler.serve(exchange);
}

} // namespace

std::optional<Verdict> admit(const TUDPData &request, const Client &client)
{
    const Request kind = request.request();
    if (base::remoteUsers().UseAuthentication && !CheckUserSession(client) && kind != Request::LogIn)
        return Verdict::NotLoggedIn;
    const ChannelAccess access = UserLockAccess(kind, request.Chan, client);
    if (access == ChannelAccess::None)
        return std::nullopt;
    if (access == ChannelAccess::Full)
        return Verdict::Served;
    const Handler *handler = handlerOf(kind);
    return handler && (handler->rules & FullAccess) ? Verdict::ReadOnly : Verdict::Served;
}

std::optional<Reply> HandleRemoteRequest(const TUDPData &request, const Client &client, qsizetype size,
                                         Treatment treatment)
{
    const std::optional<Verdict> verdict =
        lacksItsChannel(request, size) ? std::nullopt : admit(request, client);
    if (!verdict)
        return std::nullopt;
    Reply reply{.message = request, .verdict = *verdict};
    Exchange exchange{request, size, client, reply};
    if (verdict == Verdict::NotLoggedIn)
        refuseForLogIn(exchange);
    else if (verdict == Verdict::Served && treatment == Treatment::Refuse)
        refuseCommand(exchange);
    else if (const Handler *handler = handlerOf(request.request()); handler && verdict == Verdict::Served)
        serve(*handler, exchange);
    return reply;
}

bool startsOrResets(Request request)
{
    using enum Request;
    return platform::isOneOf(request, StartTest, Reset, Archive, StartDirectMode, Restart);
}

bool maySetGoing(const Order &order, int channel)
{
    using enum Request;
    return platform::isOneOf(order.request, StartTest, StartDirectMode, Restart, Resume)
           && platform::isOneOf(order.channel, channel, int(allChannels));
}

} // namespace engine::remote
