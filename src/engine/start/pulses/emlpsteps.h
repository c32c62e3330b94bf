#pragma once

#include "engine/start/compiler/target.h"
#include "engine/start/pulses/stepimage.h"

#include <QStringList>

#include <optional>

namespace engine::start {

// An EMLP step stands between the step that runs up to it and the two that take over: the next one, and the
// one that its voltage end names. `profile` holds the lines of its file, if there is one.
Refusable<void> checkEmlpStep(const CompileTarget &target, const StepImage &steps, int number,
                              const std::optional<QStringList> &profile);

} // namespace engine::start
