#pragma once

#include "engine/base/unit.h"
#include "formats/waveform/zeropoint.h"
#include "records/forward.h"

// The charge and energy that a resistor across the cell has taken, which no board can measure.
namespace engine::link {

Unit &resistorsUnit();

bool hasParallelResistor(int channel);
// Whether the resistor takes more than the channel's charge brings.
bool outweighsCharge(int channel, const records::VBchInfoType &status);

// Adds the time since each channel's last sample to its sums; `now` is a 32-bit tick.
void integrateParallelRAt(quint32 now);
void IntegrateParallelR();

// Has the sums count from 0 at this moment on.
void beginParallelRSums(int channel);
// Clears the sums. The channel's next pass only takes a sample.
void clearParallelRSums(int channel);
formats::ChargeAndEnergy parallelRSums(int channel);

// To be called when the channel's status carries the sums as they are now.
void noteShownParallelRSums(int channel);
// The 32-bit tick up to which the channel's status carries them; 0 if that is unknown.
quint32 parallelRIsShownUntil(int channel);

// What goes into the cell, as a waveform's counters count it, and the other way round: a charge raises them,
// unless the waveform's step has Option3.
formats::ChargeAndEnergy countedByWaveform(int channel, formats::ChargeAndEnergy charged);

} // namespace engine::link
