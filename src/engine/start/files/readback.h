#pragma once

#include "platform/result.h"
#include "records/forward.h"

// What the engine fetches back from a channel's active data file.
namespace engine::start {

// The last record that is no extension chunk.
Result<records::chInfoType> ReadLastDataRecord(int channel);

inline constexpr qsizetype impedanceOffset = 213; // among the spare bytes of the first header

// The AC impedance that the first header holds; 0 without one, and without a file.
Result<float> ReadDataFileHeaderValue(int channel);

// How many auxiliary inputs the channel had as its test began; 0 where its file can't be read.
int auxInputsAtStart(int channel);

// Gives the channel the mass, rates, gain and resistors with which the file's test began.
Result<void> LoadPositionFromFile(int channel);

// Gives the channel the tare values that the file's test began with, on a tester that takes them.
Result<void> RestoreInitialTareData(int channel);

} // namespace engine::start
