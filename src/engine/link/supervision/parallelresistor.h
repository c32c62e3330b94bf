#pragma once

#include <QtGlobal>

// The charge and energy that a resistor across the cell has taken, which no board can measure.
namespace engine::link {

// Adds the time since each channel's last sample to its sums; `now` is a 32-bit tick.
void integrateParallelRAt(quint32 now);
void IntegrateParallelR();

// From 0 at this moment on.
void beginParallelRSums(int channel);
// The channel's next pass only takes a sample.
void clearParallelRSums(int channel);

} // namespace engine::link
