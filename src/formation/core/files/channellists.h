#pragma once

#include "platform/result.h"

#include <vector>

// BadChans.cfg and its like: a channel number a line.
namespace formation {

std::vector<int> readChannelList(const QString &path); // what is no number is passed over
Result<void> storeChannelList(const QString &path, const std::vector<int> &channels);

inline constexpr char badChannelsFile[] = "\\BadChans.cfg";
inline constexpr char clearedChannelsFile[] = "\\ClearedChans.cfg";
inline constexpr char suspendedChannelsFile[] = "\\SuspendedChans.cfg"; // by themselves

} // namespace formation
