#pragma once

#include "engine/base/unit.h"
#include "engine/start/compiler/pctasks.h"
#include "formats/expression/statements.h"
#include "formats/procedure/steprows.h"
#include "records/procedures/compiled.h"
#include "records/procedures/stepparam.h"
#include "records/status.h"

// What the PC knows of the step that a channel is running. Times count the ticks of the channel's board.
namespace engine::exec {

struct TActiveStep {
    int StepType = 0; // start::StepKind
    int Mode = 0;     // start::LimitMode
};

// An end condition that the PC evaluates.
struct TActiveEnd {
    start::PcTask task{};
    int EndType = 0;     // records::EndKind
    int EndOperator = 0; // start::Operator
    float Value = 0;
    float windowSeconds = 0;
    int source = 0; // an auxiliary input from 1, a CAN request, or a battery's device × 256 + register
    quint8 bits = 0, mask = 0;
    bool comparesHighByte = false;
    std::optional<formats::Expression> EndFormula;
    int GotoStep = 0; // from 1
    quint8 EScode = 0;
    bool goesByCurrent = false;
    bool hasLostInput = false; // an auxiliary one, since the test began

    int TrigCount = 0;
    std::optional<float> slowStartVLim; // a low current counts only once the voltage has come this far
    std::optional<float> firstInStep;   // before a resume
    int DiffStep = 0;                   // the number of samples held
    std::array<float, 2> X{};
    qint64 lastSampleTime = 0; // in 0.1 ms
    float MaxVal = -1.0E20f;
};

// By which the step was or is to be ended since its board told of the past, or was told to stop it.
struct TMissedEnd {
    TActiveEnd end;
    records::VBchInfoType status; // of the visit that it ends
};

// A report row that the PC serves.
struct TActiveRep {
    int RepType = 0; // records::EndKind
    QString action;  // a CAN message or a smart-battery write
    std::optional<formats::Assignment> assignment;
    std::optional<formats::Expression> chamberFormula;

    int auxInput = 0; // from 1
    float Value = 0;  // a movement that is worth a data point
    std::optional<float> reference;
};

// Waits for a value, also beyond its step. The channel's readings are those of its time.
struct TLateAssignment {
    formats::Assignment assignment;
    int failureEvent = 0, entry = 0;
    records::VBchInfoType status{};
};

struct TStepEventInfo {
    quint8 Step = 0;
    qint64 Test_Time_Curr = 0;
    qint64 MilliSecCount = 0; // of PerfCounterMs
};

struct TResumeEventInfo : TStepEventInfo {
    bool ResumeEvent = false;
    bool StepStartEvent = false;
};

struct TDLLStepExitInfo : TStepEventInfo {
    bool ExitFlag = false;
    bool TestResetFlag = false;
};

struct TCellBalanceData {
    qint32 Cells = 0;
    float Voltage = 0, Current = 0, TimeOut = 0, SampleTime = 0, FinishTime = 0, Tolerance = 0;
};

struct TSetPoints {
    QString S; // the formula with its values, as last evaluated
    quint32 Flag = 0;
    float I = 0, V = 0, P = 0, R = 0, Extra = 0;
    qint32 Error = 0;

    quint32 DLLversion = 0;
    QString DLLversionString;
    QString DLLName;

    quint64 LastSMBChgSetTime = 0; // of GetTickCount64ms
    bool SMBChgUseVLim = false;
    bool SMBChgUseILim = false;
    float SMBVlim = 0;
    qint32 SMBChgSetFailCount = 0;
    qint32 SMBChgTurnsToWait = 0; // for the battery's current, until which next to none flows
};

struct TValueGap {
    quint64 lastLookMs = 0; // of GetTickCount64ms
    quint64 lengthMs = 0;
};

struct TT5CurrentAdjust {
    quint16 ILim = 0;
    qint64 ErrorSum = 0;
    quint64 N = 0;
    qint32 ErrorIntgr = 0;
    qint64 LastSetTime = 0;
    qint64 StartTime = 0;
    qint32 LastIadjust = 0;
};

// How far a function has come. The board begins it with the step's initial set point, or in a loop with the
// last one.
enum class FirstSetPoint {
    Given, // or the step has no function, or that has none to give
    Due,
    JustGiven, // and no reading has come since
};

inline constexpr quint16 noStepLoaded = 0xFFFF;

// The part that ClearProcData clears.
struct TLoadedStep {
    quint16 Step = 0;     // from 0
    bool isStale = false; // to be loaded also if the channel is still in it, or again
    qint32 Cycle = 0;
    qint32 HdrPtr = 0;
    records::StepParam TestStep{};
    records::dlAlgParam dlAlg{}; // the limits that are to be in force on the board
    quint32 ExtraLim = 0;        // the low level of a pulse
    quint8 Range = 0;            // 0: automatic
    float RTO = 0;
    TActiveStep ActiveStep;
    qint64 Count100ms = 0;
    qint64 LastCount100ms = 0; // when the step's function last ran
    qint64 LastTEST_TIME = 0;
    qint64 LoadProcTEST_TIME = 0;
    qint64 settlingSince = 0; // the test time from which the readings are the step's own
    quint8 LastStat = 0;
    std::vector<TActiveEnd> ActiveEnd;
    std::vector<TActiveRep> ActiveRep;
    formats::SetPointFormula StepFormula;
    FirstSetPoint firstSetPoint{};
    bool hasUnreadableText = false;     // and would run without what it says
    bool wasLeftSince = false;          // while its board still tells of the step
    quint64 lookedIntoMemoryMs = 0;     // of the board for that, by GetTickCount64ms
    std::optional<TValueGap> valueGap;  // in what its function depends on
    bool isHeld = false;                // without current, until the function's CAN signals have come
    bool keepsSetPoints = false;        // its board does, from an earlier run of the program
    std::optional<quint64> takenUpAtMs; // from an earlier run of the program, by GetTickCount64ms
    // The last record of a test that was taken up from an earlier run of the program, until a step is loaded.
    std::optional<records::VBchInfoType> takenUpFrom;
    std::optional<TMissedEnd> missedEnd;
    bool ranOutOfReach = false; // when its board fell silent, which has kept the test
    bool hasStood = false;      // or got the test anew, and its ends have yet to count anew
};

struct THandleProcData : TLoadedStep {
    formats::StepParamStr TestStepStr;
    std::array<double, formats::userVariableCount> exactVariables{}; // as calculated; VarF holds singles
    std::optional<records::dlAlgParam> LastdlAlg;                    // as last sent in this step
    quint32 LastExtraLim = 0;
    qint64 LastSetTime = 0;
    bool SMB_DLLFlag = false; // fresh smart-battery data have arrived
    bool UseFormulaInPusle = false;
    TResumeEventInfo ResumeEventInfo;
    TDLLStepExitInfo DLLStepExitInfo;
    TCellBalanceData CellBalanceData;
    std::vector<TLateAssignment> lateAssignments;
    bool hasHadSetPoints = false; // of a function, since the channel's reset
    TSetPoints SetPoints;
    TT5CurrentAdjust T5CurrentAdjust;
    bool isInPass = false;
    bool isHeard = false;                 // until then its status is from the data file
    records::VBchInfoType LastChanStat{}; // the status at the end of the last pass
};

Unit &procDataUnit();
THandleProcData &procData(int channel);

void InitProcDataArray();
// Makes the next pass load the channel's step anew.
void ClearProcData(int channel);
// To be called when the board begins the loaded step, or begins it again.
void awaitFirstSetPoint(THandleProcData &data);
// To be called when the board has the procedure anew, and no longer what was set since.
void noteChannelReloaded(int channel);
// A user library hears of no step start or end in the seconds after this.
void noteChannelReset(int channel);

// A step whose set points or verdict may come from the channel's user library.
bool isLibraryStep(const THandleProcData &data);

// For short times: a single can't tell tenths of a second apart after some weeks.
float ChannelTicksToSeconds(int channel, qint64 ticks);

} // namespace engine::exec
