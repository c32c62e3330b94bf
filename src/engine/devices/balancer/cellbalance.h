#pragma once

#include "engine/base/unit.h"
#include "engine/devices/balancer/boards.h"

#include <span>

// The cell balancers of the tester. Nothing here waits: the pauses between requests pass on timers.
namespace engine::devices {

Unit &cellBalanceUnit();
void InitCellBalance();
void CloseCellBalanceUDP();

// Empty without balancers.
std::span<TBalancerBoard> BalanceData();

// Starts the balancing of the channel's step, or follows it: the state of its leading board, -1 without one.
int GetBalancingStatus(int channel);
void StopAndClearBalancing(int channel);
void ForceStopBalancing(int channel);
int BoardsOnChan(int channel);
bool leadsBalancing(int channel);

// The path of the file in which the board at that address records its running test; empty without one.
QString FindActiveBalancerTest(const QString &address);

} // namespace engine::devices
