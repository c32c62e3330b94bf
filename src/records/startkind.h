/*
 * Tells how a channel is to start, in the 16 bits that TStartTestParams holds.
 */
#pragma once

#include "records/numbers.h"

namespace records {

enum class StartKind : i16 {
    SelectedChannels = 0,
    EnterSubroutine = 1,
    LeaveSubroutine = 3,
    SuspendModifyResume = 4,
    NextInRegime = 5,
    Preset = 10,
};

} // namespace records
