/*
 * Keeps a pulse state for each channel and tells whether a board is busy with a pulse, going by
 * its first channel. The clock moves that state on only when isBusyWithPulse is called.
 */
#include "engine/link/polling/multilevelpulse.h"

#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/wire/boardtable.h"
#include "records/channel.h"

#include <map>

namespace engine::link {
namespace {

constinit UnitOf<std::map<int, MultiLevelPulse>> pulses; // by channel

} // namespace

Unit &multiLevelPulsesUnit()
{
    return pulses;
}

MultiLevelPulse &multiLevelPulseOf(int channel)
{
    return (*pulses)[channel];
}

bool isBusyWithPulse(int board)
{
    const records::TVBBrdTypeStruct &type = base::shared().boards[board];
    if (!isPulseBoard(type))
        return false;
    MultiLevelPulse &pulse = multiLevelPulseOf(type.FirstChanOnBrd);
    const quint64 now = base::GetTickCount64ms();
    // One call moves the state by one step at most. With the times 1000 and 1500, a call at 1000
    // begins Pulsing, and a later one at 1501 ends it.
    if (pulse.Status == MultiLevelPulse::Waiting && now >= pulse.StopPingTime)
        pulse.Status = MultiLevelPulse::Pulsing;
    else if (pulse.Status == MultiLevelPulse::Pulsing && now > pulse.ResumePingTime)
        pulse.Status = MultiLevelPulse::Over;
    return pulse.Status == MultiLevelPulse::Pulsing;
}

} // namespace engine::link
