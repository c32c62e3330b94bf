#pragma once

#include "utilities/statustray/core/trayresult.h"
#include "utilities/statustray/core/traysearch.h"

#include <QMainWindow>

class QLabel;
class QTableView;

namespace widgets {
class TableModel;
class TileGrid;
struct Tile;
} // namespace widgets

namespace statustray {

// The result of one tray, laid out as the tray is.
class TStatusTrayForm : public QMainWindow
{
    Q_OBJECT

public:
    TStatusTrayForm();

    void open(const QString &path);

private:
    void makeMenu();
    void openTray();
    void openBarcodeFile();
    void chooseFolder(QString TrayFolders::*folder, const QString &filter);
    void OpenScannedTray(const QString &barcode);
    bool load(const QString &path); // false: the tray that was there stays, and the operator knows why
    void ShowTray();
    widgets::Tile tileOf(int place) const;

    TrayFolders m_folders = readFolders();
    TrayResult m_tray;
    std::vector<int> m_places; // TrayResult::places()
    widgets::TableModel *m_info;
    QTableView *InfoGrid;
    QLabel *m_hint;
    widgets::TileGrid *Grid;
};

} // namespace statustray
