/*
 * Keeps for each channel the values a client sends ahead of a start, and beside them a list of
 * test names for channels chosen together. A SetStartData request for one channel fills that
 * channel's entry, and one for all channels withdraws what the client may change. setTestNames
 * fills the list, selects the channels and lends the request's values to entries that have none of
 * their own. startDataFor joins both for a start, and the two functions after it clear them away.
 */
#include "engine/remote/requests/commands/startdata.h"

#include "engine/base/state/availability.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/link/vocabulary.h"
#include "engine/remote/requests/commands/choice.h"
#include "engine/remote/requests/commands/startscope.h"
#include "engine/remote/requests/handlers.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/request/names.h"
#include "engine/start/request/options.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "records/remote/commands.h"
#include "records/remote/payload.h"

namespace engine::remote {
namespace {

using namespace records::remote;
using base::shared;
using enum records::ChannelState;

struct Entry {
    // Only an active entry is given out by startDataFor on its own account, or erased by
    // dropStartData. An inactive one still keeps its values.
    bool Active = false;
    bool isOwn = false; // a request for this very channel has brought the values
    neighbours::ChannelStartData values;
};

struct State {
    std::map<int, Entry> ChannelStartData;
    std::vector<TestName> TestNames;
};

constinit UnitOf<State> state;

// Name and comment stand back to back from NameComment on, with only their lengths to part them:
// with lengths 5 and 8 the name is bytes 0 to 4 and the comment bytes 5 to 12. The channel is
// passed separately because setTestNames uses one request for several channels.
neighbours::ChannelStartData valuesIn(const TUDPData &request, int channel)
{
    constexpr int textsOffset = offsetof(TAsChannelStartData, NameComment);
    const auto data = request.get<TAsChannelStartData>();
    // The limit is applied while the count is still unsigned, so 70000 becomes 65535 and a count
    // above the range of int can't turn negative.
    const auto cycles = [](u32 count) { return int(std::min<u32>(count, std::numeric_limits<u16>::max())); };
    return {.Chan = channel,
            .StartCycle = cycles(data.StartCycle),
            .TotCycles = cycles(data.TotCycles),
            .CRate = data.CRate > 0 && areFinite({data.CRate}) ? data.CRate : 1,
            .TestName =
                platform::trim(platform::fromAnsi(payloadBytes(request, textsOffset, data.TestNameLen))),
            .Comment =
                platform::fromAnsi(payloadBytes(request, textsOffset + data.TestNameLen, data.CommentLen))};
}

// The entry is replaced before the checks, so a refused request also ends an earlier active one.
// Its values stay and count as the channel's own.
StartDataResult store(const TUDPData &request)
{
    using enum StartDataResult;
    constexpr int longestName = 250;
    const auto data = request.get<TAsChannelStartData>();
    Entry &entry =
        state->ChannelStartData[request.Chan] = {.isOwn = true, .values = valuesIn(request, request.Chan)};
    // The values wait in the inactive entry; if setTestNames names the channel later, it activates
    // them as they are.
    if (base::stateOf(request.Chan) != Selected)
        return NotSelected;
    if (data.TestNameLen > longestName)
        return NameTooLong;
    // The rate is checked in the record, since valuesIn has already put 1 in place of one that
    // isn't finite.
    if (!platform::isPlainFileName(entry.values.TestName) || !areFinite({data.CRate})
        || !start::checkCycles(entry.values.StartCycle, entry.values.TotCycles))
        return InvalidName;
    // Set before the look into the archive: NameExists only informs, and the values are in force
    // all the same.
    entry.Active = true;
    return start::findFilesPolling(start::archiveFolder(), entry.values.TestName + ".*").isEmpty()
               ? Stored
               : NameExists;
}

// Lists the folder once and looks each file up in a set, instead of searching per name. Case is
// folded on both sides, so "Cell1" matches a file "CELL1" with whatever extension.
bool findAnyArchived(const std::vector<TestName> &names)
{
    QSet<QString> wanted;
    for (const TestName &name : names)
        wanted << name.Name.toCaseFolded();
    const QStringList archived =
        wanted.isEmpty() ? QStringList() : start::findFilesPolling(start::archiveFolder(), "*");
    return std::ranges::any_of(archived, [&](const QString &file) {
        return wanted.contains(start::withoutExtension(file).toCaseFolded());
    });
}

void setStartData(Exchange &exchange)
{
    if (exchange.channel() == allChannels) {
        // An entry stays active only if it was so before and this client may not change its
        // channel.
        for (auto &[channel, entry] : state->ChannelStartData)
            entry.Active &= !exchange.mayChange(channel);
        std::erase_if(state->TestNames, [&](const TestName &name) { return exchange.mayChange(name.Chan); });
        exchange.answer(StartDataResult::Stored);
    } else if (shared().positions.has(exchange.channel())) {
        exchange.answer(store(exchange.request));
    }
}

constexpr Handler handlers[] = {{Request::SetStartData, setStartData, FullAccess}};

} // namespace

Unit &startDataUnit()
{
    return state;
}

bool setTestNames(const std::vector<TestName> &names, const TUDPData &request, const Client &client)
{
    const auto isTheClients = [&](const TestName &name) {
        return UserLockAccess(Request::SetStartData, name.Chan, client) == ChannelAccess::Full;
    };
    std::erase_if(state->TestNames, isTheClients);
    // Holds every channel named, even those the loop below leaves out. The choice is begun before
    // the loop adds channels to it with choose.
    std::set<int> named;
    for (const TestName &name : names)
        named.insert(name.Chan);
    if (!named.empty())
        beginChoice(client, named);
    for (const TestName &name : names) {
        if (!shared().positions.has(name.Chan) || !isTheClients(name)
            || !link::isOneOf(base::stateOf(name.Chan), Available, Selected))
            continue;
        Entry &entry = state->ChannelStartData[name.Chan];
        entry.Active = true;
        if (!entry.isOwn)
            entry.values = valuesIn(request, name.Chan);
        state->TestNames.push_back(name);
        base::publishState(name.Chan, Selected);
        choose(name.Chan, client);
    }
    return findAnyArchived(names);
}

// The list of names wins as a whole: if channels 1 and 2 are asked for, both have active entries
// and only 1 is on the list, the result holds 1 alone.
std::vector<neighbours::ChannelStartData> startDataFor(const std::vector<int> &channels)
{
    const auto isConcerned = [&](int channel) { return std::ranges::count(channels, channel) > 0; };
    std::vector<neighbours::ChannelStartData> named, active;
    for (const TestName &name : state->TestNames) {
        if (isConcerned(name.Chan)) {
            // Taken whether or not the entry is active; the listed name then replaces the one in
            // the entry.
            named.push_back(state->ChannelStartData[name.Chan].values);
            named.back().TestName = name.Name;
        }
    }
    for (const auto &[channel, entry] : state->ChannelStartData) {
        if (entry.Active && isConcerned(channel))
            active.push_back(entry.values);
    }
    return named.empty() ? active : named;
}

// An inactive entry is left in place, so values that came before the channel was selected outlast
// this.
void dropStartData(int channel)
{
    const auto left = state->ChannelStartData.find(channel);
    if (left != state->ChannelStartData.end() && left->second.Active)
        state->ChannelStartData.erase(left);
    std::erase_if(state->TestNames, [&](const TestName &name) { return name.Chan == channel; });
}

void useUpStartData(int channel)
{
    // Erased here whether active or not, which dropStartData wouldn't do; the call after it then
    // clears the list of names.
    state->ChannelStartData.erase(channel);
    dropStartData(channel);
}

Handlers startDataHandlers()
{
    return handlers;
}

} // namespace engine::remote
