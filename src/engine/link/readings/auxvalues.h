#pragma once

#include "engine/api/link.h"

#include <QString>

// A channel's auxiliary inputs and their values in engineering units. `index` counts the inputs that are
// assigned to the channel, from 0; one beyond them gives 0 or an empty text. GetAuxValueRel,
// AuxAssignmentNrInput and AuxAssignmentAbsAuxPos are exports.
namespace engine::link {

int ChannelAuxCount(int channel);
// `base` plus the number of the channel's inputs of the kinds before `kind`, which counts from 0 for
// records::PanelKind::Voltage.
int AuxKindOffset(int channel, int kind, int base);

QString AuxInputName(int channel, int index); // its unit
// The value is scaled, but not converted to a temperature.
float StatusAuxValue(int channel, int index, const records::VBchInfoType &status);

// Inputs are counted from 0 over all boards.
bool hasAuxInput(int input);
// The latest reading; 0 for an input that the tester lacks.
float AuxInputValue(int input);

// The same values for what decides something: nothing until the input's board has sent readings.
std::optional<float> firmAuxInput(int input);
std::optional<float> firmAuxValue(int channel, int index);
// What a cell's limit is compared with: no number without a sensor, where others see 0 °C.
std::optional<float> watchedTemperature(int input);
// False without a calibration, and with a standard thermistor in short circuit: these read 0 °C at any heat.
bool followsItsSensor(int input);

} // namespace engine::link
