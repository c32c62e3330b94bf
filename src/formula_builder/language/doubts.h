#pragma once

#include "formula_builder/language/request.h"

namespace formulas {

// What can be computed, but hardly means what its author wants: a sentence for each.
QStringList doubtsAbout(const QString &formula, const FormulaRequest &request);

} // namespace formulas
