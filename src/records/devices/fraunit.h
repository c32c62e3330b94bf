#pragma once

#include "records/numbers.h"

#include <cstddef>

// What the in-house FRA controller reports, and what the library TvkFRAlib makes of it.
namespace records {

enum class FraState : u16 {
    Idle = 1,
    Active = 2,
    Suspended = 3,
    Complete = 4,
    Problem = 5,
    DataPointReceived = 6,
    Starting = 8,
    BoardTest = 10,
};

enum class FraProblem : u16 {
    None = 0,
    Normal = 1,
    VoltageNotBalanced = 3,
    VoltageNotAchieved = 5,
    NotShown = 21,
    OverCurrent = 90,
    OverVoltage = 100,
    TestDebug = 200,
};

enum class FraMode : u32 { Measurement = 0, BoardTest = 1, FCalibration = 2 };

// The outcome of an inquiry.
enum class FraInquiry : i32 {
    Status = 0,
    DataPoint = 1,
    WantsSystem = 3,
    WantsDownload = 4,
    NoAnswer = 5,
    Busy = 6,
    WaveformReady = 7,
    Unexpected = 254,
};

#pragma pack(push, 1)

struct TFRA01_Recv {
    FraState Stat1;
    FraProblem Stat2;
    u32 MuxChan; // from 1
    u32 StepNum;
    u32 TestTime, StepTime; // seconds
    float PolarVolt, DCcur;
    float Freq; // 0 without a point
    float AmpCmd, VoltGain, CurGain, ShuntVal;
    FraMode Testermode;
    u32 PromptNo, T_Passed;
    float AmpRead, ACcur;
    float RVolt, IVolt, RCur, ICur, RImped, IImped, VoltAng, CurrAng;

    bool isIn30mARange() const { return ShuntVal > 99.9 && ShuntVal < 100.1; }
};

struct TFRAStat {
    bool DataPoint; // the last answer was one
    u8 LastSegment;
    bool FRAinProgress;
    u8 filler;
    i32 FRAStartStep;   // 0: the next step loads the procedure, 1: it starts the test
    i32 PresentChannel; // -1: none
    DateTime Step1Time;
    float CommandedAmp;
    FraInquiry CommStat;
    TFRA01_Recv FRA01_Recv;
};

#pragma pack(pop)

static_assert(sizeof(TFRA01_Recv) == 100 && offsetof(TFRA01_Recv, Testermode) == 48
              && offsetof(TFRA01_Recv, RImped) == 84);
static_assert(sizeof(TFRAStat) == 128 && offsetof(TFRAStat, Step1Time) == 12
              && offsetof(TFRAStat, FRA01_Recv) == 28);

} // namespace records
