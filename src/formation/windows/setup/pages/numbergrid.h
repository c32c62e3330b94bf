#pragma once

#include "formats/formation/traylayout.h"
#include "widgets/views/tilegrid.h"

namespace formation {

// The cell positions of a tray: each holds a number or, as 0, nothing. Columns and rows count from 0 here.
class NumberGrid : public widgets::TileGrid
{
    Q_OBJECT

public:
    explicit NumberGrid(const QString &name);

    // Numbers that still have a place stay there.
    void resizeTray(int columns, int rows);
    void setNumbers(int columns, int rows, const std::vector<quint16> &numbers);
    const std::vector<quint16> &numbers() const { return m_numbers; } // row by row

    quint16 currentNumber() const;
    void setCurrentNumber(quint16 number);
    bool has(int number) const { return std::ranges::find(m_numbers, number) != m_numbers.end(); }
    int highestNumber() const { return m_numbers.empty() ? 0 : std::ranges::max(m_numbers); }

Q_SIGNALS:
    void opened(); // the current cell, by a double click or Enter

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    std::vector<quint16> m_numbers;
};

} // namespace formation
