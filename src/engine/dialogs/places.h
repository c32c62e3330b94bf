#pragma once

// The numbers by which system events 101 and 102 name a routine.
namespace engine::dialogs::Place {

enum : int {
    FunctionsRefresh = 200,
    LoadInitialDataDLL = 1110,
    BoardConfig = 1120,
    SW_DIG_IO_Config = 1120,
    ShowAlgDetails = 1170,
    SetupDLL = 1180,
    ShowInit9 = 1200,
    FileStart = 1201,
    SetNetAdapter = 1411,
    SetNotInUse = 1412,
    MsgBoxWithBarcode = 1413,
    ReportProblem = 1414,
    DelArchive = 1415,
    AssignAux = 1431,
    ShowCommStats = 1432,
    DebugPanel = 1433,
    ShowT4Details = 1434,
    T4Tick = 1435,
};

} // namespace engine::dialogs::Place
