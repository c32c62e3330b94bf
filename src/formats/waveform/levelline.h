#pragma once

#include <optional>
#include <string_view>

// The body of a waveform file (*.QWF): 8-bit text with one line for each level.
namespace formats {

// The twelve columns without their blanks; those that a line lacks are empty. They point into the line.
struct LevelLine {
    std::string_view Type, Mode, Value;
    std::string_view Limit, LimitValue;
    std::string_view Duration;
    std::string_view End, Oper, EndValue;
    std::string_view Report, ReportValue;
    std::string_view Range;
};

inline constexpr std::size_t levelValueWidth = 8;

// The one that some programs put before UTF-8 counts for nothing.
void skipByteOrderMark(std::string_view &file);

// Removes the first line from `text` and returns it without its line feed.
std::string_view takeLine(std::string_view &text);

LevelLine splitLevelLine(std::string_view line);

// A column of one letter in upper case; 0 for an empty column and '?' for a longer one.
char letterOf(std::string_view column);

// The numbers of a level have "." or "," before their decimals.

// The first eight characters of a value column; nothing unless they are a number.
std::optional<double> levelValue(std::string_view column);

// The number with which the column begins, as it is written there.
std::string_view leadingNumber(std::string_view column);
// Seconds; 0 unless the column begins with a number.
double levelDuration(std::string_view column);

// The whole text must be the number.
std::optional<double> levelNumber(std::string_view text);

// The same with "." alone, for texts whose commas mean something else.
std::optional<double> waveformNumber(std::string_view text);

} // namespace formats
