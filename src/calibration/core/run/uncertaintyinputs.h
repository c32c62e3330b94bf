#pragma once

#include "calibration/core/session.h"
#include "metrology/uncertainty.h"

// What an ISO calibration needs to know of its equipment.
namespace calibration {

// Why the settings don't suffice for the run that they describe.
Result<void> UncertaintyInputsReady(const Session &session);

// The meter's part of it.
Result<void> checkMeterUncertainties(const Settings &settings);

// From the settings of meter and report.
metrology::UncertaintyBudget uncertaintyBudgetOf(const Session &session);
// Of the shunt that is used, k = 2; nothing when none is typed.
std::optional<double> FetchShuntUncPPM(const EquipmentSettings &equipment, const RunShunt &shunt);

} // namespace calibration
