#pragma once

#include "engine/devices/smbsetup/draft.h"
#include "widgets/views/table.h"

class QLineEdit;

namespace engine::devices::smb {

// In what the generations' lists differ.
struct ListRules {
    struct Amount {
        QString percent;
        bool isTooMuch = false;
    };

    QStringList dataTypes;
    std::size_t mostFields = 0, mostExported = 0;
    bool hasOwnDevices = true; // each field has a device address of its own
    std::function<bool(FieldRow &, int column, const QString &)> enter;
    std::function<Amount(const FieldRows &)> amount;
};

// A scan list whose cells are edited in place, and how much of a scan it fills.
class ScanListPage : public QWidget
{
public:
    ScanListPage(const QString &gridName, const QString &amountName, ListRules rules);

    const FieldRows &rows() const { return m_rows; }
    void setRows(FieldRows rows);
    void setCellsEditable(bool editable) { m_cellsAreEditable = editable; }
    void setRules(ListRules rules) { m_rules = std::move(rules); } // for the next rows
    void setAllDevices(const QString &address);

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

    ListRules m_rules;
    FieldRows m_rows{1};
    bool m_cellsAreEditable = true;
    widgets::TableModel *m_model;
    QTableView *m_grid;
    QLineEdit *m_amount;
};

} // namespace engine::devices::smb
