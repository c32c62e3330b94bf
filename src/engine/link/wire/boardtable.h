#pragma once

#include "boards/configuration.h"
#include "engine/link/wire/frame.h"
#include "platform/network/socket.h"
#include "platform/result.h"
#include "records/forward.h"

#include <optional>

// The boards of the tester, numbered by kind: channels, auxiliary inputs, smart batteries, EDA.
namespace engine::link {

inline constexpr int maxBoards = 64;                    // that link states and channel keys can tell apart
inline constexpr QStringView selfNamingModel = u"R358"; // a BrdVersion that no firmware version replaces

// The values of TBoardComms::BoardType.
enum BoardKind : quint8 {
    ChannelBoard = 0,
    AuxInputBoard = 1,
    SmartBatteryBoard = 2,
    EdaBoard = 3,
    LaterSmartBatteryBoard = 4,
};

// The bits of a board's PowerFailFlag.
enum PowerFailFlag : quint8 { SensesPowerFailure = 1, BoardAnswers = 2 };

// Fills base::arrays().boardComms from the settings and IPBrd.cfg; the schedule of polls begins now.
Result<void> LoadIPBoardConfig();

// Fails on a tester with more than maxBoards.
Result<void> checkBoardCount();
int boardCount(); // of all kinds, at most maxBoards
// Where the board's link state is kept: the EDA boards count from the top down.
int BoardSlot(int board);

// Null for a board on raw Ethernet.
const platform::Endpoint *udpEndpointOf(Station station);

bool isChannelBoard(int board);
bool isSmartBatteryBoard(int board);
int boardNumberOf(int channel);
std::vector<int> channelsOf(int board);
// Puts the channels in an order that takes one of each board after the other, so that the boards can rest
// behind a command at the same time.
std::vector<int> inTurnsOfBoards(std::vector<int> channels);
records::TVBBrdTypeStruct &boardOf(int channel);

// The channel behind a key of the front end's channel map.
std::optional<int> channelOfKey(int key);
std::optional<int> channelAt(int board, int position);

bool IsSecondGenBoard(int channel);
// Whether the board runs multi-level pulses and sends high-speed data.
bool isPulseBoard(const records::TVBBrdTypeStruct &board);
using boards::hasSeveralRanges;
// Whether one of the board's channels can deliver 300 W or more; only on system types 0 and 6.
bool IsHighPowerBoard(int board);
// Whether the tester is of system type 4 or 5.
bool isHighPowerSystem();

} // namespace engine::link
