#pragma once

#include "boards/calibration.h"
#include "engine/api/start.h"
#include "platform/result.h"

// SendCal, CheckCal, SendFWPowerSafetyDLL and SendSafetyValues are exports.
namespace engine::start {

using boards::CalMessageType;

records::MsgType calibrationRequest(int channel, CalMessageType type);

// The parts of SendCal for system types 6 and 7, and for boards of the second generation; other boards get
// nothing. False when an answer was missed.
bool SendCalTable(int channel);
bool SendCalConstants(int channel);

// Before a channel is calibrated: its outputs are then driven without any correction.
void SendDefaultCalTable(int channel);

// SendCal and CheckCal in one: whether the board has answered, and holds the block as far as it can tell.
bool deliverCalibration(int channel);

// Gives the board the channel's calibration, safe voltages and power limits. Fails unless the board has them.
Result<void> sendSafetyValues(int channel);

} // namespace engine::start
