#pragma once

#include <QTableWidget>

#include <functional>
#include <vector>

namespace widgets {

struct TileLine {
    QString text;
    int points = 0; // 0: the window's font
    bool bold = false;

    bool operator==(const TileLine &) const = default;
};

struct Tile {
    QColor ground = Qt::white;
    QColor ink = Qt::black;
    std::vector<TileLine> lines;

    bool operator==(const Tile &) const = default;
};

// Coloured tiles with a few lines of text each, such as one for every channel. Selected ones are framed.
class TileGrid : public QTableWidget
{
    Q_OBJECT

public:
    enum class Order { ByRows, ByColumns };

    TileGrid(const QString &name, int count, std::function<Tile(int index)> tile, Qt::Alignment alignment);

    // The current tile stays the current one.
    void arrange(int columns, int rows, Order order = Order::ByRows);
    void setCount(int count); // asks for all tiles
    // Without it the tiles share the grid's room.
    void setTileSize(QSize size);
    // Asks for the tiles again, and paints those that changed.
    void refresh();

    int currentTile() const; // -1: none
    void setCurrentTile(int index);
    std::vector<int> selectedTiles() const;
    const Tile &tile(int index) const { return m_tiles.at(index); }

    void keyboardSearch(const QString &) override {} // a scanner's keys must not move the selection

protected:
    // A click beside the tiles leaves the selected one.
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex &cell,
                                                         const QEvent *event) const override;

private:
    class Painter;

    int tileAt(const QModelIndex &cell) const;
    QModelIndex cellOf(int index) const;

    std::function<Tile(int)> m_source;
    std::vector<Tile> m_tiles;
    Qt::Alignment m_alignment;
    Order m_order = Order::ByRows;
};

} // namespace widgets
