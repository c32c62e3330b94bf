#include "engine/start/board/turns.h"

#include "engine/link/polling/polling.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/supervision/alarms.h"
#include "engine/link/wire/boardtable.h"

#include <set>

namespace engine::start {

std::vector<int> nextInTurn(const std::vector<int> &channels)
{
    constexpr int mostAtOnce = 8;
    std::vector<int> next;
    std::set<int> boards;
    for (const int channel : channels) {
        if (next.size() < mostAtOnce && boards.insert(link::boardNumberOf(channel)).second)
            next.push_back(channel);
    }
    return next;
}

void loadInTurns(ChannelLoads &loads, const std::function<void(int, bool)> &ended,
                 const std::function<bool(int)> &isWanted, const std::function<bool()> &mayPause)
{
    while (!loads.empty()) {
        link::pollAndSupervise();
        const auto next = std::ranges::find_if(
            loads, [](const auto &each) { return link::isReady(link::boardNumberOf(each.first)); });
        if (next == loads.end()) {
            link::WaitPolling(0.001);
        } else {
            std::rotate(next, next + 1, loads.end()); // or new loads would hold up those behind them
            if (!loads.back().second->advance()) {
                const auto [channel, load] = std::move(loads.back());
                loads.pop_back(); // whatever fails now, it must not be gone on with
                ended(channel, load->conclude());
                std::erase_if(loads, [&](const auto &each) { return !isWanted(each.first); });
            }
        }
        if (mayPause())
            return;
    }
}

} // namespace engine::start
