#pragma once

#include "procedure_editor/core/steps/stepinfo.h"

class QWidget;

// The formula builder for the cells that hold a formula. Each returns whether it changed the cell.
namespace editor {

bool editSetPointFormula(QWidget *parent, TStepInfo &step, int index);
bool editLimitFormula(QWidget *parent, LimitSlot &limit, int index);
bool editEndFormula(QWidget *parent, TStepInfo &step, int slot, int index);
bool editReportFormula(QWidget *parent, ReportKind type, QString &formula, int index);

} // namespace editor
