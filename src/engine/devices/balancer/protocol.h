#pragma once

#include "engine/devices/balancer/boards.h"
#include "engine/exec/supervision/procdata.h"

#include <QByteArray>
#include <optional>

// The balancers' JSON-RPC calls.
namespace engine::devices {

struct BalancerFunction {
    int FClass = 0, FNum = 0;

    bool operator==(const BalancerFunction &) const = default;
};

namespace BalancerCall {
inline constexpr BalancerFunction Poll{0, 1}, Information{0, 2}, Clear{0, 5};
inline constexpr BalancerFunction Start{1, 1}, Stop{1, 2}, GroupStart{1, 3};
inline constexpr BalancerFunction Voltages{2, 16};
} // namespace BalancerCall

// One without further parameters.
QByteArray balancerRequest(BalancerFunction function);
// With the last address parts of a group's boards it is a group start.
QByteArray balancerStart(const exec::TCellBalanceData &step, int activeCells,
                         const std::vector<quint8> &gbip = {});

struct BalancerReply {
    std::vector<int> faults; // their system events; with one, the rest means nothing
    BalancerFunction function;
    std::optional<bool> balState;
    std::optional<quint8> Error;
    std::optional<std::vector<float>> Vcells; // 8 at most; -1 for one that is no number
};

BalancerReply parseBalancerReply(QByteArrayView text);

} // namespace engine::devices
