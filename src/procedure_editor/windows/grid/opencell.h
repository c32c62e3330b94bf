#pragma once

#include "procedure_editor/core/steps/procedure.h"
#include "procedure_editor/editing/celleditor.h"

#include <QKeyEvent>

class QAbstractItemView;
class QLineEdit;

namespace editor {

class GridModel;
class ListEditor;

// The cell of the grid that is being edited: by a list or a text that lies over it, or in its dialog.
class OpenCell final : public QObject
{
    Q_OBJECT

public:
    enum Way {
        Clicked, // a list only shows its arrow, and a text stays closed
        Whole,   // all of the text is marked
        GoingOn, // the cursor stands behind the text
    };

    OpenCell(Procedure &procedure, const GridModel &model, QAbstractItemView &grid);

    void open(CellPlace place, Way way);
    void typeOver(CellPlace place, QKeyEvent &first);
    // Stores what was entered, unless that is dropped. False when a box tells why it wasn't taken.
    bool close(bool isDropped = false);

    CellPlace place() const { return m_place; } // of what is open, or was last
    bool hasArrowAt(CellPlace place) const;
    void showNames();
    void follow(); // where the grid shows the cell now
    int lineHeight() const;

Q_SIGNALS:
    void left(QKeyCombination key); // none when something else ends the editing
    void stored();
    void refused(const QString &text);
    void tip(const QString &text);

private:
    void showList();
    void showText();
    void lay(QWidget *editor);
    void runDialog(CellEditor editor);
    bool store(const QWidget *editor);

    Procedure &m_procedure;
    const GridModel &m_model;
    QAbstractItemView &m_grid;
    ListEditor *m_list;
    QLineEdit *m_text;
    QWidget *m_editor = nullptr; // one of these two, while it lies over the cell
    CellPlace m_place;
    QString m_existingValue;
};

} // namespace editor
