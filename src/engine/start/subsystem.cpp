#include "engine/base/subsystem.h"

#include "engine/api/start.h"
#include "engine/base/neighbours/start.h"
#include "engine/start/channel/forcestep.h"
#include "engine/start/channel/latetests.h"
#include "engine/start/channel/reset.h"
#include "engine/start/channel/resume.h"
#include "engine/start/channel/resumes.h"
#include "engine/start/channel/underway.h"
#include "engine/start/files/archive.h"
#include "engine/start/files/calledfiles.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/files/fromarchive.h"
#include "engine/start/loading/download.h"
#include "engine/start/loading/startmessage.h"
#include "engine/start/pulses/channelprofile.h"
#include "engine/start/request/pendingstart.h"
#include "engine/start/request/request.h"
#include "engine/start/waveform/waveformdata.h"

namespace engine::start {

Subsystem subsystem()
{
    return {.units =
                {
                    &underWayUnit(),
                    &startMessageUnit(),
                    &resumesUnit(),
                    &resumeNoticesUnit(),
                    &pendingStartsUnit(),
                    &emlpProfilesUnit(),
                    &forceStepUnit(),
                    &newestWaveformsUnit(),
                    &waveformsUnit(),
                    &fetchedTestsUnit(),
                    &lateTestsUnit(),
                },
            .enterCalls = [] {
                neighbours::Start &calls = neighbours::start();
                calls.testBeforeChange = testBeforeChange;
                calls.isBeingPrepared = isBeingPrepared;
                calls.SendCal = SendCal;
                calls.CheckCal = CheckCal;
                calls.StartTestOnChannels = StartTestOnChannels;
                calls.prepareCall = prepareCall;
                calls.keepsCalledFile = keepsCalledFile;
                calls.keepInTest = keepInTest;
                calls.ArchiveChannelFiles = ArchiveChannelFiles;
                calls.ClearChannelPosition = ClearChannelPosition;
                calls.isResumeDue = isResumeDue;
                calls.repeatLostStart = repeatLostStart;
                calls.leaveArchive = leaveArchive;
                calls.reloadAfterReset = reloadAfterReset;
                calls.restartAfterReset = restartAfterReset;
                calls.ReadStoredStep = ReadStoredStep;
                calls.takeUpNextStep = takeUpNextStep;
                calls.ForceChannelToStep = ForceChannelToStep;
            }};
}

} // namespace engine::start
