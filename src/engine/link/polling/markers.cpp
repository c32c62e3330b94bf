/*
 * Hands out waveform blocks one at a time, going by the steps that the boards told in their
 * statuses. Each status leaves notes under its board; serveWaveform takes up one board's notes
 * after another until a channel accepts a block, trying channels on a marker step before those on
 * other steps. Trying a board uses up its notes, so it isn't asked again before a new status.
 */
#include "engine/link/polling/markers.h"

#include "engine/base/events/guard.h"
#include "engine/base/neighbours/exec.h"
#include "engine/base/state/shared.h"
#include "engine/link/polling/polling.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "records/channel.h"
#include "records/position.h"
#include "records/positionflags.h"

#include <map>

namespace engine::link {
namespace {

constexpr int firstStepByte = 16; // of aux_data
constexpr int maxPositions = 8;
constexpr int firstMarkerStep = 125, secondMarkerStep = 126;

using Steps = std::map<int, quint8>; // by position

struct Notes {
    std::map<int, Steps> steps; // by board
    int lastBoard = -1;
};

constinit UnitOf<Notes> notes;

// Returns whether a block was sent.
bool serveOne(int board, const Steps &steps, bool onMarker)
{
    const auto serve =
        onMarker ? neighbours::exec().HandleWaveformMarker : neighbours::exec().RefillWaveformBuffer;
    const auto isServed = [&](const Steps::value_type &noted) {
        const auto [position, step] = noted;
        const std::optional<int> channel = channelAt(board, position);
        return channel && isOneOf(step, firstMarkerStep, secondMarkerStep) == onMarker
               && base::shared().positions[*channel].Stat == records::ChannelState::Active
               && serve(*channel, step, base::shared().status[*channel].RF1);
    };
    // Begins at the position whose turn it is and wraps around. With SpareA 2 and positions 0 to 3
    // the order is 2, 3, 0, 1, and the first that takes a block ends the search.
    const auto turn = steps.lower_bound(base::shared().boards[board].SpareA);
    return std::any_of(turn, steps.end(), isServed) || std::any_of(steps.begin(), turn, isServed);
}

} // namespace

Unit &waveformStepsUnit()
{
    return notes;
}

void noteWaveformSteps(int channel, const records::VBchInfoType &reading)
{
    if (!(base::shared().positions[channel].Flags & records::waveformRunsFlag))
        return;
    Steps &steps = notes->steps[boardNumberOf(channel)];
    if (!IsSecondGenBoard(channel)) {
        steps[base::shared().extParams[channel].BrdPos] = reading.Step;
        return;
    }
    records::TVBBrdTypeStruct &type = boardOf(channel);
    type.SpareA = type.SpareA < type.activeChan ? type.SpareA + 1 : 0; // whose turn it is
    // activeChan is the highest position, not a count, hence the 1 added. The step of position 2
    // is in byte 18.
    for (int position = 0; position < std::min(type.activeChan + 1, maxPositions); ++position)
        steps[position] = reading.aux_data.AsBytes[firstStepByte + position];
}

bool serveWaveform()
{
    while (!notes->steps.empty()) {
        const auto next = notes->steps.upper_bound(notes->lastBoard);
        // Taken out of the map before it is served: boards polled during the transfer may note new
        // steps there, which must neither disturb these nor be lost.
        const auto noted = notes->steps.extract(next != notes->steps.end() ? next : notes->steps.begin());
        notes->lastBoard = noted.key();
        const bool isServed = base::guarded(pollingPlace, false, [&] {
            return serveOne(noted.key(), noted.mapped(), true)
                   || serveOne(noted.key(), noted.mapped(), false);
        });
        if (isServed)
            return true;
    }
    return false;
}

} // namespace engine::link
