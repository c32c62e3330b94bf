#pragma once

#include "engine/base/events/sysevents.h"

#include <QLoggingCategory>

namespace engine::start {

Q_DECLARE_LOGGING_CATEGORY(lcStart)

// The numbers by which system event 102 names a routine.
namespace Place {
enum : int {
    ForceChannelToStep = 610,
    InitChanStatDLL = 630,
    ReadStoredStep = 640,
    ResumePosDLL = 650,
    ResumeAfterReload = 670,
    ReloadChannelProcedure = 680,
    LoadAndDownloadProcedure = 690,
    StartTestDLL = 691,
    NewSentStartMsg = 692,
    DownloadWaveformStep = 695,
    ResetChan = 693,
    ProcedureChecks = 694,
    GetProcDescFastVB = 700,
    HoldsDataPoints = 701,
    TruncateDataFileAtRecord = 870,
    ArchiveChannelFiles = 1370,
};
}

namespace EventType = base::EventType;

// Logs the event with the channel and its board.
void reportChannelEvent(int channel, base::SysEvent event);

inline void reportChannelEvent(int channel, int code, int p1 = 0, int p2 = 0, int p3 = 0)
{
    reportChannelEvent(channel,
                       {.SysEventType = EventType::Normal, .SysEventID = code, .P1 = p1, .P2 = p2, .P3 = p3});
}

} // namespace engine::start
