#pragma once

#include "formula_builder/language/request.h"

class QWidget;

namespace formulas {

// Shows the dialog "Edit Function". Nothing after Cancel.
std::optional<EditedFormula> editFormula(QWidget *parent, const FormulaRequest &request);

} // namespace formulas
