#pragma once

#include <QString>

#include <optional>

// What a scanner reads from the laboratory's labels, in upper case.
namespace frontend {

// The channel of "00000012.CHANNEL" is the one that the grid shows as 12.
bool isChannelLabel(const QString &text);
std::optional<int> channelOfLabel(const QString &text);
bool isCommandLabel(const QString &text);

} // namespace frontend
