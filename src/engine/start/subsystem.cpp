#include "engine/base/subsystem.h"

#include "engine/api/start.h"
#include "engine/base/neighbours/start.h"
#include "engine/start/pulses/channelprofile.h"
#include "engine/start/request/pendingstart.h"
#include "engine/start/request/startmessage.h"
#include "engine/start/waveform/waveformdata.h"

namespace engine::start {

Subsystem subsystem()
{
    return {.units =
                {
                    &startMessageUnit(),
                    &pendingStartsUnit(),
                    &emlpProfilesUnit(),
                    &waveformsUnit(),
                },
            .enterCalls = [] {
                neighbours::Start &calls = neighbours::start();
                calls.SetPosStatusDLL = SetPosStatusDLL;
                calls.SendCal = SendCal;
                calls.CheckCal = CheckCal;
                calls.SendFWPowerSafetyDLL = SendFWPowerSafetyDLL;
            }};
}

} // namespace engine::start
