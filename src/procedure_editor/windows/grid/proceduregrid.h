#pragma once

#include "procedure_editor/windows/grid/gridmodel.h"
#include "procedure_editor/windows/grid/opencell.h"

#include <QTableView>

namespace editor {

// Shows a procedure and edits it cell by cell. A cell is marked or open. What is typed over a marked one
// takes the place of its value; over several, it goes into the one from which they were marked. A click opens
// only dialogs, a second one also lists, a double click or Enter texts too; moving through the grid opens
// nothing.
class ProcedureGrid : public QTableView
{
    Q_OBJECT

public:
    explicit ProcedureGrid(Procedure &procedure);

    CellPlace activeCell() const { return m_model->placeOf(currentIndex()); }
    QRect selectedBlock() const; // in columns and rows
    void mark(QRect block);      // and makes its first cell the active one
    void markOnly(QPoint cell) { mark({cell, QSize(1, 1)}); }

    void UpdateGrid();
    void applySettings();
    // False when a box tells that what was entered isn't taken. Its cell is marked again then.
    bool commitEditor() { return endEditing({}); }
    QList<int> fittedColumnWidths(); // for the texts of all rows, also those that were never shown

Q_SIGNALS:
    void activeCellChanged();
    void blockChanged();
    void updated();
    void tip(const QString &text);
    void entryRefused(const QString &text);

protected:
    void keyPressEvent(QKeyEvent *event) override;
    bool focusNextPrevChild(bool next) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void currentChanged(const QModelIndex &current, const QModelIndex &previous) override;
    void selectionChanged(const QItemSelection &selected, const QItemSelection &deselected) override;
    void scrollContentsBy(int dx, int dy) override;
    void updateGeometries() override;
    void resizeEvent(QResizeEvent *event) override;

private:
    enum class Click { None, Single, Double };

    void typeOver(QKeyEvent &first);
    bool hasEditor(CellPlace place) const;
    bool endEditing(QKeyCombination key);
    void widenColumns(int firstRow, int lastRow);
    void widenVisibleColumns();

    Procedure &m_procedure;
    GridModel *m_model;
    OpenCell *m_open;
    QPersistentModelIndex m_firstMarked; // from which the others were marked
    Click m_click = Click::None;         // until the button is let go
    bool m_isTypedInVain = false;        // over a cell that takes no keys
};

} // namespace editor
