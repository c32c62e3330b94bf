/*
 * Writes levels as lines of twelve columns parted by tabs, and reads such lines back. When
 * reading, the header is skipped, then each line is split, checked column by column and turned
 * into a level; the first bad line ends it with the number of its level, and no levels are
 * returned. Start times aren't in the file, so they are calculated once all lines are read. The
 * writer takes levels as they are, which is why missingIn has to be asked beforehand whether a
 * level is whole.
 */
#include "editors/waveform/core/levelfile.h"

#include "formats/waveform/header.h"
#include "formats/waveform/levelline.h"
#include "formats/waveform/unclearohms.h"

namespace waveform {
namespace {

using formats::letterOf;

constexpr int columns = 12;

bool isAmong(char letter, std::string_view letters)
{
    return letter != 0 && letters.find(letter) != letters.npos;
}

std::string_view modesOf(bool isVeruZuv)
{
    return isVeruZuv ? "IP" : "IPVR";
}

void appendLine(QByteArray &lines, const TQWFStep &level)
{
    const auto letter = [&](char character) {
        if (character)
            lines += character;
        lines += '\t';
    };
    const auto number = [&](bool present, float value) {
        if (present)
            lines += valueText(value).toLatin1();
        lines += '\t';
    };
    letter(level.LevelType);
    letter(level.Mode);
    number(true, level.ModeValue);
    letter(level.Limit);
    number(level.Limit, level.LimitValue);
    number(true, float(level.Duration));
    letter(level.EndType);
    if (level.EndType && level.Oper)
        lines.append(level.Oper).append('=');
    lines += '\t';
    number(level.EndType, level.EndValue);
    letter(level.Report);
    number(level.Report, level.ReportValue);
    lines += level.Range == Range::Auto ? 'A' : char('0' + level.Range);
    lines += "\r\n";
}

std::string_view trimmed(std::string_view line)
{
    // Where char is signed, bytes above 127 are negative and would pass for blanks without the
    // cast.
    const auto isBlank = [](char character) { return static_cast<unsigned char>(character) <= ' '; };
    while (!line.empty() && isBlank(line.back()))
        line.remove_suffix(1);
    while (!line.empty() && isBlank(line.front()))
        line.remove_prefix(1);
    return line;
}

// Columns that a line lacks at its end keep what a new level has.
class LineReader
{
public:
    // `filled` is the number of columns up to the last one with text. The line is held by
    // reference and has to outlive the reader.
    LineReader(const formats::LevelLine &line, int filled, bool isVeruZuv)
        : m_line(line), m_columns(filled), m_isVeruZuv(isVeruZuv)
    {}

    std::optional<TQWFStep> read()
    {
        take(1, m_line.Type, "CD", m_level.LevelType);
        take(2, m_line.Mode, modesOf(m_isVeruZuv), m_level.Mode);
        take(3, m_line.Value, m_level.ModeValue);
        takeOptional(4, m_line.Limit, "IPV", m_level.Limit);
        require(!m_level.Limit || m_level.Limit != m_level.Mode);
        if (m_level.Limit)
            take(5, m_line.LimitValue, m_level.LimitValue);
        take(6, m_line.Duration, m_level.Duration);
        takeEnd();
        takeOptional(10, m_line.Report, "IVTNXY", m_level.Report);
        // appendLine writes a value beside every report letter, but it matters only for these
        // three; beside X, N or Y it is passed over unchecked.
        if (isAmong(m_level.Report, "IVT"))
            take(11, m_line.ReportValue, m_level.ReportValue);
        if (has(12)) {
            const char range = letterOf(m_line.Range);
            require(isAmong(range, "1234A"));
            m_level.Range = range == 'A' ? quint8(Range::Auto) : quint8(range - '0');
        }
        return m_valid ? std::optional(m_level) : std::nullopt;
    }

private:
    bool has(int column) const { return column <= m_columns; }
    // Once false, m_valid stays false, so read() can go through the remaining columns and judge
    // only at its end.
    void require(bool condition) { m_valid = m_valid && condition; }

    void take(int column, std::string_view text, std::string_view letters, char &letter)
    {
        if (has(column)) {
            letter = letterOf(text);
            require(isAmong(letter, letters));
        }
    }

    void takeOptional(int column, std::string_view text, std::string_view letters, char &letter)
    {
        if (!text.empty())
            take(column, text, letters, letter);
    }

    template<typename Value>
    void take(int column, std::string_view text, Value &value)
    {
        if (!has(column))
            return;
        // numberIn refuses what a float can't hold, so the conversion doesn't overflow. The 0 put
        // in place of a bad number gets no further, because read() then returns nothing.
        const std::optional<double> number = numberIn(text);
        require(number.has_value());
        value = Value(number.value_or(0));
    }

    void takeEnd()
    {
        takeOptional(7, m_line.End, "IV", m_level.EndType);
        // An end needs its operator as soon as the line reaches this column, and an operator
        // without an end must still be a valid one. Only its first character is kept, as
        // appendLine adds the equals sign again. A line that stops at column 7 leaves Oper at 0,
        // which missingIn reports.
        if (has(8) && (m_level.EndType || !m_line.Oper.empty())) {
            require(m_line.Oper == ">=" || m_line.Oper == "<=");
            m_level.Oper = m_line.Oper.empty() ? char(0) : m_line.Oper.front();
        }
        if (m_level.EndType)
            take(9, m_line.EndValue, m_level.EndValue);
    }

    const formats::LevelLine &m_line;
    const int m_columns;
    const bool m_isVeruZuv;
    TQWFStep m_level;
    bool m_valid = true;
};

} // namespace

QByteArray levelLines(const Levels &levels)
{
    constexpr qsizetype usualLength = 32;
    QByteArray lines;
    lines.reserve(qsizetype(levels.size()) * usualLength);
    for (const TQWFStep &level : levels)
        appendLine(lines, level);
    return lines;
}

tl::expected<Levels, InvalidLevel> parseLevelLines(QByteArrayView file, bool isVeruZuv)
{
    Levels levels;
    file = file.sliced(formats::waveformHeaderLength(file));
    std::string_view rest(file.data(), std::size_t(file.size()));
    formats::UnclearOhms unclearOhms(rest);
    while (!rest.empty()) {
        // To be found out before takeLine moves `rest` past the line. A last line without a line
        // break still counts when it has all eleven tabs and something behind the last one, since
        // the range is a single character.
        const bool isWhole = rest.find('\n') != rest.npos;
        const std::string_view line = formats::takeLine(rest);
        if (line.empty() || line == "\r")
            break;
        // A file that was cut off ends in the middle of a line.
        const bool isCut = !isWhole && (std::ranges::count(line, '\t') < columns - 1 || line.ends_with('\t'));
        // Blanks at the end go before the tabs are counted, so empty columns there count as
        // lacking and keep their defaults. The check for a cut line needs the untrimmed one.
        const std::string_view text = trimmed(line);
        const formats::LevelLine cells = formats::splitLevelLine(text);
        unclearOhms.note(cells);
        const std::optional<TQWFStep> level =
            LineReader(cells, 1 + int(std::ranges::count(text, '\t')), isVeruZuv).read();
        if (!level || isCut)
            return tl::unexpected(InvalidLevel{int(levels.size()) + 1});
        levels.push_back(*level);
    }
    // Whether the ohms are clear is asked only after every line has been noted. A file without
    // levels fails as level 1, because numbers start there and level() may have given 0.
    if (const int unclear = unclearOhms.level(); unclear > 0 || levels.empty())
        return tl::unexpected(InvalidLevel{std::max(unclear, 1)});
    CalcTimes(levels);
    return levels;
}

QString missingIn(const TQWFStep &level, bool isVeruZuv)
{
    if (!level.LevelType)
        return "type";
    // A mode can be valid in the file and still not fit: V or R is refused when isVeruZuv is set,
    // and the text then differs from that for no mode at all.
    if (!isAmong(level.Mode, modesOf(isVeruZuv)))
        return level.Mode ? "mode that this tester knows" : "mode";
    if (level.Range == Range::NotChosen)
        return "range";
    return level.EndType && !level.Oper ? "operator for its end" : QString();
}

} // namespace waveform
