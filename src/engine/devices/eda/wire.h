#pragma once

#include "formats/fra/binaryfiles.h"
#include "records/boardmessage.h"
#include "records/numbers.h"

// What the EDA board is told, and what it answers.
namespace engine::devices::eda {

using records::i32, records::u8;

enum class BoardState : u8 {
    None = 0,
    Active = 2,
    Suspended = 3,
    Complete = 4,
    Idle = 5,
    DataPointReceived = 6,
    Terminated = 8,
    DspProblem = 10,
    Calibration = 11,
    SoftReset = 20,
};

#pragma pack(push, 1)

struct TEDA_Recv {
    static constexpr u8 noSegment = 255;

    u8 unused1, replyClass, bootState, hasNewPoint, unused2, wantedSegment, loadingSegment;
    std::array<u8, 12> Spare;
    u8 chanNum, stat1, stat2;
    BoardState stat3;
    u8 Dummy;
    i32 TestSts, TestType;
    i32 TestTime, StepTime; // tenths of a second
    i32 StepNum, LoopNum;
    float TestCur, TestVoltage, EDAFreq, EDAFreq2, g_fOCP, fZreal, fZImag;
    i32 nRelayCmd, nVSenseCmd, nISenseCmd;
    float fIRangeShunt, fVSenseGain, fISenseGain;
    i32 nVSensePath, unBatchLo, nBFreq, nBHalfClk, unFreqLo, unFreqHi, unBLatchHi;
    float fVoltMag, fCurrMag;
    std::array<u8, 120> Raw;
};

#pragma pack(pop)

static_assert(sizeof(TEDA_Recv) == 256 && offsetof(TEDA_Recv, stat3) == 22);
static_assert(offsetof(TEDA_Recv, EDAFreq) == 56 && offsetof(TEDA_Recv, fVoltMag) == 128);

enum class ResetCommand : qint16 { Reset = 101, Start = 102 };

// Makes the frames. Each command sets only its own fields; the rest goes out as earlier ones left it.
class TEDA_Cmds
{
public:
    records::MsgType reset(ResetCommand first);
    records::MsgType acknowledge();
    records::MsgType continueReset();
    records::MsgType deselectAll();
    records::MsgType select(int MuxChan);
    records::MsgType load(const formats::EdaGenCmdInFile &block);
    records::MsgType startMeasurement(const formats::EdaCmdInFile &block);
    records::MsgType loadSegments();
    records::MsgType startDsp();

private:
    void putBlock(QByteArrayView inFile);
    records::MsgType selection(int ChSel);
    records::MsgType command(qint16 Cmd, int ChNum, std::optional<i32> TestType);

    records::MsgType m_buffer{};
};

} // namespace engine::devices::eda
