/*
 * Splits the text of a set point into its formula and the step that gets the value, joins them
 * again, and fills builder requests from the system settings.
 */
#include "procedure_editor/core/values/stepformulas.h"

#include "platform/texts/numbers.h"
#include "procedure_editor/core/config/systemsettings.h"

namespace editor {

formulas::FormulaRequest formulaRequest(formulas::FunctionType type, const QString &formula)
{
    const TSystemSettings &system = systemSettings();
    return {.type = type,
            .tester = {isNextGeneration(), system.AllowFuncSetDifStep, system.TrevikPath},
            .formula = formula};
}

SetPointFormula SetPointFormula::fromText(const QString &text)
{
    // Any other "|" is the formula's own operator.
    const qsizetype bar = text.lastIndexOf(u'|');
    // "A|B" has no number behind its bar, so the whole text stays the formula.
    const auto step = bar < 0 ? std::nullopt : platform::parseInt(QStringView(text).sliced(bar + 1));
    return step ? SetPointFormula{text.left(bar), step} : SetPointFormula{text, {}};
}

QString SetPointFormula::text() const
{
    // Tests for presence, not for zero, so deletedStep is written as "|0".
    return differentStep ? formula + u'|' + QString::number(*differentStep) : formula;
}

} // namespace editor
