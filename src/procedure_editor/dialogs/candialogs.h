#pragma once

#include "procedure_editor/editing/special/canend.h"

class QWidget;

// Each shows its dialog, changes its argument on OK and returns whether it did.
namespace editor {

bool editCanEnd(QWidget *parent, CanEnd &end, bool beginsWithValue);
bool editSendCan(QWidget *parent, QString &ProcString);
bool editCanLimits(QWidget *parent, QString &LimitString);

} // namespace editor
