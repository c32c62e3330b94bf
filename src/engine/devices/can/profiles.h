#pragma once

#include "engine/base/unit.h"

#include <QString>
#include <chrono>
#include <set>

// The signals that the profile of a CAN position names. The profiles lie in base::arrays().canPositions.
namespace engine::devices {

Unit &canProfilesUnit();

// With a negative channel from the CAN folder; otherwise from the channel's data file, into its own position.
// When there is nothing to load, the position keeps the profile that it has.
void LoadCANProfile(int CANPos, int Channel, const QString &ProfileName);
// For the tests that the channels held when the program last ended.
void LoadCANSetStat();

int FindCANDataReq(int CANPos, const QString &Name); // -1 without one
// From the last frame; nothing until there is one, or without such a signal.
std::optional<float> GetCANDataReqValue(int CANPos, int Index);
// Of these signals, and then of all others of the position's profile; each once.
std::vector<quint32> identifiersOf(const std::set<int> &used, int position);
// A sentence on one of these signals that no longer comes; empty without one.
QString ceasedSignalAmong(const std::set<int> &used, int position, std::chrono::milliseconds silence);
// The same for one that was never heard.
QString unheardSignalAmong(const std::set<int> &used, int position);

// Puts the written signals of all running tests on their buses.
void WriteTimerTimer();

} // namespace engine::devices
