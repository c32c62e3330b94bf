#pragma once

#include "calibration/core/settings/settings.h"

#include <optional>

namespace calibration {

// A shunt as a run uses it.
struct RunShunt {
    int row = 0;      // from 1, in the settings' shunts; 0 for an external one
    int external = 0; // its number, from 1
    double ohms = 0;
    double maxDrop = 0; // volts; infinite when nobody has typed it
    double offset = 0;  // volts
    int location = 0;   // of the modular auto-calibrator's module, from 1; 0 when it isn't known
};

// Of that row, from 1. Without automatic equipment each range has its own.
Result<RunShunt> shuntOfRow(const EquipmentSettings &equipment, int row);

// Those of the auto-calibrator: the modular one's modules, the largest first, or the other's four as they
// stand.
Result<std::vector<RunShunt>> LoadShuntTable(const EquipmentSettings &equipment);

// The first that can carry the current.
std::optional<RunShunt> shuntFor(const std::vector<RunShunt> &table, double amperes);

// The one that is shown, or why it can't be used.
Result<RunShunt> GetExternalShunt(const EquipmentSettings &equipment);
Result<void> CheckExternalShunt(const RunShunt &shunt, double amperes);

} // namespace calibration
