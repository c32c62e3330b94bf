#pragma once

#include "engine/devices/balancer/boards.h"
#include "platform/result.h"

#include <QStringList>

// What the operator is shown of the cell balancers, and what can be done about them.
namespace engine::devices {

// In the order of their first boards.
std::vector<int> balancedChannels();
// Indexes into BalanceData(), ascending by address.
std::vector<int> balancersOf(int channel);

QStringList balancerCaptions();
// One for each caption.
QStringList balancerTexts(const devices::TBalancerBoard &board);

bool mayClearBalancerErrors(int channel);
// Also forgets the failed starts, which nothing else does. Leaves a running channel alone.
void clearBalancerErrors(int channel);

bool mayChartBalancing(int channel);
// Hands the running record of the channel's first board to the chart program.
Result<void> startBalancerChart(int channel);

} // namespace engine::devices
