/*
 * Handles mouse, keys and painting for a table of channels, while the subclass maps cells to
 * channels by channelAt and cellsOf. A left press stores a cell, moves stretch a block from it,
 * and the release turns the block into a list of channels for toggleBlock. Arrow keys move the
 * table's current cell first, and the model's current channel follows; in the other direction, the
 * model's currentChanged signal leads to showCurrent.
 */
#include "frontend/status/channels/channeltable.h"

#include "frontend/status/channels/channelmodel.h"
#include "frontend/status/channels/selection.h"

#include <QHeaderView>
#include <QMouseEvent>
#include <QPainter>

namespace frontend {

ChannelTable::ChannelTable(const QString &name, ChannelModel &channels) : m_channels(channels)
{
    setObjectName(name);
    setSelectionMode(NoSelection); // it would hide the states' colours
    setEditTriggers(NoEditTriggers);
    setTabKeyNavigation(false);
    setWordWrap(false);
    setMouseTracking(true);
    setHorizontalScrollMode(ScrollPerPixel);
    horizontalHeader()->setHighlightSections(false);
    verticalHeader()->hide();
    verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    verticalHeader()->setMinimumSectionSize(fontMetrics().height());
    verticalHeader()->setDefaultSectionSize(fontMetrics().height() * 5 / 4);
    connect(&channels, &ChannelModel::currentChanged, this, &ChannelTable::showCurrent);
}

std::optional<int> ChannelTable::channelOf(const QModelIndex &index) const
{
    const int channel = index.isValid() ? channelAt(index.row(), index.column()) : -1;
    return m_channels.has(channel) ? std::optional(channel) : std::nullopt;
}

void ChannelTable::showCurrent()
{
    // The cell stays if it already belongs to the current channel, which matters where a channel
    // has several cells.
    if (channelOf(currentIndex()) != m_channels.current())
        setCurrentIndex(cellsOf(m_channels.current()).topLeft());
    // The outline is painted over the cells by paintEvent, so both its old and its new place need
    // a repaint.
    viewport()->update();
}

// The table stays where it is, or the second half of a double click would fall on the cell below.
void ChannelTable::noteClicked(const QModelIndex &index)
{
    setAutoScroll(false);
    setCurrentIndex(index);
    setAutoScroll(true);
}

void ChannelTable::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Space && event->modifiers() == Qt::ControlModifier)
        return clickChannel(m_channels, m_channels.current());
    const QModelIndex before = currentIndex();
    QTableView::keyPressEvent(event);
    // If the key led to a cell without a channel, the current channel is set once more. The signal
    // that follows makes showCurrent move the cell back.
    if (currentIndex() != before)
        m_channels.setCurrent(channelOf(currentIndex()).value_or(m_channels.current()));
}

void ChannelTable::mousePressEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton)
        return;
    // A press beside the cells gives an invalid index, and then neither the moves nor the release
    // do anything.
    m_dragStart = m_dragEnd = indexAt(event->pos());
}

// Pulls the position into the rectangle from the first cell to the last, so that a drag beyond the
// edge still ends at the outermost cell.
QModelIndex ChannelTable::nearestCell(QPoint position) const
{
    const QRect all =
        placeOf({model()->index(0, 0), model()->index(model()->rowCount() - 1, model()->columnCount() - 1)});
    return indexAt(
        {qBound(all.left(), position.x(), all.right()), qBound(all.top(), position.y(), all.bottom())});
}

void ChannelTable::mouseMoveEvent(QMouseEvent *event)
{
    Q_EMIT mouseMoved();
    if (!m_dragStart.isValid() || !event->buttons().testFlag(Qt::LeftButton))
        return;
    if (const QModelIndex end = nearestCell(event->pos()); end.isValid() && m_dragEnd != end) {
        m_dragEnd = end;
        // Lets the drag reach cells that are out of view.
        scrollTo(end);
        viewport()->update();
    }
}

QItemSelectionRange ChannelTable::draggedBlock() const
{
    if (!m_dragStart.isValid() || !m_dragEnd.isValid())
        return {};
    // The braces matter: minmax of a list returns copies, while minmax of two arguments would
    // return references to the temporary row numbers. A drag from row 5 up to row 2 gives top 2
    // and bottom 5.
    const auto [top, bottom] = std::minmax({m_dragStart.row(), m_dragEnd.row()});
    const auto [left, right] = std::minmax({m_dragStart.column(), m_dragEnd.column()});
    return {model()->index(top, left), model()->index(bottom, right)};
}

void ChannelTable::mouseReleaseEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton)
        return;
    // The block is read before the drag is cleared, and the drag is cleared before any channel
    // changes its state.
    const QItemSelectionRange dragged = draggedBlock();
    m_dragStart = m_dragEnd = QModelIndex();
    viewport()->update();
    if (!dragged.isValid())
        return;
    std::vector<int> block;
    for (int column = dragged.left(); column <= dragged.right(); ++column) {
        for (int row = dragged.top(); row <= dragged.bottom(); ++row) {
            const int channel = channelAt(row, column);
            // Skips cells without a channel, and takes a channel with several cells once, as only
            // a number above the last one is added. In a grid of 16 rows, rows 2 to 3 of columns 0
            // to 1 give 2, 3, 18, 19.
            if (m_channels.has(channel) && (block.empty() || channel > block.back()))
                block.push_back(channel);
        }
    }
    // The clicked cell becomes current first, so that showCurrent, called through toggleBlock,
    // finds the right channel there and doesn't scroll.
    if (block.size() == 1)
        noteClicked(dragged.topLeft());
    toggleBlock(m_channels, block);
}

// The second press of a double click comes here and not to mousePressEvent. No drag starts, so its
// release toggles nothing; the first click has already toggled the channel once.
void ChannelTable::mouseDoubleClickEvent(QMouseEvent *event)
{
    if (const auto channel = channelOf(indexAt(event->pos())); channel && event->button() == Qt::LeftButton)
        Q_EMIT channelDoubleClicked(*channel);
}

// The menu's commands act on the current channel: it must be the one that the mouse points at.
void ChannelTable::contextMenuEvent(QContextMenuEvent *event)
{
    const QModelIndex index = indexAt(event->pos());
    // A menu asked for by key keeps the current channel, wherever the mouse is.
    if (const auto channel = channelOf(index); channel && event->reason() == QContextMenuEvent::Mouse) {
        noteClicked(index);
        m_channels.setCurrent(*channel);
    }
    Q_EMIT menuRequested();
}

QRect ChannelTable::placeOf(const QItemSelectionRange &cells) const
{
    return visualRect(cells.topLeft()) | visualRect(cells.bottomRight());
}

void ChannelTable::paintEvent(QPaintEvent *event)
{
    QTableView::paintEvent(event);
    QPainter painter(viewport());
    // Start and end are equal without a drag and during a plain click, so the veil appears only
    // from the second cell on.
    if (m_dragStart != m_dragEnd) {
        QColor veil = palette().color(QPalette::Highlight);
        veil.setAlphaF(0.3F);
        painter.fillRect(placeOf(draggedBlock()), veil);
    }
    painter.setPen(QPen(QColor(outlineColor), 2, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
    // The pen is 2 wide; moved inwards by 1, the line stays within the cells.
    painter.drawRect(placeOf(cellsOf(m_channels.current())).adjusted(1, 1, -1, -1));
}

} // namespace frontend
