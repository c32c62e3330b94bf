#pragma once

#include "engine/base/values/leadingnumbers.h"
#include "engine/start/compiler/kinds.h"
#include "engine/start/request/refusal.h"
#include "formats/procedure/steprows.h"

// The texts of a procedure step, read as numbers.
namespace engine::start {

using base::ParseHmsTime, base::ParseLeadingNumber, base::timeUnitsPerSecond;

// What the letter behind a number multiplies it with; entered at the start of a test.
struct Rates {
    float C = 0, E = 0, I = 0, P = 0, R = 0, V = 0;
};

// "2.5" or "0.5C". A letter whose rate is not above 0 is refused.
Refusable<double> ParseStepValue(QStringView text, const Rates &rates);

// The same for a test that runs already: such a letter gives 0, and a "|" doesn't end the number.
double ParseRateValue(QStringView text, const Rates &rates);

// A value that the PC computes is written "5|VAR1*2|3": the number with which the board begins, the formula,
// and the step that gets the result if that is another.
struct ComputedValue {
    QString formula;
    QString tail;
};

// Nothing for a value without a bar.
std::optional<ComputedValue> computedValueOf(const QString &value);
// The whole text when it has no bar.
QString formulaOf(const QString &value);
// The step whose limits the value's formula sets. Both count from 0.
int StepValueGotoStep(const QString &value, int step);
// The same for step `number`, from 1; 0 for a step without a formula.
int formulaTargetOf(const records::StepParam &step, const formats::StepParamStr &texts, int number);

// The first 25 characters of the file's name, by which a waveform is found.
QString StepDisplayName(const records::StepParam &step);

float RoundTo2Decimals(double value);

} // namespace engine::start
