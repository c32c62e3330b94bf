/*
 * Shows a scan list as an editable table with its share of the permitted amount below. The page
 * owns the rows, and the table's columns read and write them through callbacks that also consult
 * the ListRules, so both can be replaced while the table exists. Each change to the rows ends in
 * refresh, which brings the table's row count and the amount back in line with them. The list
 * keeps at least one row, which the commands on the current row depend on.
 */
#include "engine/devices/smbsetup/scanlistpage.h"

#include "platform/messages.h"
#include "widgets/fields/controls.h"

#include <QBoxLayout>

namespace engine::devices::smb {

using namespace FieldColumn;

ScanListPage::ScanListPage(const QString &gridName, const QString &amountName, ListRules rules)
    : m_rules(std::move(rules))
{
    std::vector<widgets::Column> columns;
    for (int index = 0; index < FieldColumn::Count; ++index)
        columns.push_back(column(index));
    m_model = new widgets::TableModel(std::move(columns));
    m_grid = widgets::tableView(gridName, m_model);
    widgets::showAllColumns(*m_grid, 12);
    // The byte count of a type with a fixed length can't be edited, so a click on it puts the
    // right number back instead of opening an editor.
    connect(m_grid, &QTableView::clicked, this, [this](const QModelIndex &cell) {
        const std::optional<int> count = fixedByteCount(m_rows[cell.row()]);
        if (cell.column() == Bytes && count && m_cellsAreEditable) {
            m_rows[cell.row()][Bytes] = QString::number(*count);
            refresh();
        } else if (cell.flags().testFlag(Qt::ItemIsEditable)) {
            m_grid->edit(cell);
        }
    });

    m_amount = widgets::readOnlyField(amountName);
    m_amount->setMaximumWidth(fontMetrics().horizontalAdvance("  1000.0%  "));
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(m_grid, 1);
    layout->addWidget(widgets::row({widgets::stretch, m_amount, new QLabel("% of Max")}));
    refresh();
}

// The titles and widths are indexed by FieldColumn, so their order has to follow that enumeration.
// The callbacks look up m_rules when they are called, which is how setRules takes effect on
// existing columns.
widgets::Column ScanListPage::column(int index)
{
    constexpr const char *titles[] = {"Dev Addr",  "Reg Addr",   "Bytes", "Type",
                                      "Error val", "Designator", "Format"};
    constexpr const char *widest[] = {
        "", "", "", "String-I2C __", "", "RemainingCapacityAlarm", "Float2UD1000 __"};
    widgets::Column column{.title = titles[index],
                           .cell = [this, index](int row) { return widgets::Cell(m_rows[row][index]); },
                           .store =
                               [this, index](int row, const QString &text) {
                                   const bool entered = m_rules.enter(m_rows[row], index, text);
                                   // Runs for a refused entry too, so the table shows what the row
                                   // really holds.
                                   refresh();
                                   return entered;
                               },
                           .widest = widest[index],
                           .isEditable =
                               [this, index](int row) {
                                   // The row is checked against the list before m_rows is indexed
                                   // for its byte count.
                                   return m_cellsAreEditable && row < std::ssize(m_rows)
                                          && (index != DevAddr || m_rules.hasOwnDevices)
                                          && !(index == Bytes && fixedByteCount(m_rows[row]));
                               }};
    if (index == Type || index == Format)
        column.choices = [this, index](int) { return index == Type ? m_rules.dataTypes : formatTypeNames(); };
    return column;
}

// The table is emptied before the rows are swapped, because its callbacks index m_rows by row
// number and the new list may be shorter. `rows` must hold at least one row.
void ScanListPage::setRows(FieldRows rows)
{
    m_model->refresh(0); // closes an open editor
    m_rows = std::move(rows);
    refresh();
}

void ScanListPage::setAllDevices(const QString &address)
{
    for (FieldRow &row : m_rows)
        row[DevAddr] = address;
    refresh();
}

void ScanListPage::addRow()
{
    insertAt(int(m_rows.size()));
}

void ScanListPage::insertRow()
{
    insertAt(currentRow());
}

void ScanListPage::insertAt(int row)
{
    // The limit is checked here for both adding and inserting, before anything changes.
    if (m_rows.size() >= m_rules.mostFields)
        return platform::notify({.text = QString("No more than %1 fields allowed.").arg(m_rules.mostFields),
                                 .severity = platform::Severity::Warning});
    // The new row takes over the device address of the row above. One inserted at the top starts
    // without an address, and usedRows ends the list there until it is filled in.
    m_rows.insert(m_rows.begin() + row, FieldRow{row > 0 ? m_rows[row - 1][DevAddr] : QString()});
    refresh();
    m_grid->setCurrentIndex(m_model->index(row, DevAddr));
}

void ScanListPage::deleteRow()
{
    m_rows.erase(m_rows.begin() + currentRow());
    // An empty row takes the place of the last one deleted, so that row 0 exists for the next
    // command.
    if (m_rows.empty())
        m_rows.emplace_back();
    refresh();
}

void ScanListPage::moveRow(int by)
{
    const int from = currentRow(), to = from + by;
    if (to < 0 || to >= std::ssize(m_rows))
        return;
    std::swap(m_rows[from], m_rows[to]);
    refresh();
    // The selection follows the moved row, so repeated moves carry the same field along. Without a
    // current cell the column is -1 and becomes 0.
    m_grid->setCurrentIndex(m_model->index(to, std::max(m_grid->currentIndex().column(), 0)));
}

int ScanListPage::currentRow() const
{
    // Qt reports row -1 when no cell is current; the commands then act on the first row.
    return std::max(m_grid->currentIndex().row(), 0);
}

// Needs m_rules.amount to be set, and it is already called from the constructor.
void ScanListPage::refresh()
{
    m_model->refresh(int(m_rows.size()));
    const ListRules::Amount amount = m_rules.amount(m_rows);
    m_amount->setText(amount.percent + u'%');
    widgets::setEmphasis(*m_amount, font().pointSize(), amount.isTooMuch);
    widgets::setColors(*m_amount, amount.isTooMuch ? QColor(Qt::red) : palette().color(QPalette::Text));
}

} // namespace engine::devices::smb
