#pragma once

#include "records/fields.h"

// What is read from smart batteries: the scan lists, as set-up files and data files keep them, and the
// results.
namespace records {

inline constexpr int smbPositionsPerBoard = 12;
inline constexpr int smbMaxFields = 64;
inline constexpr int smbRawBytesPerPosition = 512;

#pragma pack(push, 1)

// Boards of the first three generations

struct TSMBField {
    u8 Register;
    u8 ByteCount;
    u8 DataType;      // 1 byte, 2 word, 3 string, 4 word+, 5 word-, 6 word with its bytes exchanged
    i16 BoardAddress; // this, ReplyOffset and RawOffset are computed when the set-up is stored
    i16 ReplyOffset;
    u8 Device;       // 0: the position's dev_addrs
    u16 AccessDelay; // ms; from here to ErrorChecking only field 0 counts, for the whole position
    u8 Reserved1;
    u16 ClockDivisor;
    u16 BusLogicVoltage; // in steps of 5.4 V / 4095
    u8 ErrorChecking;
    u8 Reserved2[20];
    u16 ClientPingPeriod; // ms; only field 0 of position 0 counts, for the whole board
    u8 Reserved3[5];
    i16 RawOffset;
    i16 InvalidMarker; // the raw value while the field can't be read
    Text8<25> FieldName;
    u16 ValueType; // the display format
    Text8<25> FormatText;
    u8 Reserved4[36];
};

struct TSMBPosSettings {
    u8 next_addrs;
    u8 bus_type; // 1 SMB and I2C, 2 HDQ8, 3 HDQ16, 4 1-Wire
    u8 num_of_fields;
    u8 dev_addrs;
    u8 Alignment[4];
    TSMBField Pos[smbMaxFields];
};

// One board's block of SMBSetup.cfg or SMBHeaderSetup.cfg.
struct TSMBsetup {
    TSMBPosSettings Pos[smbPositionsPerBoard];
};

using TSMBhdr = std::array<u8, smbRawBytesPerPosition>;

struct TSMBrawData {
    TSMBhdr Pos[smbPositionsPerBoard];
};

// Boards of the fourth generation

struct TSMB4ScanEntry {
    u16 dev_addrs;
    u16 reg_addrs;
    u16 storage_space;
    u8 data_type;
    u16 data_offset; // the field's data begin 3 bytes behind it
    u8 Spare[2];
};

struct TSMB4PosSettings {
    u8 new_list;
    u8 bus_type;
    u8 num_fields;
    u16 read_delay;
    u8 scan_status;
    u16 I2C_BRG;
    u16 Bus_Logic_voltage;
    u8 error_checking;
    u8 Spare2[16];
    TSMB4ScanEntry ScanList[smbMaxFields];
};

struct TSMB4SWEntry {
    u16 ErrorVal;
    Text8<25> Designator;
    u16 FormatType;
    Text8<25> FormatStr;
};

struct TSMB4PosSWSettings {
    u16 storage_size;
    TSMB4SWEntry ScanList[smbMaxFields];
};

// Of one position.
struct TSMB4Setup {
    TSMB4PosSettings Settings;
    TSMB4PosSWSettings SWSettings;
};

struct TSMB4ClientInfo {
    u8 Status_Client;
    u8 BL_FW_Ver_Minor, BL_FW_Ver_Major;
    u8 App_FW_Ver_Minor, App_FW_Ver_Major;
    u16 BusVoltage;
    u16 Temperature;
    u8 Status_Server;
    u16 scan_data_age_ms;
    u8 Spares[4];
};

struct TSMB4ScanData {
    TSMB4ClientInfo ClientInfo;
    std::array<u8, 1024> RawData;
};

#pragma pack(4)

// How the scan of a position of the first three generations is going. Times are 32-bit ticks.
struct TSMBPosStatus {
    u32 TimeOfLastScanList;
    u8 DataSuspect;
    u8 HeaderState; // 0 no header scan, 1 its list was sent, 2 captured
    u8 Busy;
    u8 ErrorCount;
    TSMBhdr HeaderData;
    TSMBPosSettings HeaderSetup;
    TSMBPosSettings ReadSetup;
    u32 TimeOfLastData, TimeOfDataReady, DataInterval, TimeOfHeader;
    i32 FirstBadRegister;
    u8 State;
    i32 PAC;
    u8 Version[4];
    u8 ModuleByte;
    u16 ModuleWord1, ModuleWord2;
    u8 FieldStat[smbMaxFields];
    u8 HeaderFieldStat[smbMaxFields];
    u8 ReadState; // 0 none, 1 pending, 2 captured, 3 failed
    u16 ReadCount;
    u8 ReadData[256];
};

struct TSMBstatus {
    u32 TimeOut; // of the last accepted scan reply
    u32 TimeOfLastCmd;
    TSMBPosStatus Pos[smbPositionsPerBoard];
};

#pragma pack(pop)

static_assert(sizeof(TSMBField) == 135 && offsetof(TSMBField, AccessDelay) == 8);
static_assert(offsetof(TSMBField, ClockDivisor) == 11 && offsetof(TSMBField, ClientPingPeriod) == 36);
static_assert(offsetof(TSMBField, RawOffset) == 43 && offsetof(TSMBField, ValueType) == 72);
static_assert(sizeof(TSMBPosSettings) == 8648 && sizeof(TSMBsetup) == 103776 && sizeof(TSMBrawData) == 6144);
static_assert(sizeof(TSMB4ScanEntry) == 11 && offsetof(TSMB4ScanEntry, data_offset) == 7);
static_assert(sizeof(TSMB4PosSettings) == 731 && offsetof(TSMB4PosSettings, ScanList) == 27);
static_assert(sizeof(TSMB4SWEntry) == 54 && sizeof(TSMB4Setup) == 4189 && sizeof(TSMB4ScanData) == 1040);
static_assert(offsetof(TSMBPosStatus, TimeOfLastData) == 17816 && offsetof(TSMBPosStatus, PAC) == 17840);
static_assert(offsetof(TSMBPosStatus, FieldStat) == 17854 && sizeof(TSMBstatus) == 218936);

} // namespace records
