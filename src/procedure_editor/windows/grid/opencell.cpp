/*
 * Edits one cell of the grid, in a list or a line of text laid over it, or in a dialog. open() and
 * typeOver() note the place and pick the editor; showList() and showText() fill it and keep the
 * value it starts with. close() takes it away and has store() compare the entry with that value.
 * Both editors are made once and reused, so m_editor tells which of them is open, if any.
 */
#include "procedure_editor/windows/grid/opencell.h"

#include "platform/messages.h"
#include "procedure_editor/core/vocabulary/names.h"
#include "procedure_editor/dialogs/celldialogs.h"
#include "procedure_editor/editing/entries.h"
#include "procedure_editor/windows/grid/firstkeys.h"
#include "procedure_editor/windows/grid/gridmodel.h"
#include "procedure_editor/windows/grid/incell.h"

#include <QAbstractItemView>

namespace editor {
OpenCell::OpenCell(Procedure &procedure, const GridModel &model, QAbstractItemView &grid)
    : QObject(&grid),
      m_procedure(procedure),
      m_model(model),
      m_grid(grid),
      m_list(new ListEditor(grid.viewport(), [this](QKeyCombination key) { Q_EMIT left(key); })),
      m_text(new TextEditor(grid.viewport(), [this](QKeyCombination key) { Q_EMIT left(key); }))
{
    // Filling a closed list changes its text too, but gives no tip: lay() sets m_editor only
    // afterwards.
    connect(m_list, &QComboBox::currentTextChanged, this, [this](const QString &name) {
        if (!m_editor || m_place.column != Column::Type)
            return;
        const QString explanation = stepTypeTip(StepTypeIndex(name));
        Q_EMIT tip(explanation.isEmpty() ? name : explanation); // or the line would explain the last match
    });
}

void OpenCell::open(CellPlace place, Way way)
{
    // If this returns true, the cell is done: no editor opens, and m_place still names the cell
    // before.
    if (storeOnlyChoice(m_procedure, place))
        return Q_EMIT stored();
    m_place = place;
    const CellEditor editor = editorFor(m_procedure.StepInfo, place);
    if (editor == CellEditor::List) {
        showList();
        if (way != Clicked)
            m_list->showPopup();
    } else if (editor == CellEditor::Typing) {
        if (way != Clicked)
            showText();
        // showText() has marked everything; this drops the marking and puts the cursor behind the
        // last character.
        if (way == GoingOn)
            m_text->end(false);
    } else if (editor != CellEditor::None) {
        runDialog(editor);
    }
}

void OpenCell::typeOver(CellPlace place, QKeyEvent &first)
{
    m_place = place;
    const CellEditor editor = editorFor(m_procedure.StepInfo, place);
    if (editor != CellEditor::List && editor != CellEditor::Typing) {
        // Lives until runDialog() has returned, so for as long as the dialog is open.
        const FirstKeys keys(first, m_grid);
        return runDialog(editor);
    }
    if (editor == CellEditor::List)
        showList();
    else
        showText();
    // Goes straight to the editor, since the grid got this key. In a text all is marked by now, so
    // the character replaces the old value, while m_existingValue still holds it for store().
    QCoreApplication::sendEvent(m_editor, &first);
}

bool OpenCell::close(bool isDropped)
{
    if (m_editor == m_list && !isDropped && !m_list->mayBeTaken()) {
        m_list->setFocus();
        return false;
    }
    // Cleared before the focus moves: a close() called meanwhile finds nothing open and returns
    // true.
    QWidget *editor = std::exchange(m_editor, nullptr);
    if (!editor)
        return true;
    // Has to go first, or setFocus() on the grid would lead back to the editor.
    m_grid.setFocusProxy(nullptr);
    if (m_grid.window()->focusWidget() == editor)
        m_grid.setFocus();
    editor->setFocusProxy(&m_grid); // a menu bar gives the keyboard back to what had it before
    editor->hide();
    return isDropped || store(editor);
}

bool OpenCell::hasArrowAt(CellPlace place) const
{
    return m_editor == m_list && m_place == place;
}

void OpenCell::showNames()
{
    m_list->showPopup();
}

void OpenCell::follow()
{
    if (m_editor)
        m_editor->setGeometry(m_grid.visualRect(m_model.indexOf(m_place)));
}

int OpenCell::lineHeight() const
{
    m_list->setFont(m_grid.font());
    return m_list->sizeHint().height();
}

void OpenCell::showList()
{
    const Steps &steps = m_procedure.StepInfo;
    // If the value is not among the choices, findText() gives -1 and the list stays empty, which
    // store() takes as nothing chosen.
    m_existingValue = m_place.column == Column::EndType // the cell of a CAN end shows its signal
                          ? EndTypeNames(steps[m_place.step].Ends[m_place.slot].EndType)
                          : shownText(steps, m_place);
    m_list->clear();
    m_list->addItems(choicesFor(steps, m_place));
    m_list->setCurrentIndex(m_list->findText(m_existingValue));
    m_list->setFont(m_model.indexOf(m_place).data(Qt::FontRole).value<QFont>());
    lay(m_list);
}

void OpenCell::showText()
{
    m_existingValue = shownText(m_procedure.StepInfo, m_place);
    m_text->setText(m_existingValue);
    lay(m_text);
    m_text->selectAll();
}

// It keeps the focus while the grid is clicked: what is open there is stored by the click's end.
void OpenCell::lay(QWidget *editor)
{
    m_editor = editor;
    follow();
    editor->show();
    // Undoes what close() has set. Otherwise grid and editor would each pass the focus to the
    // other.
    editor->setFocusProxy(nullptr);
    m_grid.setFocusProxy(editor);
    editor->setFocus();
}

void OpenCell::runDialog(CellEditor editor)
{
    if (const auto entered = runCellDialog(m_grid.window(), m_procedure, m_place, editor); !entered)
        Q_EMIT refused(entered.error());
    Q_EMIT stored();
}

// What is refused in red stays in its cell.
bool OpenCell::store(const QWidget *editor)
{
    const bool isList = editor == m_list;
    const QString text = isList ? m_list->currentText() : m_text->text();
    // What was refused may have become right: its type has changed since.
    const TStepError &errors = m_procedure.StepError[m_place.step];
    // An unchanged text is normally left alone, but one in a cell with an error is checked again.
    const bool wasRefused = !isList && CellHasError(errors, m_place.slot, m_place.column);
    if ((text == m_existingValue && !wasRefused) || (isList && text.isEmpty()))
        return true;
    // Only a list can put an error in here. A refused text is reported by refused(), and store()
    // still returns true, so the grid moves on.
    Result<void> chosen;
    if (isList)
        chosen = UpdateComboChange(m_procedure, m_place, text);
    else if (const auto entered = IsValidEntry(m_procedure, m_place, text); !entered)
        Q_EMIT refused(entered.error());
    // Comes before the box, so that the grid behind it is already up to date.
    Q_EMIT stored();
    if (!chosen)
        platform::notify({.text = chosen.error(), .severity = platform::Severity::Warning});
    return chosen.has_value();
}

} // namespace editor
