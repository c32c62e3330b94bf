#pragma once

#include "engine/customer/vesk/station.h"
#include "platform/result.h"

// VESKSetup.ini and VESKStatus.ini. A damaged file is neither believed nor written.
namespace engine::customer::vesk {

Result<void> LoadSetup(TSetupData &setup);
Result<void> StoreSetup(const TSetupData &setup);
// The share may have been out of reach when the program began.
void findExchangeFolder(TSetupData &setup);
// The two keys of the configuration dialog.
Result<void> storeScreenOptions(int BarcodeWaitTime, DigitalOutputs DigOutOption);

Result<void> LoadStatus(Station &station);
// The start counter never goes back; it grows by `newStarts` if the file takes that.
Result<void> StoreStatus(Station &station, quint32 newStarts = 0);

} // namespace engine::customer::vesk
