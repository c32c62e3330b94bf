#pragma once

#include "engine/start/compiler/steptext.h"
#include "formats/expression/items.h"
#include "platform/result.h"

// The texts of a step that the PC evaluates while the step runs.
namespace engine::start {

struct StepFormula {
    enum Use { SetPoints, End, Assignment, ChamberTemperature };

    Use use;
    QString text; // as written
    // Also a voltage, power or resistance, and not just to the number with which it begins.
    bool setsMoreThanCurrent = false;
};

std::vector<StepFormula> formulasOf(const records::StepParam &step, const formats::StepParamStr &texts);

// What its other ends, and the limits of a waveform, take from the battery and the CAN bus.
std::vector<formats::Item> deviceValuesOf(const records::StepParam &step, const formats::StepParamStr &texts);

// All of the step's set points in one text: "I=VAR1*2;V=4.2;SETSTEP=3", "EXTERNAL", or nothing for a step
// without formulas.
QString BuildSetPointText(const records::StepParam &step, const formats::StepParamStr &texts,
                          const Rates &rates);

// As formats::Expression and its like take it. Fails for a text that can't be read.
Result<QString> readFormula(const StepFormula &formula);

// What the formula takes its values from.
Result<std::vector<formats::Item>> itemsOf(const StepFormula &formula);

} // namespace engine::start
