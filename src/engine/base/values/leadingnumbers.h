#pragma once

#include <QString>

// Numbers and times as the steps of a procedure have them, with whatever may stand behind.
namespace engine::base {

struct NumberScan {
    double value = 0;
    qsizetype stop = 0;         // the first character that does not continue the number
    bool emptyExponent = false; // an "E" behind the digits always opens an exponent
};

NumberScan scanNumber(QStringView text);

// 0 without one.
double ParseLeadingNumber(QStringView text);

inline constexpr double timeUnitsPerSecond = 10000;
// "h:m:s", "h:s" or "s" in whole time units.
double ParseHmsTime(QStringView text);

} // namespace engine::base
