#pragma once

#include "calibration/core/session.h"

namespace calibration {

// What the operator reads from a meter that isn't connected.
struct TypedReading {
    enum class Kind { Discharge, Charge, Shunt, ECC, ELC };

    int channel = 0;
    Kind kind = Kind::Charge;
    int range = 0; // 0: of none
    int point = 1;
    double setValue = 0;    // is proposed
    bool isInVolts = false; // in place of amperes; only asked so for ECC
};

// Asks until it is a number; nothing when the operator cancels, which ends the run. A board of
// system type 0 is polled meanwhile, so that it goes on.
void InputMeterReading(Session &session, Sequence &steps, const TypedReading &reading,
                       Take<std::optional<double>> take);

} // namespace calibration
