#pragma once

#include "platform/result.h"
#include "records/channel.h"

#include <optional>

// The boards of the tester, numbered by kind: channels, auxiliary inputs, smart batteries, EDA.
namespace engine::link {

inline constexpr quint16 defaultBoardPort = 57540;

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

bool isChannelBoard(int board);
int boardNumberOf(int channel);
records::TVBBrdTypeStruct &boardOf(int channel);

// The channel behind a key of the front end's channel map.
std::optional<int> channelOfKey(int key);

bool IsSecondGenBoard(int channel);
// The boards that run multi-level pulses and send high-speed data.
bool isPulseBoard(const records::TVBBrdTypeStruct &board);
// System types 4 and 5.
bool isHighPowerSystem();

} // namespace engine::link
