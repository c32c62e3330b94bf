#pragma once

#include "formula_builder/language/request.h"

namespace editor {

// A request to the formula builder with what it must know of this system filled in.
formulas::FormulaRequest formulaRequest(formulas::FunctionType type, const QString &formula);

// The text of a function step's set point: "VOLT*2", or "VOLT*2|7" when step 7 gets the value.
struct SetPointFormula {
    static constexpr int deletedStep = 0; // the syntax check refuses it

    QString formula;
    std::optional<int> differentStep; // from 1

    static SetPointFormula fromText(const QString &text);
    QString text() const;
};

} // namespace editor
