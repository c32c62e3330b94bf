/*
 * Fixes the memory layout of the front end's settings and of some smaller records: counters, debug
 * switches, raw readings and the state of a chamber. There is no logic here; what counts is at
 * which byte each member lies. Packing to 4 caps the alignment of the members, reserved members
 * fill gaps that would otherwise be hidden padding, and the assertions at the end stop the build
 * when a checked member moves. A member that is added, removed or resized therefore shifts what
 * follows it, unless a reserved one makes up for it.
 */
#pragma once

#include "records/numbers.h"

#include <array>
#include <cstddef>

namespace records {

#pragma pack(push, 4)

// The front end's settings, filled from System.ini. The comments give the numbers of the 16-bit words.
struct TSystemRecord {
    // A word's number times two is its byte: EDA_Boards, word 11, lies at byte 22. A 32-bit member
    // takes two numbers, so CAN_Port at 34 is followed by 36.
    i16 SystemType;                              // 0
    i16 ChannelsPerGroup;                        // 1
    i16 Max_Channels;                            // 2
    i16 Channel_Controller_Boards;               // 3
    i16 Auxiliary_Input_Boards;                  // 4
    i16 Smart_Battery_Boards;                    // 5
    i16 SMB2_Boards;                             // 6
    i16 SMB3_Boards;                             // 7
    i16 Smart_Battery_Timeout;                   // 8
    i16 Smart_Battery_RW_Delay;                  // 9
    i16 AI_Brd_Reply_Delay;                      // 10
    i16 EDA_Boards;                              // 11
    WordBool LogNormalEvents;                    // 12
    WordBool AutoPulseRules;                     // 13
    WordBool VMaxCheck;                          // 14
    // Both words count, so the numbering goes on at 17, which is byte 34.
    i16 FrontEndWords[2];                        // 15, 16
    i16 Environmental_Chamber;                   // 17
    WordBool R340_Enabled;                       // 18
    WordBool DisableMRbrkWD;                     // 19
    i16 MaxPingRate;                             // 20
    i16 AUXPingDelay;                            // 21
    i16 DownloadDelay;                           // 22
    i16 Orventa01;                               // 23
    WordBool Formation_Resume_After_Download;    // 24
    WordBool UseParallelR;                       // 25
    i16 Initialization_Screen;                   // 26
    i16 COM_Port_No;                             // 27
    WordBool Environmental_Chamber_Use_IP;       // 28
    WordBool Environmental_Chamber_Use_COM_port; // 29
    // Words 30 and 31, bytes 60 to 63. Even without a value it has to keep its place, or the port
    // would no longer be word 32.
    u32 Environmental_Chamber_IP;                // always 0: the text travels in SharedEntry::ChamberAddress
    u16 Environmental_Chamber_Port;              // 32
    i16 CAN_Channels;                            // 33
    i32 CAN_Port;                                // 34
    i16 AutoSMBheader;                           // 36
    // SpecialGui in vocabulary.h lists the values; 0 is the standard variant.
    i16 Special_GUI;                             // 37
    i16 Power_Fail_Shutdown_Delay;               // 38
    i16 Power_Fail_Restart_Time;                 // 39
    i16 SMBPingDelay;                            // 40
    i16 T5MinStepTime;                           // 41
    // Eight single bytes start here, 84 to 91. Together they fill words 42 to 45, so that
    // USE_TvkNotify begins on word 46.
    u8 RTG_DAC_hold_ticks;                       // byte 84
    u8 RTG_cntrl_tick_rate;
    u8 RTG_single_read_duration;
    u8 RTG_current_Avg_shifts;
    u8 RTG_voltage_Avg_shifts;
    u8 SW_DIG_OUT_Boards; // byte 89, the high byte of word 44
    u8 SW_DIG_IN_Boards;  // byte 90, the low byte of word 45
    u8 CellBalanceBoards;
    WordBool USE_TvkNotify;                   // 46
    WordBool ProblemSuspendsAll;              // 47
    // Signed, so the highest limit it can express is 2,147,483,647 bytes, just under 2 GiB.
    i32 MaxFileSize;                          // 48, in bytes
    i32 MaxNumOfArchivedFiles;                // 50
    WordBool UseFraCal;                       // 52
    WordBool UseMaxRate;                      // 53
    WordBool BrickPowerSafetyActive;          // 54
    WordBool AllowAutoRangeOnDualTripleRange; // 55
    i16 T5MinRepTime;                         // 56
    WordBool UseVGain;                        // 57
    WordBool UseAbsTRepAlign;                 // 58
    i16 PosponeSMBerror;                      // 59
    WordBool HasIP;                           // 60, written by the engine
    // Gives a name to the two bytes that alignment would leave free before the 32-bit
    // ChannelNumberOffset at byte 124.
    i16 Unused61;
    i32 ChannelNumberOffset;                // 62
    i16 RANDOM_As_Default_Name;             // 64
    WordBool Interlock_Smoke_detect;        // 65
    WordBool CreateTextEventLog;            // 66
    WordBool AllowACImpOnLargeChans;        // 67
    WordBool UseOfVEndAsVlim;               // 68
    WordBool AutoRestartAfterBrdReset;      // 69
    i16 ProfilingTime;                      // 70
    // LostSmbOption in vocabulary.h lists the values, from 0, where the test stops, to 3, where it
    // never does.
    i16 LostSMBOption;                      // 71
    i32 EventsRateFilter;                   // 72
    i32 EventsRateThreshold;                // 74
    i32 AiThermoFilter;                     // 76
    WordBool SW_DO_Resume;                  // 78
    i16 SMB4_Boards;                        // 79
    i16 MinTxTime_us;                       // 80
    i16 AutoResumeAfterBoardReset;          // 81
    i16 Environmental_Chamber_Ping_Rate_ms; // 82
    // Brings the 166 bytes before it to 168, a multiple of 4, so that no unnamed padding stands at
    // the end.
    i16 Unused83;
};

struct TCommCounters {
    u32 Counts[3];
};

struct TDebugSwitches {
    // Five members of one width leave no room for padding: the record has 10 bytes.
    i16 LogDataFileWrite;
    i16 LogRawData;
    i16 ShowDebugButtons;
    i16 T5BlockControlSteps;
    i16 EnableCommStats;
};

// Element 0 is not used.
struct TRawAuxReadings {
    // With element 0 left out, the indices 1 to 128 remain, and a loop over the inputs has to
    // start from 1.
    u16 Input[129];
};

struct TEVChamberStatus {
    u8 ChamberState;
    // Keeps StepConflict at byte 4; without these three bytes it would move up towards
    // ChamberState.
    u8 Spare1[3];
    WordBool StepConflict;
    WordBool SubLevelConflict;
    float SetTemp;
    float SetHum;
    float ActTemp;
    float ActHum;
    DateTime ReadTime;
    DateTime ChamberSetTime;
    u16 DigOut;
    u16 DigOutMask;
    u16 DigIn;
    WordBool EVProced;
    float RampRate;
    // RampRate ends at byte 52, and these twelve bytes keep the size at 64.
    u8 Spare2[12];
};

#pragma pack(pop)

// The checks are samples: a shift shows at the next member that is checked. One more i16 before
// Max_Channels, for instance, would move EDA_Boards from byte 22 to 24.
static_assert(sizeof(TSystemRecord) == 168 && offsetof(TSystemRecord, EDA_Boards) == 22);
static_assert(offsetof(TSystemRecord, Environmental_Chamber) == 34);
static_assert(offsetof(TSystemRecord, MaxPingRate) == 40);
static_assert(offsetof(TSystemRecord, Initialization_Screen) == 52);
static_assert(offsetof(TSystemRecord, Environmental_Chamber_IP) == 60);
static_assert(offsetof(TSystemRecord, CAN_Channels) == 66 && offsetof(TSystemRecord, Special_GUI) == 74);
static_assert(offsetof(TSystemRecord, RTG_DAC_hold_ticks) == 84);
// The only odd offset checked: 84 and the five RTG bytes before it.
static_assert(offsetof(TSystemRecord, SW_DIG_OUT_Boards) == 89);
static_assert(offsetof(TSystemRecord, USE_TvkNotify) == 92 && offsetof(TSystemRecord, MaxFileSize) == 96);
static_assert(offsetof(TSystemRecord, T5MinRepTime) == 112 && offsetof(TSystemRecord, HasIP) == 120);
static_assert(offsetof(TSystemRecord, ChannelNumberOffset) == 124);
static_assert(offsetof(TSystemRecord, LostSMBOption) == 142);
static_assert(offsetof(TSystemRecord, AiThermoFilter) == 152 && offsetof(TSystemRecord, MinTxTime_us) == 160);
static_assert(sizeof(TEVChamberStatus) == 64 && offsetof(TEVChamberStatus, StepConflict) == 4);
static_assert(offsetof(TEVChamberStatus, SetTemp) == 8 && offsetof(TEVChamberStatus, ActTemp) == 16);
static_assert(offsetof(TEVChamberStatus, ReadTime) == 24 && offsetof(TEVChamberStatus, ChamberSetTime) == 32);
static_assert(offsetof(TEVChamberStatus, DigIn) == 44);

} // namespace records
