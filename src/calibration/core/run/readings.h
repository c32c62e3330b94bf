#pragma once

#include "calibration/core/run/run.h"
#include "metrology/uncertainty.h"

// What a run reads besides the meter. Each adds its steps to the run.
namespace calibration {

enum class Word { RawCurrent, RawVoltage, Current, Voltage }; // Current and Voltage are calibrated
quint16 wordIn(const ChannelReading &reading, Word word);

// In counts. Nothing when the channel didn't report itself; a board that is silent ends the run.
using TakeReadings = Take<std::optional<metrology::Statistics>>;
// Of 4 readings, or 16 of a fast board.
void AverageRawReading(Run &run, int channel, Word word, TakeReadings take);
// The readings themselves, for an ISO calibration; none in place of fewer.
void collectReadings(Run &run, int channel, Word word, int count, Take<std::vector<double>> take);
// The raw current for a calibration. Zeros aren't readings.
void ReadRawAverage(Run &run, int channel, TakeReadings take);

// The deviation of 1000 readings, in counts.
void CollectRawSamples(Run &run, int channel, Word word, Take<std::optional<double>> take);

// Time to look at each point, in debug mode.
void pauseForDebugging(Run &run);

// Typed by the operator, with `proposal` to begin with. Cancel ends the run.
void InputFloatValue(Run &run, const QString &title, const QString &prompt, double proposal,
                     Take<double> take);
void InputMeterReading(Run &run, const Target &target, int point, double proposal, Take<double> take);

} // namespace calibration
