#pragma once

#include "engine/start/procedures/calltree.h"
#include "engine/start/request/refusal.h"

// Whether a channel may start, given what the channels around it do.
namespace engine::start {

// Pulses of 1 ms may take up three quarters of a board's channels.
Refusable<void> CheckOneMsPulseShare(int channel, const ProcedureFile &procedure);

// Channels that are switched together must not pour current into each other.
bool CombinedVoltagesAgree(int channel);

// Whether the system can record what this test asks for on top of those that run. The rates are per second.
bool CheckSystemType5DataRate(int channel, float RecordRate, float LevelRate);

} // namespace engine::start
