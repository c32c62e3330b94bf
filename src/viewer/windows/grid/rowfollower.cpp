/*
 * Ties a table's current row to its vertical scroll bar in both directions. A scroll action lets
 * follow() move the selection, while a row change without a mouse button held lets reveal() scroll
 * to it. The flag m_moving breaks the circle: while setCurrent() runs, reveal() does nothing.
 */
#include "viewer/windows/grid/rowfollower.h"

#include <QGuiApplication>
#include <QKeyEvent>
#include <QScopedValueRollback>
#include <QScrollBar>

namespace viewer {
namespace {

constexpr int rowsAbove = 10;

} // namespace

RowFollower::RowFollower(QTableView *view) : QObject(view), m_view(view)
{
    view->setSelectionBehavior(QAbstractItemView::SelectRows);
    // Makes the scroll bar count in rows, so that its value can be used as the number of the top
    // row.
    view->setVerticalScrollMode(QAbstractItemView::ScrollPerItem);
    view->setAutoScroll(false);
    view->installEventFilter(this);
    // Not valueChanged: a window that grows moves the top row too.
    connect(view->verticalScrollBar(), &QScrollBar::actionTriggered, this,
            [this] { follow(m_view->verticalScrollBar()->sliderPosition()); });
    // A click leaves the table where it is, or its second half would fall on the record below.
    connect(view->selectionModel(), &QItemSelectionModel::currentRowChanged, this,
            [this](const QModelIndex &current) {
                if (QGuiApplication::mouseButtons() == Qt::NoButton)
                    reveal(current);
            });
}

int RowFollower::topRow() const
{
    return m_view->verticalScrollBar()->value();
}

void RowFollower::select(int row, int topRow)
{
    setCurrent(row);
    reveal(m_view->currentIndex()); // also brings the scroll bar up to date with new rows
    m_view->verticalScrollBar()->setValue(topRow);
}

void RowFollower::jumpTo(int row)
{
    // Near the start the top is negative, as -6 for row 4, and the scroll bar limits it to its
    // minimum.
    select(row, row - rowsAbove);
    reveal(m_view->currentIndex()); // in a low window
}

void RowFollower::follow(int top)
{
    const int row = selectedRow();
    // The bar has announced its new position but not applied it, so topRow() is still the old one.
    // Scrolling from 40 to 60 with row 50 selected selects 70; back up to 59 selects 69. Going up,
    // the first ten rows keep the selection.
    if (top > topRow() ? row < top : top < topRow() && row >= rowsAbove && row > top)
        setCurrent(top + rowsAbove);
}

void RowFollower::setCurrent(int row)
{
    const QScopedValueRollback moving(m_moving, true);
    const QAbstractItemModel &model = *m_view->model();
    // Column 1 is used because column 0 may be hidden, as in RecordGrid.
    m_view->selectionModel()->setCurrentIndex(model.index(std::min(row, model.rowCount() - 1), 1),
                                              QItemSelectionModel::ClearAndSelect
                                                  | QItemSelectionModel::Rows);
}

void RowFollower::reveal(const QModelIndex &current)
{
    if (m_moving)
        return;
    const int left = m_view->horizontalScrollBar()->value();
    m_view->doItemsLayout();
    m_view->scrollTo(current);
    // scrollTo may also have moved the table sideways, to show the current cell.
    m_view->horizontalScrollBar()->setValue(left);
}

bool RowFollower::eventFilter(QObject *, QEvent *event)
{
    if (event->type() != QEvent::KeyPress)
        return false;
    switch (const int key = static_cast<QKeyEvent *>(event)->key()) {
    case Qt::Key_Left:
    case Qt::Key_Right:
        m_view->horizontalScrollBar()->triggerAction(key == Qt::Key_Left ? QScrollBar::SliderSingleStepSub
                                                                         : QScrollBar::SliderSingleStepAdd);
        // True keeps the key from the view, which would otherwise move the current cell.
        return true;
    case Qt::Key_Home:
    case Qt::Key_End:
        jumpTo(key == Qt::Key_Home ? 0 : m_view->model()->rowCount() - 1);
        return true;
    default:
        return false;
    }
}

} // namespace viewer
