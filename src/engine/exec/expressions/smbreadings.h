#pragma once

#include <QtGlobal>
#include <optional>

// What was last read from the smart battery on a channel, through an SMB4 module or one of the older boards.
namespace engine::exec {

bool hasSmb4Boards();

// Returns nothing when the register is not scanned or could not be read.
std::optional<quint16> GetChannelSmbWord(int channel, int device, int reg);
// The value by the field's type; 0 when it can't be had.
double smbValue(int channel, int device, int reg);
std::optional<float> smbTemperature(int channel); // in degrees Celsius

bool isSmbRegisterScanned(int channel, int device, int reg);
// 0 failed, 1 good, 2 bad address, 3 no valid data, 4 bad length, 5 not in the scan list.
int smbReadStatus(int channel, int device, int reg);
// Seconds since all registers were read.
double smbReadAge(int channel);
// A link::SmbModule::State; 0 without a module.
quint8 smbClientStatus(int channel);

struct ChargingSetPoints {
    std::optional<float> current; // none while nobody drives the bus
    float voltage = 0;
};

// What the battery asks for, with the drop between the channel and its cells added to the voltage.
// `fixedVoltage` takes the place of the voltage that the battery asks for. Returns nothing without its
// readings; no leads lose so much that its own voltage could lie far below the channel's.
std::optional<ChargingSetPoints> ReadSmbChargingSetPoints(int channel, std::optional<float> fixedVoltage,
                                                          float measuredVoltage);

// To be called when a position of an older board has delivered: its channel's step function runs at the next
// pass.
void MarkSmbDataReady(int smbBoard, int position);

} // namespace engine::exec
