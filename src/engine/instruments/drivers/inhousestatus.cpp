/*
 * Decides from the link and the machine state whether an analyzer can be reached, is free, or has
 * ended its sweep.
 */
#include "engine/instruments/drivers/inhousestatus.h"

#include "platform/oneof.h"

namespace engine::instruments {

using devices::fra::Comm, devices::fra::Machine, devices::fra::TFRAStatus;

// Also while one that was without power gets its programs.
bool isOutOfReach(const TFRAStatus &status)
{
    return platform::isOneOf(status.CommStatus, Comm::NoReply, Comm::Download);
}

bool isIdle(const TFRAStatus &status)
{
    // A data point on the link is not enough, even from an idle machine: the link must be plainly
    // Ok.
    return status.CommStatus == Comm::Ok && status.MachineStatus == Machine::Idle;
}

std::optional<SweepOutcome> outcomeOf(const TFRAStatus &status)
{
    // This and NoReply must be tested before the comparison below, which takes every higher link
    // status for a passing disturbance and lets the sweep go on. Only after that is the machine
    // state worth reading.
    if (status.CommStatus == Comm::NotConfirmed)
        return SweepOutcome{.kind = SweepOutcome::Again, .event = FraEvent::StartTimedOut};
    if (status.CommStatus == Comm::NoReply)
        return SweepOutcome{SweepOutcome::Failed, FraProblem::NoReply, FraEvent::NoReply};
    if (status.CommStatus > Comm::DataPoint)
        return std::nullopt;
    if (status.MachineStatus == Machine::Finished)
        return SweepOutcome{SweepOutcome::Complete};
    if (status.MachineStatus == Machine::Problem)
        return SweepOutcome{SweepOutcome::Failed, FraProblem(status.MachineProblemCode),
                            FraEvent::StoppedWithProblem};
    return std::nullopt;
}

} // namespace engine::instruments
