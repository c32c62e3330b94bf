#pragma once

#include "engine/base/unit.h"

// The engine's look at itself, once a second: the rate of events, the safety limits, and channels whose state
// doesn't fit what their board or their files say.
namespace engine::watchdogs {

Unit &auditUnit();

void InitAudit(); // starts its timer
void auditTick();

// The channel's board has lost control of its current, and the next look at it resumes its test.
bool isResumeDueAfterProblem(int channel);
// The board has reported a running channel as free.
void AuditRaiseFalseDataCount(int channel);

} // namespace engine::watchdogs
