#pragma once

#include "viewer/windows/grid/gridmodel.h"
#include "viewer/windows/grid/rowfollower.h"

#include <map>

class QLabel;

namespace viewer {

// The table of the main window. Its first column, and those whose width nobody has chosen, are as wide as
// their texts need in this font.
class RecordGrid : public QWidget
{
    Q_OBJECT

public:
    RecordGrid();

    const GridPtr &grid() const { return m_model->grid(); }
    // Without `keepsPlace` another edition starts at its first row.
    void setGrid(GridPtr grid, bool keepsPlace);
    void forgetDraggedWidths() { m_dragged.clear(); }

    QTableView &view() const { return *VDataStringGrid; }
    std::optional<qsizetype> selectedRow() const;
    void jumpTo(qsizetype row) { m_follower->jumpTo(int(row)); }

Q_SIGNALS:
    void columnDragged(const viewer::GridColumn &column, int width);

private:
    int neededWidth(int column) const;
    void fitColumns(bool onlyWiden);
    void noteDrag(int column, int width);

    GridModel *m_model;
    QTableView *VDataStringGrid;
    RowFollower *m_follower;
    QLabel *m_firstHeading;
    std::map<std::pair<int, int>, int> m_dragged;
    bool m_fitting = false;
};

} // namespace viewer
