#pragma once

#include <QString>

#include <optional>

// What goes into the formula builder and what comes back. Formulas are in their stored form, with "." and
// ",".
namespace formulas {

enum class FunctionType { SetPoint = 0, Limit = 1, End = 2, SetVariable = 3, ChamberTemperature = 6 };

// The tester that will evaluate the formula.
struct Tester {
    bool nextGeneration = false;
    bool AllowFuncSetDifStep = false;
    QString rootFolder; // its "CAN" folder names the signals
};

struct FormulaRequest {
    FunctionType type = FunctionType::End;
    Tester tester;
    QString formula; // for SetVariable with prefix and variable: "atEnd: VAR1=VOLT"

    // Of a set point or limit.
    QString modeName;
    QString initialValue;
    bool isInOhms = false;

    // Of a set point.
    int ThisStepNum = -1;             // from 0; -1 in a pulse
    std::optional<int> differentStep; // from 1: the step that gets the value
    bool isLowPulseLevel = false;

    // Of an end: what its step discharges counts down, below 0 too.
    bool countsDischargesDown = false;
};

struct EditedFormula {
    QString formula;
    QString initialValue; // a number
    std::optional<int> differentStep;
};

} // namespace formulas
