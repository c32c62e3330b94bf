/*
 * Shows a tray as tiles with one number each, which can be changed at the current tile. m_numbers
 * holds them row by row, 0 standing for an empty tile, and setNumbers() keeps its size at columns
 * times rows. A double click or the Enter key sends opened().
 */
#include "formation/windows/setup/pages/numbergrid.h"

#include <QKeyEvent>

namespace formation {

using formats::TrayLayout;

NumberGrid::NumberGrid(const QString &name)
    : TileGrid(
        name, TrayLayout::maxSide * TrayLayout::maxSide,
        [this](int index) -> widgets::Tile {
            // Before the first setNumbers() the list may be shorter than the grid, so a missing
            // entry counts as 0.
            const quint16 number = size_t(index) < m_numbers.size() ? m_numbers[size_t(index)] : quint16(0);
            return number == 0 ? widgets::Tile{} : widgets::Tile{.lines = {{QString::number(number)}}};
        },
        Qt::AlignCenter)
{
    setTileSize({fontMetrics().horizontalAdvance("0000") + 8, fontMetrics().height() + 8});
    connect(this, &QTableWidget::cellDoubleClicked, this, &NumberGrid::opened);
}

void NumberGrid::resizeTray(int columns, int rows)
{
    // Copies by row and column since the index depends on the width: going from 3 to 4 columns,
    // the start of the second row moves from index 3 to 4. New tiles get 0. rowCount() and
    // columnCount() are still the old size here.
    std::vector<quint16> numbers(size_t(columns) * size_t(rows));
    for (int row = 0; row < std::min(rows, rowCount()); ++row) {
        for (int column = 0; column < std::min(columns, columnCount()); ++column)
            numbers[size_t(row * columns + column)] = m_numbers[size_t(row * columnCount() + column)];
    }
    setNumbers(columns, rows, numbers);
}

void NumberGrid::setNumbers(int columns, int rows, const std::vector<quint16> &numbers)
{
    m_numbers = numbers;
    // Fills a short list up with zeros and cuts off a long one.
    m_numbers.resize(size_t(columns) * size_t(rows));
    arrange(columns, rows);
    refresh();
    viewport()->update();
}

quint16 NumberGrid::currentNumber() const
{
    return currentTile() < 0 ? quint16(0) : m_numbers[size_t(currentTile())];
}

void NumberGrid::setCurrentNumber(quint16 number)
{
    if (currentTile() < 0)
        return;
    m_numbers[size_t(currentTile())] = number;
    refresh();
}

void NumberGrid::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        Q_EMIT opened();
    else
        TileGrid::keyPressEvent(event);
}

} // namespace formation
