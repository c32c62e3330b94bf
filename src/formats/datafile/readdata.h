#pragma once

#include "formats/procedure/steprows.h"
#include "platform/time/moment.h"

#include <vector>

// What the readers of test data files hand out, whatever the file's format.
namespace formats {

using platform::DateTime;

enum FileType : int { UnknownFile = -1, LegacyFile = 1, IndexedFile = 2, ExportedTextFile = 3, NGFile = 4 };

enum ReadCode : int {
    Delivered = 0,
    NothingToDeliver = 1, // the end of the data, or no such item
    NotInThisFormat = 3,
};

// The outcome of storing or restoring a reading position.
enum PositionCode : int {
    PositionDone = 0,
    PositionUnsupported = 1,
    PositionEmpty = 2,
    PositionTooLong = 3,   // for the caller's buffer
    PositionNotBraced = 3, // when restoring
    PositionNotJson = 4,
    PositionIncomplete = 5,
    PositionForeign = 6, // of another file or version
};

struct THeaderData; // of headerdata.h

struct TTimeData {
    quint32 RecNum = 0;
    qint32 CycleNumProc = 0;
    qint32 HalfCycleNumCalc = 0;
    quint16 StepNum = 0; // from 1
    DateTime DPtTime = 0;
    double TestTime = 0; // s
    // Since the step began, or an earlier one: see records::keepsStepTime() and keepsCounters().
    double StepTime = 0; // s
    double Capacity = 0; // Ah
    double Energy = 0;   // Wh
    double Current = 0, Voltage = 0;
    float ACZ = 0, DCIR = 0;
    char16_t MainMode = 0; // "C" charge, "D" discharge, "R" rest, "E" anything else
    quint8 Mode = 0;
    quint8 EndCode = 0;
    quint8 Range = 0;
    quint64 GlobFlags = 0;
    quint16 HasVarData = 0;   // the number of user variables,
    quint16 HasGlobFlags = 0; // of valid bits in GlobFlags,
    quint16 HasFRAData = 0;   // and of impedance records
    quint16 DigIO = 0;
    DateTime FRAStartTime = 0;
    qint32 FRAExpNum = 0;
    quint16 ModeFlags = 0;
    quint8 GOTO_byte1 = 0; // legacy files only: see records::chInfoType
    QString SubLevelStr;
    bool IsLastDP = false; // when it was read
    float HCCapacity = 0, HCEnergy = 0;
};

struct TScopeTrace {
    struct Sample {
        float Voltage = 0, Current = 0;
    };
    quint8 Samples = 0;
    std::array<Sample, 50> Reading;
};

struct TFRARecord {
    qint32 TestTime = 0;
    float FRAFreq = 0;
    float fZreal = 0, fZImag = 0;
    float fVoltMag = 0, fCurrMag = 0;
    float TestVoltage = 0;
};

union TRawAuxData {
    quint16 AsWord;
    quint8 AsBytes[2];
    char AsChars[2];
    qint16 AsSmallint;
};

using TVarData = std::array<float, 50>;

struct TAllTimeData {
    struct Chamber {
        float Temp = 0, Hum = 0;
    };
    TTimeData TimeData;
    std::vector<TRawAuxData> RawAuxData;
    TVarData VarData{};
    std::vector<TFRARecord> FRAData;
    Chamber EVChamberData;
    TScopeTrace ScopeTrace;
};

enum class TModeType : quint8 { C, D, R, E, WF };

// Half-cycles count from 1, and two are a cycle.
constexpr int cycleOfHalfCycle(int HalfCycleNumCalc)
{
    return (HalfCycleNumCalc - 1) / 2 + 1;
}

struct THalfCycleData {
    quint32 RecNum = 0; // of its last record
    qint32 CycleNumProc = 0;
    qint32 HalfCycleNumCalc = 0;
    double HalfCycleTime = 0; // the test time at its end, in minutes
    TModeType HCMode = TModeType::C;
    float Capacity = 0;
    float MeanV = 0, MeanP = 0, MeanI = 0, MeanR = 0, MeanS = 0;
    float Capacitance = 0;
    float Energy = 0;
    double TimeAct = 0, TimeTot = 0; // minutes
    float VStart = 0, VEnd = 0;
    float VEnd1 = 0, VEnd2 = 0; // at the start and at the end of the rest that follows
    float IEnd = 0;
    float PulseRFirst = 0, PulseRMean = 0, PulseRLast = 0;
    float DCIRFirst = 0, DCIRMean = 0, DCIRLast = 0;
    float ACImpFirst = 0, ACImpMean = 0, ACImpLast = 0;
    TVarData VarData{};
    qint32 Cyc = 0;
};

struct TImpedData {
    quint32 RecNum = 0;
    qint32 CycleNumProc = 0;
    qint32 HalfCycleNumCalc = 0;
    DateTime StartTime = 0;
    double TestTime = 0;
    float Capacity = 0, Energy = 0, Current = 0, Voltage = 0;
    std::vector<TFRARecord> FRARec;
    double timeUnit = 0.1; // s: of a point's TestTime
};

// The full scales of the current ranges 1 to 4.
struct RangeMaxima {
    std::array<double, 4> MaxChgRangeI{}, MaxDisRangeI{};
};

// The running totals of a waveform step.
struct TWFData {
    double ChgCap = 0, Discap = 0, ChgE = 0, DisE = 0;
};

using TLoop = std::array<quint16, 4>;

// The procedure stored in a data file. Element 0 of the rows holds no step.
struct TTestProcedure {
    QString ProcName;
    QString ProcDesc;
    qint32 ProcSteps = 0;
    QByteArray XMLProcedure;
    std::vector<StepParamStr> ProcArrayStr;
    std::vector<StepParamStr> FWProcArrayStr; // as compiled for the board
};

} // namespace formats
