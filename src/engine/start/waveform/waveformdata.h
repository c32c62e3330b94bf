#pragma once

#include "engine/base/unit.h"
#include "engine/start/compiler/compiler.h"
#include "formats/waveform/zeropoint.h"
#include "records/numbers.h"

// A board plays a waveform from a ring of 120 steps, in place of the channel's procedure. While it plays one
// half of the ring, the engine loads the next block of levels into the other.
namespace engine::start {

inline constexpr int levelsPerBlock = 60;
inline constexpr int ringSize = 2 * levelsPerBlock;
inline constexpr int recordsPerLevel = 5;

// The steps behind the ring, counted from 1. A channel waits on them for the engine.
namespace MarkerStep {
enum : int { AfterFirstHalf = 126, AfterSecondHalf = 127, Finished = 128 };
}

inline constexpr records::u16 restKeepingCounters = 0xC004;
inline constexpr records::dlAlgParam markerStep{.SType = restKeepingCounters, .EndPtr = markerEndPointer};

using LevelRecords = std::array<records::dlERParam, recordsPerLevel>;

// What CAN signals or a remote client allow a running waveform. A limit counts when neither its word nor its
// value is negative.
struct TCANandTvkNetWFLimit {
    static constexpr float noValue = -1'000'000;

    bool NewTvkNetData = false;
    bool TvkNetInUse = false;
    bool CANInUse = false;
    bool isSendDue = false; // the board lacks what is in force
    qint32 IChg = -1, IDis = -1, VChg = -1, VDis = -1, PChg = -1, PDis = -1; // indexes of CAN data requests
    float IChgVal = noValue, IDisVal = noValue, VChgVal = noValue, VDisVal = noValue;
    float PChgVal = noValue, PDisVal = noValue;
    float IThrVal = 0, VThrVal = 0, PThrVal = 0; // smaller changes are not passed on
};

// What the engine remembers of the level at one position of the ring.
struct RingLevel {
    // The level as it was compiled, before any live limit. Without a level the channel waits there too, or it
    // would end its test.
    records::dlAlgParam step = markerStep;
    int range = 0;       // 1 to 4; 0 where no level stands
    qint64 duration = 0; // ticks
    bool noRecord = false;
    bool visited = false;
};

struct WaveFormData {
    bool isStartDue = false; // the channel has reached a waveform step
    // The newest block; odd ones lie in the first half. 0: no waveform runs.
    quint32 BlockNum = 0;
    // Where the next level begins, counted from the first level: the file's header may change meanwhile.
    qint64 ThisPtr = 0;
    bool usedUp = false; // the waveform's last level is on the board
    // The latest test time at which the levels on the board are played out; unknown before the first refill.
    // A board without markers then begins with old levels again.
    std::optional<qint64> levelsLastUntil;
    std::array<RingLevel, ringSize> ring;
    bool lastPointMayGo = false; // it is of a level without records, of which not every board tells
    std::array<LevelRecords, 2> EndOfBlockERs{}; // of the last level of each half

    // Where the channel is in the ring, or has been stopped; from 0, and -1 while that is unknown.
    int LastStep = -1;
    bool levelHasBegun = false;
    qint64 resumedAt = -1; // the test time at which a resume put the channel there
    // The step time at which that level would have begun without a stop; unknown if an earlier run of the
    // program has begun it.
    std::optional<qint64> levelBegin;
    qint64 levelPlayed = 0; // ticks; 0 while that is unknown
    int StepInWF = 0;
    qint64 FirstStepTime = 0; // the step time at which StepInWF was first seen
    int TerminationCount = 0; // passes that found the channel on the last marker
    bool JustRecovered = false;

    // The PC has judged an end to be reached, or somebody has forced the step.
    bool LeaveStep = false;
    qint64 LastLeaveTestTime = 0;
    quint8 LeavingEScode = 0;

    formats::ChargeAndEnergy Last;     // the board's counters in the last status
    formats::ChargeAndEnergy Chg, Dis; // the sums of both directions, which a board doesn't keep apart

    TCANandTvkNetWFLimit CANandTvkNetWFLimit;
};

Unit &waveformsUnit();
WaveFormData &waveFormData(int channel);

bool runsWaveform(int channel);
bool hasPlayed(int channel); // a level has been seen
// Where the channel goes from the last marker, from 1: the step that somebody has forced, or else the one
// behind the waveform. A waveform of which nothing has been played begins.
int stepBehindMarker(int channel);

// The newest block on the board, even if an earlier run of the program has sent it; 0 before the first.
quint32 newestBlock(int channel);
// The next store of the channel's position takes it to the disk.
void setNewestBlock(int channel, quint32 number);
// After that block the board, which no marker holds, has played old levels again.
void noteRunOut(int channel, quint32 number);
bool hasRunOut(int channel); // since the newest block was set

// Whether a data point of the level at `position` (from 1) replaces the one before it in the data file.
// The first point after a change between recorded and unrecorded levels goes by the level before.
bool MarkStepVisited(int channel, int position);

} // namespace engine::start
