#pragma once

#include "frontend/start/archive/lastrecords.h"
#include "widgets/windows/dialog.h"

class QCheckBox;
class QTableView;

namespace frontend::start {

// Lets the operator choose the record from which an archived test goes on.
class DispRecordsForm : public widgets::Dialog
{
public:
    DispRecordsForm(std::vector<ListedRecord> records, QWidget *parent);

    int SelectedRecord() const; // 0: none
    bool AddShelfTime() const;

private:
    std::vector<ListedRecord> m_records;
    QTableView *Grid;
    QCheckBox *ShelfTimeCheck;
};

} // namespace frontend::start
