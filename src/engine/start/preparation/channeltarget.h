#pragma once

#include "engine/start/compiler/target.h"
#include "formats/expression/items.h"

// A channel as it stands now, in the form that the compiler takes.
namespace engine::start {

CompileTarget compileTarget(int channel);
Rates ratesOf(int channel);
// What a formula finds under the name of a rate or of a size of the cell; 0 where none was entered.
float enteredValue(int channel, formats::RateKind kind);

inline double ParseRateValue(int channel, QStringView text)
{
    return ParseRateValue(text, ratesOf(channel));
}

} // namespace engine::start
