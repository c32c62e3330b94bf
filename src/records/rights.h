#pragma once

#include "records/numbers.h"

// What a user of the tester program may do.
namespace records {

// The index of its flag in the users file.
enum class Right : i16 {
    UseProcedureWorkbench = 0,
    DeleteArchived = 1,
    StartTests = 2,
    SuspendResumeReset = 3,
    ArchiveTests = 4,
    ForceStep = 5,
    UserAdministration = 6,
    ResetBoard = 7,
    SmartBatteryConfiguration = 8,
    AssignAux = 9,
    CalibrateAux = 10,
    SetOutput = 11,
    SetNotInUse = 12,
    EditChannelSpecs = 13,
    Combine = 14,
    Calibration = 15,
    BoardConfiguration = 16,
    FraAssignment = 17,
    LanAdapter = 18,
    DisplaySettings = 19,
};

// Bit n is the flag of right n.
using RightFlags = u64;
inline constexpr RightFlags allRights = ~RightFlags(0);

constexpr RightFlags flagOf(Right right)
{
    return RightFlags(1) << int(right);
}

inline constexpr char featureDenied[] = "Invalid login or permission to one or more features denied.";

} // namespace records
