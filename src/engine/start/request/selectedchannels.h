#pragma once

#include "engine/start/request/objection.h"

// New tests on all channels in state Selected.
namespace engine::start {

// Reports its own objections. Channels prepared before one stay prepared.
StartResult startSelectedChannels(const StartRequest &request);

// In grams, for a new test. The operator may call the start off instead.
tl::expected<float, Objection> askMass(const StartRequest &request, int channel);

// For the customer's test screen, which brings its own data.
StartResult startPresetChannels(const StartRequest &request);

} // namespace engine::start
