/*
 * Shows a list of tiles in the cells of a table widget without giving the table any items.
 * refresh() pulls the tiles from the caller's function into m_tiles, and the delegate paints from
 * that copy, so painting doesn't call the function. tileAt() and cellOf() convert between cells
 * and tile numbers by the current order and table size, which arrange() sets. Cells beyond the
 * last tile have the number -1.
 */
#include "widgets/views/tilegrid.h"

#include <QHeaderView>
#include <QPainter>
#include <QStyledItemDelegate>

namespace widgets {

class TileGrid::Painter final : public QStyledItemDelegate
{
public:
    explicit Painter(TileGrid &grid) : QStyledItemDelegate(&grid), m_grid(grid) {}

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &cell) const override
    {
        constexpr int margin = 4, frameWidth = 2;
        const int index = m_grid.tileAt(cell);
        // Cells left over after the last tile get a default tile: its ground and no text.
        const Tile tile = index < 0 ? Tile() : m_grid.tile(index);
        painter->save();
        painter->setClipRect(option.rect);
        painter->fillRect(option.rect, tile.ground);
        painter->setPen(tile.ink);
        QRect room = option.rect.adjusted(margin, margin, -margin, 0);
        for (const TileLine &line : tile.lines) {
            QFont font = option.font;
            if (line.points > 0)
                font.setPointSize(line.points);
            font.setBold(line.bold);
            painter->setFont(font);
            const QFontMetrics metrics(font);
            painter->drawText(room, int(m_grid.m_alignment | Qt::AlignTop),
                              metrics.elidedText(line.text, Qt::ElideMiddle, room.width()));
            room.setTop(room.top() + metrics.height());
        }
        if (index >= 0 && option.state.testFlag(QStyle::State_Selected)) {
            painter->setPen(QPen(Qt::blue, frameWidth, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
            // The pen is centred on the rectangle's edge, so moving that in by 1 keeps the frame
            // of width 2 inside the clipped cell.
            painter->drawRect(option.rect.adjusted(1, 1, -1, -1));
        }
        painter->restore();
    }

private:
    const TileGrid &m_grid;
};

// Tiles start blank and the table without cells, until refresh() or setCount() fills the former
// and arrange() makes the latter.
TileGrid::TileGrid(const QString &name, int count, std::function<Tile(int)> tile, Qt::Alignment alignment)
    : m_source(std::move(tile)), m_tiles(count), m_alignment(alignment)
{
    setObjectName(name);
    setItemDelegate(new Painter(*this));
    setEditTriggers(NoEditTriggers);
    setSelectionMode(SingleSelection);
    setTabKeyNavigation(false);
    for (QHeaderView *header : {horizontalHeader(), verticalHeader()}) {
        header->hide();
        header->setSectionResizeMode(QHeaderView::Stretch);
    }
}

void TileGrid::arrange(int columns, int rows, Order order)
{
    if (columns == columnCount() && rows == rowCount() && order == m_order)
        return;
    // Read before the order and size change, because tileAt() computes with both. Tile 5 is at row
    // 1, column 1 with 4 columns by rows, and at row 1, column 2 with 3.
    const int current = currentTile();
    m_order = order;
    setColumnCount(columns);
    setRowCount(rows);
    // Where no tile was current, -1 becomes 0 and the first one is selected. A selection of
    // several shrinks to this one.
    setCurrentTile(std::max(current, 0));
    viewport()->update();
}

void TileGrid::setCount(int count)
{
    m_tiles.assign(size_t(count), {});
    refresh();
    // refresh() skips a tile that equals the blank one just assigned, and doesn't reach cells that
    // lost their tile, so everything is painted again.
    viewport()->update();
}

void TileGrid::setTileSize(QSize size)
{
    for (const auto &[header, length] :
         {std::pair(horizontalHeader(), size.width()), {verticalHeader(), size.height()}}) {
        header->setSectionResizeMode(QHeaderView::Fixed);
        header->setDefaultSectionSize(length);
        for (int section = 0; section < header->count(); ++section)
            header->resizeSection(section, length); // newer headers leave those that were stretched
    }
}

void TileGrid::refresh()
{
    for (int index = 0; index < std::ssize(m_tiles); ++index) {
        if (Tile fresh = m_source(index); fresh != m_tiles[index]) {
            m_tiles[index] = std::move(fresh);
            update(cellOf(index));
        }
    }
}

int TileGrid::currentTile() const
{
    return tileAt(currentIndex());
}

void TileGrid::setCurrentTile(int index)
{
    selectionModel()->setCurrentIndex(cellOf(index), QItemSelectionModel::ClearAndSelect);
}

std::vector<int> TileGrid::selectedTiles() const
{
    std::vector<int> tiles;
    for (const QModelIndex &cell : selectedIndexes()) {
        if (const int index = tileAt(cell); index >= 0)
            tiles.push_back(index);
    }
    return tiles;
}

QItemSelectionModel::SelectionFlags TileGrid::selectionCommand(const QModelIndex &cell,
                                                               const QEvent *event) const
{
    return cell.isValid() || selectionMode() != SingleSelection ? QTableWidget::selectionCommand(cell, event)
                                                                : QItemSelectionModel::NoUpdate;
}

int TileGrid::tileAt(const QModelIndex &cell) const
{
    // With 3 rows and 4 columns, row 1, column 2 is tile 1 * 4 + 2 = 6 by rows, and 2 * 3 + 1 = 7
    // by columns.
    const int index = m_order == Order::ByRows ? cell.row() * columnCount() + cell.column()
                                               : cell.column() * rowCount() + cell.row();
    // An invalid cell has row and column -1, and its negative number would pass the size test
    // alone.
    return cell.isValid() && index < std::ssize(m_tiles) ? index : -1;
}

QModelIndex TileGrid::cellOf(int index) const
{
    // The table has no cells before arrange(), and the divisions below would be by zero.
    if (rowCount() == 0 || columnCount() == 0)
        return {};
    return m_order == Order::ByRows ? model()->index(index / columnCount(), index % columnCount())
                                    : model()->index(index % rowCount(), index / rowCount());
}

} // namespace widgets
