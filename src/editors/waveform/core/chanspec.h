#pragma once

#include "editors/waveform/core/level.h"
#include "platform/result.h"

#include <array>

namespace waveform {

using FullScales = std::array<float, Range::Full>; // amperes, of the ranges 1 to 4

struct TChanSpec {
    float Vmax = 0;
    float Vmin = 0;
    FullScales ChgI{};
    FullScales DisI{};
    float MaxDev = 0; // per cent of the full scale

    bool operator==(const TChanSpec &) const = default;

    // Of a range from 1 to 4. One that the board lacks has next to nothing, in both directions.
    float fullScale(char levelType, int range) const;
    bool lacks(int range) const;
    // The smallest range that holds the current.
    int rangeFor(char levelType, float current) const;
    // Whether the level's range, or the channel, is too small for its current.
    bool isExceededBy(const TQWFStep &level) const;
};

inline constexpr TChanSpec defaultSpec{
    .Vmax = 5, .ChgI = {0.00015F, 0.005F, 0.15F, 5}, .DisI = {0.00015F, 0.005F, 0.15F, 5}};

// The specification as the user sees and changes it: the voltages, then the ranges 4 to 1.
struct SpecTexts {
    enum Column { Charge, Discharge };

    std::array<std::array<QString, 2>, 1 + Range::Full> cells;
    QString deviation = "0.03%";

    void ShowChanSpec(const TChanSpec &spec);
    // While no specification is shown, `spec` stays as it is.
    Result<void> CheckSpecGrid(TChanSpec &spec) const;
    const QString &rangeCell(int range, Column column) const
    {
        return cells[1 + Range::Full - range][column];
    }
    // On the newer systems only.
    bool CheckNGRangeCurrent(const TQWFStep &level, float current) const;
};

} // namespace waveform
