#include "engine/remote/requests/commands/choice.h"

#include "engine/base/state/availability.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/timing/clocks.h"
#include "platform/oneof.h"

#include <map>

namespace engine::remote {
namespace {

using enum records::ChannelState;

enum class Stage {
    Selected,
    Refused, // to its own client, who may try again
    Left,    // refused to another client, or its own is gone
    Started, // but not running yet
    Lost,    // it wasn't free, somebody has released it, or its start has failed
};

struct Choice {
    Client client;
    std::map<int, Stage> channels;
    quint64 usedMs = 0;

    bool has(Stage stage) const
    {
        return std::ranges::any_of(channels, [=](const auto &each) { return each.second == stage; });
    }
};

// One without channels is over.
constinit UnitOf<std::vector<Choice>> choices;

// A UDP client may send each request from another port. What closed connections have left is kept under the
// client without an address.
bool isPassing(const Client &client)
{
    return client.transport == Client::Udp;
}

// Those who select over one connection and start over another do so within minutes.
bool isRecent(const Choice &choice)
{
    constexpr quint64 countsForMs = 600'000;
    return base::GetTickCount64ms() < choice.usedMs + countsForMs;
}

bool isWaiting(Stage stage)
{
    return stage < Stage::Started;
}

Choice *choiceOf(const Client &client)
{
    const auto found = std::ranges::find(*choices, client, &Choice::client);
    return found == choices->end() ? nullptr : &*found;
}

Choice &madeChoiceOf(const Client &client)
{
    if (!choiceOf(client))
        choices->push_back({client, {}});
    return *choiceOf(client);
}

void releaseRefused(const Client &client, const std::set<int> &named)
{
    const bool isNew = !choiceOf(client);
    std::vector<int> released;
    for (const Choice &each : *choices) {
        const bool isOwn = each.client == client;
        for (const auto &[channel, stage] : each.channels) {
            const bool isRefused =
                isOwn ? platform::isOneOf(stage, Stage::Refused, Stage::Left)
                      : isNew && isPassing(each.client) && stage == Stage::Left && mayStart(channel, client);
            if (isRefused && !named.contains(channel) && base::stateOf(channel) == Selected)
                released.push_back(channel);
        }
    }
    for (const int channel : released)
        base::publishState(channel, Available);
}

} // namespace

Unit &choiceUnit()
{
    return choices;
}

void beginChoice(const Client &client, const std::set<int> &named)
{
    releaseRefused(client, named);
    Choice &choice = madeChoiceOf(client);
    choice.usedMs = base::GetTickCount64ms();
    std::erase_if(choice.channels, [](const auto &each) { return each.second == Stage::Lost; });
    for (const int channel : named)
        choice.channels.try_emplace(channel, Stage::Lost);
}

void choose(int channel, const Client &client)
{
    for (Choice &each : *choices) {
        if (const auto found = each.channels.find(channel);
            found != each.channels.end() && isWaiting(found->second))
            found->second = Stage::Lost;
    }
    madeChoiceOf(client).channels[channel] = Stage::Selected;
}

void endChoice(const Client &client)
{
    if (Choice *own = choiceOf(client))
        std::erase_if(own->channels, [](const auto &each) { return each.second != Stage::Started; });
    std::erase_if(*choices, [](const Choice &each) { return each.channels.empty(); });
    dismissLostChoices();
}

void dismissLostChoices()
{
    const auto isLost = [](const auto &each) { return each.second == Stage::Lost; };
    for (Choice &each : *choices) {
        if (std::ranges::all_of(each.channels, isLost))
            each.usedMs = 0;
    }
}

void leaveChoice(const Client &client)
{
    const Choice *made = choiceOf(client);
    if (!made)
        return;
    const Choice gone = *made;
    std::erase_if(*choices, [&](const Choice &each) { return each.client == client; });
    Choice &left = madeChoiceOf({});
    left.usedMs = std::max(left.usedMs, gone.usedMs);
    for (const auto &[channel, stage] : gone.channels) {
        if (stage == Stage::Lost)
            left.channels.try_emplace(channel, stage);
        else
            left.channels[channel] = stage == Stage::Refused ? Stage::Left : stage;
    }
}

bool mayStart(int channel, const Client &client)
{
    return UserLockAccess(records::remote::Request::StartTest, channel, client) == ChannelAccess::Full;
}

std::optional<std::set<int>> channelsToStart(const Client &client)
{
    const Choice *own = choiceOf(client);
    std::set<int> passing, connected;
    bool isBeingStarted = false, isAnyRecent = false;
    for (const Choice &each : *choices) {
        if (own && own != &each)
            continue;
        for (const auto &[channel, stage] : each.channels) {
            if (isWaiting(stage) && base::stateOf(channel) == Selected && mayStart(channel, client))
                (isPassing(each.client) ? passing : connected).insert(channel);
        }
        isAnyRecent |= isRecent(each);
        isBeingStarted |= isPassing(each.client) && isRecent(each) && each.has(Stage::Started);
    }
    if (!passing.empty() || isBeingStarted) // which may be this start, sent again
        return passing;
    return own || isAnyRecent || !connected.empty() ? std::optional(connected) : std::nullopt;
}

void noteStart(const Client &client, const std::set<int> &channels)
{
    for (Choice &each : *choices) {
        for (auto &[channel, stage] : each.channels) {
            if (!channels.contains(channel))
                continue;
            each.usedMs = base::GetTickCount64ms();
            if (!platform::isOneOf(base::stateOf(channel), Available, Selected))
                stage = Stage::Started;
            else if (isWaiting(stage))
                stage = each.client == client || !isPassing(each.client) ? Stage::Refused : Stage::Left;
        }
        if (each.has(Stage::Started))
            std::erase_if(each.channels, [](const auto &entry) { return entry.second == Stage::Lost; });
    }
}

void followChosen(int channel)
{
    const records::ChannelState state = base::stateOf(channel);
    for (Choice &each : *choices) {
        const auto found = each.channels.find(channel);
        if (found == each.channels.end())
            continue;
        if (isWaiting(found->second) || (found->second == Stage::Started && state == Available))
            found->second = Stage::Lost;
        else if (found->second == Stage::Started && !platform::isOneOf(state, Starting, Reset, NoController))
            each.channels.erase(found);
    }
    std::erase_if(*choices, [](const Choice &each) { return each.channels.empty(); });
}

} // namespace engine::remote
