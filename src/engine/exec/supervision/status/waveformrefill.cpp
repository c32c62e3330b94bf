#include "engine/exec/supervision/status/waveformrefill.h"

#include "engine/api/link.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/link/commands/gotostep.h"
#include "engine/link/commands/pendingstops.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/waveform/markers.h"
#include "engine/start/waveform/transfer.h"

namespace engine::exec {
namespace {

using start::levelsPerBlock;
namespace MarkerStep = start::MarkerStep;

constexpr int markerPassedCode = 164;

bool takesBlocks(int channel, quint8 RF1)
{
    using enum link::Mode;
    return start::runsWaveform(channel)
           && !link::isOneOf(link::Mode(RF1 & records::modeCodeMask), Idle, NeedsPc, Problem, Suspended,
                             EndOfProcedure);
}

void suspendOnce(int channel, const char *sentence)
{
    if (!link::isStopPending(channel))
        start::suspendWaveform(channel, {.sentence = sentence});
}

// Whether a board that no marker holds has run out of levels, and plays old ones again.
bool hasRunOut(int channel, int step)
{
    const start::WaveFormData &waveform = start::waveFormData(channel);
    if (waveform.usedUp)
        return false;
    if (waveform.levelsLastUntil)
        return base::shared().status[channel].test_time > *waveform.levelsLastUntil;
    // Until the first refill only one half holds the next levels. A resume may begin with it, and the other
    // half's last level still be reported.
    return step / levelsPerBlock != start::halfOf(waveform.BlockNum)
           && step % levelsPerBlock != levelsPerBlock - 1;
}

} // namespace

void stopOrphan(int channel)
{
    suspendOnce(channel, "The program ended while the waveform ran. Resume the channel.");
}

bool RefillWaveformBuffer(int channel, quint8 step, quint8 RF1)
{
    if (!takesBlocks(channel, RF1))
        return false;
    start::WaveFormData &waveform = start::waveFormData(channel);
    // Only a board of the second generation stops at a marker. Another one would play the same levels again.
    const bool canRunOut =
        step < start::ringSize && start::hasPlayed(channel) && !link::IsSecondGenBoard(channel);
    if (waveform.BlockNum == 0) {
        if (canRunOut)
            stopOrphan(channel);
        return false;
    }
    if (canRunOut && hasRunOut(channel, step)) {
        start::noteRunOut(channel, waveform.BlockNum); // a later one may have been tried
        suspendOnce(channel, "The board was out of reach when it needed the next levels of the waveform.");
        return false;
    }
    if (step / levelsPerBlock != start::halfOf(waveform.BlockNum))
        return false;
    const bool atEnd = start::DownloadWaveformToChannel(channel);
    if (!atEnd && base::debugSettings().BlockJumpMethod > 0)
        start::SendWaveformRefill(channel, step, waveform.BlockNum);
    return true;
}

bool HandleWaveformMarker(int channel, quint8 step, quint8 RF1)
{
    const int marker = step + 1;
    if (!takesBlocks(channel, RF1)
        || !link::isOneOf(marker, MarkerStep::AfterFirstHalf, MarkerStep::AfterSecondHalf))
        return false;
    const start::WaveFormData &waveform = start::waveFormData(channel);
    if (waveform.BlockNum == 0) {
        stopOrphan(channel);
        return false;
    }

    const int playedHalf = marker - MarkerStep::AfterFirstHalf;
    const auto isDue = [&] { return start::halfOf(waveform.BlockNum) == playedHalf; };
    const bool wasDue = isDue();
    if (wasDue)
        start::DownloadWaveformToChannel(channel);
    if (!isDue()) // or else the board was out of reach
        link::goToStep(channel, {.from = marker,
                                 .to = playedHalf == 0 ? levelsPerBlock + 1 : 1,
                                 .reason = markerPassedCode,
                                 .isFast = true});
    return wasDue;
}

} // namespace engine::exec
