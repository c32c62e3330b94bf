/*
 * Assembles the link's part of the engine as one value: pointers to the units that hold the state
 * of its source files, and a function that hands some of the link's calls to its neighbours. The
 * units are reached through accessors such as alarmsUnit(), which returns a file's private state
 * as a plain Unit, so the list needs to know nothing of the types behind it. Building the value
 * runs none of the handing over; that happens when enterCalls is called.
 */
#include "engine/base/subsystem.h"

#include "engine/base/neighbours/link.h"
#include "engine/link/commands/doors.h"
#include "engine/link/commands/outputs.h"
#include "engine/link/commands/pendingstops.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/firmware/download.h"
#include "engine/link/firmware/images.h"
#include "engine/link/polling/auxreplies.h"
#include "engine/link/polling/currentfilter.h"
#include "engine/link/polling/decoding.h"
#include "engine/link/polling/highspeed.h"
#include "engine/link/polling/markers.h"
#include "engine/link/polling/multilevelpulse.h"
#include "engine/link/polling/polling.h"
#include "engine/link/polling/schedule.h"
#include "engine/link/polling/sections.h"
#include "engine/link/polling/storedreadings.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/smartbattery/requests.h"
#include "engine/link/smartbattery/scanning.h"
#include "engine/link/supervision/alarms.h"
#include "engine/link/supervision/chambers.h"
#include "engine/link/supervision/channelstate.h"
#include "engine/link/supervision/handover/type1steps.h"
#include "engine/link/supervision/handover/unknownprocedures.h"
#include "engine/link/supervision/handover/waitingsteps.h"
#include "engine/link/supervision/otherboards.h"
#include "engine/link/supervision/parallelresistor.h"
#include "engine/link/supervision/periodic.h"
#include "engine/link/supervision/startup.h"
#include "engine/link/supervision/strays.h"
#include "engine/link/supervision/userfunctions.h"
#include "engine/link/wire/requests.h"
#include "engine/link/wire/transport.h"

namespace engine::link {

// The result carries addresses, not copies. That holds because an accessor such as chambersUnit()
// refers to an object at file level, which outlives this call; a unit made locally would leave a
// dangling pointer here.
Subsystem subsystem()
{
    // Nothing here finds units by itself: one that is added to the link has to be entered by hand,
    // or whoever walks this list passes over it.
    return {.units =
                {
                    &transportUnit(),
                    &outputsUnit(),
                    &doorsUnit(),
                    &pendingStopsUnit(),
                    &standstillUnit(),
                    &smbRequestsUnit(),
                    &smbExtraScansUnit(),
                    &auxRepliesUnit(),
                    &decodingUnit(),
                    &storedReadingsUnit(),
                    &currentFilterUnit(),
                    &highSpeedUnit(),
                    &sectionsUnit(),
                    &multiLevelPulsesUnit(),
                    &scheduleUnit(),
                    &pollingUnit(),
                    &chambersUnit(),
                    &userFunctionsUnit(),
                    &imagesUnit(),
                    &downloadUnit(),
                    &alarmsUnit(),
                    &periodicUnit(),
                    &waveformStepsUnit(),
                    &type1StepsUnit(),
                    &waitingStepsUnit(),
                    &channelStateUnit(),
                    &straysUnit(),
                    &unknownProceduresUnit(),
                    &resistorsUnit(),
                    &otherBoardsUnit(),
                },
            .enterCalls = [] {
                // Taken by reference, so the assignments land in the table that neighbours::link()
                // gives out; a copy would be lost at the end of the lambda.
                neighbours::Link &calls = neighbours::link();
                // On the right stand the link's own functions of the same names, so a changed
                // signature shows up here when compiling.
                calls.StartEngineServices = StartEngineServices;
                calls.ChannelVoltage = ChannelVoltage;
                calls.ChannelCurrent = ChannelCurrent;
                calls.GetLastReplyBlock = GetLastReplyBlock;
                calls.specialFirmwareNames = specialFirmwareNames;
            }};
}

} // namespace engine::link
