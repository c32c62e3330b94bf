#pragma once

#include "engine/devices/balancer/boards.h"
#include "platform/result.h"

namespace engine::devices {

// From CellBalance.ini, with the groups built. Each bad value takes its default.
Result<BalancerSetup> loadCellBalanceIni(int boards, int channels);
Result<void> SaveCellBalanceIni(const BalancerSetup &setup);

void setBalancerAddress(TBalancerBoard &board, const QString &range, int lastPart);
// The boards of one channel are a group, led by the one with the lowest address.
void BuildBalancerGroups(std::vector<TBalancerBoard> &boards);

} // namespace engine::devices
