#pragma once

#include "datamgmt/statistics/core/settings.h"

namespace datamgmt {

inline constexpr double noValue = std::numeric_limits<double>::quiet_NaN();

// The rows of one data file: its name, then a row for each plotted column.
struct FileRows {
    QString name;               // without its folder
    std::vector<double> values; // row after row, beginning with that of the name
};

// By the size of the value: "99.9000", "1000.00", "123456".
QString gridNumber(double value);

// What a statistics window shows: the rows of each data file, and below them their summary over all files.
// Texts are made when they are needed, with the locale's decimal sign; any thread may ask.
class StatisticsGrid
{
public:
    // `line` is 0 for the row of a file's name, and then counts the legends.
    using TextOf = std::function<QString(double value, int line)>;

    StatisticsGrid() = default;
    // `titles` stand above the columns of numbers.
    StatisticsGrid(
        const StatisticsSettings &settings, QStringList titles, std::vector<FileRows> files,
        TextOf textOf = [](double value, int) { return gridNumber(value); });

    // Row 0 has the titles, column 0 the names and legends.
    int rowCount() const;
    int columnCount() const { return int(m_titles.size()) + 1; }
    QString text(int row, int column) const;
    double value(int row, int column) const;
    // "SUMMARY", and the names of files and statistics.
    bool isHeading(int row) const;

    // Such that no text of the grid is longer.
    const QString &widestNumber() const { return m_widestNumber; }

private:
    struct Line {
        const FileRows *rows; // null for those without numbers
        int line;
    };
    Line lineOf(int row) const;
    QString findWidestNumber() const;

    QStringList m_titles, m_legends;
    std::vector<FileRows> m_files, m_summary;
    TextOf m_textOf;
    QString m_widestNumber;
};

using GridPtr = std::shared_ptr<const StatisticsGrid>;

// The header lines of a window with their texts, and the grid, as text files and the clipboard have them.
struct HeaderText {
    QString caption, text;
};
QString headerText(const std::vector<HeaderText> &lines);
QString rowText(const StatisticsGrid &grid, int row); // without a tab or line end behind it

} // namespace datamgmt
