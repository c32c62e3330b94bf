#pragma once

#include "platform/result.h"

#include <QByteArray>

#include <array>
#include <optional>

// The few messages that the front end builds itself. Each is a value, since any wait lets others send.
namespace frontend {

// A short request, from its first tag byte on: "B000", the board, "0MASTER", the length, the command and its
// parameters.
struct MasterMessage {
    static constexpr int commandAt = 14;
    static constexpr int parametersAt = 15;

    // With command 0 and no parameters.
    explicit MasterMessage(int board);

    quint8 &command() { return bytes[commandAt]; }
    MasterMessage &set(quint8 command, std::initializer_list<int> parameters = {});

    std::array<quint8, 64> bytes{};
};

// To the board of a channel (from 0), with its position as the command. Nothing for a channel that the tester
// lacks.
std::optional<MasterMessage> BuildMasterMessage(int channel);

// What CheckMsg says. There are further answers, to commands.
enum SendOutcome : quint16 {
    Answered = 0,
    TimedOut = 2,
    AnsweredByLoader = 4,
    BoardIsDown = 5,
    NotSent = 12,
    NoSecondReply = 13
};

// A board acknowledges in several ways. One that runs its loader carries nothing out.
bool isTaken(quint16 outcome);

quint16 SendMsgText(QByteArrayView message, int timeOutMs, bool noPing = false);
quint16 SendPreparedMessage(const MasterMessage &message);

// Boards count from 0; those behind the controller boards are digital-output boards. False when a controller
// board has missed them.
bool SendDigitalOutputs(int board, quint8 output1, quint8 output2);

// Stops at the first block that the board doesn't take.
Result<void> DownloadFileToBoard(int board, const QString &path, int timeOutMs);

// Sends the channel's calibration again if its board has another. Returns what CheckCal found.
int UpdateChannelCal(int channel);

} // namespace frontend
