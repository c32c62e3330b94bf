#pragma once

#include <QtGlobal>

#include <array>
#include <optional>

// Calibration constants from two measured points. Each fit gives nothing when its points don't differ;
// between readings noise is no difference.
namespace metrology {

inline constexpr double fullWord = 65535; // a converter's word at full scale

struct Line {
    double slope = 1;
    double offset = 0;

    double at(double x) const { return x * slope + offset; }
};

struct Point {
    double x = 0;
    double y = 0;
};

std::optional<Line> lineThrough(Point low, Point high);

// Whether something was changed between two readings of a converter, which always differ by some noise.
bool areApart(double lowWord, double highWord);
// As lineThrough, where x is such a reading.
std::optional<Line> lineThroughReadings(Point low, Point high);

quint16 wordOfPercent(double percent);

struct CalPoint {
    quint16 SetVal = 0;  // the DAC word that was commanded
    quint16 RawVal = 0;  // the converter's word, before any correction
    quint16 IoutVal = 0; // the word that the board put out
    double InputVal = 0; // what the meter says, in amperes or volts
};
using CalPoints = std::array<CalPoint, 2>;

// From the raw word to the true one; the offset is in counts.
std::optional<Line> currentFit(const CalPoints &points, double fullScale);
std::optional<Line> voltageFit(const CalPoints &points, double minV, double maxV);

// From the wanted word to the DAC's. A regulated output has found its DAC words itself; of one that was
// driven blindly, `current` tells what came out.
std::optional<Line> regulatedOutputFit(const CalPoints &points);
std::optional<Line> constantOutputFit(const CalPoints &points, Line current);

// Of an auxiliary processor's voltage sense: x is its DAC's word, y what it sensed. A slope of 1 is 32768.
std::optional<Line> vsenseFit(Point low, Point high);

} // namespace metrology
