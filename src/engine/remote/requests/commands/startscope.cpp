#include "engine/remote/requests/commands/startscope.h"

#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/start/request/request.h"

namespace engine::remote {
namespace {

using base::shared;
using enum records::ChannelState;

constinit UnitOf<std::optional<Client>> requester;

} // namespace

Unit &requesterUnit()
{
    return requester;
}

OnBehalfOf::OnBehalfOf(const Client &client) : m_initializationScreen(base::settings().Initialization_Screen)
{
    *requester = client;
    base::settings().Initialization_Screen = 0;
}

OnBehalfOf::~OnBehalfOf()
{
    base::settings().Initialization_Screen = m_initializationScreen;
    requester->reset();
}

bool requesterMayStart(int channel)
{
    return !*requester
           || UserLockAccess(records::remote::Request::StartTest, channel, **requester)
                  == ChannelAccess::Full;
}

std::vector<int> setSelectionAside(int spared)
{
    std::vector<int> channels;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (channel != spared && shared().positions[channel].Stat == Selected) {
            base::publishState(channel, Available, base::Stored::Later);
            channels.push_back(channel);
        }
    }
    return channels;
}

void restoreSelection(const std::vector<int> &channels, const std::function<bool(int)> &isKept)
{
    for (const int channel : channels) {
        if (shared().positions[channel].Stat == Available)
            base::publishState(channel, isKept(channel) ? Selected : Available);
    }
}

StartResult startAlone(int channel, const StartRequest &request, const Client &client)
{
    base::publishState(channel, Selected);
    const StartResult result = startSelection(request, client);
    if (shared().positions[channel].Stat == Selected)
        base::publishState(channel, Available);
    return result;
}

StartResult startSelection(const StartRequest &request, const Client &client)
{
    const OnBehalfOf scope(client);
    return start::StartTestOnChannels(request);
}

quint16 wireCodeOf(StartResult result)
{
    using enum StartResult;
    return quint16(result == InvalidName ? InvalidEntry : result > ChamberInUseForOne ? NoChannels : result);
}

} // namespace engine::remote
