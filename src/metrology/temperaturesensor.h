#pragma once

#include "records/channel.h"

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

} // namespace metrology
