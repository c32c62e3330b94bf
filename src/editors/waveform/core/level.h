#pragma once

#include <QString>

#include <optional>
#include <vector>

namespace waveform {

namespace Range {
enum : quint8 { Auto = 0, Full = 4, NotChosen = 9 };
}

// What a channel holds for a while. A letter is that of the file, and 0 for none.
struct TQWFStep {
    char LevelType = 0; // C or D
    char Mode = 0;      // I, P, V or R
    char Limit = 0;     // I, P or V
    char EndType = 0;   // I or V
    char Oper = 0;      // > or <, either with "or equal"
    char Report = 0;    // by T, V or I; X: at the end of the level, N: none, Y: none EXT
    quint8 Range = Range::Auto;
    float ModeValue = 0;
    float LimitValue = 0;
    float EndValue = 0;
    float ReportValue = 0;
    double Duration = 0; // seconds
    double Time = 0;     // since the waveform's start

    bool operator==(const TQWFStep &) const = default;
};

using Levels = std::vector<TQWFStep>;

void CalcTimes(Levels &levels);

// At most eight characters below 100 million, since the tester reads no more.
QString FormatValue(float value);
QString TrimZeros(QString text);
// As the file has it, and with the separator of the locale the grid.
QString valueText(float value);

// With a point or a comma, and within what a float holds.
std::optional<double> numberIn(std::string_view text);
std::optional<double> numberIn(QStringView text);

} // namespace waveform
