#pragma once

#include "formula_builder/language/request.h"

#include <functional>

// There is no battery to read, so a formula is evaluated as the engine does it, many times over, with random
// values in place of all that it names.
namespace formulas {

// `formula` is in its stored form. Tells the user what is wrong, and lets them overrule a failed evaluation.
// `stillChecking` is called every 200 ms.
bool CheckFunction(const QString &formula, const FormulaRequest &request,
                   const std::function<void()> &stillChecking = {});

} // namespace formulas
