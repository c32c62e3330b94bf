/*
 * Declares the dialog that assigns addresses and test channels to balancer boards, and the rule
 * for when a channel may be used.
 */
#pragma once

#include "engine/devices/balancer/boards.h"
#include "platform/result.h"
#include "widgets/windows/dialog.h"

namespace engine::devices {

inline constexpr char channelNotAvailableText[] = "The test channel must be available.";
// Also true for -1, no channel.
bool isFreeForBalancers(int channel);

struct BalancerAssignment {
    int lastPart = 0; // of the address
    int channel = -1;
};

// "Setup Cell Balancers"
class BalancerSetupWindow : public widgets::Dialog
{
public:
    using Save = std::function<Result<void>(const std::vector<BalancerAssignment> &)>;
    BalancerSetupWindow(const BalancerSetup &setup, Save save);

private:
    QWidget *makeGrid();
    // The row isn't checked, so it must be a valid index of m_rows.
    BalancerAssignment &at(int row) { return m_rows[std::size_t(row)]; }
    QStringList freeAddresses(int row);

    // The address up to its last part, which is appended as a number.
    QString m_range;
    std::vector<BalancerAssignment> m_rows;
};

} // namespace engine::devices
