#pragma once

#include "engine/start/compiler/kinds.h"
#include "engine/start/request/refusal.h"

// The texts of a procedure step, read as numbers.
namespace engine::start {

// What the letter behind a number multiplies it with; entered at the start of a test.
struct Rates {
    float C = 0, E = 0, I = 0, P = 0, R = 0, V = 0;
};

// "2.5" or "0.5C". A letter whose rate is not above 0 is refused.
Refusable<double> ParseStepValue(QStringView text, const Rates &rates);

// The same for a test that runs already: such a letter gives 0, and a "|" doesn't end the number.
double ParseRateValue(QStringView text, const Rates &rates);

// The number with which the text begins; 0 without one.
double ParseLeadingNumber(QStringView text);

inline constexpr double timeUnitsPerSecond = 10000;

// "h:m:s", "h:s" or "s" in whole time units.
double ParseHmsTime(QStringView text);

// The whole name of the file that a step runs, which goes on in the fields of its limits.
QString fileNameIn(const records::StepParam &step);
// Its first 25 characters, by which a waveform is found.
QString StepDisplayName(const records::StepParam &step);

float RoundTo2Decimals(double value);

} // namespace engine::start
