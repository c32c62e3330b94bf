/*
 * Numbers the states of a channel in 16 bits; the values are written out, so a new state must
 * leave the existing ones as they are.
 */
#pragma once

#include "records/numbers.h"

namespace records {

enum class ChannelState : u16 {
    Available = 0,
    Selected = 1,
    Active = 2,
    Suspended = 3,
    Completed = 4,
    Problem = 5,
    NotAvailable = 6,
    Reset = 7,
    Start = 8,
    PowerFail = 9,
    NoController = 10,
    ShutDown = 11,
    Starting = 12,
    Blocked = 13,
    Waiting = 14,
    EDA = 15,
    RemoteMaintenance = 16,
    NotUsed = 17,
    NotApplicable = 18,
    NoAccess = 19,
    SMBRefresh = 20,
};

} // namespace records
