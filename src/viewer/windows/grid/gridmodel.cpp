/*
 * Presents a grid of records to a table view, fetching cells on demand through m_cells. Column 0
 * also supplies the vertical headers, and an empty result is shown as a single row with a message.
 * setGrid() swaps in a new grid and tells the view either that rows were added or that everything
 * changed.
 */
#include "viewer/windows/grid/gridmodel.h"

#include "viewer/core/columns/catalogue.h"

#include <QColor>

namespace viewer {
namespace {

// Column 0 serves as the rows' headers, so the message goes beside it.
constexpr int noRecordsColumn = 1;
constexpr QColor silver(192, 192, 192);

// Many headings don't tell it.
QString headingWithUnit(const GridColumn &column)
{
    const std::span<const Unit> units = kindOf(column.entry).units;
    const QString suffix =
        column.unit >= 0 && column.unit < std::ssize(units) ? units[column.unit].suffix : "";
    // A unit outside the list gives an empty suffix, which every heading ends with, so the heading
    // stays as it is.
    return column.heading.endsWith(suffix) ? column.heading : column.heading + suffix;
}

} // namespace

bool GridModel::setGrid(GridPtr grid)
{
    // Growth needs rows already there: an empty grid shows its message as one row, which must be
    // replaced, not added to. True tells the caller that no reset took place.
    const bool grows = m_grid && grid && !m_grid->rows.isEmpty() && grid->edition == m_grid->edition
                       && grid->columns == m_grid->columns;
    if (!grows) {
        beginResetModel();
        take(std::move(grid));
        endResetModel();
    } else if (grid->rows.size() > rowCount()) {
        // rowCount() still answers for the old grid here. Going from 100 to 150 rows announces 100
        // to 149, and the swap must fall between begin and end.
        beginInsertRows({}, rowCount(), int(grid->rows.size()) - 1);
        take(std::move(grid));
        endInsertRows();
    } else {
        take(std::move(grid));
    }
    return grows;
}

void GridModel::take(GridPtr grid)
{
    // The cells were built on the old grid, so they go before it is released.
    m_cells.reset();
    m_grid = std::move(grid);
    if (m_grid)
        m_cells.emplace(m_grid);
}

int GridModel::rowCount(const QModelIndex &parent) const
{
    return parent.isValid() || !m_grid ? 0 : foundNothing() ? 1 : int(m_grid->rows.size());
}

// A lone column stands in the rows' headers, and needs an empty one beside it.
int GridModel::columnCount(const QModelIndex &parent) const
{
    return parent.isValid() || !m_grid ? 0 : std::max(int(m_grid->columns.size()), noRecordsColumn + 1);
}

QVariant GridModel::data(const QModelIndex &index, int role) const
{
    if (!index.isValid())
        return {};
    if (foundNothing())
        return role == Qt::DisplayRole && index.column() == noRecordsColumn ? "No Records Found.."
                                                                            : QVariant();
    // The filler beside a lone column has no entry in the grid's columns, so it must stop here.
    if (index.column() >= std::ssize(m_grid->columns))
        return {};
    switch (role) {
    case Qt::DisplayRole:
        return m_cells->at(index.row(), index.column());
    case Qt::ToolTipRole:
        return m_grid->hintAt(index.row(), index.column());
    case Qt::BackgroundRole:
        return m_grid->isFlagged(index.row()) ? silver : QVariant();
    case Qt::ForegroundRole:
        // Flagged rows get a silver ground, so their text is set to black whatever the palette
        // says.
        return m_grid->isFlagged(index.row()) ? QColor(Qt::black) : QVariant();
    default:
        return {};
    }
}

QVariant GridModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    // Row headers repeat column 0 for text and hint. A section out of range makes an invalid
    // index, for which data() gives nothing.
    if (orientation == Qt::Vertical)
        return role == Qt::DisplayRole || role == Qt::ToolTipRole ? data(index(section, 0), role)
                                                                  : QVariant();
    if (!m_grid || section < 0 || section >= std::ssize(m_grid->columns))
        return {};
    const GridColumn &column = m_grid->columns[section];
    return role == Qt::DisplayRole   ? column.heading
           : role == Qt::ToolTipRole ? headingWithUnit(column)
                                     : QVariant();
}

} // namespace viewer
