#pragma once

#include <array>

namespace engine::base {

// By slot number, which the front end passes too.
inline constexpr std::array<const char *, 100> profileNames = {
    "Main loop ALL", // 0
    "Main loop Events",
    "Main loop Poll Tester",
    "MainTimerVB",
    "MainTimerVB Poll Tester",
    "UpdateTimerVB", // 5
    "UpdateTimer Dorvan",
    "UpdateTimerVB BarcodeTimer",
    "UpdateTimerVB SetGridSize",
    "UpdateTimer Dorvan UpdateStat",
    "UpdateTimerVB UpdateStatOLD", // 10
    "UpdateTimerVB UpdateQuickView",
    "UpdateTimerVB UpdateIntermediate",
    "UpdateTimerVB UpdateDetailed",
    "UpdateTimerVB NewSentStartMsg",
    "CommTimer", // 15
    "ManageDataFiles",
    "FRA",
    "Formation WD",
    "Shared memory remote control",
    "Automated Test", // 20
    "Performance calc",
    "UpdateStripChart",
    "HeartbeatTimer",
    "CheckActivity",
    "RCFlushToFile", // 25
    "Disk full check",
    "ProcessEVChamber",
    "PollTester from MainPollTester",
    "PollTester from AuditForm.SuspendAndResetBoard",
    "PollTester from TSolartron1470Socket.ReadAnalyzer", // 30
    "PollTester from WaitSecPing",
    "PollTester from ResetChan A",
    "PollTester from ResetChan B",
    "PollTester from SetStatus A",
    "PollTester from SetStatus B", // 35
    "PollTester from SetStatus C",
    "PollTester from SetStatus D",
    "PollTester from CalDacBtnClick A",
    "PollTester from CalDacBtnClick B",
    "PollTester from TDelArchiveForm.DeleteBtnClick", // 40
    "PollTester from TDelArchiveForm.LoadIt",
    "PollTester from TDelArchiveForm.Swap",
    "PollTester from shutdown_click",
    "PollTester from Initialize2 LoadProcs",
    "PollTester reserved A", // 45
    "PollTester reserved B",
    "ExecuteChan from PollTester status",
    "ExecuteChan from PollTester data point",
    "ExecuteChan from PollTester NewNextBoard",
    "LoadSMBData", // 50
    "UpdateSMBClients",
    "WriteDataFileEx",
    "FlushHighSpeedDPBuffer A",
    "FlushHighSpeedDPBuffer B",
    "ExecuteAll", // 55
    "ExecuteChan from PollTester ExecuteAll",
    "StartFastWF",
    "LoadWaveFormBlock",
    "TerminateFastWF",
    "ParseFirst EXTERNAL", // 60
    "ParseFirst FUNCTION",
    "ParseSecond",
    "CalcExpression EXTERNAL",
    "CalcExpression FUNCTION",
    "CalcBoolExpression FUNCTION", // 65
    "TestStartEvent EXTERNAL",
    "StepStartEvent EXTERNAL",
    "StepEndEvent EXTERNAL",
    "TestEndEvent EXTERNAL",
    "TestSuspendEvent EXTERNAL", // 70
    "TestResumeEvent EXTERNAL",
    "ProcessSafeties from ExecuteChanLocal",
    "ProcessSafeties from AuditTimer;",
    "AuditTimer",
    "TTvkNetForm.WDTimerTimer", // 75
    "TTvkNetForm.HandleUdpData",
    "TTvkNetForm.HandleTcpData",
    "TTvkNetForm.HandleJSONData",
    "TTvkNetForm.HandleData",
    "FlushCloseDataFile All Chans Flush", // 80
    "FlushCloseDataFile All Chans Close",
    "FlushCloseDataFile Single Chans Flush",
    "FlushCloseDataFile Single Chans Close",
    "SMBWriteTimerTimer",
    "TShowSMBForm.UpdateDispTimerTimer", // 85
    "TShowAlgForm.UpdateDispTimerTimer",
    "UpdateMsGrd all chans",
    "UpdateMsGrd single chan",
    "SetActiveColorsVB",
    "Load WF block from file", // 90
    "Send WF block to channel",
    "WF Steps to channel",
    "WF ERs to channel",
    "Verify Send WF block",
    "Status messages", // 95
    "Data points",
    "Aux messages",
    "SMB messages",
    "Other messages",
};

} // namespace engine::base
