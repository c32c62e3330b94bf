/*
 * Keeps the waveform state of each channel in memory and gives access to the part of it that lies
 * in the channel's shared position. There a single float holds both the newest block's number and,
 * by its sign, whether the board has run out of levels since. The setters change the position in
 * memory only; storing it is up to the caller.
 */
#include "engine/start/waveform/waveformdata.h"

#include "engine/base/state/shared.h"
#include "engine/base/stores/runningsteps.h"
#include "engine/link/wire/frame.h"
#include "platform/texts/numbers.h"
#include "records/position.h"
#include "records/positionflags.h"
#include "records/vocabulary.h"

#include <cmath>
#include <utility>

namespace engine::start {
namespace {

constinit UnitOf<base::Array<WaveFormData>> channels;

} // namespace

Unit &waveformsUnit()
{
    return channels;
}

WaveFormData &waveFormData(int channel)
{
    // The array follows the channel count on access, so no call to set it up has to come first.
    if (channels->count() != base::channelCount())
        channels->resize(base::channelCount());
    return (*channels)[channel];
}

bool runsWaveform(int channel)
{
    return base::shared().positions[channel].Flags & records::waveformRunsFlag;
}

bool hasPlayed(int channel)
{
    return base::shared().positions[channel].Flags & records::waveformHasPlayedFlag;
}

int stepBehindMarker(int channel)
{
    const int forced = base::runningStep(channel).forcedTo;
    // WFReturnStep counts from 0, the result from 1. With 4 stored, a played waveform leads to
    // step 6, behind it, and an unplayed one to step 5, the waveform step itself.
    return forced != 0 ? forced : base::shared().positions[channel].WFReturnStep + 1 + hasPlayed(channel);
}

quint32 newestBlock(int channel)
{
    return platform::roundTo<quint32>(std::abs(base::shared().positions[channel].WaveformBlock)).value_or(0);
}

void setNewestBlock(int channel, quint32 number)
{
    base::shared().positions[channel].WaveformBlock = float(number);
}

void noteRunOut(int channel, quint32 number)
{
    // Block 0 can't be marked: its negative zero isn't below 0, so hasRunOut stays false.
    base::shared().positions[channel].WaveformBlock = -float(number);
}

bool hasRunOut(int channel)
{
    return base::shared().positions[channel].WaveformBlock < 0;
}

bool MarkStepVisited(int channel, int position)
{
    WaveFormData &waveform = waveFormData(channel);
    if (!runsWaveform(channel) || link::hasWideBoards() || position < 1 || position > ringSize) {
        waveform.lastPointMayGo = false;
        return false;
    }
    RingLevel &level = waveform.ring[position - 1];
    // The ring is closed: position 1 has index 119 before it, position 5 has index 3.
    const RingLevel &before = waveform.ring[(position + ringSize - 2) % ringSize];
    // `visited` is set only where recording changes, as the exchange is skipped otherwise. Later
    // points of the same level thus go by the level itself.
    const bool isFirstBehindChange = level.noRecord != before.noRecord && !std::exchange(level.visited, true);
    const bool replacesLast =
        waveform.lastPointMayGo && (isFirstBehindChange ? before.noRecord : level.noRecord);
    // The data point of a board's reset is to stay. Where it replaces another one it is written twice.
    const bool isOfReset = base::shared().status[channel].RF2 == records::StopReason::BoardReset;
    waveform.lastPointMayGo = level.noRecord && (replacesLast || !isOfReset);
    return replacesLast;
}

} // namespace engine::start
