#pragma once

#include <QTextEdit>

namespace editor {

// Tips, refused entries and the outcome of the syntax check, the newest at the top.
class MessagePanel : public QTextEdit
{
public:
    MessagePanel();

    void addTip(const QString &text); // unless it is blank, or the newest already
    void addNote(const QString &text, const QColor &color = Qt::black);
    void showErrors(const QStringList &lines); // in place of everything
};

} // namespace editor
