#pragma once

#include <QtGlobal>

#include <optional>

// The arithmetic of a chamber's analog output. A fraction is a place in its span: 0 at the bottom, 1 at the
// top.
namespace frontend {

struct OutputCalibration {
    double slope = 65535;
    double offset = 0;
    bool operator==(const OutputCalibration &) const = default;

    quint16 wordFor(double fraction) const;
    double fractionFor(quint16 word) const { return (word - offset) / slope; }
};

// What a calibration puts out: a fifth and four fifths of the full scale.
inline constexpr quint16 lowTestWord = 0x3333;
inline constexpr quint16 highTestWord = 0xCCCC;

// From the fractions that the two words really gave. Nothing when they are equal.
std::optional<OutputCalibration> fitOutput(double lowFraction, double highFraction);

} // namespace frontend
