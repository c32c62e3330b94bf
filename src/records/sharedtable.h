#pragma once

#include "records/numbers.h"

#include <array>
#include <cstddef>

namespace records {

// The table of pointers to the front end's arrays that InitializeVars takes.
using SharedArrayTable = std::array<void *, 42>;

enum class SharedEntry : std::size_t {
    ChannelMap = 0,
    Positions = 1,
    PositionExts = 2,
    Status = 3,
    RawAuxReadings = 4,
    Boards = 5,
    ExtParams = 6,
    ChParms = 7,
    ChamberAddress = 8, // zero-terminated 8-bit text
    AuxBoards = 10,
    CombinedChannels = 11,
    Initial2Data = 14,
    Initial3Data = 15,
    Initial5Data = 16,
    Initial6Data = 17,
    Initial7Data = 18,
    Initial11Data = 19,
    AdvancedStart = 20,
    CommCounters = 22,
    MemShare = 23,
    Chambers = 27,
    DebugSwitches = 28,
    WindowRequest = 29,
    StartPending = 30,
    EngineRequests = 31,
    DownloadBoard = 32,
    AuditSkipChannel = 33,
    AnalyzerHeartbeat = 35,
    PowerFailBoard = 36,
    PowerFailChannel = 37,
    RegimeSlots = 38,
    UserId = 39,
    VoltageDividers = 41,
};

inline constexpr int channelMapSize = 8192;
inline constexpr u16 noChannel = 10000; // in the channel map
inline constexpr int chamberTableSize = 257;

// The bits of SharedEntry::EngineRequests.
enum EngineRequest : u16 {
    PositionsStored = 1,
    ShutDown = 2,
    ShutDownAfterTooManyEvents = 4,
    ShutDownAfterFatalError = 8,
};

} // namespace records
