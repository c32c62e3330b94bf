#include "formation/core/files/combining.h"

#include "formats/config/recordfile.h"
#include "records/channel.h"
#include "records/combination.h"

namespace formation {
namespace {

using records::CdParm, records::ChParm, records::StoredCombChan;

// By channel, from 0 as in the files.
struct Combination {
    std::vector<ChParm> parms;
    std::vector<StoredCombChan> groups;
};

std::vector<int> wantedFollowers(const formats::TSystemLayout &layout, int channels)
{
    std::vector<int> followers(size_t(channels), 0);
    for (int column = 1; column <= layout.TrayColumns; ++column) {
        for (int row = 1; row <= layout.TrayRows; ++row) {
            const formats::TTrayPos &place = layout.at(column, row);
            if (!place.inUse() || place.Combined == 0)
                continue;
            for (int master = place.StartChannel; master + place.Combined < place.endChannel();
                 master += place.Combined + 1) {
                if (master >= 1 && master + place.Combined <= channels)
                    followers[size_t(master - 1)] = place.Combined;
            }
        }
    }
    return followers;
}

void keep(const ChannelRange &range, const std::vector<StoredCombChan> &groups, std::vector<int> &followers)
{
    const int end = std::min(range.end - 1, int(groups.size()));
    for (int master = range.first - 1; master < end; ++master) {
        const int stored = groups[size_t(master)].NumBlocked;
        if (stored <= 0)
            continue;
        const auto first = followers.begin() + master;
        std::fill_n(first, std::min<qsizetype>(stored + 1, followers.end() - first), 0);
        *first = stored;
        master += stored;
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

void split(Combination &now, size_t master)
{
    ChParm &parm = now.parms[master];
    const StoredCombChan group = std::exchange(now.groups[master], StoredCombChan{});
    setCurrents(parm.chg, group.chgImax, group.chgImax, parm.maxV);
    setCurrents(parm.dis, group.disImax, group.disImax, parm.maxV);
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

Result<void> storeGroups(const QString &path, const std::vector<StoredCombChan> &groups)
{
    platform::File changed;
    const auto stored = formats::updateRecords<StoredCombChan>(
        path, {0, int(groups.size())}, [&](int channel, StoredCombChan &to) { to = groups[size_t(channel)]; },
        [&](platform::File file) { changed = std::move(file); });
    return sync(stored, changed);
}

} // namespace

Result<void> SetCombConfig(const QString &systemFolder, const formats::TSystemLayout &layout, int channels,
                           const std::vector<ChannelRange> &kept)
{
    const QString parmsFile = systemFolder + "\\ChData.cfg", groupsFile = systemFolder + "\\CombCh.cfg";
    Combination now;
    const auto parms = formats::readRecords<ChParm>(
        parmsFile, channels, [&](int, const ChParm &parm) { now.parms.push_back(parm); });
    now.groups.resize(now.parms.size());
    const auto groups = formats::readRecords<StoredCombChan>(
        groupsFile, int(now.parms.size()),
        [&](int channel, const StoredCombChan &group) { now.groups[size_t(channel)] = group; });
    if (!parms || !groups)
        return parms ? groups : parms;

    std::vector<int> followers = wantedFollowers(layout, int(now.parms.size()));
    for (const ChannelRange &range : kept)
        keep(range, now.groups, followers);
    std::vector<size_t> undone, combined;
    for (size_t master = 0; master < followers.size(); ++master) {
        if (const int stored = now.groups[master].NumBlocked;
            stored != 0 && (stored != followers[master] || !isCombined(now, master))) {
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
