#pragma once

#include "engine/base/unit.h"
#include "engine/exec/supervision/pass.h"

// A multi-level pulse and its front porch, the step before it. The board is left alone while it pulses; then
// the records are made from its samples, and its next statuses are shifted by what it didn't count.
namespace engine::exec {

Unit &pulseWatchUnit();

// Comes behind a fresh status of a charge or discharge step.
void followMultiLevelPulse(Pass &pass);

// Tells the operator, once for each load of a step.
void complainOnce(const Pass &pass, const QString &text);

} // namespace engine::exec
