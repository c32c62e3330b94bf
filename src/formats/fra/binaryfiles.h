#pragma once

#include "records/fields.h"
#include "records/numbers.h"

// The set-up files of the two in-house analyzers. A new record holds what the editor writes.
namespace formats {

// Values of CurrentRange.
inline constexpr records::i32 fraRange3A = 1, fraRange30mA = 3, fraRange3mA = 4;

#pragma pack(push, 1)

struct FraFileHead {
    records::i16 Revision = 0; // 0 in an EDA file, 1 in an FRA file
    records::i16 SystemType = 0;
    records::i16 FileType = 2;
    records::i16 EDAFType = 0;
    records::Text8<255> Comment{};
};

// On the wire each of the two commands has a further word, Dummy1, in front of TestType.
struct EdaGenCmdInFile {
    std::array<records::u8, 14> Header{};
    records::i16 Cmd = 0, ChNum = 0;
    records::i32 TestType = 0;
    float ChgCur = 3, DchgCur = -3, MaxV = 5, MinV = -5, MaxAmp = 1, MinAmp = 0;
};

struct EdaCmdInFile {
    std::array<records::u8, 14> Header{};
    records::i16 Cmd = 8, ChNum = 0;
    records::i32 TestType = 1;
    float Amplitude = 0; // V or A, peak
    records::i32 SweepType = 0;
    float InitFreq = 0, FinalFreq = 0;
    float StepSize = 0; // steps per decade
    records::i32 NumReps = 3, HiFreqReps = 100, HiFreqMul = 1;
    float HiFreqSwitch = 1;
    records::i32 CurrentRange = fraRange3A;
    float PolarizV = 0;
    records::i32 PolarizT = 0, PotentialType = 0, DelayTime = 0;
    float Diff = 0, MaxI = 3;
    records::i32 SpacerX = 1, IncrementType = 0, IncrementValue = 0, FreqStleDelayTime = 1,
                 ScanSubXOver = 191;
    records::i32 FreqAt500Hz = 20, FreqAt1hz = 5, FreqAt01hz = 5, FreqAt001hz = 3;
    records::i32 FreqFeedBkSw = 1, CollectDetailData = 0;
};

struct EdaFile {
    FraFileHead head;
    EdaGenCmdInFile EDA_GenCmd;
    EdaCmdInFile EDA_Cmd;
};

// Goes to the FRA unit as it is, but for the multiplexer channel.
struct FraLoadBlock {
    std::array<records::u8, 24> reserved1{};
    float Amplitude = 0; // V or A, peak
    float InitFreq = 0, FinalFreq = 0;
    records::i32 StepsPerDecade = 0;
    records::i32 reserved2 = 0;
    records::i32 CurrentRange = fraRange3A;
    records::u32 MuxChannel = 0;
    records::u32 PromptNo = 0; // of the calibration, with the operator's answer
    float PromptValue = 0;
    records::u32 InFCal = 0;
    std::array<records::u8, 196> reserved3{};
};

struct InHouseFraFile {
    FraFileHead head{.Revision = 1};
    FraLoadBlock load;
};

#pragma pack(pop)

static_assert(sizeof(FraFileHead) == 263 && sizeof(EdaFile) == 439 && offsetof(EdaFile, EDA_Cmd) == 309);
static_assert(sizeof(InHouseFraFile) == 523 && offsetof(FraLoadBlock, MuxChannel) == 48);

} // namespace formats
