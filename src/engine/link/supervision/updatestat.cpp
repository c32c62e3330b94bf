#include "engine/api/link.h"
#include "engine/base/events/guard.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/profiling.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/supervision/alarms.h"
#include "engine/link/supervision/channelstate.h"
#include "engine/link/supervision/lostboards.h"
#include "engine/link/supervision/strays.h"

namespace engine::link {
namespace {

constexpr int supervisionPlace = 870;
constexpr int supervisionSlot = 9;

void followChannel(int channel)
{
    const records::VBchInfoType &status = base::shared().status[channel];
    base::guarded(supervisionPlace, [&] { UpdateChannelState(int(modeOf(status)), status.RF2, channel); });
}

bool isAnyCellDriven()
{
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (mayDriveItsCell(channel))
            return true;
    }
    return false;
}

} // namespace

// Each piece has a guard of its own: a failure in one must not blind the others.
extern "C" void UpdateStat()
{
    if (!base::isBound())
        return;
    const base::ProfileBracket bracket(supervisionSlot);
    const Alarms alarms = base::guarded(supervisionPlace, Alarms{}, superviseAlarmInputs);
    base::guarded(supervisionPlace, superviseChamberFaults);
    base::guarded(supervisionPlace, superviseBoardLinks);
    beginPassOverChannels();
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        followChannel(channel);
        if (!alarms.areAny()) // at an alarm all stand, and the operator is told first
            superviseMeanwhile();
    }
    base::guarded(supervisionPlace, tellOfStrays);
    base::guarded(supervisionPlace, [&] { superviseDoors(isAnyCellDriven(), alarms); });
}

} // namespace engine::link
