#include "editors/waveform/core/sampleimport.h"

#include "formats/waveform/levelline.h"

#include <QLocale>

namespace waveform {
namespace {

struct Sample {
    double time = 0;
    double value = 0;
};

struct Format {
    char separator;
    bool hasDecimalComma; // or else a comma refuses the number, since it may part thousands
};

std::optional<Sample> sampleIn(std::string_view line, Format format)
{
    const char separator = format.separator;
    const auto numberOf = [&](std::string_view text) {
        return format.hasDecimalComma ? numberIn(text) : formats::waveformNumber(text);
    };
    const std::size_t first = line.find(separator);
    if (first == line.npos)
        return std::nullopt;
    const std::string_view rest = line.substr(first + 1);
    const auto time = numberOf(line.substr(0, first));
    const auto value = numberOf(rest.substr(0, rest.find(separator)));
    if (!time || !value)
        return std::nullopt;
    return Sample{*time, *value};
}

// 0 when the line doesn't tell.
char separatorOf(std::string_view line, bool hasDecimalComma)
{
    const bool hasTab = line.find('\t') != line.npos, hasComma = line.find(',') != line.npos;
    if (hasTab && hasComma)
        return hasDecimalComma ? '\t' : char(0);
    return hasTab ? '\t' : hasComma ? ',' : char(0);
}

bool isHeading(std::string_view line, bool hasDecimalComma)
{
    const bool looksSo = line.find_first_not_of("\t ,-.0123456789\r") != line.npos;
    return looksSo && !sampleIn(line, {'\t', hasDecimalComma}) && !sampleIn(line, {',', false});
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
        ++number;
    }
    const Format format{separatorOf(line, hasDecimalComma), hasDecimalComma};
    if (!format.separator)
        return fail(1, "Cannot identify file type.", false);

    LevelMaker maker(settings);
    Levels levels;
    std::optional<Sample> previous;
    for (; !line.empty(); line = takeTextLine(rest), ++number) {
        const std::optional<Sample> sample = sampleIn(line, format);
        if (!sample || !std::isfinite(float(sample->value * settings.scale)))
            return fail(number, "Illegal numbers in line ");
        if (previous) {
            if (!(sample->time > previous->time))
                return fail(number, "Time does not increment in line ");
            levels.push_back(maker.make(previous->value, sample->time - previous->time,
                                        levels.empty() ? 'D' : levels.back().LevelType));
        }
        previous = sample;
    }
    if (!levels.empty()) {
        levels.push_back(maker.make(previous->value, levels.back().Duration, 'D'));
        levels.erase(levels.begin());
    }
    CalcTimes(levels);
    return levels;
}

} // namespace waveform
