#pragma once

#include <QString>
#include <array>
#include <vector>

namespace engine::devices {

inline constexpr int cellsPerBalancer = 8;
using CellValues = std::array<float, cellsPerBalancer>;

enum class BalancerState : quint16 {
    Available = 0,
    Starting = 1,
    Active = 2,
    Complete = 3,
    BoardError = 4,
    CommError = 5,
    SlaveErrors = 6,
    SlavesOutOfSync = 7, // never set
    FailedStart = 8,
};

constexpr bool isError(BalancerState state)
{
    return state >= BalancerState::BoardError;
}

struct TBalancerBoard {
    enum Order : qint32 { Alone = -1, Leader = 0, Member = 1 };
    static constexpr quint8 errorMissing = 254, errorUnknown = 255;

    QString IPAddress;
    quint8 OctetAddr = 0;
    qint32 TestChan = -1;
    Order GroupOrder = Alone;
    std::vector<int> SlaveList; // the other boards of its channel, ascending by address

    bool isKnown = false; // its first reply has been taken into account
    bool Active = false;  // as the board says
    quint8 ReportedError = errorUnknown;
    qint64 SendTime = 0, ReplyTime = 0, StartTime = 0; // ticks
    CellValues Voltage{}, LastVoltage{};
    BalancerState Status = BalancerState::Available;
    BalancerState LastStatus = BalancerState::Available; // as last logged
    bool BalanceStarting = false;                        // it has acknowledged the start
    qint32 FailedStartCount = 0;
};

// What CellBalance.ini holds.
struct BalancerSetup {
    QString IPAddressRange = "192.168.127.";
    int DestPort = 8886;
    std::vector<TBalancerBoard> BalanceData;
};

} // namespace engine::devices
