#pragma once

#include "engine/base/unit.h"
#include "records/forward.h"

#include <QByteArray>

// What is sent to the smart-battery boards. What their scanning depends on is repeated a few times if it gets
// no answer; writes are not, since the battery might get them twice. A list that is lost all the same is sent
// again when its position stays idle or keeps failing.
namespace engine::link {

Unit &smbRequestsUnit();

void SendSmbBoardEnable(int smbBoard, bool on);
void SendSmbScanList(int smbBoard, int position);

// Third generation
struct SmbWrite {
    int smbBoard = 0;
    int position = 0;
    quint8 busAddress = 0;
    quint8 startRegister = 0;
    quint8 endRegister = 0;
    quint8 count = 0; // of a single register; a range gets a byte for each
    quint8 busType = 1;
    quint8 checksum = 0;
    QByteArray data; // what it lacks is sent as zeros
};
void SendSmbWrite(const SmbWrite &write);
void SendSmbDataBlock(int smbBoard, int position, quint8 smbAddress, QByteArrayView data); // at most 60 bytes

// A board needs pauses around a new scan list. These functions don't wait for them: what is not yet due is
// left to the polling, which passes the board over until the last pause has ended.
void queueScanList(int smbBoard, int position, const records::TSMBPosSettings &setup);
void queueScanRestart(int smbBoard, int position, const records::TSMBPosSettings &setup); // off, list, on
void queueModuleCommand(int smbBoard, int position, quint8 code);
// Sends the scan lists of all positions, with the scanning off meanwhile. `board` counts all boards.
void ReloadSmbBoardScanLists(int board);

void sendDueSmbRequests();
bool hasQueuedSmbRequests(int smbBoard);

} // namespace engine::link
