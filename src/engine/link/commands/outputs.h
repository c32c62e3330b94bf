#pragma once

#include "engine/base/unit.h"
#include "platform/result.h"

// The eight digital outputs of each channel. They lie on the auxiliary boards.
namespace engine::link {

Unit &outputsUnit();

// Takes over the outputs that the channels have had since the program's last run. The tests go on with them.
Result<void> LoadDigitalOutputs();

// "1" sets a bit, "X" leaves it, anything else clears it; bit 7 comes first. The bits that matter are in the
// high byte of the result, their values in the low byte.
quint16 ParseDigitalMask(QStringView pattern);

void SendChannelDigitalOutputs(int channel, QStringView pattern);
// Switches outputs as a step of the procedure asks. That may come to light only behind a stop, and then
// counts for the resume.
void switchOutputsInStep(int channel, QStringView pattern);
// Belongs to a stop. Under maintenance it reaches the boards only when that is over, unless it is for safety.
void switchOutputsOff(int channel);
void switchOutputsOffForSafety(int channel);
// Sends a change that came too soon after the one before; with `force` the outputs in any case, or the groups
// that had no answer.
void RefreshAuxDigitalOutputs(bool force);
// Returns whether the board has answered.
bool SendAuxDigitalOutputs(int auxBoard, int group, std::array<quint8, 4> outputs);
void SendDigitalOutputBitmap(int auxBoard, QByteArrayView bitmap); // at most 60 bytes
// Whether the board switches anything for the channel that is on now.
bool hasOutputsOn(int auxBoard, int channel);
// The same, also for what comes on again when the test is resumed.
bool willHaveOutputsOn(int auxBoard, int channel);

// While MaintDIO.cfg exists the maintenance dialog has the outputs.
bool outputsAreUnderMaintenance();
// Sets every pin of the output modules, a bit for each, whatever the channels have. The channels get theirs
// back once the file is gone.
void SendMaintDigitalOutputs(const QByteArray &bitmap);

// With SW_DO_Resume a start switches on again what the stop before it has switched off. Returns whether there
// is anything.
bool RestoreSavedDigitalOutputs(int channel);
// Sends the channel's outputs again, for a test that goes on without a stop before: their board may have been
// reset like the channel's own, and have forgotten them. Returns whether any are on.
bool renewDigitalOutputs(int channel);
void ClearSavedDigitalOutputs(int channel);

} // namespace engine::link
