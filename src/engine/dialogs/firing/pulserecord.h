#pragma once

#include "engine/dialogs/firing/controller.h"
#include "engine/dialogs/firing/settings.h"
#include "records/forward.h"

// What a data file keeps of its test's firing pulse.
namespace engine::dialogs::firing {

records::TSpecial_GUI_Data05 pulseRecord(const ControllerReply &reply, const SupplyKind &supply,
                                         const SupplyCalibration &calibration);
// A file without room for it is left as it is.
Result<void> storePulseRecord(int channel, const records::TSpecial_GUI_Data05 &record);

} // namespace engine::dialogs::firing
