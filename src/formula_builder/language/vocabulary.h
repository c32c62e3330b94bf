#pragma once

#include "formula_builder/language/request.h"

#include <vector>

// The words of a formula, in the order in which the builder offers them.
namespace formulas {

// What follows a word in a formula.
enum class Completion { None, Register, AuxPosition };

struct Keyword {
    QString name;
    QString hint;
    Completion completion = Completion::None;
    int arguments = 0; // of a function
};
using TDataList = std::vector<Keyword>;

inline constexpr int mostAuxPositions = 48;

int customVariableCount(const Tester &tester);
int flagCount(const Tester &tester);

TDataList FunctionList();
TDataList DataList(const Tester &tester); // the measured data, then the signals of the tester's CAN profiles
TDataList VarList(const Tester &tester);  // the cell's rates and sizes, then all that can be set
TDataList OperList();

TDataList settableList(const Tester &tester); // the custom variables, then the flags
bool isFlag(const QString &name);

} // namespace formulas
