/*
 * Lays out the statistics of several data files as one table of texts and numbers. The constructor
 * brings all files to the same number of cells, has summaryOf compute the summary from them and
 * then looks for the widest number in both. After that the members just read: lineOf translates a
 * row of the table into a block and a line in it, and text, value and isHeading build on this.
 * rowText and headerText join the texts for export.
 */
#include "datamgmt/statistics/core/grid.h"

#include "datamgmt/statistics/core/summary.h"
#include "platform/texts/numbers.h"

namespace datamgmt {

QString gridNumber(double value)
{
    constexpr std::pair<double, int> decimalsBelow[] = {{100, 4}, {1000, 3}, {10'000, 2}, {100'000, 1}};
    const auto found =
        std::ranges::find_if(decimalsBelow, [value](const auto &each) { return value < each.first; });
    return platform::formatFixed(value, found == std::end(decimalsBelow) ? 0 : found->second);
}

StatisticsGrid::StatisticsGrid(const StatisticsSettings &settings, QStringList titles,
                               std::vector<FileRows> files, TextOf textOf)
    : m_titles(std::move(titles)),
      m_legends(settings.legends()),
      m_files(std::move(files)),
      m_textOf(std::move(textOf))
{
    // One line for the name and one for each legend, each as wide as the titles. Short files are
    // filled up with noValue, so that summaryOf and the lookups below can index any cell of any
    // file.
    const size_t cells = size_t(m_legends.size() + 1) * size_t(m_titles.size());
    for (FileRows &file : m_files)
        file.values.resize(cells, noValue);
    m_summary = summaryOf(m_files, settings);
    m_widestNumber = findWidestNumber();
}

int StatisticsGrid::rowCount() const
{
    // Above the summary stand an empty row and the one with "SUMMARY". Two files, three legends
    // and six statistics make 1 + 2 + 8 * 4 = 35 rows.
    constexpr size_t titles = 1, aboveSummary = 2;
    if (m_files.empty())
        return titles;
    const size_t blocks = m_files.size() + m_summary.size();
    return int(titles + aboveSummary + blocks * size_t(m_legends.size() + 1));
}

StatisticsGrid::Line StatisticsGrid::lineOf(int row) const
{
    const int lines = int(m_legends.size()) + 1, ofFiles = int(m_files.size()) * lines;
    const int place = row - 1;
    if (place >= 0 && place < ofFiles)
        return {&m_files[size_t(place / lines)], place % lines};
    const int inSummary = place - ofFiles - 2;
    if (inSummary >= 0 && inSummary < int(m_summary.size()) * lines)
        return {&m_summary[size_t(inSummary / lines)], inSummary % lines};
    return {nullptr, inSummary};
}

double StatisticsGrid::value(int row, int column) const
{
    const auto [rows, line] = lineOf(row);
    // `column` must be less than columnCount(); column 0 is the legends' and has no number.
    return rows && column > 0 ? rows->values[size_t(line * m_titles.size() + column - 1)] : noValue;
}

QString StatisticsGrid::text(int row, int column) const
{
    if (row == 0)
        return column == 0 ? QString() : m_titles[column - 1];
    const auto [rows, line] = lineOf(row);
    if (!rows)
        return column == 0 && line == -1 ? "SUMMARY" : QString();
    if (column == 0)
        return line == 0 ? rows->name : m_legends[line - 1];
    const double value = rows->values[size_t(line * m_titles.size() + column - 1)];
    return std::isnan(value) ? QString() : platform::localized(m_textOf(value, line));
}

bool StatisticsGrid::isHeading(int row) const
{
    // resetColumns begins legends with blanks, which sets them apart from the names of files and
    // statistics.
    const QString text = this->text(row, 0);
    return !text.isEmpty() && !text.startsWith(u' ');
}

// The longest text of a row is that of its largest or its smallest value.
QString StatisticsGrid::findWidestNumber() const
{
    QString widest;
    const auto take = [&](double value, int line) {
        if (const QString text = m_textOf(value, line); text.size() > widest.size())
            widest = text;
    };
    for (const std::vector<FileRows> *blocks : {&m_files, &m_summary}) {
        for (const FileRows &rows : *blocks) {
            for (int line = 0; line <= m_legends.size(); ++line) {
                // fmin and fmax pass over NaN, so `most` is still NaN after the loop just when the
                // line has no value at all.
                double least = noValue, most = noValue;
                const auto first = rows.values.begin() + line * m_titles.size();
                for (const double value : std::span(first, size_t(m_titles.size()))) {
                    least = std::fmin(least, value);
                    most = std::fmax(most, value);
                }
                if (!std::isnan(most)) {
                    take(least, line);
                    take(most, line);
                }
            }
        }
    }
    return widest;
}

QString headerText(const std::vector<HeaderText> &lines)
{
    QString text;
    for (const HeaderText &line : lines)
        text += line.caption + u'\t' + line.text + "\r\n";
    // The extra line end leaves an empty line below the header.
    return text + "\r\n";
}

QString rowText(const StatisticsGrid &grid, int row)
{
    QString text;
    // The tab goes before each cell but the first, and empty cells keep theirs, so the columns
    // stay aligned.
    for (int column = 0; column < grid.columnCount(); ++column)
        text += (column > 0 ? "\t" : "") + grid.text(row, column);
    return text;
}

} // namespace datamgmt
