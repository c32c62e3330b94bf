#include "engine/base/subsystem.h"

#include "engine/base/neighbours/watchdogs.h"
#include "engine/start/channel/resume.h"
#include "engine/watchdogs/alarms/interlock.h"
#include "engine/watchdogs/alarms/stacklight.h"
#include "engine/watchdogs/audit/audit.h"
#include "engine/watchdogs/audit/safeties.h"
#include "engine/watchdogs/firmware/paceddownload.h"
#include "engine/watchdogs/powerfail/powerfail.h"

namespace engine::watchdogs {
namespace {

bool isAutoResumeDue(int channel)
{
    return isResumeDueAfterPowerFailure(channel) || isResumeDueAfterReset(channel)
           || isResumeDueAfterProblem(channel) || start::isRestartDue(channel);
}

} // namespace

Subsystem subsystem()
{
    return {.units = {&safetiesUnit(), &auditUnit(), &powerFailUnit(), &interlockUnit(), &stackLightUnit(),
                      &pacedDownloadUnit()},
            .enterCalls = [] {
                neighbours::Watchdogs &calls = neighbours::watchdogs();
                calls.CheckPowerFailFlag = CheckPowerFailFlag;
                calls.suspendForPowerFailure = suspendForPowerFailure;
                calls.awaitsPower = awaitsPower;
                calls.ProcessSafeties = ProcessSafeties;
                calls.AuditRaiseFalseDataCount = AuditRaiseFalseDataCount;
                calls.isAutoResumeDue = isAutoResumeDue;
                calls.InitAudit = InitAudit;
                calls.InitStackLight = InitStackLight;
                calls.InitDownload = InitDownload;
                calls.ProceedDownload = ProceedDownload;
                calls.raiseAlarm = raiseAlarm;
                calls.isAlarmUnacknowledged = isAlarmUnacknowledged;
                calls.showDoorCountdown = showDoorCountdown;
            }};
}

} // namespace engine::watchdogs
