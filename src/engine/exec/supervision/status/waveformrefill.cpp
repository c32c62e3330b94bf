#include "engine/exec/supervision/status/waveformrefill.h"

#include "engine/api/link.h"
#include "engine/base/stores/debugsettings.h"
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
    return start::runsWaveform(channel) && !start::waveFormData(channel).isLoading
           && !link::isOneOf(link::Mode(RF1 & records::modeCodeMask), Idle, NeedsPc, Problem, Suspended,
                             EndOfProcedure);
}

} // namespace

void stopOrphan(int channel)
{
    if (link::isStopPending(channel))
        return;
    start::suspendWaveform(channel,
                           {.sentence = "The program ended while the waveform ran. Resume the channel."});
}

bool RefillWaveformBuffer(int channel, quint8 step, quint8 RF1)
{
    if (!takesBlocks(channel, RF1))
        return false;
    const start::WaveFormData &waveform = start::waveFormData(channel);
    if (waveform.BlockNum == 0) {
        // No marker holds this board: it would play the same levels for ever.
        if (step < start::ringSize && start::hasPlayed(channel) && !link::IsSecondGenBoard(channel))
            stopOrphan(channel);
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
    const quint32 newest = start::waveFormData(channel).BlockNum;
    if (newest == 0) {
        stopOrphan(channel);
        return false;
    }

    const int playedHalf = marker - MarkerStep::AfterFirstHalf;
    const bool isDue = start::halfOf(newest) == playedHalf;
    if (isDue)
        start::DownloadWaveformToChannel(channel);
    ChForceStepFromToDLL(channel, marker, playedHalf == 0 ? levelsPerBlock + 1 : 1, markerPassedCode,
                         records::wordTrue);
    return isDue;
}

} // namespace engine::exec
