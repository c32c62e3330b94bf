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

// Each chamber has a channel to itself, which discharges only at this temperature.
inline constexpr int chambers = 3;
inline constexpr int firstChamberChannel = 5;
inline constexpr double dischargeCelsius = 30;

// The data files of tests that last the whole run, and the template of the charts that follow one.
inline constexpr char lastingFiles[] = "* Calls *";
inline const QString chartTemplate = "C:\\Trevik\\System\\Lab1\\KVEL\\Follow.QCT";

// Channel boards and those for auxiliary inputs are 64 at most, so the largest tester has no such inputs.
bool hasAuxInputs(const Plan &plan);

// The sample laboratory with these procedures and the devices that they need.
void install(const Plan &plan);

} // namespace soak
