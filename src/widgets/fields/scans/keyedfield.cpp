/*
 * Keeps the value of a field from before each key, and puts an earlier one back when the last keys
 * turn out to be a code. note has to run before the key arrives, so that the newest state lacks
 * that key; takeOut then counts back from the end. Moving to another field drops all states.
 * correctBeforeCursor needs none of them, as it replaces the letters where they stand.
 */
#include "widgets/fields/scans/keyedfield.h"

#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>

namespace widgets {
namespace {

constexpr std::size_t mostKeys = 100;

// Lists and number boxes hand the keys on to a field within.
QWidget &fieldOf(QWidget &control)
{
    const bool hasField = qobject_cast<QComboBox *>(&control) || qobject_cast<QAbstractSpinBox *>(&control);
    QLineEdit *field = hasField ? control.findChild<QLineEdit *>() : nullptr;
    return field ? *field : control;
}

const char *propertyOf(const QWidget &field)
{
    // Without a property no states are stored, and takeOut returns false.
    if (field.property("readOnly").toBool())
        return nullptr;
    if (qobject_cast<const QLineEdit *>(&field))
        return "text";
    if (qobject_cast<const QComboBox *>(&field))
        return "currentIndex";
    return field.inherits("QPlainTextEdit") || field.inherits("QTextEdit") ? "plainText" : nullptr;
}

} // namespace

void KeyedField::note(QWidget &control)
{
    QWidget &field = fieldOf(control);
    if (m_field != &field) {
        // Has to come before m_field changes: it asks whether the old field was a table and the
        // new one is the editor within it.
        m_isOpenedCell = qobject_cast<QAbstractItemView *>(m_field) && m_field->isAncestorOf(&field);
        m_field = &field;
        m_property = propertyOf(field);
        m_before.clear();
    }
    if (!m_property)
        return;
    State &state = m_before.emplace_back(field.property(m_property));
    if (const auto *line = qobject_cast<QLineEdit *>(&field)) {
        state.cursor = line->hasSelectedText() ? line->selectionStart() : line->cursorPosition();
        state.marked = line->selectionLength();
    }
    if (m_before.size() > mostKeys)
        m_before.pop_front();
}

bool KeyedField::takeOut(qsizetype keys)
{
    if (!m_field || !m_property || m_before.empty())
        return false;
    const std::size_t count = std::min(std::size_t(keys), m_before.size());
    if (m_isOpenedCell && count < std::size_t(keys)) { // the first key stands in place of the cell's value
        QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
        QApplication::sendEvent(m_field, &escape);
    } else {
        // With 7 states and 5 keys this is index 2, the state before the third key.
        const State state = m_before[m_before.size() - count];
        m_field->setProperty(m_property, state.value);
        auto *line = qobject_cast<QLineEdit *>(m_field);
        if (line && !line->hasSelectedText()) // some mark it by themselves
            line->setSelection(state.cursor, state.marked);
    }
    m_before.clear();
    return true;
}

void correctBeforeCursor(QWidget *field, const QString &written, const QString &scanned)
{
    auto *line = qobject_cast<QLineEdit *>(field);
    // If the cursor has moved or the text was changed since, the letters before the cursor don't
    // match and the field stays as it is.
    if (!line || written == scanned || !line->text().first(line->cursorPosition()).endsWith(written))
        return;
    line->setSelection(line->cursorPosition() - int(written.size()), int(written.size()));
    line->insert(scanned);
}

} // namespace widgets
