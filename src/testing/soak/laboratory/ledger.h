#pragma once

#include "simulator/common/wire.h"
#include "testing/soak/diary.h"

#include <vector>

namespace soak {

// Tells a data point from all others of its channel, since each test counts its cycles from another number.
struct PointKey {
    qint32 cycle = 0, record = 0;
    qint64 ticks = 0; // of the test time
    auto operator<=>(const PointKey &) const = default;
};

struct HandedPoint {
    PointKey key;
    double at = 0;
    quint8 endCode = 0;
    bool isWhole = true; // not under another board's name
};

// What passed the wire of one channel board. Only that board's thread writes; read it when the board is gone.
struct BoardLedger {
    static constexpr int positions = 8;

    std::array<std::vector<HandedPoint>, positions> points;
    std::vector<Period> gaps;  // behind a poll; behind a command the board is owed a pause
    std::vector<Period> waits; // of a request, while this machine had no processor for the simulated board
    double lastRequest = 0;
};

std::unique_ptr<simulator::Wire> tapped(std::unique_ptr<simulator::Wire> wire, int board,
                                        BoardLedger &ledger);

} // namespace soak
