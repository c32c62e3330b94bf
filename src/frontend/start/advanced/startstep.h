#pragma once

#include "frontend/start/advanced/steptable.h"
#include "records/forward.h"

namespace frontend::start {

// Enters the range and the type of the record's step.
void describeStartStep(records::TAdvancedStartData &record, const StepTable &table);

// Refuses a step that makes sense only when the steps before it have run.
Result<void> checkStepType(const StepTable &table, int step);

// A suspended test goes on in the step of the number in which it stands. The sentence that tells which type
// that step has in `procedure` where it is another one; empty where it is the same.
QString changeOfStepType(int channel, const QString &procedure);

} // namespace frontend::start
