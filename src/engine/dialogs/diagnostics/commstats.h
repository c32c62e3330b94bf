#pragma once

#include "engine/base/unit.h"
#include "records/forward.h"

#include <QStringList>

#include <vector>

// Counts the messages to the controller and auxiliary boards, when Debug.ini has EnableCommStats.
namespace engine::dialogs {

inline constexpr int commandKinds = 32; // a kind is a command byte without its three channel bits

struct CommCounters {
    qint64 Good = 0, Fail = 0, Unknown = 0, Total = 0;
};

struct TControllerCommStats {
    std::array<CommCounters, commandKinds> CMDs;
};

Unit &commStatsUnit();

void InitCommStats();
void ResetCommStats();
// For every attempt, so it has to stay cheap.
void AddCommStatsMessage(const records::MsgType &LanMsg, bool NoPing, quint16 PingResult);

// One for each board; none while the counting is off.
const std::vector<TControllerCommStats> &ControllerCommStats();
QString captureTimeText();

// The table of the counters: a row for each kind of each board.
QStringList commStatsTitles();
QStringList commStatsRow(int row);
// All of it, separated by tabs.
QString commStatsText();

} // namespace engine::dialogs
