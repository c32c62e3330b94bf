#pragma once

#include "engine/base/unit.h"
#include "engine/exec/supervision/pass.h"
#include "platform/result.h"

// On system type 5 the PC can trim the current of a charge or discharge step by a proportional-integral rule.
namespace engine::exec {

Unit &currentCorrectionUnit();

// Reads T5CurrentAdjust.ini, and adds the keys that it lacks. Without the file nothing is corrected.
Result<void> LoadCurrentAdjustSettings();

// Comes behind a fresh status of a charge or discharge step.
void correctCurrent(const Pass &pass);
// Comes before another step is loaded: a loop may lead back to this one, which begins with its own current.
void undoCorrection(const Pass &pass);

} // namespace engine::exec
