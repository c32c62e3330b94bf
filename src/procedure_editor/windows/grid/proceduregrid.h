#pragma once

#include "procedure_editor/windows/grid/gridmodel.h"

#include <QTableView>

class QComboBox;
class QLineEdit;

namespace editor {

// Shows a procedure and edits it cell by cell. A click, Enter, F2 or a typed character opens the list, the
// text box or the dialog of a cell; moving through the grid opens nothing.
class ProcedureGrid : public QTableView
{
    Q_OBJECT

public:
    explicit ProcedureGrid(Procedure &procedure);

    CellPlace activeCell() const { return m_model->placeOf(currentIndex()); }
    QRect selectedBlock() const; // in columns and rows
    void markOnly(QPoint cell);  // and makes it the active one

    void UpdateGrid();
    void applySettings();
    void commitEditor() { endEditing(0); }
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
    void currentChanged(const QModelIndex &current, const QModelIndex &previous) override;
    void selectionChanged(const QItemSelection &selected, const QItemSelection &deselected) override;
    void scrollContentsBy(int dx, int dy) override;
    void updateGeometries() override;
    void resizeEvent(QResizeEvent *event) override;

private:
    void editActiveCell(bool mayType);
    void showList();
    void showEditor(QWidget *editor);
    void placeEditor();
    void endEditing(int key);
    void store(QWidget *editor);
    void widenColumns(int firstRow, int lastRow);
    void widenVisibleColumns();

    Procedure &m_procedure;
    GridModel *m_model;
    QComboBox *m_list;
    QLineEdit *m_text;
    QWidget *m_editor = nullptr; // one of these two, while a cell is edited
    CellPlace m_edited;
    QString m_existingValue;
    bool m_clickedActiveCell = false;
};

} // namespace editor
