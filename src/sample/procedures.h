#pragma once

#include "platform/result.h"

#include <vector>

namespace sample {

// Of the tests that have ended: a day of cycles for channels 1 to 8, and ten hours for primary cells.
inline constexpr char cyclingProcedure[] = "Ageing.000", drainingProcedure[] = "Drain.000";

// The name and the content of each file. On the simulated cells all of them show something within a minute.
Result<std::vector<std::pair<QString, QByteArray>>> procedureFiles();
Result<std::vector<std::pair<QString, QByteArray>>> deviceProcedureFiles();
// Formation boards count whole minutes, so these take longer.
Result<std::vector<std::pair<QString, QByteArray>>> formationProcedureFiles();

QByteArray cityDrive(); // a waveform: forty seconds of driving and braking

} // namespace sample
