#include "engine/customer/vesk/station.h"

#include "engine/base/state/shared.h"
#include "engine/link/readings/conversions.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"
#include "platform/time/datetime.h"
#include "records/position.h"

namespace engine::customer::vesk {

using enum records::ChannelState;
using platform::isOneOf;

records::ChannelState stateOf(int channel)
{
    return base::shared().positions.has(channel) ? base::shared().positions[channel].Stat : NotApplicable;
}

bool hasPassed(const TVESKTestData &cell, int channel)
{
    return stateOf(channel) == Completed && cell.Fail.isEmpty() && cell.Time_Stamp != 0;
}

bool AllChannelsAvailable()
{
    for (int channel = 0; channel < channelCount; ++channel) {
        if (stateOf(channel) != Available)
            return false;
    }
    return true;
}

bool TestFinished(const Station &station)
{
    for (int channel = 0; channel < channelCount; ++channel) {
        const TVESKTestData &cell = station.VESKTestData[channel];
        const records::ChannelState state = stateOf(channel);
        const bool runs =
            isOneOf(state, Selected, Active, Start, PowerFail, NoController, ShutDown, Starting);
        if (cell.isUsable() && (runs || (isOneOf(state, Suspended, Problem) && cell.Fail.isEmpty())))
            return false;
    }
    return true;
}

double LongestTestTime()
{
    double longest = 0;
    for (int channel = 0; channel < channelCount; ++channel) {
        if (isOneOf(stateOf(channel), Active, Suspended, Completed, Problem))
            longest = std::max(longest, link::ChannelTestTime(channel, base::shared().status[channel]));
    }
    return longest;
}

int nextUsableChannel(const Station &station, int channel)
{
    for (int ahead = 1; ahead < channelCount; ++ahead) {
        if (const int next = (channel + ahead) % channelCount; station.VESKTestData[next].isUsable())
            return next;
    }
    return channel;
}

void ClearTestData(Station &station)
{
    for (TVESKTestData &cell : station.VESKTestData)
        cell = {
            .Bad = cell.Bad, .StepStartChanStat = cell.StepStartChanStat, .LastChanStat = cell.LastChanStat};
}

QString testerNumberText(const Station &station)
{
    return platform::formatMask(u"00", station.SetupData.TesterNumber);
}

QString stampText(platform::DateTime time)
{
    return platform::formatDateTime(u"MMddyy_HHmmss", time);
}

} // namespace engine::customer::vesk
