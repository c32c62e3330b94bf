#pragma once

#include "calibration/core/run/run.h"

// What a known current needs to come to a channel, and back as a reading. All add their steps to the run.
namespace calibration {

// The shunt whose voltage is read, connected to the position of the calibration box; nothing where the meter
// reads the current itself.
using MaybeShunt = std::optional<RunShunt>;
void connectShunt(Run &run, const Target &target, int position, double amperes, Take<MaybeShunt> take);

struct HeldCurrent {
    double amperes = 0;
    ControlType control = ControlType::ConstantCurrent;
    int attempt = 0;
    double range1Seconds = 0; // in addition, as a small current settles slowly
    std::chrono::milliseconds settleTime{};
};
void holdCurrent(Run &run, const Target &target, const HeldCurrent &held);

// Amperes without their sign, typed by the operator, who is asked for the target's point, from 1.
void typeCurrent(Run &run, const Target &target, int point, double amperes, const MaybeShunt &shunt,
                 Take<double> take);

} // namespace calibration
