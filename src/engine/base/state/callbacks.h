#pragma once

#include "engine/api/base.h"
#include "engine/base/unit.h"

namespace engine::base {

// The front end's procedures, called on the UI thread. One that was never registered does nothing.
struct FrontEndCallbacks {
    Callback MainTimerVB = [] {};
    Callback DoEventsVB = [] {};
    TextCallback DispText = [](const char16_t *) {};
    IndexCallback InsertQuickViewData = [](qint32) {};
    IndexCallback HandleAutomatedTest = [](qint32) {};
    IndexCallback HandleType18 = [](qint32) {};
    IndexCallback SetEvChmbrVB = [](qint32) {};
    IndexCallback UpdateMsGrd = [](qint32) {};
    IndexCallback StopEVChamber = [](qint32) {};
    ModeCallback SetActiveColors = [](qint32, qint32) {};
    Callback ClearAdvancedStartDataVB = [] {};
};

Unit &callbacksUnit();
const FrontEndCallbacks &frontEnd();

} // namespace engine::base
