/*
 * Keeps the scaling settings as texts, a row for each attribute and a column for each quantity,
 * and derives number formats, unit factors and graph axes from them. Column 0 holds the rows'
 * names, so column 1 belongs to the first quantity. The quantities keep the cells as they began,
 * which decide what can be edited and which units are offered, while m_cells holds the current
 * texts. Typed text comes in through store, and lines of a settings file through takeLine.
 */
#include "datamgmt/reports/celltest/scaletable.h"

#include "datamgmt/reports/celltest/entries.h"
#include "platform/texts/numbers.h"

namespace datamgmt {
namespace {

constexpr int significantDigits = 6, mostDecimals = 10;

} // namespace

ScaleTable::ScaleTable(std::vector<Quantity> quantities) : m_quantities(std::move(quantities))
{
    // In the order of the enum Row, whose values index these names, the quantities' cells and
    // m_cells.
    static const QStringList names = {"Graph Minimum",   "Graph Maximum",   "Graph Major Div",
                                      "Graph Minor Div", "Table Precision", "Units",
                                      "Graph Decimals"};
    for (int row = 0; row < rowCount; ++row) {
        QStringList &cells = m_cells.emplace_back(names[row]);
        for (const Quantity &quantity : m_quantities)
            cells << quantity.cells.value(row);
    }
}

QString ScaleTable::title(int column) const
{
    return column == 0 ? "Attribute" : m_quantities[size_t(column) - 1].title;
}

bool ScaleTable::isEditable(Row row, int column) const
{
    // The cell as it began decides, so one that the operator has emptied can still be filled
    // again.
    return column > 0 && !m_quantities[size_t(column) - 1].cells.value(row).isEmpty();
}

QStringList ScaleTable::units(int column) const
{
    const QString unit = m_quantities[size_t(column) - 1].cells.value(Units);
    // Built from the unit as it began, not the chosen one, so prefixes don't pile up: Ah always
    // offers uAh, mAh and Ah.
    return {'u' + unit, 'm' + unit, unit};
}

bool ScaleTable::store(Row row, int column, const QString &text)
{
    const std::optional<QString> entry = row == Units            ? text
                                         : row == TablePrecision ? wholeNumberEntry(text, 0, mostDecimals)
                                         : row == GraphDecimals  ? wholeNumberEntry(text)
                                                                 : numberEntry(text);
    if (entry)
        m_cells[row][column] = *entry;
    return entry.has_value();
}

QStringList ScaleTable::lines() const
{
    QStringList lines;
    for (const QStringList &cells : m_cells)
        lines << commaText(cells);
    return lines;
}

// Columns that an older file doesn't have stay as they are.
void ScaleTable::takeLine(int row, const QString &line)
{
    const QStringList cells = fieldsOf(line);
    // Starts at 1 so that a file can't rename the rows. Fields beyond the last column are ignored.
    for (int column = 1; column < std::min(columnCount(), int(cells.size())); ++column) {
        if (isEditable(Row(row), column))
            m_cells[size_t(row)][column] = cells[column].trimmed();
    }
}

double ScaleTable::unitFactor(int column) const
{
    const QString &unit = cell(Units, column);
    return unit.startsWith('u') ? 1'000'000 : unit.startsWith('m') ? 1000 : 1;
}

QString ScaleTable::FormatScaled(double value, int column) const
{
    constexpr int usualDecimals = 3;
    const std::optional<int> typed = platform::parseInt(cell(TablePrecision, column));
    // The cell may also be empty or hold "Auto", which gives three decimals.
    const int decimals = std::clamp(typed.value_or(usualDecimals), 0, mostDecimals);
    const double scaled = value * unitFactor(column);
    // Digits before the point: 3 for 123.4, and -1 for 0.05, whose leading zeros use up no
    // significant digits. Zero has no logarithm and counts as one digit.
    const int wholeDigits = scaled == 0 ? 1 : int(std::floor(std::log10(std::abs(scaled)))) + 1;
    // From here on no more than six whole digits are left, so the number of decimals below can't
    // become negative.
    if (wholeDigits > significantDigits)
        return platform::localized(platform::formatGeneral(scaled, significantDigits));
    // Decimals give way to the six significant digits: 1234.5678 with three decimals typed is
    // rounded to 1234.57.
    const QString rounded =
        platform::formatFixed(scaled, std::min(decimals, significantDigits - wholeDigits));
    return platform::shownNumber(platform::parseFloat(rounded).value_or(scaled), decimals);
}

GraphAxis ScaleTable::axis(const GraphAxis &automatic, int column) const
{
    return withCells(automatic,
                     {cell(GraphMinimum, column), cell(GraphMaximum, column), cell(GraphMajorDiv, column),
                      cell(GraphMinorDiv, column), cell(GraphDecimals, column)});
}

} // namespace datamgmt
