#pragma once

#include "engine/base/timing/sequence.h"
#include "engine/base/unit.h"
#include "metrology/ranges.h"
#include "platform/result.h"

// Who drives a channel in maintenance mode. From takeChannel until it has been halted no test starts on it,
// and only a channel that was taken is ever sent a maintenance command, a stop or a terminate.
namespace engine::calibration {

using base::Sequence;
using metrology::Direction;

Unit &maintenanceUnit();

enum class Driver {
    Hand, // gives way to any other
    Run,
};

// Refuses a channel that holds a test or is not Available for another reason.
Result<void> checkHoldsNoTest(int channel);
// Also one that another run drives, or that is still being halted. Only who drives it by hand waits for no
// end of his own halt.
Result<void> checkCanTake(int channel, Driver driver = Driver::Run);
// What is left of a halt doesn't follow.
Result<void> takeChannel(int channel, Driver driver);
// Of a channel that stands still.
void releaseChannel(int channel);

// Stops it, rests it, terminates it and then releases it: about two seconds, which nobody has to wait for.
void haltChannel(int channel);
bool isBeingHalted(int channel);

// The steps before a run, for a channel that was taken.
void prepareChannel(platform::Sequence &steps, int channel);
// Until its own status says so, or it is clear that none will come.
void awaitIdle(platform::Sequence &steps, int channel);

enum class Control { ConstantOutput = 0, ConstantCurrent = 1, VoltageInput = 7 };
void driveChannel(int channel, int range, Direction direction, Control control, quint16 word);
// Without a current, while an outside source sets its voltage.
void holdAtZero(int channel, int range, Direction direction);

// Refuses a channel that was stopped or lost behind its driver's back.
Result<void> checkStillDriven(int channel);

// What a channel in maintenance mode reports in place of its test time.
struct RawWords {
    quint16 Iout = 0, Iin = 0, Vin = 0;
};
RawWords rawWordsOf(int channel);

} // namespace engine::calibration
