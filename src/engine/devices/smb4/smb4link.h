#pragma once

#include "engine/devices/smb4/setup/tables.h"
#include "engine/devices/smb4/wire/scanfields.h"
#include "platform/result.h"

// What the engine asks of the SMB4 link, on the UI thread. Boards and positions count from 0. For one that
// doesn't exist, or before the link has been started, nothing is queued and nothing has been read.
namespace engine::devices::smb4 {

// Commands. Each returns whether it was queued.
bool StartScanning(int board, int position);
bool StopScanning(int board, int position);
bool SendScanList(int board, int position, const TSMB4PosSettings &list);
bool ReadHeader(int board, int position); // only while the position is scanning
bool ReadGeneric(int board, int position, const TSMB4ReadWriteParams &read);
bool ResendReadGenericData(int board, int position);
bool WriteGeneric(int board, int position, const TSMB4ReadWriteParams &write);
bool GetCtrlData(int board);
bool ResetServerHard(int board);
bool ResetServerSoft(int board);

// Whether the last request is done. Only asking lets a request time out.
bool ReadReplyGeneric(int board, int position, TSMB4ReadData &reply);
bool GetWriteStatGeneric(int board, int position, TSMB4WriteStat &state);
bool ChanHasNewSMB4Data(int channel);

struct PosStatus {
    TSMB4ScanData scan{};     // the last one that was stored
    TSMB4ClientInfo client{}; // of the last one that came
    TClientDataStat fields{}; // of `scan`
};

PosStatus GetPosStatus(int board, int position);
TSMB4ScanData GetPosHdrStatus(int board, int position);
TClientDataStat GetClientDataStat(int board, int position);
TClientDataStat GetHeaderClientDataStat(int board, int position);
QString GetStateString(int board, int position);
// Only with IsDP is the scan then no longer new.
std::optional<TSMB4ScanData> NewDataSinceLastFileWrite(int board, int position, bool IsDP);

// What never came is as old as the clock.
qint64 GetTimeSinceLastData_us(int board, int position);
qint64 GetTimeSinceLastReadAllData_us(int board, int position);
qint64 GetTimeSinceLastHdrData_us(int board, int position);

// Of the first field with these addresses, while it is valid and its module is scanning.
std::optional<quint16> GetSMB4WordVal(int board, int position, int device, int reg);
double GetSMB4ValChanAddr(int board, int position, int device, int reg); // otherwise 0
double GetSMB4Value(int board, int position, int field, const TSMB4ScanData &scan);

Result<void> AddToSMB4DebugLog(int channel, int board, int position, const QString &text);

} // namespace engine::devices::smb4
