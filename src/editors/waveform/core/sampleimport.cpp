/*
 * Makes levels from a text file of recorded samples. The first line that isn't a heading decides
 * the separator for the whole file, and reading ends at the first empty line. A sample becomes a
 * level only when the next one arrives, since the difference of their times is its duration.
 * Meanwhile two observers gather signs of a misread file: a first column that numbers the rows,
 * and points that may part thousands. They are asked after the last row, because a later row can
 * still settle the matter.
 */
#include "editors/waveform/core/sampleimport.h"

#include "formats/waveform/levelline.h"
#include "platform/texts/regions.h"

#include <QLocale>

namespace waveform {
namespace {

struct Sample {
    double time = 0;
    double value = 0;
};

// Of a line; what follows the third one doesn't matter.
using Fields = std::array<std::string_view, 3>;

Fields fieldsOf(std::string_view line, char separator)
{
    Fields fields;
    for (std::string_view &field : fields) {
        // Without a separator the field takes the rest of the line, and the fields after it are
        // empty: "1,2" gives "1", "2" and "".
        const std::size_t end = std::min(line.find(separator), line.size());
        field = line.substr(0, end);
        line.remove_prefix(std::min(end + 1, line.size()));
    }
    return fields;
}

struct Format {
    char separator;
    bool hasDecimalComma; // or else a comma refuses the number, since it may part thousands
};

std::optional<double> numberOf(std::string_view field, Format format)
{
    return format.hasDecimalComma ? numberIn(field) : formats::waveformNumber(field);
}

std::optional<Sample> sampleIn(const Fields &fields, Format format)
{
    const auto time = numberOf(fields[0], format), value = numberOf(fields[1], format);
    return time && value ? std::optional(Sample{*time, *value}) : std::nullopt;
}

// Many programs number the rows before the time, which would then be played as the current.
class NumberedRows
{
public:
    void note(const Sample &sample, std::string_view third, Format format)
    {
        // Numbered rows go up by exactly 1, their times in the second column never fall, and a
        // third column holds a number. A single row that breaks this settles it for the file.
        const bool goesOn = !m_last || (sample.time == m_last->time + 1 && sample.value >= m_last->value);
        m_mayBeNumbered = m_mayBeNumbered && goesOn && numberOf(third, format);
        // Second values that mostly rise look like times, those that mostly stay like a constant
        // current. Ten rises and four repeats count as numbered, since 10 is at least 8; 0.5 in
        // every row gives no rises and doesn't.
        if (m_last)
            ++(sample.value > m_last->value ? m_rises : m_repeats);
        m_last = sample;
    }
    // Where a step ends or is suspended, a tester records several rows of the same time.
    bool areNumbered() const { return m_mayBeNumbered && m_rises >= 2 * m_repeats; }

private:
    std::optional<Sample> m_last;
    bool m_mayBeNumbered = true;
    int m_rises = 0, m_repeats = 0;
};

// Where points part thousands, "1.500" beside "900" may be 1500, unless another number of its column tells.
class PointsOfColumn
{
public:
    // Sorts each number into one of three kinds: one that may have parted thousands, of which the
    // first line is kept; one that shows points to be decimal, such as 0.25, or 1500 written
    // without a point; and a short whole number such as 900. A zero is no sign of either, so it
    // doesn't count as whole.
    void note(std::string_view number, int line)
    {
        constexpr std::size_t longestWithoutPoint = 3;
        number.remove_prefix(std::min(number.find_first_not_of(" \t+-"), number.size()));
        const std::size_t digits = std::min(number.find_first_not_of("0123456789"), number.size());
        const bool isWhole = number.find_first_not_of(" \t", digits) == number.npos;
        if (platform::mayBeThousands(number, '.'))
            m_unclearLine = m_unclearLine > 0 ? m_unclearLine : line;
        else if (!isWhole || digits > longestWithoutPoint)
            m_beginDecimals = true;
        else
            m_hasWhole |= number.find_first_of("123456789") != number.npos;
    }
    // "1.500" and "900" give the line of "1.500"; a "0.25" anywhere in the column clears it.
    // Decimal commas in the file raise the same doubt as a whole number, as the points must then
    // be something else.
    int unclearLine(bool hasDecimalCommas) const
    {
        return (m_hasWhole || hasDecimalCommas) && !m_beginDecimals ? m_unclearLine : 0;
    }

private:
    int m_unclearLine = 0;
    bool m_hasWhole = false, m_beginDecimals = false;
};

// 0 when the line doesn't tell.
char separatorOf(std::string_view line, bool hasDecimalComma)
{
    const bool hasTab = line.find('\t') != line.npos, hasComma = line.find(',') != line.npos;
    if (hasTab && hasComma)
        return hasDecimalComma ? '\t' : char(0);
    // A semicolon in the first two fields means that the comma is not the separator: "0;1,5"
    // splits into "0;1" and "5" and is refused. In the third field it does no harm.
    const auto [time, value, rest] = fieldsOf(line, ',');
    const bool hasOther = time.find(';') != line.npos || value.find(';') != line.npos;
    return hasTab ? '\t' : hasComma && !hasOther ? ',' : char(0);
}

bool isHeading(std::string_view line, bool hasDecimalComma)
{
    // Other characters alone don't make a heading. A line that reads as two numbers with either
    // separator is data, and skipping it would lose a sample.
    const bool looksSo = line.find_first_not_of("\t ,-.0123456789\r") != line.npos;
    return looksSo && !sampleIn(fieldsOf(line, '\t'), {'\t', hasDecimalComma})
           && !sampleIn(fieldsOf(line, ','), {',', false});
}

std::string_view takeTextLine(std::string_view &rest)
{
    std::string_view line = formats::takeLine(rest);
    if (line.ends_with('\r'))
        line.remove_suffix(1);
    return line;
}

class LevelMaker
{
public:
    explicit LevelMaker(const ImportSettings &settings) : m_settings(settings) {}

    TQWFStep make(double value, double duration, char typeOfZero)
    {
        // The sign only chooses between charge and discharge; the level holds the magnitude. With
        // a scale of 0.001 and negativeIsCharge off, -1500 becomes a discharge of 1.5. A zero has
        // no direction, so the caller gives one.
        const char positive = m_settings.negativeIsCharge ? 'D' : 'C', negative = positive == 'C' ? 'D' : 'C';
        return {.LevelType = value > 0   ? positive
                             : value < 0 ? negative
                                         : typeOfZero,
                .Mode = m_settings.mode,
                .Range = Range::Full,
                .ModeValue = float(std::abs(value * m_settings.scale)),
                .Duration = duration};
    }

private:
    const ImportSettings &m_settings;
};

} // namespace

tl::expected<Levels, ImportFailure> ImportWaveformText(QByteArrayView file, const ImportSettings &settings)
{
    const auto fail = [](int line, const char *text, bool withLine = true) {
        return tl::unexpected(ImportFailure{line, withLine ? text + QString::number(line) : QString(text)});
    };
    std::string_view rest(file.data(), std::size_t(file.size()));
    formats::skipByteOrderMark(rest);
    int number = 1;
    std::string_view line = takeTextLine(rest);
    const bool hasDecimalComma = QLocale().decimalPoint() == u",";
    if (isHeading(line, hasDecimalComma)) {
        line = takeTextLine(rest);
        // Keeps the numbers in the failures equal to the lines of the file.
        ++number;
    }
    const Format format{separatorOf(line, hasDecimalComma), hasDecimalComma};
    if (!format.separator)
        return fail(1, "Cannot identify file type.", false);

    LevelMaker maker(settings);
    Levels levels;
    NumberedRows rows;
    const bool mayPointsPartThousands = platform::thousandsSeparator() == u".";
    PointsOfColumn points[2];
    bool hasDecimalCommas = false;
    std::optional<Sample> previous;
    for (; !line.empty(); line = takeTextLine(rest), ++number) {
        const Fields fields = fieldsOf(line, format.separator);
        const std::optional<Sample> sample = sampleIn(fields, format);
        // The scale can take a readable number beyond what the float in ModeValue holds, so the
        // product is checked and not just the sample.
        if (!sample || !std::isfinite(float(sample->value * settings.scale)))
            return fail(number, "Illegal numbers in line ");
        if (previous) {
            // Equal times are refused too, so every level lasts longer than 0.
            if (!(sample->time > previous->time))
                return fail(number, "Time does not increment in line ");
            // A zero takes the type of the level before it, so a pause doesn't look like a change
            // of direction; at the start it is a discharge.
            levels.push_back(maker.make(previous->value, sample->time - previous->time,
                                        levels.empty() ? 'D' : levels.back().LevelType));
        }
        previous = sample;
        rows.note(*sample, fields[2], format);
        for (size_t column = 0; mayPointsPartThousands && column < 2; ++column) {
            if (fields[column].find(',') != std::string_view::npos)
                hasDecimalCommas = true;
            else
                points[column].note(fields[column], number);
        }
    }
    // A single row has neither rises nor repeats and would pass as numbered, hence the check for
    // levels. Such a file gives an empty result and no failure.
    if (rows.areNumbered() && !levels.empty())
        return fail(
            1, "The first column seems to number the rows. Leave only the time and the value in the file.",
            false);
    for (const PointsOfColumn &column : points) {
        if (const int unclear = column.unclearLine(hasDecimalCommas))
            return fail(unclear, "Illegal numbers in line ");
    }
    if (!levels.empty()) {
        // Appended before the first is erased, because it needs the last duration, which with two
        // rows is that of the level about to go. Times 0, 1, 3, 6 with values 1, 2, 3, 4 end as 2
        // for 2 seconds, 3 for 3 and 4 for 3.
        levels.push_back(maker.make(previous->value, levels.back().Duration, 'D'));
        levels.erase(levels.begin());
    }
    CalcTimes(levels);
    return levels;
}

} // namespace waveform
