#pragma once

#include "formation/core/traycells.h"
#include "widgets/views/tilegrid.h"

class QLineEdit;

namespace formation {

// The cells of one tray location as they sit in the tray: each with one of its numbers, and a line under it.
class CellGrid : public widgets::TileGrid
{
    Q_OBJECT

public:
    struct Look {
        QColor color;
        QString text;
    };
    // The tiles have room for `widest`.
    CellGrid(const QString &name, const QString &widest, std::function<Look(const TrayCell &)> look);

    enum Numbers { Absolute, Relative, Scramble };
    Numbers numbers() const { return m_numbers; }
    void setNumbers(Numbers numbers) { m_numbers = numbers; } // before numberChoice()

    void showTray(const TrayData &tray);
    const TrayData &tray() const { return m_tray; }

    const TrayCell *currentCell() const; // null where no cell sits
    void setCurrentCell(int channel);    // by its number within the tray
    std::vector<TrayCell> selectedCells() const;

    // "Tray location", its layout, and whether its cells take several channels each.
    QWidget *description();
    QWidget *numberChoice();

private:
    qint64 numberOf(const TrayCell &cell) const;

    TrayData m_tray;
    Numbers m_numbers = Scramble;
    QLineEdit *TrayNoEdit = nullptr, *TrayLayoutEdit = nullptr, *CombinedEdit = nullptr;
};

} // namespace formation
