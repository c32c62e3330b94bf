#pragma once

#include "formats/formation/systemlayout.h"
#include "platform/time/moment.h"
#include "records/channelstate.h"
#include "records/endedstep.h"

#include <array>
#include <bitset>
#include <functional>
#include <optional>
#include <vector>

// What the shell knows of its trays and cells. Values only: the supervision makes them, the windows show
// them.
namespace formation {

using records::ChannelState;

// Of a tray location, from 1.
struct TrayPlace {
    int column = 0, row = 0;

    bool operator==(const TrayPlace &) const = default;
};

// What was started on a tray location.
struct TrayRun {
    QString TestName; // of the data files; empty when nothing runs
    QString ProcName, ProcDesc;
    int ProcSteps = 0; // without the last one, "End"
    QString TrayBarcode;
    QString RegimeName;
    int RegimeStep = -1;                                                // -1 without a regime
    float Weight = 0, Volume = 0, Length = 0, Thickness = 0, Width = 0; // g, ccm, mm
    platform::DateTime LoadDateTime = 0, StartDateTime = 0;
    QString MfgCode, CellType, Comment;
};

enum class TrayStatus : quint8 {
    Available = 0,
    Active = 2,
    Suspended = 3,
    Complete = 4,
    Problem = 5,
    PowerFail = 9,
    NoController = 10,
    CompleteWithFaults = 11,
    Stopping = 12,
    Mixed = 255,
};

enum class TrayLock : quint8 { Unknown = 0, SwitchSet = 1, Ready = 3 };

struct Tray {
    formats::TTrayPos place;
    TrayRun run;
    TrayStatus GenStatus = TrayStatus::Available;
    TrayLock LockStatus = TrayLock::Unknown;
    // The lowest step of its active channels, from 0; nothing when none is active.
    std::optional<int> MinProcStep;

    // A tray with a formation file is in use even if the tester doesn't know its channels any more.
    bool isInUse() const { return GenStatus != TrayStatus::Available || !run.TestName.isEmpty(); }
    bool isReady() const { return place.inUse() && !isInUse() && LockStatus == TrayLock::Ready; }
};

enum class VoltageCheck : quint8 { NotArmed, Armed, Fired, Handled };

enum CellFault : quint8 {
    Empty = 0x01,
    Negative = 0x02,
    AboveVSafeHi = 0x04,
    BelowVSafeLo = 0x08,
    FaultEnd = 0x10, // its step ended by a fault condition
    ChannelProblem = 0x20,
};

struct Cell {
    ChannelState state = ChannelState::Available; // as the tester publishes it
    VoltageCheck VSafeMaxCheckState{}, VSafeMinCheckState{};
    quint8 CellState = 0;           // CellFault bits
    std::optional<quint8> faultEnd; // how its last step ended, by GOTO_byte1; nothing before the first look
    records::EndedStep endedStep;
    bool StateCleared = false;
    bool IsStopped = false;      // for its fault, as far as this program has seen it
    bool MarkEmpty = false;      // for the next start only
    bool MarkBad = false;        // until it is marked well again
    bool SuspendedAlone = false; // by somebody, and not with the whole system; until it goes on

    bool mayStart() const { return CellState == 0 && !MarkEmpty && !MarkBad; }
    bool hasFault() const { return CellState > Empty && !(CellState & Empty); }
    // One that a resume leaves as it is unless the operator says otherwise. One that was stopped can't go on.
    bool isSafetySuspended() const { return hasFault() && state != ChannelState::Available; }

    void changeChecks(VoltageCheck from, VoltageCheck to);
    void watchAgain(); // as it goes on behind a fault
};

struct BoardOutput {
    quint8 DigOutByte = 0, BlinkMaskByte = 0;

    bool operator==(const BoardOutput &) const = default;
};

// What a command is for.
struct Target {
    enum Kind { System, OneTray, OneChannel };
    Kind kind = System;
    TrayPlace tray;
    int channel = 0;

    static Target system() { return {}; }
    static Target of(TrayPlace tray) { return {OneTray, tray, 0}; }
    static Target of(int channel) { return {OneChannel, {}, channel}; }
};

// All of it at one moment.
struct SystemState {
    static constexpr int maxBoards = 32;

    formats::TSystemLayout layout;
    std::vector<Tray> trays;                        // of the locations in use, by column and then row
    std::vector<TrayPlace> places;                  // of each of them
    std::vector<Cell> cells;                        // by channel; entry 0 is unused
    std::array<BoardOutput, maxBoards + 1> outputs; // by controller board, from 1
    std::bitset<maxBoards + 1> sentOutputs;         // the boards that ever got one
    bool TvkTest32Hanging = false;

    const Tray *trayAt(TrayPlace place) const; // null for a location that is not in use
    const Tray *trayOf(int channel) const;     // null when no location has this channel
    // The one in use that has this label, the last one if it was moved; null without one.
    const Tray *trayLabelled(const QString &label) const;
    std::optional<TrayPlace> GetTrayPos(int ChanNum) const;
    std::vector<int> channelsOf(const Target &target) const;
    // Nothing of a running tray is shown by a tester that has just started, until the boards have answered.
    bool isUnknown(int channel, const std::function<ChannelState(int channel)> &stateOf) const;
    bool isSafetySuspended(int channel) const; // or may be, while that is unknown
    // Whether this channel can't drive its cell, or one that is combined with it can't.
    bool isOutOfUse(const formats::TTrayPos &place, int channel) const;
    int interruptedCells(const Tray &tray) const; // which wait for a resume without a fault of their own
};

} // namespace formation
