#pragma once

#include <QPlainTextEdit>

namespace editor {

// Takes up to 250 characters. A longer text from a file is never cut, for it may end with the name of the
// procedure's user library; it just can't grow. Only a file brings further lines, for one is in sight.
class DescriptionEdit : public QPlainTextEdit
{
public:
    DescriptionEdit(QString &description, bool oneLine);

private:
    void keyPressEvent(QKeyEvent *event) override;
    void insertFromMimeData(const QMimeData *source) override;
    void takeText();

    QString &m_description;
};

} // namespace editor
