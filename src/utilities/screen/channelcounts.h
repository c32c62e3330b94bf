#pragma once

#include <QString>

#include <vector>

namespace screen {

// How many channels are in the states of one line of the screen.
struct ChannelCount {
    QString name; // of the value's label
    QString caption;
    int channels = 0;
};

// From the top line to the last. States that no line has are "other".
std::vector<ChannelCount> countChannels(const std::vector<quint8> &states);

} // namespace screen
