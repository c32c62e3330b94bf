#pragma once

#include "viewer/core/grid/celltexts.h"

#include <QAbstractTableModel>

namespace viewer {

// A grid as a table. The rows' headers repeat column 0, so that a view can keep it in sight.
class GridModel : public QAbstractTableModel
{
    Q_OBJECT

public:
    using QAbstractTableModel::QAbstractTableModel;

    const GridPtr &grid() const { return m_grid; } // null without a file
    // True when it only adds rows, and the view keeps its selection and place.
    bool setGrid(GridPtr grid);
    bool foundNothing() const { return m_grid->complete && m_grid->rows.isEmpty(); }

    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;

private:
    void take(GridPtr grid);

    GridPtr m_grid;
    mutable std::optional<CellTexts> m_cells;
};

} // namespace viewer
