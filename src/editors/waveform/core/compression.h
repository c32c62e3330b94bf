#pragma once

#include "editors/waveform/core/chanspec.h"

namespace waveform {

enum class Merging { None, Identical, Close };
enum class ValueRule { First, Median, Average, WeightedAverage }; // the set-point of close levels

// What the window shows and saves.
struct ProcessedLevels {
    Levels levels;
    std::vector<int> numbers; // of the first loaded level in each, from 1; empty where they are the same

    int numberOf(std::size_t index) const { return numbers.empty() ? int(index) + 1 : numbers[index]; }
};

// The result takes over the memory of `former`: to get new memory for a million levels takes longer than to
// merge them.
ProcessedLevels Compress(const Levels &loaded, const TChanSpec &spec, Merging merging, ValueRule rule,
                         ProcessedLevels former = {});

// Whether `level` may join the run that `first` begins. Durations may differ.
bool CanMerge(const TQWFStep &first, const TQWFStep &level, Merging merging, const TChanSpec &spec);

} // namespace waveform
