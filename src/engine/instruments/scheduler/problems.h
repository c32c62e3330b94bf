#pragma once

#include <QString>

// Why a measurement waits: the code that its channel shows, and the event in the log.
namespace engine::instruments {

inline constexpr int schedulerPlace = 1510;

// From 100 on they are the analyzers' own.
enum class FraProblem : int {
    None = 0,
    MuxNotWorking = 1,
    CannotConnect = 2,
    StartFailed = 3,
    CannotConnectSolartron = 4,
    NoReply = 5,
    VoltageOutsideLimits = 12,
    WrongProfile = 13,
    NoProfile = 14,
};

enum class FraEvent : int {
    StartFailed = 1001,
    OpenFailed = 1002,
    RunFailed = 1003,
    ParStatOpenFailed = 1004,
    ParStatStartFailed = 1005,
    StoppedWithProblem = 1006,
    NoReply = 1007,
    BackInQueue = 1009,
    StartTimedOut = 1010,
    MuxNotWorking = 1011,
    VoltageOutsideLimits = 1012,
    WrongProfile = 1013,
    NoProfile = 1014,
};

QString problemText(int code);

} // namespace engine::instruments
