#pragma once

#include "records/status.h"

#include <QByteArray>

// What belongs to a channel's record but isn't known to its board.
namespace engine::link {

// In the modes that measure an impedance the board fills aux_data itself.
bool carriesImpedance(const records::VBchInfoType &status);

// Enters the auxiliary readings, the digital outputs and the chamber's climate.
void completeFields(int channel, records::VBchInfoType &status);

// The sections that follow a data point in the file: type, length and data each. Empty for most points.
QByteArray takeExtraSections(int channel);

} // namespace engine::link
