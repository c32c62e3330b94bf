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
    quint64 recentUntilMs = 0;

    bool has(Stage stage) const
    {
        return std::ranges::any_of(channels, [=](const auto &each) { return each.second == stage; });
    }

    bool isLost() const
    {
        return std::ranges::all_of(channels, [](const auto &each) { return each.second == Stage::Lost; });
    }

    // A start that comes from elsewhere may be meant for it: whoever selects over one connection and starts
    // over another does so within minutes.
    bool isRecent() const { return base::GetTickCount64ms() < recentUntilMs; }
    void use() { recentUntilMs = base::GetTickCount64ms() + 600'000; }
};

// In the order in which their clients have last named channels. One without channels is over.
constinit UnitOf<std::vector<Choice>> choices;

// A UDP client may send each request from another port. A closed connection's choice has a client without an
// address.
bool isPassing(const Client &client)
{
    return client.transport == Client::Udp;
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
    if (Choice *made = choiceOf(client))
        return *made;
    constexpr std::size_t most = 1000; // passing clients may name busy channels for months
    const auto oldest = std::ranges::find_if(
        *choices, [](const Choice &each) { return isPassing(each.client) && each.isLost(); });
    if (choices->size() >= most && oldest != choices->end())
        choices->erase(oldest);
    return choices->emplace_back(client);
}

std::set<int> channelsToStart(const Choice &choice, const Client &client)
{
    std::set<int> channels;
    for (const auto &[channel, stage] : choice.channels) {
        if (isWaiting(stage) && base::stateOf(channel) == Selected && mayStart(channel, client))
            channels.insert(channel);
    }
    return channels;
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
    std::ranges::stable_partition(*choices, [&](const Choice &each) { return each.client != client; });
    Choice &choice = madeChoiceOf(client);
    choice.use();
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
    for (Choice &each : *choices) {
        if (each.isLost())
            each.recentUntilMs = 0;
    }
}

void leaveChoice(const Client &client)
{
    Choice *left = choiceOf(client);
    if (!left)
        return;
    left->client = {};
    for (auto &[channel, stage] : left->channels) {
        if (stage == Stage::Refused)
            stage = Stage::Left;
    }
}

bool mayStart(int channel, const Client &client)
{
    return UserLockAccess(records::remote::Request::StartTest, channel, client) == ChannelAccess::Full;
}

std::optional<std::set<int>> channelsToStart(const Client &client)
{
    if (const Choice *own = choiceOf(client))
        return channelsToStart(*own, client);
    std::set<int> passing, connected;
    bool isBeingStarted = false, isAnyRecent = false;
    for (const Choice &each : *choices) {
        isAnyRecent |= each.isRecent();
        if (!isPassing(each.client)) {
            connected.merge(channelsToStart(each, client));
            continue;
        }
        passing.merge(channelsToStart(each, client));
        if (each.isRecent()) {
            connected.clear(); // this start may be for the later choice, though nothing is left of it
            isBeingStarted |= each.has(Stage::Started);
        }
    }
    if (!passing.empty() || isBeingStarted) // which may be this start, sent again
        return passing;
    return isAnyRecent || !connected.empty() ? std::optional(connected) : std::nullopt;
}

void noteStart(const Client &client, const std::set<int> &channels)
{
    for (Choice &each : *choices) {
        const bool isOwn = each.client == client;
        for (auto &[channel, stage] : each.channels) {
            // What another client has taken over stays lost, or its first client would start others' cells.
            if (!channels.contains(channel) || (stage == Stage::Lost && !isOwn))
                continue;
            each.use();
            if (!platform::isOneOf(base::stateOf(channel), Available, Selected))
                stage = Stage::Started;
            else if (isWaiting(stage))
                stage = isOwn || !isPassing(each.client) ? Stage::Refused : Stage::Left;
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
