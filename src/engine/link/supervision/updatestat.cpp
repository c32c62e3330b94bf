#include "engine/api/link.h"
#include "engine/base/events/guard.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/profiling.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/supervision/alarms.h"
#include "engine/link/supervision/channelstate.h"
#include "engine/link/supervision/lostboards.h"

namespace engine::link {
namespace {

constexpr int supervisionPlace = 870;
constexpr int supervisionSlot = 9;

// Returns whether its cell may be driven now.
bool followChannel(int channel)
{
    const records::VBchInfoType &status = base::shared().status[channel];
    base::guarded(supervisionPlace, [&] { UpdateChannelState(int(modeOf(status)), status.RF2, channel); });
    return mayDriveItsCell(channel);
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
    bool anyCellIsDriven = false;
    for (int channel = 0; channel < base::channelCount(); ++channel)
        anyCellIsDriven |= followChannel(channel);
    base::guarded(supervisionPlace, [&] { superviseDoors(anyCellIsDriven, alarms); });
}

} // namespace engine::link
