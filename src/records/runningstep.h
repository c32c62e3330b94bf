#pragma once

#include "records/numbers.h"

#include <array>
#include <cstddef>

// What only the program knows of a channel's running step: the records of RunningStep.dat. No field lies
// across its alignment, so there is nothing to pack.
namespace records {

// Of an end condition that compares with earlier values.
struct EndHistory {
    i64 lastSampleTime; // in 0.1 ms
    float X[2];
    float MaxVal;
    u8 isKnown;
    u8 DiffStep; // the number of samples held
    u8 Spare[2];
};

// What the formula of a step has set for another one, also of a procedure that waits for a subroutine.
struct StepSetPoints {
    u8 step; // from 1; 0: none
    u8 SubLvl;
    u8 Spare[2];
    std::array<u8, 12> limits; // ILim to RLim of its dlAlgParam
};

// A CAN signal that comes regularly.
struct SteadySignal {
    u32 identifier;
    u32 interval; // ms; 0 for none
};

// What a running waveform is held within.
struct WaveformLimits {
    float values[6];
    u8 given;   // a bit for each
    u8 areSent; // to the board
    u8 Spare[2];
};

// A CAN signal that has told a limit of a current or power.
struct LimitSignal {
    u16 number;  // among those of the channel's CAN position, from 1; 0: none
    u8 hasMinus; // it began below 0 and has never told more than a little above
    u8 lowest;   // what it has told, as a code of canlimits.cpp; 0: unknown
};

// From which a subroutine was called. Its assignments at the end are made with the first look at that.
struct CallingStep {
    i64 test_time; // when the program last looked at it
    i32 HdrPtr;    // of the calling procedure
    u8 step;       // from 1; 0: none
    u8 Spare[3];
};

// To which a client's last set point in direct mode has brought the channel, and as it has changed it.
struct ClientsStep {
    std::array<u8, 16> compiled; // its dlAlgParam
    u8 step;                     // from 1; 0: none
    u8 Spare[3];
};

// As a step's assignments at its begin, and those at the end of the step before, have left them.
// PositionEXT.dat gets them right after this record: if it is one count behind, it lacks them.
struct AssignedVariables {
    float VarF[15];
    u8 count; // 1 to 255, and from 1 again; 0: none yet
    u8 Spare[3];
};

// A new field takes its bytes from the spare ones of its part. They are zero in older records and after the
// part was cleared, so zero has to mean that nothing is known.
struct RunningStep {
    static constexpr u16 presentVersion = 1; // records of any other are not taken up

    // Until the channel gets another procedure: by a start, a jump, a call or a return.
    struct Procedure {
        std::array<StepSetPoints, 64> setPoints; // a call keeps those of its callers
        SteadySignal signals[24];                // of the channel's CAN position
        CallingStep calling;
        ClientsStep ofClient;
        // On one-step boards, by SubLvl: the Loop step, from 1, whose remaining passes each level of loops
        // counts; 0: unknown. A call keeps those of its callers.
        std::array<std::array<u8, 4>, 7> countedLoops;
    };
    // Until it leaves the step, or comes to it again.
    struct Visit {
        i64 levelPlayed; // ticks of the waveform's level in which the channel was stopped
        WaveformLimits limits;
        i32 cycle;      // from 1; 0: unknown
        i32 givenCycle; // the same with the given step
        // Plus 1, of the step that was looked at or given last; 0: unknown
        std::array<u16, 4> loopCounts;
        u8 wouldEndAtOnce;     // the next visit, with the set points that its board has
        u8 awaitsSetPoint;     // the first of its function
        u16 areFirstKnown;     // a bit for each of these
        float firstValues[16]; // from which the step's conditions count a change, in the order of Run::ends
        u8 Spare[72];
    };
    // Until it is suspended.
    struct Run {
        EndHistory ends[16]; // in the order of the step's conditions that the PC judges
        u8 Spare[40];
    };

    u16 Version;
    u8 Step;
    u8 hasYetToBegin; // the procedure: the program hasn't looked at a step of it
    u8 givenStep;     // from 1, to a board of system type 1, since that look; 0: none
    // From 1; the step for which somebody has it leave its waveform, known until the next one begins; 0: none
    u8 forcedTo;
    u8 forcedCode; // for RF2
    u8 Spare;
    i64 test_time, step_time; // when the program last looked at the step

    Procedure procedure;
    Visit visit;
    std::array<LimitSignal, 16> limitSignals; // until the test is put away
    Run run;
    AssignedVariables assigned; // never cleared
};

void noteLoopCounts(RunningStep::Visit &visit, const auto &status)
{
    for (std::size_t loop = 0; loop < visit.loopCounts.size(); ++loop)
        visit.loopCounts[loop] = u16(status.loopcount[loop] + 1);
}

static_assert(sizeof(StepSetPoints) == 16);
static_assert(sizeof(EndHistory) == 24 && offsetof(RunningStep, procedure) == 24);
static_assert(offsetof(RunningStep, visit) == 1304);
static_assert(offsetof(RunningStep, limitSignals) == 1496 && offsetof(RunningStep, run) == 1560);
static_assert(offsetof(RunningStep, assigned) == 1984 && sizeof(RunningStep) == 2048);

} // namespace records
