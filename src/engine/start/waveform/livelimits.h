#pragma once

#include "engine/start/waveform/waveformdata.h"
#include "records/channel.h"

// Narrowing a running waveform to what CAN signals or a remote client allow.
namespace engine::start {

using RingSteps = std::array<records::dlAlgParam, ringSize>;

// The steps of the ring as the board is to hold them.
RingSteps limitedSteps(const WaveFormData &waveform, const records::TVBChParm &channel);

// Sends all of them, if limits are in use. False when the board has missed them.
bool SendStepSafetyLimits(int channel);

} // namespace engine::start
