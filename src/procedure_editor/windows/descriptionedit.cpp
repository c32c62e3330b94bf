/*
 * Edits the description and writes each change straight into the string it was given, which must
 * therefore outlive the widget. Enter keys and pasted line breaks are kept out, and takeText cuts
 * excess text before storing it.
 */
#include "procedure_editor/windows/descriptionedit.h"

#include "platform/messages.h"

#include <QMimeData>
#include <QRegularExpression>
#include <QScrollBar>

namespace editor {

DescriptionEdit::DescriptionEdit(QString &description, bool oneLine) : m_description(description)
{
    setObjectName("edTestDescription");
    setPlainText(description);
    setTabChangesFocus(true);
    setLineWrapMode(NoWrap);
    setVerticalScrollBarPolicy(oneLine ? Qt::ScrollBarAlwaysOff : Qt::ScrollBarAsNeeded);
    setHorizontalScrollBarPolicy(oneLine ? Qt::ScrollBarAlwaysOff : Qt::ScrollBarAsNeeded);
    const int line =
        fontMetrics().lineSpacing() + 2 * (frameWidth() + qRound(document()->documentMargin())) + 2;
    setFixedHeight(oneLine ? line : line + horizontalScrollBar()->sizeHint().height());
    connect(this, &QPlainTextEdit::textChanged, this, &DescriptionEdit::takeText);
}

void DescriptionEdit::keyPressEvent(QKeyEvent *event)
{
    if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter)
        QPlainTextEdit::keyPressEvent(event);
}

void DescriptionEdit::insertFromMimeData(const QMimeData *source)
{
    static const QRegularExpression lineBreak("\\R");
    QMimeData line;
    // Pasted lines are joined by spaces, and empty ones vanish.
    line.setText(source->text().split(lineBreak, Qt::SkipEmptyParts).join(u' '));
    QPlainTextEdit::insertFromMimeData(&line);
}

void DescriptionEdit::takeText()
{
    constexpr qsizetype longest = 250;
    // The limit is 250 or the length stored last, if greater: a text of 300 that is shortened to
    // 280 can grow back only to 280.
    if (const qsizetype excess = toPlainText().size() - std::max(longest, m_description.size()); excess > 0) {
        // Removing text would emit textChanged and call this method again.
        const QSignalBlocker once(this);
        QTextCursor typed = textCursor();
        if (typed.position() < excess)
            typed.movePosition(QTextCursor::End);
        // Cuts just before the cursor, where the new text went in: pasting 5 characters into 248
        // removes the last 3 of them.
        typed.setPosition(typed.position() - int(excess), QTextCursor::KeepAnchor);
        typed.removeSelectedText();
        platform::notify(
            {.text = "Field is limited to 250 Characters", .severity = platform::Severity::Error});
    }
    m_description = toPlainText();
}

} // namespace editor
