#pragma once

#include "engine/start/compiler/target.h"

// A channel as it stands now, in the form that the compiler takes.
namespace engine::start {

CompileTarget compileTarget(int channel);
Rates ratesOf(int channel);

inline double ParseRateValue(int channel, QStringView text)
{
    return ParseRateValue(text, ratesOf(channel));
}

} // namespace engine::start
