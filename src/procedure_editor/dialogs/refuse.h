#pragma once

#include "procedure_editor/editing/notices.h"

#include <QLineEdit>

namespace editor {

// For a dialog's OK: says what is wrong, leaves the focus on the field and returns false.
inline bool refuse(QWidget *field, const QString &text)
{
    complain(text);
    field->setFocus();
    if (auto *line = qobject_cast<QLineEdit *>(field))
        line->selectAll();
    return false;
}

} // namespace editor
