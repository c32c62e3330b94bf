#pragma once

#include "engine/start/request/objection.h"

// What a request asks for, and how that enters a channel's position record.
namespace engine::start {

inline constexpr int highestGain = 7; // of the codes in VGain

// The names that a regime, or a request in the remote-control folder, has left for a channel.
struct RegimeSlot {
    QString entryName;
    QString dataName;
};

int addressedChannel(const StartRequest &request); // the first when it names none
RegimeSlot regimeSlotOf(const StartRequest &request);

// The last cycle is kept in 16 bits, where 0 stands for no limit.
Checked checkCycles(int startCycle, int totalCycles);
void enterCycles(int channel, int startCycle, int totalCycles);
// Of a test that begins in `cycle`, which its starting status has.
void enterLastCycle(int channel, int cycle, int totalCycles);
// Gain, report alignment, C-rate, resistors and CAN position of a new test.
void enterOptions(const StartRequest &request, int channel);
// The same for a test that goes on.
void enterRestartOptions(const StartRequest &request, int channel);
// The kind of initial data that was entered with the request, or that the engine measures; 0 for none.
int initialDataKind(const StartRequest &request);

} // namespace engine::start
