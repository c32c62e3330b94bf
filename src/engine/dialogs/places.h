#pragma once

// The numbers by which system event 102 names a routine.
namespace engine::dialogs::Place {

enum : int {
    LoadInitialDataDLL = 1110,
    ShowInit9 = 1200,
    FileStart = 1201,
    SetNetAdapter = 1411,
    SetNotInUse = 1412,
    MsgBoxWithBarcode = 1413,
    ReportProblem = 1414,
    DelArchive = 1415,
};

} // namespace engine::dialogs::Place
