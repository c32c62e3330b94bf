/*
 * Runs the start routine for a remote client and keeps the selected state of the channels in order
 * around it. While an OnBehalfOf exists, the shared requester holds the client and perhaps a list
 * of channels, and requesterMayStart judges each channel by them. setSelectionAside and
 * restoreSelection belong together around a start that isn't meant for the selection. startAlone
 * and startSelection make the start itself, and wireCodeOf turns its result into the number sent
 * back.
 */
#include "engine/remote/requests/commands/startscope.h"

#include "engine/base/state/availability.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/channelstate.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/vocabulary.h"
#include "engine/remote/requests/commands/choice.h"
#include "engine/start/request/request.h"

namespace engine::remote {
namespace {

using base::shared;
using enum records::ChannelState;

struct Requester {
    Client client;
    // No value means no limit beyond the client's rights; an empty set lets no channel through.
    std::optional<std::set<int>> channels;
};

// Empty while no start for a client is running; requesterMayStart then agrees to every channel.
constinit UnitOf<std::optional<Requester>> requester;

StartResult startFor(const Client &client, const std::optional<std::set<int>> &channels,
                     const StartRequest &request)
{
    // Lives until the start routine has returned its result.
    const OnBehalfOf scope(client, channels);
    return start::StartTestOnChannels(request);
}

// Where nothing was started for another reason, the start routine has told that.
void tellWhatIsLeftOut(StartResult result, const Client &client, const std::set<int> &taken)
{
    QStringList numbers;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        // Looked up after the start, so that only channels still selected are named.
        if (base::stateOf(channel) == Selected && !taken.contains(channel) && mayStart(channel, client))
            numbers << QString::number(base::shownNumber(channel));
    }
    if (!numbers.isEmpty() && link::isOneOf(result, StartResult::Accepted, StartResult::NoChannels))
        link::ShowStatusText("Not started, because the remote client has not selected them: channels "
                             + numbers.join(", "));
}

} // namespace

Unit &requesterUnit()
{
    return requester;
}

// The screen setting is saved before it is set to 0, and the destructor puts it back. Scopes must
// not be nested: the end of an inner one would clear the requester for the outer one as well.
OnBehalfOf::OnBehalfOf(const Client &client, std::optional<std::set<int>> channels)
    : m_initializationScreen(base::settings().Initialization_Screen)
{
    *requester = {client, std::move(channels)};
    base::settings().Initialization_Screen = 0;
}

OnBehalfOf::~OnBehalfOf()
{
    base::settings().Initialization_Screen = m_initializationScreen;
    requester->reset();
}

// With a list of 1 and 2, channel 3 is refused even if the client has the right to it.
bool requesterMayStart(int channel)
{
    return !*requester
           || (mayStart(channel, (*requester)->client)
               && (!(*requester)->channels || (*requester)->channels->contains(channel)));
}

// Gives just the channels it has changed, for restoreSelection. With 2, 4 and 7 selected and 4
// spared, that is 2 and 7.
std::vector<int> setSelectionAside(int spared)
{
    std::vector<int> channels;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (channel != spared && base::stateOf(channel) == Selected) {
            base::publishState(channel, Available, base::Stored::Later);
            channels.push_back(channel);
        }
    }
    return channels;
}

void restoreSelection(const std::vector<int> &channels, const std::function<bool(int)> &isKept)
{
    for (const int channel : channels) {
        // A channel that has left Available in the meantime keeps its new state. One that isn't
        // kept is published as Available once more, because setSelectionAside did so with
        // Stored::Later.
        if (base::stateOf(channel) == Available)
            base::publishState(channel, isKept(channel) ? Selected : Available);
    }
}

StartResult startAlone(int channel, const StartRequest &request, const Client &client)
{
    base::publishState(channel, Selected);
    const StartResult result = startFor(client, {}, request);
    // Still selected means the start didn't take the channel, so it goes back to Available, the
    // state the caller has made sure of.
    if (base::stateOf(channel) == Selected)
        base::publishState(channel, Available);
    return result;
}

StartResult startSelection(const StartRequest &request, const Client &client)
{
    const std::optional<std::set<int>> taken = channelsToStart(client);
    const StartResult result = startFor(client, taken, request);
    if (taken) {
        // Noted whatever the result, so a failed start closes the choice too.
        noteStart(client, *taken);
        tellWhatIsLeftOut(result, client, *taken);
    }
    return result;
}

void refuseSelection(const Client &client)
{
    if (const std::optional<std::set<int>> taken = channelsToStart(client))
        noteStart(client, *taken);
}

quint16 wireCodeOf(StartResult result)
{
    using enum StartResult;
    // Depends on the order of the enum: apart from InvalidName, every result behind
    // ChamberInUseForOne goes out as NoChannels. A new result's place there decides what clients
    // are told.
    return quint16(result == InvalidName ? InvalidEntry : result > ChamberInUseForOne ? NoChannels : result);
}

} // namespace engine::remote
