#pragma once

#include "engine/start/compiler/step/context.h"

namespace engine::start {

// Refuses what would be misread or left out without a word: a decimal comma, an unknown name, a missing mode,
// a fourth limit.
Refusable<void> checkTexts(const StepCompileContext &context);

} // namespace engine::start
