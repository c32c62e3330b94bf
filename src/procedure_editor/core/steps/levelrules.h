#pragma once

#include <QtGlobal>

// What a tester asks of the levels of a multi-level pulse, as the user reads it.
namespace editor::pulse {

inline constexpr qint64 shortestUs = 100, longestUs = 10000, shortestOuterUs = 1000;
inline constexpr qint64 shortestInRangeUs = 500; // the user is told a little more

inline constexpr char TooShort[] = "Minimum Allowable Pulse Width: 100 uS";
inline constexpr char TooLong[] = "Maximum Pulse Width: 10 mS";
inline constexpr char FirstTooShort[] = "The first Pulse must be >= 1 mS";
inline constexpr char LastTooShort[] = "The last Pulse must be >= 1 mS";
inline constexpr char Autorange[] = "Autorange not allowed";
inline constexpr char RangeTooShort[] = "Minimum time in a range >= 600 us";

} // namespace editor::pulse
