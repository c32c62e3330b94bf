#pragma once

#include "testing/soak/soak.h"

// What the channels are given to do.
namespace soak {

inline constexpr double speed = 10; // simulated seconds a second

enum class Work { Cycling, Formulas, Calls, Waveform, SmartBattery, Can, Chamber, Impedance };
inline constexpr std::array allWork{Work::Cycling,      Work::Formulas, Work::Calls,   Work::Waveform,
                                    Work::SmartBattery, Work::Can,      Work::Chamber, Work::Impedance};

Work workOf(int channel, const Plan &plan);
const char *procedureOf(Work work);

// Channel boards and those for auxiliary inputs are 64 at most, so the largest tester has no such inputs.
bool hasAuxInputs(const Plan &plan);

// The sample laboratory with these procedures and the devices that they need.
void install(const Plan &plan);

} // namespace soak
