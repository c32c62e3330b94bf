#include "engine/devices/smb4/windows/scanlistpage.h"

#include "platform/messages.h"
#include "platform/numbers.h"
#include "widgets/controls.h"

#include <QBoxLayout>

namespace engine::devices::smb4 {
namespace {

using namespace FieldColumn;

constexpr int nearlyFullBytes = 1000;

} // namespace

ScanListPage::ScanListPage(const QString &gridName, const QString &amountName)
{
    std::vector<widgets::Column> columns;
    for (int index = 0; index < FieldColumn::Count; ++index)
        columns.push_back(column(index));
    m_model = new widgets::TableModel(std::move(columns));
    m_grid = widgets::tableView(gridName, m_model);
    widgets::showAllColumns(*m_grid, 12);
    connect(m_grid, &QTableView::clicked, this, [this](const QModelIndex &cell) {
        const std::optional<int> count = fixedByteCount(m_rows[cell.row()]);
        if (cell.column() == Bytes && count && m_cellsAreEditable) {
            m_rows[cell.row()][Bytes] = QString::number(*count);
            refresh();
        } else if (cell.flags().testFlag(Qt::ItemIsEditable)) {
            m_grid->edit(cell);
        }
    });

    m_amount = widgets::textField(amountName);
    m_amount->setReadOnly(true);
    m_amount->setMaximumWidth(fontMetrics().horizontalAdvance("  1000.0%  "));
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(m_grid, 1);
    layout->addWidget(widgets::row({widgets::stretch, m_amount, new QLabel("% of Max")}));
    refresh();
}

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
                                   const bool entered = enterCell(m_rows[row], index, text);
                                   refresh();
                                   return entered;
                               },
                           .widest = widest[index],
                           .isEditable =
                               [this, index](int row) {
                                   return m_cellsAreEditable && row < std::ssize(m_rows)
                                          && !(index == Bytes && fixedByteCount(m_rows[row]));
                               }};
    if (index == Type || index == Format)
        column.choices = [index](int) { return index == Type ? dataTypeNames() : formatTypeNames(); };
    return column;
}

void ScanListPage::setRows(FieldRows rows)
{
    m_model->refresh(0); // closes an open editor
    m_rows = std::move(rows);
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
    if (m_rows.size() >= records::smbMaxFields)
        return platform::notify(
            {.text = "No more than 64 fields allowed.", .severity = platform::Severity::Warning});
    m_rows.insert(m_rows.begin() + row, FieldRow{row > 0 ? m_rows[row - 1][DevAddr] : QString()});
    refresh();
    m_grid->setCurrentIndex(m_model->index(row, DevAddr));
}

void ScanListPage::deleteRow()
{
    m_rows.erase(m_rows.begin() + currentRow());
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
    m_grid->setCurrentIndex(m_model->index(to, std::max(m_grid->currentIndex().column(), 0)));
}

int ScanListPage::currentRow() const
{
    return std::max(m_grid->currentIndex().row(), 0);
}

void ScanListPage::refresh()
{
    m_model->refresh(int(m_rows.size()));
    const int bytes = dataAmount(m_rows);
    const bool isNearlyFull = bytes > nearlyFullBytes;
    m_amount->setText(platform::formatFixed(100.0 * bytes / rawScanBytes, 1) + u'%');
    widgets::setEmphasis(*m_amount, font().pointSize(), isNearlyFull);
    widgets::setColors(*m_amount, isNearlyFull ? QColor(Qt::red) : palette().color(QPalette::Text));
}

} // namespace engine::devices::smb4
