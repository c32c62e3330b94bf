/*
 * Tracks the channels that were told to start until their cells are seen running or are given up
 * as refused. forgetRunning() drops those whose start has taken effect or is over, and
 * takeRefused() hands out the served ones that stay idle. Both read a cell at the index of its
 * channel, so a channel in the map must lie within the cells that are passed in.
 */
#include "formation/core/supervision/launches.h"

namespace formation {

void Launches::add(const std::vector<CellStart> &cells)
{
    // A channel that is added again starts over, with rests false and idleLooks 0.
    for (const CellStart &start : cells)
        m_launches[start.channel] = {};
}

void Launches::remove(const std::vector<int> &channels)
{
    for (const int channel : channels)
        m_launches.erase(channel);
}

std::vector<int> Launches::channels() const
{
    std::vector<int> channels;
    for (const auto &[channel, launch] : m_launches)
        channels.push_back(channel);
    return channels;
}

void Launches::setResting(int channel, bool rests)
{
    if (const auto found = m_launches.find(channel); found != m_launches.end())
        found->second.rests = rests;
}

bool Launches::mustRest(int channel) const
{
    const auto found = m_launches.find(channel);
    return found != m_launches.end() && found->second.rests;
}

void Launches::forgetRunning(const std::vector<Cell> &cells)
{
    using enum ChannelState;
    // An active cell that must rest stays in the map, so that mustRest() still answers true for
    // it.
    std::erase_if(m_launches, [&](const auto &entry) {
        const ChannelState state = cells[size_t(entry.first)].state;
        return (state == Active && !entry.second.rests) || state == Suspended || state == Completed
               || state == Problem;
    });
}

std::map<QString, std::vector<int>> Launches::takeRefused(const std::vector<ServedStart> &served,
                                                          const std::vector<Cell> &cells)
{
    constexpr int looksToBeSure = 2;
    std::map<QString, std::vector<int>> refused;
    for (const ServedStart &start : served) {
        const auto launch = m_launches.find(start.channel);
        if (launch == m_launches.end())
            continue;
        // The idle looks must follow one another: the first gives 1 and waits, the second gives 2
        // and takes the cell out, and another state in between sets the count back to 0.
        int &looks = launch->second.idleLooks;
        looks = cells[size_t(start.channel)].state == ChannelState::Available ? looks + 1 : 0;
        if (looks < looksToBeSure)
            continue;
        refused[start.refusal].push_back(start.channel);
        m_launches.erase(launch);
    }
    return refused;
}

} // namespace formation
