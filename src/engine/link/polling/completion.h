#pragma once

#include "records/forward.h"

// What belongs to a channel's record but isn't known to its board.
namespace engine::link {

// In the modes that measure an impedance the board fills aux_data itself.
bool carriesImpedance(const records::VBchInfoType &status);

// Whether any of the channel's eight digital inputs is connected: on its own board, or else to the software
// boards.
bool hasDigitalInputs(int channel);

// Enters the auxiliary readings, the digital inputs and outputs and the chamber's climate, and corrects the
// counters for a parallel resistor.
void completeFields(int channel, records::VBchInfoType &status, bool isDataPoint);

} // namespace engine::link
