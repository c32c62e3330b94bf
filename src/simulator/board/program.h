#pragma once

#include "records/procedures/compiled.h"
#include "records/status.h"

#include <QByteArray>

#include <vector>

// A procedure as the firmware finds it in a channel's memory. The numbers are written down here a second
// time, apart from the engine's, so that a mistake on either side shows.
namespace simulator {

inline constexpr int stepTableAddress = 1024;
inline constexpr int singleStepAddress = 976; // of a board that holds one step at a time
inline constexpr int endAreaAddress = 3072;
inline constexpr int stepCount = 128;
inline constexpr int firstMarkerStep = 125; // a waveform waits for the PC on this one and the two behind it

enum class StepKind : quint8 {
    None = 0,
    Charge = 1,
    Discharge = 2,
    AdvanceCycle = 3,
    Rest = 4,
    Pause = 5,
    End = 7,
    ExternalCharge = 8,
    ExternalDischarge = 9,
    FirstDo = 10,
    FirstLoop = 14,
    PulseCharge = 19,
    PulseDischarge = 20,
    DigitalOutput = 21,
    Chamber = 22,
    CallsPc = 26,
    SetSmartBattery = 29,
};

enum ConditionType : quint8 {
    StepTime = 1,
    TestTime = 2,
    CycleNumber = 3,
    Current = 4,
    Voltage = 5,
    Power = 6,
    Resistance = 7,
    AmpHours = 8,
    WattHours = 9,
    HalfCycleAmpHours = 10,
    HalfCycleWattHours = 11,
    OfPreviousAmpHours = 12,
    OfPreviousWattHours = 13,
    OfLastHalfCycleAmpHours = 16,
    OfLastHalfCycleWattHours = 17,
    LoopCount = 19,
    PulseLow = 21,
    HalfCycleTime = 25,
    NoFirstPoint = 36,
    DigitalInput = 37,
    AutoRangeCurrent = 38,
    MaxRate = 47,
};

struct Step {
    records::dlAlgParam head{};
    std::vector<records::dlERParam> ends;
    std::vector<records::dlERParam> reports;
    quint8 range = 0; // as MRBstate has it

    StepKind kind() const { return StepKind(head.SType & 0xFF); }
    bool measuresImpedance() const { return kind() == StepKind::CallsPc && head.ILim == 1; }
    bool countsDown() const { return head.SType & records::countsDownBit; }
    bool keepsCounters() const { return head.SType & records::keepsCountersBit; }
    bool keepsStepTime() const { return head.SType & records::keepsStepTimeBit; }

    // 1 into the cell, -1 out of it, 0 without a current.
    int direction() const;
    // From 0; nothing for a step of another kind.
    std::optional<int> doLevel() const;
    std::optional<int> loopLevel() const;
    // The record with the timing of a pulse step.
    const records::dlERParam *pulse() const;
};

// `index` counts from 0; behind the table every step is an end.
Step readStep(QByteArrayView memory, int index);
// Its conditions begin the end area.
Step readSingleStep(QByteArrayView memory);

// A channel at one moment, with what the status record doesn't say.
struct Sample {
    records::chInfoType status{};
    double rangeGain = 1; // the full scale of the present range in units of that of range 1
    quint16 zeroVolts = 0;
    quint8 digitalInputs = 0;
};

// A condition of a kind that isn't simulated is never met and never due.
bool isMet(const records::dlERParam &end, const Sample &now, const Sample &stepBegin);
bool isDue(const records::dlERParam &report, const Sample &now, const Sample &lastPoint);

} // namespace simulator
