#pragma once

#include "engine/instruments/scheduler/driver.h"

namespace engine::instruments {

// Where a ModuLab keeps its own copy of the results, with the folders made. An imported experiment gets a new
// folder beside its file; the others share one place for each unit.
Result<QString> makeResultPath(const Measurement &measurement, const QString &DataFileName,
                               const QString &TrevikPath);

} // namespace engine::instruments
