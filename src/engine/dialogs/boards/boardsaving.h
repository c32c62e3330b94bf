#pragma once

#include "engine/dialogs/boards/relaytiming.h"
#include "platform/result.h"

#include <QStringList>

// From what the operator has chosen to a board's record, its file and the board itself.
namespace engine::dialogs {

struct BoardSettings {
    int channels = 0; // 0: none is chosen
    int brdType = -1; // likewise
    QString speed;
    int SpecialRange = 0;
    int RAttn = 0;
    bool millisecondPulses = false;
    bool passiveSmartBattery = false;
    QStringList specialDevices;       // by position
    std::optional<UserTiming> timing; // nothing: the defaults of the board type
};

// Fails when one of its channels is more than available, blocked or without a position.
Result<void> checkBoardIsIdle(int board);

// `board` with the settings; they change nothing yet.
tl::expected<records::TVBBrdTypeStruct, TimingRefusal> withSettings(records::TVBBrdTypeStruct board,
                                                                    const BoardSettings &settings);

// Stores and sends the record, and brings the states of the board's channels up to date. A failure changes
// nothing.
Result<void> saveBoard(int board, const records::TVBBrdTypeStruct &record);

// Asks the operator about a board type that doesn't suit the channel's power. True: do not save.
bool QuitBdPwrSelection(int Chan, int BrdType);

} // namespace engine::dialogs
