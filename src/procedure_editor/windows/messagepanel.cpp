/*
 * Shows messages in a read-only text field. Notes are inserted at the start of the document, above
 * the older ones, while a list of errors replaces the whole content.
 */
#include "procedure_editor/windows/messagepanel.h"

#include "widgets/fields/controls.h"

#include <QTextBlock>

namespace editor {
namespace {

QTextCharFormat lookOf(const QColor &color, QFont::Weight weight)
{
    QTextCharFormat format;
    format.setForeground(color);
    format.setFontWeight(weight);
    return format;
}

} // namespace

MessagePanel::MessagePanel()
{
    setObjectName("MessageCtr");
    setReadOnly(true);
    setUndoRedoEnabled(false);
    widgets::setColors(*this, Qt::black, Qt::white);
}

void MessagePanel::addTip(const QString &text)
{
    // addNote writes at the start, so the first block belongs to the newest message.
    if (!text.trimmed().isEmpty() && text != document()->firstBlock().text())
        addNote(text);
}

void MessagePanel::addNote(const QString &text, const QColor &color)
{
    // A new cursor on the document stands at its start, wherever the user's own cursor is.
    QTextCursor(document()).insertText(text + "\n\n", lookOf(color, QFont::Normal));
    moveCursor(QTextCursor::Start);
}

void MessagePanel::showErrors(const QStringList &lines)
{
    clear();
    QTextCursor(document()).insertText(lines.join(u'\n'), lookOf(Qt::red, QFont::Bold));
    moveCursor(QTextCursor::Start);
}

} // namespace editor
