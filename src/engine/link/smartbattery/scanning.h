#pragma once

#include <QtGlobal>

// A position scans its regular list, except for the moment of a header scan or of a generic read. Their
// outcome shows in its TSMBPosStatus; the stored setups are never touched.
namespace engine::link {

struct SmbRead {
    quint8 device = 0;
    int startRegister = 0;
    int endRegister = 0;
    int byteCount = 0; // of a single register; a range reads a word from each
    quint8 busType = 1;
};

// A generic read. One that doesn't fit into a scan list has failed at once.
void UpdateSmbScanList(int smbBoard, int position, const SmbRead &read);
// A header scan, only on an available channel.
void ReloadSmbHeaderSetup(int smbBoard, int position);

// Parks the position with an empty list, and gives it its own back.
void ClearSmbScanSetup(int smbBoard, int position);
void ResendSmbScanList(int smbBoard, int position);

} // namespace engine::link
