#pragma once

#include "engine/base/unit.h"

// A position scans its regular list, except for the moment of a header scan or of a generic read. Their
// outcome shows in its TSMBPosStatus; the stored setups are never touched. Each of them interrupts the whole
// board, and running tests depend on the regular lists. So they take turns, and between two the lists come
// round once.
namespace engine::link {

Unit &smbExtraScansUnit();

struct SmbRead {
    quint8 device = 0;
    int startRegister = 0;
    int endRegister = 0;
    int byteCount = 0; // of a single register; a range reads a word from each
    quint8 busType = 1;

    bool operator==(const SmbRead &) const = default;
};

// Queues a generic read, in place of one that still waits. One that doesn't fit into a scan list has failed
// at once.
void UpdateSmbScanList(int smbBoard, int position, const SmbRead &read);
// Queues a header scan, only on an available channel.
void ReloadSmbHeaderSetup(int smbBoard, int position);

// Parks the position with an empty list, and gives it its own back.
void ClearSmbScanSetup(int smbBoard, int position);
void ResendSmbScanList(int smbBoard, int position);

// Whether the position sends something else than the fields of its regular list.
bool isReadUnderWay(int smbBoard, int position);
bool isReadWaiting(int smbBoard, int position);
// The header scan or read has ended: the position goes back to its regular list.
void endExtraScan(int smbBoard, int position);
void noteRegularScan(int smbBoard, int position);
void beginDueExtraScan(int smbBoard); // for each reply of the board

} // namespace engine::link
