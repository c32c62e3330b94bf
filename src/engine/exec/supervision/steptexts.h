#pragma once

#include "engine/start/compiler/target.h"
#include "formats/procedure/steprows.h"
#include "records/procedures/stepparam.h"

// What the texts of a step mean to the PC.
namespace engine::exec {

// "I=VAR1*2;V=4.2;SETSTEP=3", "EXTERNAL", or nothing for a step without formulas.
QString BuildSetPointText(const records::StepParam &step, const formats::StepParamStr &texts,
                          const start::Rates &rates);

// The index of the name in link::limitModeNames; 0 for any other text.
int stepModeOf(const records::Text8<8> &name);

// Field `index` of a value such as "3/0.05/10", as a number. A text without "/" has its number in fields 0
// and 1.
double numberInField(QStringView value, int index);

} // namespace engine::exec
