/*
 * Cuts the text of a waveform file into lines and columns, and reads numbers and letters from
 * these. takeLine and takeColumn shorten the view they are given, so that repeated calls walk
 * through the text; the columns stay valid only as long as that text does. Both kinds of number
 * end in plainNumberAtStart and differ only in whether commas are turned into points first.
 */
#include "formats/waveform/levelline.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace formats {
namespace {

std::string_view trimmed(std::string_view text)
{
    // As a signed char, a byte from 0x80 on would be negative and pass for a blank. The carriage
    // return that takeLine leaves counts as one.
    const auto isBlank = [](char character) { return static_cast<unsigned char>(character) <= ' '; };
    while (!text.empty() && isBlank(text.front()))
        text.remove_prefix(1);
    while (!text.empty() && isBlank(text.back()))
        text.remove_suffix(1);
    return text;
}

// Columns are a few characters long: a plain loop finds their end sooner than a library search.
std::string_view takeColumn(std::string_view &line)
{
    std::size_t length = 0;
    while (length < line.size() && line[length] != '\t')
        ++length;
    const std::string_view column(line.data(), length);
    // The tab goes too. An exhausted line stays empty and yields empty columns.
    line.remove_prefix(length < line.size() ? length + 1 : length);
    return trimmed(column);
}

struct Number {
    double value = 0;
    std::size_t length = 0; // 0: the text begins with no number
};

Number plainNumberAtStart(std::string_view text)
{
    // std::from_chars takes no plus. In "+-5" it is left in place, so that this fails instead of
    // giving -5.
    const bool hasPlus = text.starts_with('+') && !text.starts_with("+-");
    double value = 0;
    const auto [end, error] = std::from_chars(text.data() + hasPlus, text.data() + text.size(), value);
    // std::from_chars also reads "inf" and "nan".
    if (error != std::errc() || !std::isfinite(value))
        return {};
    return {value, std::size_t(end - text.data())};
}

Number numberAtStart(std::string_view text)
{
    if (text.find(',') == text.npos)
        return plainNumberAtStart(text);
    // One character replaces one, so the length holds for the original text too: "1,5A" gives 1.5
    // and length 3.
    std::string withPoint(text);
    std::ranges::replace(withPoint, ',', '.');
    return plainNumberAtStart(withPoint);
}

std::optional<double> wholeNumber(std::string_view text, Number (*read)(std::string_view))
{
    text = trimmed(text);
    const Number number = read(text);
    return number.length > 0 && number.length == text.size() ? std::optional(number.value) : std::nullopt;
}

} // namespace

void skipByteOrderMark(std::string_view &file)
{
    constexpr std::string_view mark = "\xEF\xBB\xBF";
    if (file.starts_with(mark))
        file.remove_prefix(mark.size());
}

std::string_view takeLine(std::string_view &text)
{
    const std::size_t end = text.find('\n');
    const std::string_view line = text.substr(0, end);
    text.remove_prefix(end == text.npos ? text.size() : end + 1);
    return line;
}

LevelLine splitLevelLine(std::string_view line)
{
    const auto next = [&] { return takeColumn(line); };
    // Braces evaluate their items from left to right, which keeps the columns in order.
    return {next(), next(), next(), next(), next(), next(), next(), next(), next(), next(), next(), next()};
}

char letterOf(std::string_view column)
{
    if (column.size() != 1)
        return column.empty() ? 0 : '?';
    const char letter = column.front();
    return letter >= 'a' && letter <= 'z' ? char(letter - 'a' + 'A') : letter;
}

std::optional<double> levelValue(std::string_view column)
{
    // "12345.6789" is read as 12345.67.
    return levelNumber(column.substr(0, levelValueWidth));
}

std::string_view leadingNumber(std::string_view column)
{
    return column.substr(0, numberAtStart(column).length);
}

double levelDuration(std::string_view column)
{
    return numberAtStart(column).value;
}

std::optional<double> levelNumber(std::string_view text)
{
    return wholeNumber(text, numberAtStart);
}

std::optional<double> waveformNumber(std::string_view text)
{
    return wholeNumber(text, plainNumberAtStart);
}

} // namespace formats
