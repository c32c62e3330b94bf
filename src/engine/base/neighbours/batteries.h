#pragma once

#include "records/smartbattery/scans.h"

#include <QString>

#include <map>
#include <optional>

namespace engine::neighbours {

#pragma pack(push, 1)
// A read or write of registers on the bus of an SMB4 position. User libraries pass this layout too.
struct TSMB4ReadWriteParams {
    quint16 dev_addrs, start_reg_addrs, end_reg_addrs, NumOfBytes, BusType;
    quint8 CheckSum;
    quint8 Options; // 1: a plain I2C transfer
    quint16 MinDelayToNextMS;
    std::array<quint8, 256> Data;
};

// How a position's last read and its last write have fared.
struct TSMB4ReadData {
    qint64 RequestTime_us, ReplyTime_us;
    quint8 RequestSize, Status;
    quint16 NumOfBytes;
    std::array<quint8, 256> Data;
};

struct TSMB4WriteStat {
    qint64 SentTime_us, ReceiptTime_us;
    quint8 Size, Status;
};
#pragma pack(pop)

static_assert(sizeof(TSMB4ReadWriteParams) == 270);

// What a "SMB Refr" step asks for. Times are in seconds.
struct SmbRefreshRequest {
    bool Activate = false;
    float StepTime = 0, ReportTime = 0;
    QString InitAddr, InitValue, ValidateStr;
    bool InitI2COption = false;
    QString PeriodicAddr, PeriodicValue;
    bool PeriodicI2COption = false;
    int Period = 0, FirstSend = 0;
};

// What lower rooms ask of the SMB4 link and of the refresh of smart batteries. Boards count from 0.
struct Batteries {
    int (*SmbLinkVersion)() = [] { return 0; };          // 4 once the SMB4 link has been started
    bool (*isCheckingFirmware)() = [] { return false; }; // at the link's start, when none may be read yet
    // Whether its test would be stopped for that as soon as it goes on.
    bool (*awaitBattery)(int channel) = [](int) { return false; };
    // By board, each with its number in this run of the program.
    std::map<int, int> (*setUpsUnderWay)() = [] { return std::map<int, int>(); };
    bool (*ChanHasNewSMB4Data)(int channel) = [](int) { return false; };
    std::optional<quint16> (*GetSMB4WordVal)(int board, int position, int device, int reg) =
        [](int, int, int, int) -> std::optional<quint16> { return {}; };
    double (*GetSMB4ValChanAddr)(int board, int position, int device, int reg) = [](int, int, int, int) {
        return 0.0;
    };
    std::optional<qint64> (*GetTimeSinceLastReadAllData_us)(int board, int position) =
        [](int, int) -> std::optional<qint64> { return {}; };
    using FieldStatus = std::array<quint8, records::smbMaxFields>;
    FieldStatus (*GetClientDataStat)(int board, int position) = [](int, int) { return FieldStatus{}; };
    // Whether the write was queued.
    bool (*WriteGeneric)(int board, int position, const TSMB4ReadWriteParams &write) =
        [](int, int, const TSMB4ReadWriteParams &) { return false; };
    bool (*ReadGeneric)(int board, int position, const TSMB4ReadWriteParams &read) =
        [](int, int, const TSMB4ReadWriteParams &) { return false; };
    bool (*StartScanning)(int board, int position) = [](int, int) { return false; };
    bool (*StopScanning)(int board, int position) = [](int, int) { return false; };
    // Whether the last request is done.
    bool (*ReadReplyGeneric)(int board, int position, TSMB4ReadData &reply) = [](int, int, TSMB4ReadData &) {
        return false;
    };
    bool (*GetWriteStatGeneric)(int board, int position,
                                TSMB4WriteStat &state) = [](int, int, TSMB4WriteStat &) { return false; };

    void (*InitializeSmbRefresh)() = [] {};
    void (*SmbRefreshStepStart)(int channel,
                                const SmbRefreshRequest &request) = [](int, const SmbRefreshRequest &) {};
};

Batteries &batteries();

} // namespace engine::neighbours
