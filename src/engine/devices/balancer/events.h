#pragma once

namespace engine::devices {

// System events. events/sentences.cpp has their sentences and tells how to take a new number.
namespace BalancerEvent {
enum : int {
    Problem = 1300,
    Cleared = 1301,
    SlaveProblem = 1302,
    UnknownBoard = 1303,
    ReceiveFailed = 1319,
};
} // namespace BalancerEvent

} // namespace engine::devices
