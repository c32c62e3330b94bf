#pragma once

#include "datamgmt/statistics/core/grid.h"

#include <QAbstractTableModel>

class QTableView;

namespace datamgmt {

// The titles and legends are its headers.
class GridModel : public QAbstractTableModel
{
public:
    GridModel();

    void show(GridPtr grid); // keeps what the user has selected, and his place

    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

private:
    QString text(int row, int column) const;

    GridPtr m_grid;
    int m_rows = 0, m_columns = 0; // without the headers
};

QTableView *gridView(const QString &name, GridModel *model);
void showGrid(QTableView &view, GridPtr grid); // with columns as wide as its numbers

} // namespace datamgmt
