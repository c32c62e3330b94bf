#pragma once

#include "engine/base/unit.h"

#include <QtGlobal>

// A board must not be polled while it runs a multi-level pulse.
namespace engine::link {

// Step execution sets the times; the polling takes Status from Waiting through Pulsing to Over.
struct MultiLevelPulse {
    enum State : quint8 {
        None = 0,
        Armed = 1,
        Waiting = 2,
        Pulsing = 3,
        Over = 4,
        Uploading = 5,
        Shifting = 6
    };

    State Status = None;
    quint64 StopPingTime = 0; // by GetTickCount64ms
    quint64 ResumePingTime = 0;
};

Unit &multiLevelPulsesUnit();
MultiLevelPulse &multiLevelPulseOf(int channel);

// Moves the state of the board's first channel on as its times pass.
bool isBusyWithPulse(int board);

} // namespace engine::link
