#pragma once

// The numbers by which the system events 101 and 102 name a routine.
namespace engine::customer::Place {

enum : int {
    VeskScan = 800,
    VeskTick = 1000,
    VeskClick = 1001,
    KanbanScan = 1100,
    PelmarTick = 1430,
    PelmarEvaluation = 1431,
    PelmarClick = 1432,
    KelvoraReports = 1450,
    VerificationTick = 1460,
};

} // namespace engine::customer::Place
