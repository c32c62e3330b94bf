#pragma once

#include "engine/devices/eda/wire.h"
#include "engine/devices/fra/status.h"
#include "records/forward.h"

namespace engine::devices::fra {
class AnalyzerWindow;
}

// What the replies of the EDA board mean: for the scheduler, the data file and the operator.
namespace engine::devices::eda {

struct TEDAStat {
    TEDA_Recv EDA_Recv{};
    bool DataPoint = false; // the last reply carried measured values
    float CommandedAmp = 0; // V
};

// From the status's CommStatus and the last reply.
void updateMachineStatus(fra::TFRAStatus &status, const TEDA_Recv &reply);
records::TFRADataPoint pointOf(const TEDA_Recv &reply);

bool hasReplies(fra::Comm CommStatus);
void showReadings(fra::AnalyzerWindow &window, const TEDAStat &stat, fra::Comm CommStatus);

} // namespace engine::devices::eda
