/*
 * Presents a StatisticsGrid to a Qt table view, with row 0 and column 0 of the grid split off as
 * the view's headers, so that cell (r, c) of the model is cell (r + 1, c + 1) of the grid.
 * showGrid measures the texts, sets the widths of columns and legends and hands the grid to the
 * model. The model then announces the change in size and after it the new contents. showGrid casts
 * the view's model without a check, so it needs a view made with a GridModel.
 */
#include "datamgmt/statistics/frame/gridmodel.h"

#include "widgets/views/table.h"

namespace datamgmt {

constexpr int leastLegendWidth = 160;

GridModel::GridModel() : m_grid(std::make_shared<StatisticsGrid>()) {}

// Rows and columns come and go at the end, so that a refresh moves nothing.
void GridModel::show(GridPtr grid)
{
    const int rows = rowCount(), columns = columnCount();
    const int newRows = grid->rowCount() - 1, newColumns = grid->columnCount() - 1;
    // Going from 10 rows to 7 announces rows 7 to 9 as removed; going from 7 to 10 announces the
    // same three as inserted. Qt wants the count to change between the begin and end calls, which
    // is why m_rows is a field of its own and isn't read from the grid.
    if (newRows < rows)
        beginRemoveRows({}, newRows, rows - 1);
    if (newRows > rows)
        beginInsertRows({}, rows, newRows - 1);
    m_rows = newRows;
    if (newRows < rows)
        endRemoveRows();
    if (newRows > rows)
        endInsertRows();
    if (newColumns < columns)
        beginRemoveColumns({}, newColumns, columns - 1);
    if (newColumns > columns)
        beginInsertColumns({}, columns, newColumns - 1);
    m_columns = newColumns;
    // The grid is replaced after the change of rows has ended, but before the change of columns
    // does. A view that reacts to endInsertRows still reads the old grid.
    m_grid = std::move(grid);
    if (newColumns < columns)
        endRemoveColumns();
    if (newColumns > columns)
        endInsertColumns();
    // Inserting or removing says nothing about the cells that stay, so they are reported as
    // changed here. An empty grid has no corner cells to name.
    if (newRows > 0 && newColumns > 0)
        Q_EMIT dataChanged(index(0, 0), index(newRows - 1, newColumns - 1));
    if (newRows > 0)
        Q_EMIT headerDataChanged(Qt::Vertical, 0, newRows - 1);
    if (newColumns > 0)
        Q_EMIT headerDataChanged(Qt::Horizontal, 0, newColumns - 1);
}

int GridModel::rowCount(const QModelIndex &parent) const
{
    return parent.isValid() ? 0 : m_rows;
}

int GridModel::columnCount(const QModelIndex &parent) const
{
    return parent.isValid() ? 0 : m_columns;
}

// While rows and columns come and go, the view may ask for one that the grid doesn't have.
QString GridModel::text(int row, int column) const
{
    return row < m_grid->rowCount() && column < m_grid->columnCount() ? m_grid->text(row, column) : QString();
}

QVariant GridModel::data(const QModelIndex &index, int role) const
{
    if (role == Qt::DisplayRole)
        return text(index.row() + 1, index.column() + 1);
    return role == Qt::TextAlignmentRole ? QVariant(Qt::AlignRight | Qt::AlignVCenter) : QVariant();
}

QVariant GridModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    const bool isTitle = orientation == Qt::Horizontal;
    if (role == Qt::DisplayRole)
        return isTitle ? text(0, section + 1) : text(section + 1, 0);
    if (role == Qt::TextAlignmentRole)
        return int((isTitle ? Qt::AlignRight : Qt::AlignLeft) | Qt::AlignVCenter);
    if (role == Qt::FontRole) {
        QFont font;
        font.setBold(isTitle || (section + 1 < m_grid->rowCount() && m_grid->isHeading(section + 1)));
        return font;
    }
    return {};
}

QTableView *gridView(const QString &name, GridModel *model)
{
    QTableView *view = widgets::tableView(name, model);
    view->setSelectionMode(QAbstractItemView::ContiguousSelection);
    view->horizontalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    QHeaderView *legends = view->verticalHeader();
    legends->show();
    legends->setHighlightSections(false);
    legends->setMinimumWidth(leastLegendWidth);
    return view;
}

void showGrid(QTableView &view, GridPtr grid)
{
    QFont bold = view.font();
    bold.setBold(true);
    const QFontMetrics metrics(bold);
    const int padding = metrics.horizontalAdvance("00");
    QString widest = grid->widestNumber();
    // Texts are compared by their number of characters, and only the winner is measured in pixels,
    // in the bold font of the titles.
    for (int column = 1; column < grid->columnCount(); ++column) {
        if (const QString title = grid->text(0, column); title.size() > widest.size())
            widest = title;
    }
    // By itself the view looks at the first and last legends only.
    int legends = 0;
    for (int row = 1; row < grid->rowCount(); ++row)
        legends = std::max(legends, metrics.horizontalAdvance(grid->text(row, 0)));
    view.horizontalHeader()->setDefaultSectionSize(metrics.horizontalAdvance(widest) + padding);
    view.verticalHeader()->setMinimumWidth(std::max(leastLegendWidth, legends + padding));
    static_cast<GridModel *>(view.model())->show(std::move(grid));
}

} // namespace datamgmt
