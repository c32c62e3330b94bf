#pragma once

#include "records/channel.h"

#include <QString>

#include <vector>

// The sensor by which a channel's limits watch its cell: an auxiliary input, from 1. Channels have the
// numbers that are shown.
namespace metrology {

// For a channel that has got another one's limits. Its sensor lies on its own cell: it keeps that, and takes
// only how hot the cell may get.
void keepSensor(const auto &before, auto &channel)
{
    if (before.chg.TempMaxChanTemp <= 0)
        return;
    if (channel.chg.TempMaxChanTemp <= 0)
        channel.dis.TempMaxChanTemp = before.dis.TempMaxChanTemp;
    channel.chg.TempMaxChanTemp = before.chg.TempMaxChanTemp;
}

// What to tell of channels that would get, or have got, another one's sensor so. Empty without any.
QString tellOfSharedSensor(int input, const std::vector<qint64> &channels);

// Asks if the input is assigned to other channels only.
bool mayWatch(int input, qint64 channel, const std::vector<qint64> &assignedTo);

} // namespace metrology
