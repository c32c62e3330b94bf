#pragma once

#include <QString>

#include <span>

namespace viewer {

struct Unit {
    const char *name;   // in the list
    const char *suffix; // of the heading
    double factor = 1, divisor = 1;
};

// Of the entries that take more from their unit than a factor.
enum UnitIndex { StandardUnit = 0, Milliseconds = 1, Fahrenheit = 1, CountDown = 1, UnitsPerDivisor = 4 };

// Empty for an entry without a choice.
std::span<const Unit> unitsOf(int entry);
bool takesFormat(int entry);

// What heading and format become when the user picks that unit; -1 is none.
struct Look {
    QString heading, format;
};
Look withUnit(Look look, int entry, int unit);

} // namespace viewer
