#pragma once

#include "formation/core/cellreading.h"
#include "formation/windows/common/celldetailform.h"
#include "formation/windows/common/shell.h"
#include "formation/windows/detail/cellgrid.h"
#include "widgets/windows/dialog.h"

class QMenu;

namespace formation {

// "Detail": one tray location cell by cell, with the commands for it and for its cells.
class TDetailForm : public widgets::Dialog
{
    Q_OBJECT

public:
    TDetailForm(Shell &shell, TrayPlace place, const TrayData &tray, QWidget *parent);

private:
    QWidget *makeStatus();
    QWidget *makeChoices();
    QWidget *makeCommands();

    void showTray(TrayPlace place, const TrayData &tray);
    void step(int direction); // to the next tray location
    void update();
    CellGrid::Look lookOf(const TrayCell &cell) const;
    CellReadings readingsOf(int channel) const;
    const Cell &cellOf(int channel) const;

    void commandCell(const std::function<void(const TrayCell &)> &carryOut); // nothing without a cell
    void showCell(int channel);
    void clearFaults();
    void openDataFile(int channel);

    Shell &m_shell;
    TrayPlace m_place;
    std::vector<CellReading> m_readings; // by the cell's number within the tray
    CellGrid *DetailGrid;
    QMenu *m_popup;
    QComboBox *ShowComboBox, *ColorComboBox;
    QLineEdit *TrayStatusEdit, *LockStatusEdit, *FileNameEdit, *ProcedureEdit;
    std::unique_ptr<TCellDetailForm> m_cellWindow;
};

// Tells the operator when the tray's layout can't be read.
void showDetail(Shell &shell, QWidget *parent, TrayPlace place);

} // namespace formation
