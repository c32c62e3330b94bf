#pragma once

#include "calibration/core/run/readings.h"

#include <span>

// What a known voltage needs to come to the channels, and back as readings.
namespace calibration {

struct VoltageRange {
    double min = 0, max = 0;

    double span() const { return max - min; }
    double at(double percent) const { return min + span() * percent / 100; }
    double ofCounts(double counts) const;
};
VoltageRange voltageRangeOf(const Tester &tester, int channel);
// Of all of them, as one source serves them.
Result<VoltageRange> sharedRange(const Tester &tester, std::span<const Target> targets);
// "V Meas. Delay" at the start of the program, in ms.
int usualVoltageDelay(const Tester &tester);

// All below add their steps to the run.

// `byHand` is what the operator is told where no equipment sets the source.
void setVoltageSource(Run &run, int position, double volts, const QString &byHand = {});
// The relay auto-calibrator takes it off the whole group.
void disconnectSource(Run &run);
// One channel without a current, until its voltage has settled.
void switchOnForVoltage(Run &run, const Target &target);
void switchOffAfterVoltage(Run &run, const Target &target);

// From the meter or the operator, who is asked for the target's point, from 1. With an ISO calibration the
// meter tells the deviation too.
void readVoltage(Run &run, const Target &target, int point, double volts, Take<metrology::Statistics> take);

// Of several channels at once, in counts, and by channel. Who doesn't report itself has no readings; a board
// that is silent ends the run.
using GroupReadings = std::map<int, std::vector<double>>;
void readGroup(Run &run, const std::vector<int> &channels, Word word, int count,
               std::chrono::milliseconds betweenRounds, Take<GroupReadings> take);

} // namespace calibration
