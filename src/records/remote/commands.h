#pragma once

#include "records/fields.h"
#include "records/remote/message.h"

// The payloads of group 6: commands to channels.
// A "name block" is texts one after the other, each a length byte and its characters.
namespace records::remote {

// The first byte of a start, of its check and of a restart.
enum class StartForm : u8 {
    Selection = 1,     // TStartData01 up to `ChamberNum`
    Single = 2,        // TStartData01
    LongNames = 3,     // TStartData03
    SelectionMass = 4, // as Selection, with `Mass`
};

inline constexpr int selectionBits = 4096; // of the map in which a client selects channels

inline constexpr char directCharge = 'C';
inline constexpr char directDischarge = 'D'; // as is every letter but the other two
inline constexpr char directRest = 'R';
inline constexpr char longDirectNameMark = '*';

// Bits of TRestartData::Options.
inline constexpr u8 restartAppends = 1, restartUsesArchivedProcedure = 2, restartAddsShelfTime = 4;

enum class StartDataResult : u16 {
    Stored = 0,
    NameTooLong = 18,
    NameExists = 19, // but it is stored
    InvalidName = 22,
    NotSelected = 24,
};

enum class WaveformLimitResult : u16 {
    Changed = 0,
    NoWaveformStep = 1,
    Unchanged = 2,
    CannotBeKept = 3, // none of them was taken
};

#pragma pack(push, 1)

struct TStartData01 {
    StartForm StartDataType;
    u8 StartDataVersion; // above 1: `RegimeName` counts
    Text8<25> TestName;
    Text8<25> ProcName; // without its extension
    Text8<80> Comment;
    float Crate;
    u8 ChamberNum;
    u16 StartCycle, TotCycles;
    float Mass;
    u8 VGain, AbsTRepAlign;
    float ParallelR, VDivHiR, VDivLoR;
    i16 CANpos;
    Text8<25> CANprof;
    Text8<25> RegimeName;
};

struct TStartData03 {
    StartForm StartDataType;
    u8 StartDataVersion;
    float Crate, Vrate, Prate, Rrate;
    u8 ChamberNum;
    u16 StartCycle, TotCycles;
    float Mass, Volume, Area;
    u8 VGain, AbsTRepAlign;
    float ParallelR, VDivHiR, VDivLoR;
    i16 CANpos;
    Text8<1024> Names; // name block: test, procedure, comment, CAN profile
};

// In the form LongNames a name block follows it: test, procedure, comment, archived test.
struct TRestartData {
    StartForm StartDataType;
    u8 StartDataVersion;
    Text8<25> TestName;
    Text8<25> ProcName;
    Text8<80> Comment;
    float Crate;
    u8 ChamberNum, Options;
    Text8<30> ArchivedTestName;
    u8 RemoveLastDataRecords;
    float TestTime, StepTime;
    i16 TestStep;
    i32 Cycle;
    i16 RemainingLoop1, RemainingLoop2, RemainingLoop3, RemainingLoop4;
    float Capacity, Energy;
};

struct TSafetySpec {
    float VSafeMax, VSafeMin, ISafeChg, ISafeDis, PBatSafeChg, PBatSafeDis;
};

struct TAsChannelStartData {
    u32 StartCycle, TotCycles;
    float CRate;
    std::array<u8, 40> Reserved;
    u8 TestNameLen, CommentLen;
    Text8<512> NameComment;
};

// A limit is replaced when it differs from the present one by more than its threshold.
struct TAsWFLimit {
    float IChgVal, IDisVal, VChgVal, VDisVal, PChgVal, PDisVal;
    float IThrVal, VThrVal, PThrVal;
};

struct TAsSetOutputDirectMode {
    float Current, Voltage, Power, Resistance;
    u8 CurrentRange; // 1 to 4
    char ChMode;
};

// When `TestName` begins with longDirectNameMark, a LongDirectName follows it and counts in its place.
struct TAsStartDirectMode {
    Text8<25> TestName;
    float Current, Voltage, Power, Resistance;
    u8 CurrentRange;
    char ChMode;
    float DataTime, DataV, DataI; // a data point after so many s, V, A
};
using LongDirectName = Text8<255>;

struct TAsSetVAR {
    u8 VarNum; // from 1
    float VARiable;
};

#pragma pack(pop)

static_assert(sizeof(TStartData01) == 211 && offsetof(TStartData01, Crate) == 132);
static_assert(offsetof(TStartData01, Mass) == 141 && offsetof(TStartData01, CANpos) == 159);
static_assert(sizeof(TStartData03) == 1075 && offsetof(TStartData03, Mass) == 23);
static_assert(offsetof(TStartData03, Names) == 51);
static_assert(sizeof(TRestartData) == 199 && offsetof(TRestartData, ArchivedTestName) == 138);
static_assert(offsetof(TRestartData, TestStep) == 177);
static_assert(sizeof(TAsChannelStartData) == 566 && offsetof(TAsChannelStartData, TestNameLen) == 52);
static_assert(sizeof(TSafetySpec) == 24 && sizeof(TAsWFLimit) == 36 && sizeof(TAsSetVAR) == 5);
static_assert(sizeof(TAsStartDirectMode) == 55 && offsetof(TAsStartDirectMode, DataTime) == 43);
static_assert(sizeof(TAsSetOutputDirectMode) == 18);

} // namespace records::remote
