#pragma once

#include <QString>

// The way to the ISO verification.
namespace engine::calibration {

// Debug.ini lets any system stand in for the high-power one, with the laboratory's own equipment.
bool isLabAsR950();
bool offersVerification();

// The customer's initials, the number of the month, and a suffix that the installation sets.
// Without a suffix nothing is. Comparing takes a moment, during which events are processed.
bool isMonthlyServiceCode(const QString &typed);

} // namespace engine::calibration
