#include "engine/link/polling/markers.h"

#include "engine/base/events/guard.h"
#include "engine/base/neighbours/exec.h"
#include "engine/base/state/shared.h"
#include "engine/link/polling/polling.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"

#include <map>

namespace engine::link {
namespace {

constexpr int firstStepByte = 16; // of aux_data
constexpr int maxPositions = 8;
constexpr int firstMarkerStep = 125, secondMarkerStep = 126;

using Steps = std::array<quint8, maxPositions>;

constinit UnitOf<std::map<int, Steps>> notedSteps; // by board

// Whether a block was sent.
bool serveOne(int board, const Steps &steps, bool onMarker)
{
    const records::TVBBrdTypeStruct &type = base::shared().boards[board];
    const int positions = std::min(type.activeChan + 1, maxPositions);
    const auto serve =
        onMarker ? neighbours::exec().HandleWaveformMarker : neighbours::exec().RefillWaveformBuffer;
    for (int turn = 0; turn < positions; ++turn) {
        const int position = (type.SpareA + turn) % positions;
        const quint8 step = steps[position];
        const std::optional<int> channel = channelAt(board, position);
        if (channel && isOneOf(step, firstMarkerStep, secondMarkerStep) == onMarker
            && base::shared().positions[*channel].Stat == records::ChannelState::Active
            && serve(*channel, step, base::shared().status[*channel].RF1))
            return true;
    }
    return false;
}

} // namespace

Unit &waveformStepsUnit()
{
    return notedSteps;
}

void noteWaveformSteps(int channel, const records::VBchInfoType &reading)
{
    if (!(base::shared().positions[channel].Flags & records::waveformRunsFlag) || !IsSecondGenBoard(channel))
        return;
    records::TVBBrdTypeStruct &type = boardOf(channel);
    type.SpareA = type.SpareA < type.activeChan ? type.SpareA + 1 : 0; // whose turn it is
    std::copy_n(reading.aux_data.AsBytes + firstStepByte, maxPositions,
                (*notedSteps)[boardNumberOf(channel)].begin());
}

void serveWaveforms()
{
    for (int board = 0; board < base::settings().Channel_Controller_Boards; ++board) {
        const auto noted = notedSteps->extract(board); // the latest, also when another board took its time
        if (noted.empty())
            continue;
        base::guarded(pollingPlace, [&] {
            if (!serveOne(board, noted.mapped(), true))
                serveOne(board, noted.mapped(), false);
        });
    }
}

} // namespace engine::link
