#pragma once

namespace engine::devices::fra {

// Any other value is a problem of the link too.
enum class Comm : int {
    Ok = 0,
    DataPoint = 1,
    Download = 4,
    NoReply = 5,
    NotConfirmed = 7,
    Error = 254,
};

// Any other value is a measurement under way.
enum class Machine : int { Unknown = 0, Idle = 1, Finished = 4, Problem = 5, Starting = 8 };

// What the driver of an in-house analyzer last learnt of it.
struct TFRAStatus {
    Comm CommStatus = Comm::Ok;
    Machine MachineStatus = Machine::Unknown;
    int MachineProblemCode = 0;
};

} // namespace engine::devices::fra
