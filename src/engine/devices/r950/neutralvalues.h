#pragma once

#include "engine/base/unit.h"
#include "platform/result.h"
#include "records/forward.h"

// A calibration makes an auxiliary processor's voltage sense neutral for its time. What the processor held
// before is on the disk until it has it back, so that a calibration which was cut off is undone at the next
// start, or once the processor answers again.
namespace engine::devices {

Unit &neutralValuesUnit();

records::ETHERCONFIG_STRUCT_T neutralAuxAdjust(records::ETHERCONFIG_STRUCT_T config);

// Before the neutral values are sent. Returns what is to be given back: `held`, unless an interrupted
// calibration has left that there.
Result<records::ETHERCONFIG_STRUCT_T> KeepAuxAdjust(int BoardNum, const records::ETHERCONFIG_STRUCT_T &held);
// The processor has lasting values again.
void ForgetAuxAdjust(int BoardNum);
// It did not take them back, and gets them when it answers.
void ReturnAuxAdjustLater(int BoardNum);

// To be called now and then, also inside a poll. The work is done from the event loop.
void returnKeptAuxAdjusts();

} // namespace engine::devices
