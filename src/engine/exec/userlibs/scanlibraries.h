#pragma once

#include "engine/base/unit.h"
#include "records/smartbattery/scans.h"

#include <QString>

// QSCI libraries: each tells the SMB4 link what to read from a position's battery, and converts its scans.
// The link drives them in the order of this file. Boards and positions count from 0; failures are logged.
namespace engine::exec {

using TSMB4ScanDataRaw = decltype(records::TSMB4ScanData::RawData);

Unit &scanLibrariesUnit();
void QSCIListInit();

// `DLLPath` is the position's QSCI_DLL_Path.
void QSCIFolderAllocation(int channel, const QString &DLLPath);
// Loads the working copy. Returns 0 when it has all five entries.
qint32 QSCICheckFile(int channel, const QString &DLLPath);
// Returns 0 when the library is ready, and 1 when it has to be asked again later.
qint32 QSCIOnLoad(int channel, const QString &ConfigComment, const QString &DLLPath);
// Fills the position's QSCI battery scan list, and gives the position's scans to the channel's library.
qint32 QSCIGetBatteryScanlist(int channel, int board, int position, records::TSMB4Setup &list);
// Fills the position's ordinary set-up.
qint32 QSCIGetSoftwareScanlist(int channel, records::TSMB4Setup &list);
// The only function for another thread than the UI's. Below 3: `processed` is to be used.
qint32 QSCIProcessScannedData(int board, int position, TSMB4ScanDataRaw raw, TSMB4ScanDataRaw &processed);
// Waits for a scan that is being processed.
qint32 QSCIOnUnLoad(int channel);

} // namespace engine::exec
