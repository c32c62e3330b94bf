#pragma once

#include "engine/devices/smb4/setup/draft.h"
#include "widgets/table.h"

class QLineEdit;

namespace engine::devices::smb4 {

// A scan list whose cells are edited in place, and how much of a scan it fills.
class ScanListPage : public QWidget
{
public:
    ScanListPage(const QString &gridName, const QString &amountName);

    const FieldRows &rows() const { return m_rows; }
    void setRows(FieldRows rows);
    void setCellsEditable(bool editable) { m_cellsAreEditable = editable; }

    // At the current row.
    void addRow();
    void insertRow();
    void deleteRow();
    void moveRow(int by);

private:
    widgets::Column column(int index);
    void insertAt(int row);
    int currentRow() const;
    void refresh();

    FieldRows m_rows{1};
    bool m_cellsAreEditable = true;
    widgets::TableModel *m_model;
    QTableView *m_grid;
    QLineEdit *m_amount;
};

} // namespace engine::devices::smb4
