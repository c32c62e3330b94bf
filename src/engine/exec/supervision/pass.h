#pragma once

#include "engine/base/events/sysevents.h"
#include "engine/exec/supervision/procdata.h"
#include "engine/link/commands/commands.h"
#include "engine/link/vocabulary.h"
#include "records/forward.h"
#include "records/status.h"
#include "records/vocabulary.h"

namespace engine::exec {

using link::ProblemBit;

// Why a channel's step must be loaded again.
enum StepChange : quint16 {
    LeftSuspension = 1,
    OtherStep = 2,
    OtherCycle = 4,
    OtherHeader = 8,
    LeftProblem = 16,
};

// One look at one channel: what its phases share, and what came of them.
struct Pass {
    Pass(int channel, bool fromStatus, bool isDataPoint = false);

    const int channel;
    const bool FromStatus; // a status was just decoded; otherwise this pass supervises
    THandleProcData &data;
    records::VBchInfoType &status;
    records::VBPositionData &position;
    const records::TVBChParm &parameters;

    // The mode and the step as the board reported them: the phases rewrite the status.
    const link::Mode mode;
    const int stepAtEntry;
    const int WaveStep; // -1 for the position's WFReturnStep

    quint16 changes = 0;          // StepChange
    bool hasBegunEarlier = false; // the step, in an earlier run of the program
    bool hasRunOn = false;        // the step, while its board was out of reach

    // A waveform's beginning or end takes half a second. A round of ExecuteAll has time for one.
    bool hasTimeForTransfer = false;
    bool hasTransferred = false;
    bool hasLeftPulse = false; // by two commands, between which its board has its pause

    bool DataPoint;
    bool EndFired = false; // the board was commanded, which ends its turn in ExecuteAll
    bool SmbWritten = false;
    bool OutputsSent = false;
    bool stepIsOver = false; // the channel was moved on or stopped: `status` no longer says where it is

    // Whether the same step goes on, so that nothing is done that belongs to entering or leaving a step.
    bool isResumption() const
    {
        return hasBegunEarlier || changes == LeftSuspension || changes == LeftProblem;
    }
    qint32 cycle() const;
    bool runsWaveform() const;
    qint64 ticksSinceLoad() const { return status.test_time - data.LoadProcTEST_TIME; }
    // Readings of the step's first ticks may still be those of the step before.
    bool hasSettled() const { return status.test_time - data.settlingSince > 10; }
};

// What the next run of the program will know of the step, as of this look at it.
records::RunningStep &recordOfLook(const Pass &pass);

void stopForSafety(Pass &pass, ProblemBit problem);

// Logs the event with the channel, its board and, as P1, the loaded step counted from 1.
void reportStepEvent(const Pass &pass, base::SysEvent event);

namespace StepEvent {
enum : int {
    NoSetpointEntry = 467,
    SetpointEntryCrashed = 468,
    ExecuteAllFailed = 471,
    PassFailed = 472,
    FunctionFailed = 480,
    LeavingAssignmentFailed = 481,
    EnteringAssignmentFailed = 482,
    EndFormulaUnreadable = 483,
    EndFormulaCrashed = 484,
    EndFormulaFailed = 485,
    RunningAssignmentFailed = 486,
    SetPointOutOfRange = 486,
    ProcedureErrorState = 487,
    ChamberFormulaFailed = 488,
    SmbChargeUnreadable = 489,
};
}

// `code` is one of StepEvent. `entry` counts the step's PC-side ends or reports from 1.
void reportStepFault(const Pass &pass, int code, const QString &text = {}, int entry = 0);
// Has the channel stopped at the next look at the running step.
void reportUnreadableText(const Pass &pass, int code, const QString &text, int entry = 0);

} // namespace engine::exec
