#include "engine/link/polling/storedreadings.h"

#include "engine/base/recording/datafiles.h"
#include "engine/base/stores/disksync.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/wire/boardtable.h"

#include <map>
#include <optional>

namespace engine::link {
namespace {

// In seconds, like all times here.
constexpr double longestSilence = 1;
constexpr double longestWithoutGain = 10;

struct Moment {
    double time = 0, testTime = 0;
};

struct Board {
    std::optional<double> lastReading; // none since the program's start, or since its set-up
    // The channels that have yet to tell how they are now, each with the moment since which its data points
    // have not caught up with the clock.
    std::map<int, std::optional<Moment>> ofThePast;
};

constinit UnitOf<std::map<int, Board>> boards;

double now()
{
    return double(base::PerfCounterUs()) / 1e6;
}

// A status says how one channel is, and that the store is empty.
Board &noteStored(int number)
{
    Board &board = (*boards)[number];
    const double time = now(), silence = time - board.lastReading.value_or(0);
    if (!board.lastReading || silence > longestSilence) {
        for (const int channel : channelsOf(number)) {
            std::optional<Moment> &since = board.ofThePast[channel];
            if (!board.lastReading)
                since.reset();
            else if (since) // or many gaps in a row would keep a channel in the past for ever
                since->time += silence - longestSilence;
        }
    }
    board.lastReading = time;
    return board;
}

// A board that records faster than it is asked never empties its store, and tells no status. Its points don't
// catch up for some seconds either when it gets many commands.
bool noteWhetherCatchingUp(std::optional<Moment> &since, const Moment &point)
{
    constexpr double leastGain = 1;
    const bool isFirst = !since || point.testTime < since->testTime; // or of another test
    if (isFirst || (point.testTime - since->testTime) - (point.time - since->time) >= leastGain)
        since = point;
    return point.time - since->time < longestWithoutGain;
}

// What its board has handed out is no longer there. Without the sync, another power failure would take it
// from this computer's memory.
void leavePast(Board &board, int channel)
{
    const auto past = board.ofThePast.extract(channel);
    if (!past || !past.mapped()) // it has told no data points
        return;
    if (auto file = base::lookIntoActiveDataFile(channel); file && *file)
        base::syncLater(std::make_shared<platform::File>(std::move(**file)), channel);
}

} // namespace

Unit &storedReadingsUnit()
{
    return boards;
}

bool isOfThePast(int channel)
{
    const auto board = boards->find(boardNumberOf(channel));
    return board != boards->end() && board->second.ofThePast.contains(channel);
}

bool isCatchingUp(int board)
{
    const auto entry = boards->find(board);
    return entry != boards->end() && std::ranges::any_of(entry->second.ofThePast, [](const auto &each) {
               const std::optional<Moment> &since = each.second;
               return since && now() - since->time < longestWithoutGain;
           });
}

void noteDataPoint(int channel, double testSeconds)
{
    Board &board = noteStored(boardNumberOf(channel));
    if (const auto entry = board.ofThePast.find(channel);
        entry != board.ofThePast.end() && !noteWhetherCatchingUp(entry->second, {now(), testSeconds}))
        leavePast(board, channel);
}

void noteStatus(int channel)
{
    Board &board = (*boards)[boardNumberOf(channel)];
    board.lastReading = now();
    leavePast(board, channel);
}

void noteStart(int channel)
{
    leavePast((*boards)[boardNumberOf(channel)], channel);
}

void noteSamples(int board)
{
    noteStored(board);
}

void noteSetUp(int board)
{
    (*boards)[board].lastReading.reset();
}

} // namespace engine::link
