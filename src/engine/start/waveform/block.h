#pragma once

#include "engine/start/compiler/target.h"
#include "engine/start/waveform/waveformdata.h"

// Compiling the next levels of a waveform file for one half of the ring. Nothing here talks to a board.
namespace engine::start {

// The half that a block goes to: 0 or 1.
constexpr int halfOf(quint32 block)
{
    return block % 2 == 0;
}

struct BlockRequest {
    QString path;
    quint32 number = 1;
    qint64 offset = 0;   // of its first level
    int leastLevels = 1; // where the file has fewer, levels of 0 A that end the waveform make up for them
    bool Option3 = false;
    bool endsAtMarker = false;   // rather than leading straight into the other half
    bool endsAtZeroAmps = false; // a last level that charges is followed by one of 0 A
};

struct WaveformBlock {
    quint32 number = 0;
    int count = 0;
    std::array<RingLevel, levelsPerBlock> levels;
    std::array<LevelRecords, levelsPerBlock> records{};
    qint64 nextOffset = 0;
    bool AtEnd = false;
    // Why a level could not be read or compiled. A level of 0 A that ends the waveform stands in its place.
    std::optional<Refusal> refused;
    bool isUnreadable = false; // the file, rather than a level
};

WaveformBlock compileBlock(const CompileTarget &target, const BlockRequest &request);

} // namespace engine::start
