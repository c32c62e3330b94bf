#pragma once

#include <chrono>
#include <functional>

// The power supply that fires a thermal battery: SCPI on a serial line.
namespace frontend::start {

// Lets the time pass while the tester goes on. False, at once, when the operator has cancelled.
using Pause = std::function<bool(std::chrono::milliseconds)>;

// Whether a supply answers on that port. Its output is off afterwards.
bool ProbeFiringSupply(int portNumber, const Pause &pause);

// Switches the output on. The supply doesn't answer; false when the line failed.
bool SetUpFiringSupply(int portNumber, float volts, const Pause &pause);

} // namespace frontend::start
