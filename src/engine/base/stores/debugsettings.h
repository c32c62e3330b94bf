#pragma once

#include "engine/base/unit.h"
#include "platform/result.h"

namespace engine::base {

// The engine's switches in Debug.ini.
struct DebugSettings {
    bool DumpDLCheck = false;
    bool EnableCommStats = false;
    qint32 ReTxCountSysTyp0 = 3;
    bool LogReTx = false;

    qint32 BlockJumpMethod = 5;
    qint32 FastTxSegDelayMS2 = 4000;
    qint32 FastTxSegDelayMS3 = 4000;
    qint32 MaxStepInBlockForBypass = 40;
    qint32 MaxDataPointsPerBoard = 128;
    bool LogAllEvents = false;

    bool SpecialClientStat = false;
};

Unit &debugSettingsUnit();
DebugSettings &debugSettings();

// Adds the keys that the file lacks, but never creates it.
Result<void> LoadDebugSettings();

// A switch as the file holds it at this moment.
bool ReadDebugIniBool(QStringView section, QStringView key, bool fallback);
bool ReadSystemIniBool(QStringView section, QStringView key, bool fallback);

} // namespace engine::base
