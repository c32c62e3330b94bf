#pragma once

#include "engine/start/compiler/compiler.h"
#include "engine/start/waveform/waveformdata.h"
#include "formats/waveform/levelline.h"
#include "records/numbers.h"

// A level of a waveform, written as the procedure step that the compiler takes.
namespace engine::start {

struct LevelPlace {
    int position = 1; // in the ring
    int nextStep = 2;
    bool Option3 = false; // of the waveform step
};

records::StepParam stepOfLevel(const formats::LevelLine &line, LevelPlace place);

// These levels are recorded whatever their report says.
constexpr bool bordersHalf(int position)
{
    return position % levelsPerBlock <= 1;
}

// Replaces the range "A" by the finest one that carries the level. A resistance level may keep it.
void AutoRangeWaveformLevel(const CompileTarget &target, records::StepParam &step);

Refusable<CompiledStep> compileLevel(const CompileTarget &target, const formats::LevelLine &line,
                                     LevelPlace place, records::u16 endPtr);

} // namespace engine::start
