#pragma once

#include <array>

namespace simulator {

// From one converter word to another: a hidden error, or the correction that the board was sent.
struct Scaling {
    double gain = 1;
    double offset = 0;

    double apply(double word) const { return word * gain + offset; }
    double undo(double word) const { return (word - offset) / gain; }
};

// What only a meter can find out about a channel.
struct HiddenErrors {
    struct OfRange {
        Scaling measuring; // from the true current to the raw word
        Scaling output;    // from the DAC's word to the true current
    };
    std::array<OfRange, 4> charge, discharge; // ranges 1 to 4
    Scaling voltage;

    // All of its readings are too high by about that fraction, each in its own way.
    static HiddenErrors about(double fraction)
    {
        HiddenErrors errors{.voltage = {1 + fraction, 60}};
        for (int index = 0; index < 4; ++index) {
            errors.charge[index] = {{1 + fraction + 0.001 * (3 - index), 90}, {0.99, -40}};
            errors.discharge[index] = {{1 + fraction - 0.001 * (4 - index), 50}, {0.98, 30}};
        }
        return errors;
    }
};

} // namespace simulator
