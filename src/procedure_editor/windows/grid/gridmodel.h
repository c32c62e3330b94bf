#pragma once

#include "procedure_editor/core/steps/procedure.h"
#include "procedure_editor/editing/gridlayout.h"

#include <QAbstractTableModel>

namespace editor {

// Holds no texts: a cell is made from its step when it is asked for. Nothing is changed through it.
class GridModel : public QAbstractTableModel
{
public:
    explicit GridModel(const Procedure &procedure, QObject *parent = nullptr);

    void UpdateGrid(); // after any change of the steps, their marks or the settings

    CellPlace placeOf(const QModelIndex &index) const;
    QModelIndex indexOf(CellPlace place) const;
    const GridLayout &layout() const { return m_layout; }

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : m_rows; }
    int columnCount(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;

private:
    void moveMarks(const GridLayout &before);

    const Procedure &m_procedure;
    GridLayout m_layout;
    std::vector<int> m_loopLevels;
    int m_rows = 0;
};

} // namespace editor
