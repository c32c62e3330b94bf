#include "formation/core/files/combining.h"

#include "formats/config/recordfile.h"
#include "platform/processes/instancelock.h"
#include "records/channel.h"
#include "records/combination.h"

namespace formation {
namespace {

using records::CdParm, records::ChParm, records::StoredCombChan;

// By channel, from 0 as in the files.
struct Combination {
    std::vector<ChParm> parms;
    std::vector<StoredCombChan> groups;
    std::vector<int> wantedFollowers;
};

void addFollowers(const formats::TTrayPos &place, std::vector<int> &followers)
{
    if (!place.inUse() || place.Combined == 0)
        return;
    for (int master = place.StartChannel; master + place.Combined < place.endChannel();
         master += place.Combined + 1) {
        if (master >= 1 && master + place.Combined <= std::ssize(followers))
            followers[size_t(master - 1)] = place.Combined;
    }
}

std::vector<int> wantedFollowers(const formats::TSystemLayout &layout, int channels)
{
    std::vector<int> followers(size_t(channels), 0);
    for (int column = 1; column <= layout.TrayColumns; ++column) {
        for (int row = 1; row <= layout.TrayRows; ++row)
            addFollowers(layout.at(column, row), followers);
    }
    return followers;
}

// What is stored stands for the channels of these ranges, be they combined or single.
void keep(const std::vector<ChannelRange> &ranges, const std::vector<StoredCombChan> &groups,
          std::vector<int> &followers)
{
    const int channels = int(groups.size());
    std::vector<char> isKept(groups.size());
    const auto span = [&](int first, int end) {
        first = std::clamp(first, 0, channels);
        return std::span(isKept).subspan(size_t(first), size_t(std::clamp(end, first, channels) - first));
    };
    const auto reachesKept = [&](int master, int others) {
        return std::ranges::count(span(master, master + others + 1), 1) > 0;
    };
    for (const ChannelRange &range : ranges)
        std::ranges::fill(span(range.first - 1, range.end - 1), 1);
    for (int master = 0; master < channels; ++master) {
        if (const int stored = groups[size_t(master)].NumBlocked; stored > 0 && reachesKept(master, stored))
            std::ranges::fill(span(master, master + stored + 1), 1);
    }
    for (int master = 0; master < channels; ++master) {
        int &wanted = followers[size_t(master)];
        if (isKept[size_t(master)])
            wanted = std::max<int>(groups[size_t(master)].NumBlocked, 0);
        else if (reachesKept(master, wanted))
            wanted = 0;
    }
}

void setCurrents(CdParm &side, float Imax, float Ilim, float maxV)
{
    side.Imax = Imax;
    side.Ilim = Ilim;
    side.Plim = Imax * maxV;
}

struct Currents {
    float Imax = 0, Ilim = 0;
};

Currents sumOf(const std::vector<ChParm> &parms, size_t master, int followers, CdParm ChParm::*side)
{
    Currents sum;
    for (size_t channel = master + 1; channel <= master + size_t(followers) && channel < parms.size();
         ++channel) {
        const CdParm parm = parms[channel].*side;
        sum.Imax += parm.Imax;
        sum.Ilim += parm.Ilim;
    }
    return sum;
}

bool isSame(float one, float other)
{
    return std::abs(one - other) <= 1e-5F * std::abs(other);
}

bool isCombined(const Combination &now, size_t master)
{
    const StoredCombChan group = now.groups[master];
    const ChParm parm = now.parms[master];
    const auto others = [&](CdParm ChParm::*side) {
        return sumOf(now.parms, master, group.NumBlocked, side).Imax;
    };
    return isSame(parm.chg.Imax, group.chgImax + others(&ChParm::chg))
           && isSame(parm.dis.Imax, group.disImax + others(&ChParm::dis));
}

// The safe current without that of the others. Nothing is left where somebody has lowered it meanwhile.
float ownLimit(float joined, float others, float Imax)
{
    const float own = joined > others && !isSame(joined, others) ? joined - others : joined;
    return own <= 0 || own > Imax || isSame(own, Imax) ? Imax : own;
}

void split(Combination &now, size_t master)
{
    const bool hasSums = isCombined(now, master);
    const StoredCombChan group = std::exchange(now.groups[master], StoredCombChan{});
    ChParm &parm = now.parms[master];
    for (const auto &[side, Imax] :
         {std::pair(&ChParm::chg, float(group.chgImax)), std::pair(&ChParm::dis, float(group.disImax))}) {
        const float others = hasSums ? sumOf(now.parms, master, group.NumBlocked, side).Ilim : 0;
        CdParm single = parm.*side;
        setCurrents(single, Imax, ownLimit(single.Ilim, others, Imax), parm.maxV);
        parm.*side = single;
    }
}

void combine(Combination &now, size_t master, int followers)
{
    ChParm &parm = now.parms[master];
    now.groups[master] = {records::i16(followers), parm.chg.Imax, parm.dis.Imax};
    for (CdParm ChParm::*side : {&ChParm::chg, &ChParm::dis}) {
        CdParm sums = parm.*side;
        const Currents others = sumOf(now.parms, master, followers, side);
        setCurrents(sums, sums.Imax + others.Imax, sums.Ilim + others.Ilim, parm.maxV);
        parm.*side = sums;
    }
}

Result<void> sync(Result<void> written, const platform::File &changed)
{
    return written && changed.isOpen() ? changed.sync() : written;
}

// Only the currents: the rest may have been calibrated meanwhile.
Result<void> storeCurrents(const QString &path, const std::vector<ChParm> &parms,
                           const std::vector<size_t> &masters)
{
    platform::File changed;
    for (const size_t master : masters) {
        const ChParm &from = parms[master];
        const auto stored = formats::updateRecords<ChParm>(
            path, {int(master), 1},
            [&](int, ChParm &to) {
                setCurrents(to.chg, from.chg.Imax, from.chg.Ilim, from.maxV);
                setCurrents(to.dis, from.dis.Imax, from.dis.Ilim, from.maxV);
            },
            [&](platform::File file) { changed = std::move(file); }, platform::File::Mode::Update);
        if (!stored)
            return stored;
    }
    return sync({}, changed);
}

Result<std::vector<StoredCombChan>> readGroups(const QString &path, int channels)
{
    std::vector<StoredCombChan> groups(std::max<size_t>(channels, 0));
    return formats::readRecords<StoredCombChan>(
               path, channels,
               [&](int channel, const StoredCombChan &group) { groups[size_t(channel)] = group; })
        .map([&] { return std::move(groups); });
}

Result<void> storeGroups(const QString &path, const std::vector<StoredCombChan> &groups)
{
    platform::File changed;
    const auto stored = formats::updateRecords<StoredCombChan>(
        path, {0, int(groups.size())}, [&](int channel, StoredCombChan &to) { to = groups[size_t(channel)]; },
        [&](platform::File file) { changed = std::move(file); });
    return sync(stored, changed);
}

QString groupsFileOf(const QString &systemFolder)
{
    return systemFolder + "\\CombCh.cfg";
}

QString parmsFileOf(const QString &systemFolder)
{
    return systemFolder + "\\ChData.cfg";
}

bool isAsWanted(const Combination &now, size_t master)
{
    const int stored = now.groups[master].NumBlocked;
    return stored == now.wantedFollowers[master] && (stored == 0 || isCombined(now, master));
}

// Fails where something is to change that must not change now.
Result<Combination> readCombination(const QString &systemFolder, const formats::TSystemLayout &layout,
                                    int channels, const std::vector<ChannelRange> &kept)
{
    Combination now;
    const auto parms = formats::readRecords<ChParm>(
        parmsFileOf(systemFolder), channels, [&](int, const ChParm &parm) { now.parms.push_back(parm); });
    if (!parms)
        return failure(parms.error());
    auto groups = readGroups(groupsFileOf(systemFolder), int(now.parms.size()));
    if (!groups)
        return failure(groups.error());
    now.groups = std::move(*groups);
    now.wantedFollowers = wantedFollowers(layout, int(now.parms.size()));
    keep(kept, now.groups, now.wantedFollowers);

    bool changes = false;
    for (size_t master = 0; master < now.parms.size(); ++master)
        changes |= !isAsWanted(now, master);
    // That program stores the currents as it once read them, with each constant.
    if (changes && platform::InstanceLock::isHeld("TREVIK_CALIBRATION_MUTEX"))
        return failure("Channels can't be combined or parted while the calibration program is open. "
                       "Close it and try again.");
    return now;
}

} // namespace

Result<bool> isCombinedAsWanted(const QString &systemFolder, const formats::TTrayPos &place)
{
    return readGroups(groupsFileOf(systemFolder), place.endChannel() - 1)
        .map([&](const std::vector<StoredCombChan> &groups) {
            std::vector<int> wanted(groups.size(), 0);
            addFollowers(place, wanted);
            for (int master = 0; master < std::ssize(groups); ++master) {
                const int stored = groups[size_t(master)].NumBlocked;
                const bool isBefore = master + stored + 1 < place.StartChannel;
                if (!isBefore && stored != wanted[size_t(master)])
                    return false;
            }
            return true;
        });
}

Result<void> mayCombine(const QString &systemFolder, const formats::TSystemLayout &layout, int channels,
                        const std::vector<ChannelRange> &kept)
{
    return readCombination(systemFolder, layout, channels, kept).map([](const Combination &) {});
}

Result<void> SetCombConfig(const QString &systemFolder, const formats::TSystemLayout &layout, int channels,
                           const std::vector<ChannelRange> &kept)
{
    auto read = readCombination(systemFolder, layout, channels, kept);
    if (!read)
        return failure(read.error());
    Combination &now = *read;
    const std::vector<int> &followers = now.wantedFollowers;
    const QString parmsFile = parmsFileOf(systemFolder), groupsFile = groupsFileOf(systemFolder);
    std::vector<size_t> undone, combined;
    for (size_t master = 0; master < followers.size(); ++master) {
        if (now.groups[master].NumBlocked != 0 && !isAsWanted(now, master)) {
            split(now, master);
            undone.push_back(master);
        }
    }
    if (const auto stored = storeCurrents(parmsFile, now.parms, undone); !stored)
        return stored;
    for (size_t master = 0; master < followers.size(); ++master) {
        if (followers[master] > 0 && now.groups[master].NumBlocked == 0) {
            combine(now, master, followers[master]);
            combined.push_back(master);
        }
    }
    if (undone.empty() && combined.empty())
        return {};
    return storeGroups(groupsFile, now.groups).and_then([&] {
        return storeCurrents(parmsFile, now.parms, combined);
    });
}

} // namespace formation
