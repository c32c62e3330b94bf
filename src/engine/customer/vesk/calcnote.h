#pragma once

#include "engine/customer/vesk/station.h"

#include <optional>

// A step's note that asks for a measurement when the step is over:
//     CALC::ESR(lower, upper, cycles, action, sum option)
//     CALC::VAUX_EXT(lower/upper, lower/upper, lower/upper, lower/upper, cycles, action, sum option)
namespace engine::customer::vesk {

struct Limits {
    std::optional<float> lower, upper;

    bool areBrokenBy(float value) const;
};

struct CalcNote {
    QString name;
    std::array<Limits, auxInputs> limits; // all alike, except for "VAUX_EXT"
    QString cycles;
    bool stops = false;
    std::optional<int> jumpStep; // from 1
    bool sums = true;
};

std::optional<CalcNote> parseCalcNote(const QString &note);

} // namespace engine::customer::vesk
