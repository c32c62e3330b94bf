#pragma once

#include "procedure_editor/editing/notices.h"

#include <QAbstractSpinBox>
#include <QLineEdit>

namespace editor {

inline void beginIn(QWidget *field)
{
    field->setFocus();
    if (auto *line = qobject_cast<QLineEdit *>(field))
        line->selectAll();
    else if (auto *number = qobject_cast<QAbstractSpinBox *>(field))
        number->selectAll();
}

// For a dialog's OK: says what is wrong, leaves the focus on the field and returns false.
inline bool refuse(QWidget *field, const QString &text)
{
    complain(text);
    beginIn(field);
    return false;
}

} // namespace editor
