#pragma once

#include "engine/api/link.h"
#include "engine/link/wire/frame.h"

// Single orders to a channel. ChStartDLL, ChStopDLL, SafetyChStopDLL, ChTerminateDLL, ChMaint_GO, SetIsoRelay
// and ResetBoard are exports; the engine itself stops channels by the functions below, which name what is to
// follow. Whether an order took effect shows in the channel's next status; the operator is told of a start
// that got no answer, and stops are repeated (pendingstops.h).
namespace engine::link {

// The bits of TSafetyStatus::ProblemBM.
enum ProblemBit : quint64 {
    VoltageHigh = 1 << 0,
    VoltageLow = 1 << 1,
    ChargeCurrent = 1 << 2,
    DischargeCurrent = 1 << 3,
    ChargePower = 1 << 4,
    DischargePower = 1 << 5,
    ChargeBrickPower = 1 << 6,
    DischargeBrickPower = 1 << 7,
    OverTemperature = 1 << 8,
    CurrentRatio = 1 << 9,
    FormulaFailed = 1 << 10,
    DataFileTooLarge = 1 << 11,
    SetPointOutOfRange = 1 << 12,
    AuditStop = 1 << 13,
    WaveformOverrun = AuditStop,
    InMultiLevelPulse = 1 << 14,
    ProcedureErrorState = 1 << 15,
    BalancerFailed = 1 << 16,
    AuxBoardLost = 1 << 17,
    SmbBoardLost = 1 << 18,
    SmbClientFailed = 1 << 19,
    CanPositionLost = 1 << 20,
    SmbChargeUnreadable = 1 << 21,
    SmbBatteryLost = 1 << 22,
    SmbRefreshFailed = 1 << 23,
};

// ChStartDLL with its outcome: whether the board answered. A channel that must stand is not started.
bool startChannel(int channel);

// How long a stopped channel stands.
enum class Until {
    // Until somebody resumes, starts or clears it (standstill.h). Its user library hears of the stop.
    Resumed,
    // The same, ordered by an operator or a client: his resume counts at once.
    OperatorResumes,
    // The engine may start it by itself, unless it must stand for another reason.
    NextStart,
};
enum class Outputs { Off, Stay }; // the channel's digital ones

// False when the channel takes no stop for now. One that is to stand until it is resumed gets its stop as
// soon as it does. Never throws: a failure here keeps no other channel from its stop.
bool stopChannel(int channel, Until until, Outputs outputs = Outputs::Off) noexcept;

// Suspends the channel's test, also one that is with an analyzer.
void suspendTest(int channel, Until until = Until::Resumed) noexcept;
// The same where anything goes on, for whoever watches over cells: a test that runs, waits or will go on by
// itself, also out of reach, or an output that a partner program drives. Returns whether anything did. The
// log and the operator hear of it from the caller, which calls pollDueBoards between many such stops.
bool suspendWhatGoesOn(int channel) noexcept;

// To be called first by whoever stops many channels: each stop is stored before the next one is sent, and a
// disk may stand still. Sends a bare stop to those that drive a cell, in this order, and waits for nothing.
// Each of them must get its own stop, or it would stand without a word. No event may run in between, or a
// channel would seem to have been suspended before.
void stopAhead(std::span<const int> channels) noexcept;

enum class Afterwards { Unchanged, Available }; // the channel's state
// Stops the channel too. Its board forgets the test.
void terminateTest(int channel, Afterwards state, Outputs outputs = Outputs::Off) noexcept;

// Whether the channel stands, or its stop is repeated until it does. One that takes no stop yet may still
// need one for safety.
bool hasBeenStopped(int channel);
// Whether the channel was stopped behind its last reading, which then is no reason to stop it once more.
bool wasStoppedSince(int channel);

// For a fault of this very channel, its cell or its sensors: notes the reason in its ProblemBM and stops it.
// It then shows `Problem`, and with ProblemSuspendsAll=1 the whole tester is suspended. For a cause around
// the channels, such as an open door, suspendWhatGoesOn is the right stop.
void stopForSafety(int channel, ProblemBit reason);

void SendMaintRest(int channel);
void SendChannelCommand120(int channel, quint8 value); // announces a download
void SendRelayDefault(int channel);
// Both switch the relay of a channel for high currents. False when its board has missed that.
bool SendRelayCommand(int channel, quint8 value);
bool switchIsoRelay(int channel, bool connect);
Outcome TogglePicComm(int channel);

// Changes the levels of a running pulse step (from 0). `kind` is 1 for currents and 3 for powers. False when
// the board has missed them.
bool SetActivePulse(int channel, int step, int kind, quint32 highLevel, quint32 lowLevel);

// Sends the firmware only to a board whose loader has asked for it.
void ResetAndReloadBoard(int board);

// System types 4 and 5 start one channel at a time. Whether another one is being started, on a board that
// answers.
bool isAnotherBeingStarted(int channel);
// Whether another one has had its start command, and its controller checks its relays.
bool isAnotherConnecting(int channel);
// False when the channel must wait for another one that is being started, or is about to be.
bool FindOtherActiveChannel(int channel);

} // namespace engine::link
