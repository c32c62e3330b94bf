/*
 * Lays out the records of an NG data file byte for byte, so that they can be read straight into
 * these structs. A TFileHeader leads by its pointers to the settings, names, procedure and data,
 * and to the next header. Data points begin with a RecordHead that gives their length and tells
 * whether an extended block follows; ItemType names the kinds of item. Packing without gaps is
 * essential, and the static_asserts pin sizes and offsets: a field added, removed or resized moves
 * everything behind it.
 */
#pragma once

#include "formats/wideint.h"
#include "records/fields.h"
#include "records/numbers.h"

#include <string_view>

// The records of an NG data file. Pointers are byte positions from 0; texts are UTF-16, their lengths bytes.
namespace formats::ng {

using records::DateTime, records::Text8;

// The 23 characters fill TFileHeader::Identifier exactly, with no room for a closing zero, so
// compare by length and not as a C string.
inline constexpr std::string_view identifier = "Trevik Binary Data File";
inline constexpr int rangeCount = 4, traceSamples = 20;
inline constexpr int waveformCharge = 25, waveformDischarge = 26; // mode codes of this format alone

#pragma pack(push, 1)

struct TSWVersion {
    quint16 Major, Minor, Relase, Build;
    DateTime BuildDateTime;
};

struct THeaderPointers {
    qint64 PreviousFileHeaderPtr, LastHeaderInFilePtr, NextFileHeaderPtr;
};

// The pointers have their lengths or record counts beside them, in bytes for names and comments
// and in records for the FW tables. Spare and Reserved bytes keep later fields in place and bring
// the whole to 1024 bytes.
struct TFileHeader {
    Text8<23> Identifier;
    TSWVersion SWVersion;
    quint32 HeaderSize; // the bytes that the writer filled
    quint16 SystemType;
    qint64 SystemIDPtr;
    quint16 SystemIDLen;
    qint64 BoardAddressSettingsPtr, CtrlBoardSettingsPtr, ChanSettingsPtr, ChanDataPtr;
    qint64 TestNamePtr;
    quint16 TestNameLen;
    qint64 TestCommentPtr;
    quint16 TestCommentLen;
    qint64 ProcNamePtr;
    quint16 ProcNameLen;
    qint64 ProcCommentPtr;
    quint16 ProcCommentLen;
    qint64 ProcPtr;
    quint32 ProcLen;
    qint64 FWprocPtr;
    quint16 FWprocRecs;
    qint64 FWEndPtr;
    quint16 FWEndRecs;
    qint64 FWRptPtr;
    quint16 FWRptRecs;
    qint64 FWAMLPPtr;
    quint16 FWAMLPLevels;
    quint8 Spare01[24];
    qint64 DataPtr;
    quint16 DataLen; // of a data point with its time stamp
    // Links the headers of one file; the reader follows NextFileHeaderPtr forwards.
    THeaderPointers HeaderPointers;
    quint16 Special_GUI;
    qint64 Special_GUI_DataPtr;
    quint16 Special_GUI_DataLen;
    qint64 AddInitDataPtr;
    quint32 AddInitDataLen;
    qint64 DebugDataPtr;
    quint16 DebugDataLength;
    qint64 SMBPosSettingsPtr, SMBHeaderSettingsPtr;
    quint16 NumOfAux;
    qint64 AuxSettingsPtr;
    quint16 EVChamberNum;
    quint8 Reserved[16];
    quint8 SMBVersion;
    qint64 SMBHeaderPtr;
    quint8 Spare[700];
};

// What versions below 1.0.1.17 wrote from SMBPosSettingsPtr on.
struct EarlyHeaderTail {
    // These pointers are 4 bytes wide and not 8. From byte 271 on, that puts EVChamberNum at 279,
    // where the present layout has it at 297, so the two tails cannot be read through one struct.
    qint32 SMBPosSettingsPtr, SMBHeaderSettingsPtr;
    quint16 EVChamberNum;
};

struct TCtrlBoardSettings {
    quint32 Revision;
    quint8 PowerFailBrd, BoardType, ChanCPU, ChanPerCPU;
    quint32 LostHeartBeatTimeOut, TickTime_us;
};

struct Calibration {
    float Slope, Offset;
};

struct TRangeAndCal {
    float IMax, IUser;
    // If range 1 goes to 5 A and range 2 to 0.5 A, RangeRatio[1] is 10; a range's full scale is
    // that of range 1 divided by its ratio.
    double RangeRatio[rangeCount]; // range 1's full scale over each range's
    Calibration IInput[rangeCount], IOutput[rangeCount];
    float Vslope, Voffset;
    float Vsafe, Isafe, PBatSafe, PBrickSafe, Vps;
    // Must stay the last field: the pre-release form is measured as the bytes before it, 132 of
    // the 172.
    quint8 CalDates[40];
};

struct TChanSpec {
    float Vhigh, Vlow;
    TRangeAndCal Chg, Dis;
    float VhighUser, VlowUser;
};

struct TRelayCycleTiming {
    quint16 pwr_off, change_cd, close_iso, chg_range, pwr_on;
};

struct TChanSettings {
    TChanSpec Spec;
    quint32 ON_time_us;
    quint8 Spares[46];
    quint16 BrdNum, BrdPos;
    quint16 BrickType; // 0: a single current range
    TRelayCycleTiming RelayCycleTiming;
    quint16 valid_ranges;
    Text8<20> BrickBT;
    Text8<50> BrickDesc;
};

using TRangeAndCalPreRelease = std::array<char, offsetof(TRangeAndCal, CalDates)>;

// Chg and Dis are the leading 132 bytes of a TRangeAndCal, kept as plain bytes. The user voltage
// limits and brick texts of TChanSettings have no counterpart here.
struct TChanSettingsPreRelease {
    float Vhigh, Vlow;
    TRangeAndCalPreRelease Chg, Dis;
    quint8 ELC[29], ECC[29];
    quint16 BrdNum, BrdPos;
    qint16 AMLPTimeComp[4];
};

struct TRatesAndSpecifics {
    float Crate, Vrate, Prate, Rrate, ParallelR, VDivHiR, VDivLoR, Mass, Volume, Area;
    quint8 Spare[60];
};

struct TChanData {
    struct {
        quint16 Major, Minor;
    } Version;
    quint16 Status, Progress, ProblemStatus;
    quint32 StartCycle, TotCycles;
    DateTime StartDateTime;
    quint16 EVChamberNum, SMBbrd, SMBpos, CANpos;
    TRatesAndSpecifics RatesAndSpecifics;
    float VarF[50];
    qint64 ThisFileHeaderPtr;
    // Ten bytes, which puts SubRoutine at 352 as asserted below.
    struct {
        qint64 WFStartPtr;
        quint8 WFReturnStep;
        quint8 Flags; // 1: the test runs a waveform
    } WFData;
    struct {
        quint16 Level;
        quint8 Flags;
    } SubRoutine;
    struct {
        quint16 Index;
    } Regime;
    quint8 Spares[155];
};

struct TAuxPosSetting {
    qint32 Revision;
    float Slope, Offset;
    DateTime CalibrationDate;
    Text8<30> Description;
};

struct TNTCParameters {
    quint16 NTCPanelModel, LinarizationType;
    float ParallelR, Beta, T0, R0, a, b, c, d;
    quint8 Spare[46];
};

struct TAuxPanel {
    qint32 Revision;
    quint8 PanelType, TCType;
    TNTCParameters NTCParameters;
    Text8<3> EngUnit;
    struct {
        float High, Low;
    } Range;
    TAuxPosSetting PosSettings;
};

struct TAuxBoardSettings {
    qint32 Revision;
    TAuxPanel Panel;
};

struct TProcessor {
    quint8 BLVerMajor, BLVerMinor, APPVerMajor, APPVerMinor, OtherMajor, OtherMinor;
    DateTime Date;
};

struct TNGDebugData {
    TSWVersion SWVersion;
    struct {
        Text8<10> Bd_Name;
        TProcessor COMM, CHAN;
    } FWVersion;
    struct {
        qint32 WPlatform, Major, Minor, BuildNumber;
        Text8<25> CSDV;
    } WindowsVersion;
    struct {
        qint64 FreeAvailable, TotalSpace, FSpace;
    } DiskSpace;
    quint8 MemoryStatusEx[64];
    quint8 PerfHistory[120];
    struct {
        char DecimalSep;
        Text8<50> LANadapterDesc;
    } MiscInfo;
    float BoardReplyTime;
    struct {
        struct {
            quint8 Major, Minor;
        } BootLoader;
        struct {
            quint8 Major, Minor, Prt;
            quint16 Voltage, Temp;
        } Application;
    } SMBVersions;
};

// How a data point starts, and an extended block too.
struct RecordHead {
    DateTime TimeStamp;
    // A full point has 182 here and takes 190 bytes in the file, because the 8 bytes of TimeStamp
    // are not counted.
    quint16 dp_len; // without the time stamp
    quint8 chan_num;
    quint8 dp_type; // bit 6 or 7 of a data point: an extended block follows
    quint32 rec_number;
};

// With its time stamp. Readings are fractions of the full scale, 0 to 65535.
struct TDataPoint {
    RecordHead head;
    quint16 RF1, RF2; // mode and end code
    quint32 CycleCnt;
    quint16 status;
    // Counted from 0, whereas TTimeData::StepNum counts from 1: step 0 here is step 1 there.
    quint16 step; // from 0
    quint16 brick_state;
    quint16 loop_count[4];
    // Counters wider than 64 bits: 10 bytes for the ampere ticks and 12 for the watt ticks.
    T80Bit amp_ticks, hc_amp_ticks;
    T96Bit watt_ticks, hc_watt_ticks;
    quint64 test_time_us, step_time_us;
    struct {
        quint8 flag1;
        // If this is 4, the oldest sample is at 5 and the order in time is 5 to 19, then 0 to 4.
        quint8 latest_index; // the samples are rings: this is the newest
        quint8 spare[6];
    } flags;
    quint16 current, voltage;
    quint16 Vsamples_50us[traceSamples], Isamples_50us[traceSamples];
};

// The numbers are those in the file. They run on from 2, so Variables is 3 and ImpedanceResults 8;
// a kind put in between would renumber those after it.
enum class ItemType : quint16 {
    SmartBattery = 2,
    Variables,
    Auxiliary,
    GlobalFlags,
    Chamber,
    AcImpedance,
    ImpedanceResults,
};

struct TACZData {
    quint16 recovery_volts[traceSamples];
    quint16 load_volts, load_amps;
    qint16 calc_delta_volts;
};

struct ImpedanceResult {
    double testTime;
    quint8 unused1[32];
    double frequency, real, imaginary;
    quint8 unused2[40];
    double voltageAmplitude, currentAmplitude;
    quint16 cellVoltage;
    quint8 unused3[6];
};

#pragma pack(pop)

// The offsets catch a change that leaves the total alone, such as a field that grows at the
// expense of Spare.
static_assert(sizeof(TFileHeader) == 1024 && offsetof(TFileHeader, DataPtr) == 203
              && offsetof(TFileHeader, SMBPosSettingsPtr) == 271 && offsetof(TFileHeader, SMBVersion) == 315);
static_assert(sizeof(TCtrlBoardSettings) == 16 && sizeof(TRangeAndCal) == 172);
static_assert(sizeof(TChanSettings) == 498 && sizeof(TChanSettingsPreRelease) == 342);
static_assert(sizeof(TChanData) == 512 && offsetof(TChanData, SubRoutine) == 352);
static_assert(sizeof(TAuxBoardSettings) == 153 && sizeof(TNGDebugData) == 367);
static_assert(sizeof(RecordHead) == 16 && sizeof(TDataPoint) == 8 + 182);
static_assert(sizeof(TACZData) == 46 && sizeof(ImpedanceResult) == 128);

inline constexpr qint64 timeStampSize = sizeof(DateTime);
// Two lengths occur, 104 and 190 bytes with the time stamp.
inline constexpr qint64 shortPointSize = timeStampSize + 96, fullPointSize = sizeof(TDataPoint);

// Could this be a data point, by its date and its kind?
constexpr bool isPlausiblePoint(const RecordHead &head)
{
    constexpr DateTime earliest = 42946, latest = 80176; // 2017 and 2119
    constexpr int lastChannel = 15;
    const qint64 size = timeStampSize + head.dp_len;
    // A stretch of zeros fails on its date. The kind 129 is 1 with bit 7 set, the mark of an
    // extended block. A dp_len of 96 or 182 passes, any other fails.
    return head.TimeStamp > earliest && head.TimeStamp < latest && head.chan_num <= lastChannel
           && (head.dp_type == 0 || head.dp_type == 1 || head.dp_type == 129)
           && (size == shortPointSize || size == fullPointSize);
}

} // namespace formats::ng

namespace formats {
using ng::TCtrlBoardSettings, ng::TNGDebugData;
}
