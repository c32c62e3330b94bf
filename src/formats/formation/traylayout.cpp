/*
 * Converts tray layouts from and to two text forms: the definition file and the one-line list
 * inside a formation file. Both forms share readRow for reading and listOf for writing. A table is
 * one flat vector, row by row, and its size comes from columns and rows, so these must be known
 * before a table is read. The look-ups by name read the file anew on each call and turn a failure
 * into 0.
 */
#include "formats/formation/traylayout.h"

#include "formats/formation/keylines.h"
#include "platform/files/files.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

namespace formats {
namespace {

constexpr char title[] = "Trevik Formation Tray Definition File.";
constexpr QLatin1StringView scrambleHead("SCRAMBLE");

// Zero is allowed, since in a table it stands for a place without a cell. The highest value must
// fit 16 bits; the largest one used is 256 * 256 - 1 = 65535.
Result<quint16> numberOf(QStringView text, int highest)
{
    const auto number = platform::parseInt(text);
    if (!number || *number < 0 || *number > highest)
        return failure(
            QString("The tray layout has \"%1\" in place of a number up to %2.").arg(text).arg(highest));
    return quint16(*number);
}

// Each value ends with a comma. Values beyond the last column are ignored.
Result<void> readRow(QStringView line, std::span<quint16> row)
{
    // Splitting "1,2,3," gives four values, the last one empty, and the minus one drops it. In
    // "1,2,3" the same step drops the 3. Places for which the line has no value keep what they
    // held.
    const QList<QStringView> values = line.split(u',');
    for (size_t column = 0; column < std::min(row.size(), size_t(values.size() - 1)); ++column) {
        const auto number =
            numberOf(values[qsizetype(column)], TrayLayout::maxSide * TrayLayout::maxSide - 1);
        if (!number)
            return failure(number.error());
        row[column] = *number;
    }
    return {};
}

Result<std::vector<quint16>> readTable(KeyLines &lines, const TrayLayout &layout, bool &isCutOff)
{
    // Starts with zeros, so rows that are missing, or that follow an empty line, count as places
    // without cells.
    std::vector<quint16> table(size_t(layout.columns) * layout.rows);
    for (size_t row = 0; row < layout.rows && !lines.atEnd(); ++row) {
        const QString line = platform::trim(lines.next());
        if (line.isEmpty())
            break;
        // The span is a window on this row's part of the table, so readRow writes straight into
        // it.
        if (const auto read = readRow(line, std::span(table).subspan(row * layout.columns, layout.columns));
            !read)
            return failure(read.error());
        // One row without its closing comma is enough to set the flag, and later rows don't clear
        // it.
        isCutOff = isCutOff || !line.endsWith(u',');
    }
    return table;
}

// Gives 0 for a position outside the tray instead of failing. With 16 columns, column 3 in row 2
// is at 1 * 16 + 2 = 18. The size is tested as well, for a table that is empty or shorter than the
// sides say.
quint16 at(const std::vector<quint16> &table, const TrayLayout &layout, int column, int row)
{
    if (column < 1 || column > layout.columns || row < 1 || row > layout.rows)
        return 0;
    const size_t place = size_t(row - 1) * layout.columns + size_t(column - 1);
    return place < table.size() ? table[place] : quint16(0);
}

QString listOf(std::span<const quint16> numbers)
{
    QString text;
    for (const quint16 number : numbers)
        text += QString::number(number) + u',';
    return text;
}

// The table must hold columns times rows numbers, because subspan doesn't check its range.
QStringList rowsOf(const std::vector<quint16> &table, const TrayLayout &layout)
{
    QStringList lines;
    for (size_t row = 0; row < layout.rows; ++row)
        lines += listOf(std::span(table).subspan(row * layout.columns, layout.columns));
    return lines;
}

} // namespace

quint16 TrayLayout::cellAt(int column, int row) const
{
    return at(cells, *this, column, row);
}

quint16 TrayLayout::scrambleAt(int column, int row) const
{
    return scramble.empty() ? cellAt(column, row) : at(scramble, *this, column, row);
}

int TrayLayout::cellCount() const
{
    return int(std::ranges::count_if(cells, [](quint16 cell) { return cell != 0; }));
}

QString trayLayoutFolder(const QString &systemFolder)
{
    return systemFolder + "\\Shell\\Tray";
}

QString trayLayoutPath(const QString &systemFolder, const QString &name)
{
    return trayLayoutFolder(systemFolder) + u'\\' + name + ".QTD";
}

Result<TrayLayout> decodeTrayLayout(QByteArrayView content)
{
    KeyLines lines(platform::decodeLines(content));
    TrayLayout layout;
    lines.takeTitle(title);
    // A missing version is noted in the layout and doesn't stop the reading.
    layout.hasVersion = lines.takeVersion();
    // Both sides are required here, as the tables have no size without them.
    for (const auto &[key, side] : {std::pair("Columns", &layout.columns), std::pair("Rows", &layout.rows)}) {
        const std::optional<QString> text = lines.take(key);
        if (!text)
            return failure(QString("The tray layout has no line \"%1\".").arg(key));
        const auto number = numberOf(*text, TrayLayout::maxSide);
        if (!number)
            return failure(number.error());
        *side = *number;
    }
    // A value that isn't a number leaves the field empty, just as a missing line does.
    if (const std::optional<QString> combined = lines.take("Combined"))
        layout.combined = platform::parseInt(*combined);

    if (!lines.skipPast("Layout"))
        return failure("The tray layout has no section \"Layout\".");
    auto cells = readTable(lines, layout, layout.isCutOff);
    if (!cells)
        return failure(cells.error());
    layout.cells = std::move(*cells);
    // The heading is found in any letter case, so the "Scramble" that encodeTrayLayout writes
    // matches too. Without it the position runs to the end and the scramble table stays empty.
    if (lines.skipPast(scrambleHead)) {
        // A separate flag, so that isCutOff speaks for the cells alone.
        bool isScrambleCutOff = false;
        auto scramble = readTable(lines, layout, isScrambleCutOff);
        if (!scramble)
            return failure(scramble.error());
        layout.scramble = std::move(*scramble);
    }
    return layout;
}

Result<TrayLayout> readTrayLayout(const QString &path)
{
    return platform::readFile(path).and_then(
        [](const QByteArray &content) { return decodeTrayLayout(content); });
}

QByteArray encodeTrayLayout(const TrayLayout &layout)
{
    // Version 1 is written whatever hasVersion says, and a missing combined count becomes 1.
    QStringList lines{title,
                      "Version\t1",
                      "",
                      QString("Columns\t%1").arg(layout.columns),
                      QString("Rows\t%1").arg(layout.rows),
                      QString("Combined\t%1").arg(layout.combined.value_or(1)),
                      "",
                      "Layout"};
    lines += rowsOf(layout.cells, layout);
    if (!layout.scramble.empty())
        lines += QStringList{"", "Scramble"} + rowsOf(layout.scramble, layout);
    return platform::encodeLines(lines);
}

// Takes a copy because it removes and sorts. 3, 0, 1, 2 becomes 1, 2, 3 and passes; 1, 2, 2 fails
// at the third place, where 3 is due. A list without numbers other than 0 passes.
bool isNumberedThrough(std::vector<quint16> numbers)
{
    std::erase(numbers, 0);
    std::ranges::sort(numbers);
    for (size_t place = 0; place < numbers.size(); ++place) {
        if (numbers[place] != place + 1)
            return false;
    }
    return true;
}

quint16 GetLayoutChannels(const QString &systemFolder, const QString &name)
{
    return readTrayLayout(trayLayoutPath(systemFolder, name))
        .map([](const TrayLayout &layout) { return quint16(layout.cellCount()); })
        .value_or(0);
}

quint16 GetCombined(const QString &systemFolder, const QString &name)
{
    return readTrayLayout(trayLayoutPath(systemFolder, name))
        .map([](const TrayLayout &layout) {
            // The clamp comes before the subtraction and keeps the result within 0 to 255: 4
            // channels give 3, and a count of 0 or less gives 0.
            return quint16(std::clamp(layout.combined.value_or(1), 1, 256) - 1);
        })
        .value_or(0);
}

QString layoutText(const TrayLayout &layout)
{
    // No separator is needed before the word, as the list ends with a comma: "1,2,SCRAMBLE2,1,".
    return listOf(layout.cells)
           + (layout.scramble.empty() ? QString() : scrambleHead + listOf(layout.scramble));
}

Result<TrayLayout> layoutOfText(QStringView text, quint16 columns, quint16 rows)
{
    // Tested before the tables are sized from these numbers.
    if (columns > TrayLayout::maxSide || rows > TrayLayout::maxSide)
        return failure("The tray has more than 256 columns or rows.");
    TrayLayout layout{.columns = columns, .rows = rows};
    const qsizetype scramble = text.indexOf(scrambleHead);
    layout.cells.resize(size_t(columns) * rows);
    // The whole tray is read as if it were one long row. Numbers missing at the end stay 0 and
    // surplus ones are ignored.
    if (const auto read = readRow(scramble < 0 ? text : text.first(scramble), layout.cells); !read)
        return failure(read.error());
    // The word alone, with nothing behind it, still gives a scramble table, filled with zeros.
    // Unlike the heading in a definition file, it must be in capitals.
    if (scramble >= 0) {
        layout.scramble.resize(layout.cells.size());
        if (const auto read = readRow(text.sliced(scramble + scrambleHead.size()), layout.scramble); !read)
            return failure(read.error());
    }
    return layout;
}

} // namespace formats
