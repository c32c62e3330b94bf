/* All that the author of a user library needs, in C or C++.
 *
 * Define TREVIK_STEP_LIBRARY or TREVIK_SCAN_LIBRARY, include this file and define the entries. Build with
 *     cc -shared -fPIC -o Name.dll name.c              (C++: add -fno-gnu-unique, so that it can be freed)
 * Take this header also for what was written for Windows. An older one has fields of the type long, which has
 * eight bytes here: such a library loads without a warning, and reads 0 degrees from a hot cell.
 *
 * A step library goes into the system's folder TvkUserFunctions. A procedure names it in its description as
 * [DLL=Name], also for the procedures that it calls, or it is assigned to a channel.
 * A scan library converts what a smart battery of an SMB4 module tells. It goes into the system's folder
 * QSCI; choose it in "Setup Smart Battery SMB4", and press "Set and Load".
 * Every channel runs a copy with global data of its own.
 *
 * Entries run between two polls of the boards: return promptly. One that crashes, aborts or takes ten
 * seconds (an OnLoad thirty, a scan one) is left. If it was to give a set point, its channel stops; if it was
 * to convert a scan, the library is unloaded. Constructors run twice, first in a program of their own, where
 * they have ten seconds.
 * No pointer stays valid after the entry has returned. Channels and steps count from 0.
 * A text that fills its array has no closing zero.
 * Texts are Windows-1252, or UTF-8 where that lacks a letter; paths are as this computer opens them. */
#ifndef TREVIK_USERLIB_H
#define TREVIK_USERLIB_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

#pragma pack(push, 1)

typedef struct {
    uint16_t Revision;
    uint32_t EngineVersion;
    int32_t LibraryVersion; /* this and the text are the library's to fill at its load */
    char LibraryVersionText[80];
} TUserDllHead;

/* The texts of the plain entries are cut to these lengths: a TestName to 25 letters. */
typedef struct {
    TUserDllHead Head;
    char SystemID[25], TestName[25], TestComment[255], ProcName[25], ProcComment[80];
    double Now; /* days since 30 December 1899 */
    char TrevikPath[80], SysPath[80], ProcPath[80];
    char Listing[80]; /* the step's note, at a step start */
    float CrateVal;
} TUserDllTestInfo;

typedef struct {
    TUserDllHead Head;
    char SystemID[256], TestName[256], TestComment[256], ProcName[256], ProcComment[256];
    double Now;
    char TrevikPath[256], SysPath[256], ProcPath[256], Listing[256];
    float CrateVal, Vrate, Prate, Rrate, Mass, Volume, Area;
} TUserDllTestInfoRevA;

typedef struct {
    float Value[48];
    uint8_t Position[48];
    int16_t Type[48];
    char Unit[48][3]; /* "N/A" beyond the channel's inputs */
} TUserDllAuxData;

typedef struct {
    uint8_t Register;
    uint16_t Offset;
    uint8_t Bytes;
} TUserDllSmbField;

typedef struct {
    uint8_t ScanData[512], HeaderData[512];
    TUserDllSmbField ScanFields[64], HeaderFields[64];
} TUserDllSmbData;

typedef struct {
    uint8_t Mode, RF2;
    int32_t Cycle, Step;
    float TestTime, StepTime;                                 /* s */
    float Voltage, Current;                                   /* V, A */
    float Capacity, HalfCycleCapacity, LastHalfCycleCapacity; /* Ah */
    float Energy, HalfCycleEnergy, LastHalfCycleEnergy;       /* Wh */
    float TickSeconds;
    TUserDllAuxData Aux;
    TUserDllSmbData Smb;
} TUserDllChannelData;

typedef struct {
    float MaxV, MinV;
    /* As an entry's argument, both are the active range's full scale: 0 when a test is loaded. */
    float MaxChargeI, MaxDischargeI;
} TUserDllChannelLimits;

enum { TREVIK_GO_ON = 1, TREVIK_NEXT_STEP = 2, TREVIK_SAFETY_STOP = 3, TREVIK_SUSPEND = 4 }; /* StepFlag */
enum { TREVIK_FRESH_SMB_DATA = 1 }; /* in the Flags of a set-point call */

typedef struct {
    float I, V, P, R; /* one that stays at -1 changes nothing; any other I or P below 0 counts as 0 */
    int32_t StepFlag;
} TUserSetpoints;

/* The VARs last as long as the test, where the library's own data is lost when the tester starts anew. */
typedef struct {
    uint32_t Flags; /* bit 0 is FLAG1 */
    float Var[15];
} TUserVariables;

typedef struct {
    uint8_t Kind;  /* 0: a VAR, else a FLAG */
    int32_t Index; /* from 1 */
    float Value;
} TUserVariableSet;

typedef struct {
    uint8_t Device, FirstRegister, LastRegister, NumOfBytes, BusType, CheckSum;
    uint8_t Delay; /* after the channel's previous write: in 10 ms, on SMB4 modules in ms */
    uint8_t Data[256];
} TSMBWriteRequest;

typedef struct {
    uint16_t dev_addrs, start_reg_addrs, end_reg_addrs, NumOfBytes, BusType;
    uint8_t CheckSum, Options;
    uint16_t MinDelayToNextMS;
    uint8_t Data[256];
} TSMB4ReadWriteParams;

typedef struct {
    int64_t RequestTime_us, ReplyTime_us;
    uint8_t RequestSize, Status;
    uint16_t NumOfBytes;
    uint8_t Data[256];
} TSMB4ReadData;

typedef struct {
    int64_t SentTime_us, ReceiptTime_us;
    uint8_t Size, Status;
} TSMB4WriteStat;

typedef struct {
    uint8_t ClientInfo[16];
    uint8_t RawData[1024];
} TSMB4ScanData;

typedef struct {
    uint16_t Revision;
    uint32_t EngineVersion;
    char SystemID[256], TrevikPath[256], SysPath[256];
} TQsciSystemInfo;

typedef struct {
    uint16_t Dev_Addr, Address, Bytes;
    uint8_t Type;
    uint16_t ErrorVal;
    char Designator[25];
    uint16_t Format;
} TQsciScanListEntry;

/* Services act on the channel whose entry is running and answer 0 when all is well, 1 outside an entry.
 * Those for smart batteries: 1 wrong generation, 2 the channel has none, 3 queue full or reply not ready.
 * A record that a service points to is valid until the next service call. */

/* Logs the first 20 characters; with Show the operator sees them too, the same words once a minute. */
typedef int32_t TMessageProc(const char *Text, int32_t Value1, int32_t Value2, uint8_t Show);
/* 3: no battery or a full queue; 4: refused by the SMB4 link, or not a service for it. */
typedef int32_t TSmbWriteProc(const TSMBWriteRequest *Request);

typedef struct {
    int32_t TableVersion, TableRevision;
    int32_t (*GetChannelLimits)(const TUserDllChannelLimits **);
    int32_t (*GetTestInfo)(const TUserDllTestInfoRevA **);
    int32_t (*GetChannelData)(const TUserDllChannelData **); /* without Aux and Smb */
    int32_t (*GetAuxData)(const TUserDllAuxData **);
    int32_t (*GetSmbData)(const TUserDllSmbData **);
    int32_t (*GetSmb4ScanData)(const TSMB4ScanData **);
    int32_t (*GetSmb4HeaderData)(const TSMB4ScanData **);
    TSmbWriteProc *WriteSmbRegisters; /* at once, on the older boards */
    int32_t (*StopSmb4Scanning)(void);
    int32_t (*StartSmb4Scanning)(void);
    int32_t (*WriteSmb4Generic)(const TSMB4ReadWriteParams *);
    int32_t (*ReadSmb4Generic)(const TSMB4ReadWriteParams *);
    int32_t (*GetSmb4ReadReply)(const TSMB4ReadData **);
    int32_t (*GetUserVariables)(const TUserVariables **);
    int32_t (*SetUserVariable)(const TUserVariableSet *); /* 1: no such index, 2: not a number */
    int32_t (*GetChamberTemperature)(const float **);     /* 1: no chamber, or it has no reading */
    TMessageProc *ReportUserMessage;
    int32_t (*GetSmb4WriteStatus)(const TSMB4WriteStat **);
} TUserDllCallbacks;

typedef struct {
    int32_t (*GetSystemInfo)(const TQsciSystemInfo **); /* the only one that serves ProcessScannedData */
    int32_t (*StopSmb4Scanning)(void);
    int32_t (*StartSmb4Scanning)(void);
    int32_t (*ReadSmb4Generic)(const TSMB4ReadWriteParams *);
    int32_t (*GetSmb4ReadReply)(const TSMB4ReadData **);
    int32_t (*WriteSmb4Generic)(const TSMB4ReadWriteParams *);
} TQsciCallbacks;

#pragma pack(pop)

/* A step library defines any of these. For each event RevB is preferred to RevA, and RevA to the plain one.
 */
#define TREVIK_CALL int32_t Chan, int32_t Flags
#define TREVIK_READINGS const TUserDllChannelLimits *Limits, const TUserDllChannelData *Data
#define TREVIK_SERVICES TMessageProc *MessageProc, TSmbWriteProc *SmbWriteProc

typedef int32_t TTestEntry(TREVIK_CALL, TREVIK_READINGS, TUserDllTestInfo *Info);
typedef int32_t TTestEntryRevA(TREVIK_CALL, TREVIK_READINGS, TUserDllTestInfoRevA *Info, TREVIK_SERVICES);
typedef int32_t TTestEntryRevB(TREVIK_CALL, const TUserDllCallbacks *Callbacks);
typedef int32_t TStepStartEntry(TREVIK_CALL, uint8_t Step, TREVIK_READINGS, TUserDllTestInfo *Info);
typedef int32_t TStepStartEntryRevA(TREVIK_CALL, uint8_t Step, TREVIK_READINGS, TUserDllTestInfoRevA *Info,
                                    TREVIK_SERVICES);
typedef int32_t TStepEntryRevB(TREVIK_CALL, uint8_t Step, const TUserDllCallbacks *Callbacks);
typedef int32_t TSetpointEntry(TREVIK_CALL, TREVIK_READINGS, TUserSetpoints *Setpoints);
typedef int32_t TSetpointEntryRevA(TREVIK_CALL, TREVIK_READINGS, TUserSetpoints *Setpoints, TREVIK_SERVICES);
typedef int32_t TSetpointEntryRevB(TREVIK_CALL, uint8_t Step, TUserSetpoints *Setpoints,
                                   const TUserDllCallbacks *Callbacks);
typedef int32_t TStepEndEntry(TREVIK_CALL, uint8_t Step, TREVIK_READINGS);
typedef int32_t TStepEndEntryRevA(TREVIK_CALL, uint8_t Step, TREVIK_READINGS, TREVIK_SERVICES);
typedef int32_t TUnloadEntry(TREVIK_CALL);
typedef int32_t TUnloadEntryRevA(TREVIK_CALL, TREVIK_SERVICES);

/* A scan library defines all five. They are called in this order: OnLoad, every half second until it is
 * ready; GetBatteryScanList for the registers that the module reads, and GetSoftwareScanList for the fields
 * that the library makes of them; ProcessScannedData for each scan; OnUnLoad.
 * In a scan, each field is its device, its register, the count of its bytes, and these bytes. */
typedef int32_t TQsciLoadEntry(int32_t Chan, const char *ConfigComment, const char *DLLPath,
                               const TQsciCallbacks *Callbacks);
typedef int32_t TQsciScanListEntryPoint(int32_t Chan, uint8_t *NumFields, TQsciScanListEntry ScanList[64],
                                        const TQsciCallbacks *Callbacks);
typedef int32_t TQsciProcessEntry(int32_t Chan, uint8_t RawScanData[1024], uint8_t ProcessedData[1024],
                                  const TQsciCallbacks *Callbacks);
typedef int32_t TQsciUnloadEntry(int32_t Chan, const TQsciCallbacks *Callbacks);

#pragma GCC visibility push(default)
#if defined(TREVIK_STEP_LIBRARY)
/* Define an OnLoad, or the load is logged as faulty. If it answers above 0, the test doesn't start.
 * The others are for function steps and for a rest with the formula EXTERNAL. */
TTestEntry OnLoad, OnSuspend, OnResume;
TTestEntryRevA OnLoadRevA, OnSuspendRevA, OnResumeRevA;
TTestEntryRevB OnLoadRevB, OnUnLoadRevB;
/* Comes again behind a resume, and amid the step when the tester has started anew. */
TStepStartEntry OnStepStart;
TStepStartEntryRevA OnStepStartRevA;
TStepEntryRevB OnStepStartRevB, OnSuspendRevB, OnResumeRevB, OnStepEndRevB;
/* Again and again while an EXTERNAL step runs. Only StepFlag tells what is to follow, not the answer. */
TSetpointEntry GetSetpoint;
TSetpointEntryRevA GetSetpointRevA;
TSetpointEntryRevB GetSetpointRevB;
TStepEndEntry OnStepEnd; /* Step is the one just entered */
TStepEndEntryRevA OnStepEndRevA;
TUnloadEntry OnUnLoad; /* when the channel is free again */
TUnloadEntryRevA OnUnLoadRevA;
#elif defined(TREVIK_SCAN_LIBRARY)
TQsciLoadEntry OnLoad; /* 0 ready, 1 ask again later */
TQsciScanListEntryPoint GetBatteryScanList, GetSoftwareScanList;
TQsciProcessEntry ProcessScannedData; /* on another thread; 3 and above is a failure */
TQsciUnloadEntry OnUnLoad;
#endif
#pragma GCC visibility pop

#ifdef __cplusplus
}
#endif

#endif
