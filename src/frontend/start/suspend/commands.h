#pragma once

#include "frontend/start/aim.h"
#include "frontend/startup/operator/prompt.h"

// Suspending and resuming one channel, a range or all of them, each as far as the operator has the right.
namespace frontend::start {

void suspendSelected(int channel);
// Asks for the range.
void suspendRange();
void suspendAll();

// The last range that was suspended, until it is resumed.
std::optional<ChannelRange> suspendedRange();

void resumeSelected(const Aim &aim);
void resumeRange(const ChannelRange &range);
void resumeAll();
void resumeAfterPowerFailure(const Aim &aim);
void resumeAllAfterPowerFailure();

} // namespace frontend::start
