#pragma once

#include "labels/trayloader/core/cellloading.h"
#include "widgets/windows/dialog.h"

class QLineEdit;

namespace widgets {
class TileGrid;
struct Tile;
} // namespace widgets

namespace trayloader {

// The tray under the scanner. No key reaches a field or presses a button here.
class TLoadCellsForm : public widgets::Dialog
{
    Q_OBJECT

public:
    TLoadCellsForm(const SystemSettings &settings, TrayPlaces places, QWidget *parent);

    void reject() override; // asks for a tray that is not stored

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    widgets::Tile tileOf(int place) const;
    void processScan(const QString &text);
    void noteLost(const QString &code);
    void tellLost();
    void refresh();
    void showCell();

    CellLoading m_loading;
    QStringList m_scans; // the first one is being processed
    QStringList m_lost;  // while a question was open
    QLineEdit *LoadedTrayEdit, *CommandEdit, *ScanEdit;
    widgets::TileGrid *TrayGrid;
};

} // namespace trayloader
