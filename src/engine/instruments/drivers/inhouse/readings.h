#pragma once

#include "engine/devices/fra/analyzerwindow.h"
#include "engine/devices/fra/status.h"
#include "records/forward.h"

// What the FRA library's status means to the scheduler, the data file and the operator.
namespace engine::instruments {

void updateStatus(devices::fra::TFRAStatus &status, const records::TFRAStat &FRAStat);
records::TFRADataPoint dataPointOf(const records::TFRA01_Recv &point);

void ClearDisplay(devices::fra::AnalyzerWindow &window);
void ShowStatus(devices::fra::AnalyzerWindow &window, const records::TFRAStat &FRAStat);

} // namespace engine::instruments
