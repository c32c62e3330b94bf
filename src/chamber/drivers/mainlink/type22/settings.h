#pragma once

#include "chamber/core/typesettings.h"

#include <chrono>
#include <vector>

namespace chamber::type22 {

using std::chrono::milliseconds;

// While the air is further from its set point than `degrees`, it has to move by `degreesPerMinute`; otherwise
// the fan counts as stuck after `delay`.
struct FanLimits {
    double degrees = 5, degreesPerMinute = 0.35;
    milliseconds delay{};
};

struct Settings {
    // Of a defrost: hot gas and pauses in turn, and what else is switched meanwhile.
    double DefrostBelowTemp = 0;
    milliseconds DefrostTime{}, FanRestartDelay{};
    bool HeaterON = true, FanOFF = false;
    std::vector<milliseconds> defrostSteps; // the odd ones, counted from 1, are those with hot gas

    FanLimits heating, cooling;
    int Filter = 32;
    milliseconds TempSettleTime{};
    int MaxComFail = 3;

    // For the chamber's own controller.
    double PHeat = 8, PCool = 8, Integral = 145, Derivative = 11;
    double MaxOutputCool = 100, MaxOutputHeat = 100, DeadBand = 0.8;
};

constexpr int mostChambers = 32, mostSamples = 32;

Settings readSettings(TypeSettings &settings);

// Earlier versions had other sections. Does nothing to a file of today.
void convertOldLayout(platform::IniFile &ini);

} // namespace chamber::type22
