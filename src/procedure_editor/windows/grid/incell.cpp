#include "procedure_editor/windows/grid/incell.h"

#include <QScopedValueRollback>

namespace editor {
namespace {

bool endsAnyEditing(int key)
{
    return key == Qt::Key_Return || key == Qt::Key_Enter || key == Qt::Key_Escape;
}

bool isLeftForGood(const QFocusEvent &event)
{
    return event.reason() != Qt::PopupFocusReason && event.reason() != Qt::ActiveWindowFocusReason;
}

} // namespace

ListEditor::ListEditor(QWidget *parent, EditingEnded ended)
    : ChoiceList("ComboBox1", widgets::LetterSearch::Cell), m_ended(std::move(ended))
{
    setParent(parent);
    setNeverScanned();
    setAttribute(Qt::WA_NoMousePropagation);
    setSizeAdjustPolicy(AdjustToContents);
    hide();
    connect(this, &QComboBox::activated, this, [this] {
        if (!m_isBrowsing)
            m_ended(0);
    });
}

void ListEditor::showPopup()
{
    constexpr int leastWidth = 100, markWidth = 30;
    view()->setMinimumWidth(std::max(leastWidth, view()->sizeHintForColumn(0) + markWidth));
    ChoiceList::showPopup();
}

void ListEditor::keyPressEvent(QKeyEvent *event)
{
    if (endsAnyEditing(event->key()) || event->key() == Qt::Key_Left || event->key() == Qt::Key_Right)
        return m_ended(event->key());
    const QScopedValueRollback browsing(m_isBrowsing, true);
    ChoiceList::keyPressEvent(event);
    event->accept();
}

bool ListEditor::focusNextPrevChild(bool next)
{
    m_ended(next ? Qt::Key_Tab : Qt::Key_Backtab);
    return true;
}

void ListEditor::focusOutEvent(QFocusEvent *event)
{
    QComboBox::focusOutEvent(event);
    if (isLeftForGood(*event) && !view()->isVisible())
        m_ended(0);
}

TextEditor::TextEditor(QWidget *parent, EditingEnded ended) : QLineEdit(parent), m_ended(std::move(ended))
{
    setObjectName("CellEdit");
    setAttribute(Qt::WA_NoMousePropagation);
    hide();
}

void TextEditor::keyPressEvent(QKeyEvent *event)
{
    const int key = event->key();
    const bool isPlain = !hasSelectedText() && !(event->modifiers() & Qt::ShiftModifier);
    const bool leavesSideways = (key == Qt::Key_Left && cursorPosition() == 0)
                                || (key == Qt::Key_Right && cursorPosition() == text().size());
    if (endsAnyEditing(key) || key == Qt::Key_Up || key == Qt::Key_Down || (isPlain && leavesSideways))
        return m_ended(key);
    QLineEdit::keyPressEvent(event);
    event->accept();
}

bool TextEditor::focusNextPrevChild(bool next)
{
    m_ended(next ? Qt::Key_Tab : Qt::Key_Backtab);
    return true;
}

void TextEditor::focusOutEvent(QFocusEvent *event)
{
    QLineEdit::focusOutEvent(event);
    if (isLeftForGood(*event))
        m_ended(0);
}

} // namespace editor
