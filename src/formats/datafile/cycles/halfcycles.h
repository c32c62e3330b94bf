#pragma once

#include "formats/datafile/cycles/countersum.h"
#include "formats/datafile/cycles/dcir.h"

#include <optional>

namespace formats {

// What the half-cycle rules need of one row of the procedure.
struct CycleStep {
    QString SType;
    char Option2 = 0, Option3 = 0;
};
// A step of this type.
bool mayCharge(QStringView SType);
std::vector<CycleStep> cycleStepsOf(std::span<const StepParamStr> rows);

// What they need of a record beyond its data point, and only the format can tell.
struct RecordFacts {
    bool waveform = false;
    bool endsStep = false;     // legacy: RF2 of 128 or more; NG: RF1 of 128 or more
    bool inLastSection = true; // only the legacy rules care
    quint8 OldECode = 0;       // the end code of the record before
    std::optional<double> acImpedance;
    double fullScale = 0; // A, of the range that measured the current
};

// Cuts the stream of data points into half-cycles, for the formats that don't store them.
class HalfCycles
{
public:
    // `format` is LegacyFile or NGFile, whose rules differ in places.
    HalfCycles(FileType format, const TAllTimeData &data, TDCIRData &dcir, THalfCycleData &summary);

    void reset();
    // With every header. Row 0 holds no step.
    void setProcedure(std::vector<CycleStep> rows, int stepCount);

    // A caller uses one of these two, for each record in turn. The first is true when the record ends a
    // half-cycle, which the summary then holds; the second advances the caller's half-cycle number.
    bool summarise(const RecordFacts &facts);
    bool IncHalfCycleNum(const RecordFacts &facts, qint32 &CycleNumCalc);
    // Whether the outcome would be another one, had a further section followed.
    bool reliedOnLastSection() const { return m_state.reliedOnLastSection; }

private:
    struct Series {
        double first = 0, last = 0, sum = 0;
        qint64 count = 0;
        void add(double value);
        float mean() const { return count == 0 ? 0 : float(sum / double(count)); }
    };
    struct Integrals { // over time
        double voltage = 0, current = 0, resistance = 0, conductance = 0, time = 0;
    };
    // The charge or the discharge half of a cycle.
    struct Side {
        double capacity = 0, energy = 0;
        Integrals integrals;
        float firstPulseR = 0, lastPulseR = 0;
        std::optional<float> VStart;
        float VEnd = 0, VEnd1 = 0, IEnd = 0;
        double endTime = 0; // minutes
    };
    struct State {
        TModeType ChMode = TModeType::R, OldChMode = TModeType::R, ActualMode = TModeType::R;
        TModeType RevPlsMode = TModeType::R, LastHalfCycleMode = TModeType::C;
        bool RevPls = false, FirstRest = false;
        std::optional<TModeType> goesOnFrom; // what a waveform has ended whose counters it takes over
        std::optional<bool> evenDischarges;  // behind such a waveform, until a charge or discharge follows
        int leftOut = 0;                     // numbers between the last summary and the next
        bool reliedOnLastSection = false;
        qint32 OldCycle = 0;
        quint32 LastRecNum = 0;
        double AccTime = 0;
        std::optional<double> OldTestTime; // of the last record whose time is counted
        float OldVoltage = 0, OldCurrent = 0;
        double flowVoltage = 0, flowCurrent = 0; // of the last record under current
        StepFollower steps;
        bool goesOn = false; // this record, with the step of the one before
        CounterSum counters;
        CounterSum::Counters recorded, takenByWaveform;
        Side charge, discharge;
        Series pulses, acImpedances;
    };

    const TTimeData &point() const { return m_data.TimeData; }
    Side &side(TModeType kind) { return kind == TModeType::C ? m_state.charge : m_state.discharge; }

    void classify(const RecordFacts &facts);
    void countOn();
    void followTime();
    void followWaveform();
    bool followHalfCycle(const RecordFacts &facts);
    bool followCycle();
    bool isDischargeOnly(const RecordFacts &facts) const;
    bool closesDischargeOnlyCycle(bool newCycle) const;
    bool takeEndOf(TModeType kind, const RecordFacts &facts);
    bool stepEndsHalfCycle(TModeType kind);
    bool IsEndOfWF() const;
    int takeHalvesOfWaveform(qint32 halfCycle);
    int leaveOutHalf(qint32 halfCycle);

    void accumulate(const RecordFacts &facts);
    void accumulateSide(Side &running, const RecordFacts &facts);
    void accumulateFlow(Side &running, double V, double I);
    void processEndOf(TModeType kind);
    void processDischargeOnlyEnd(const RecordFacts &facts);
    void ProcessEndOfWF();
    void numberWaveform();
    void writeMeans(const Side &ended);
    void writeDischargeResults();
    void closeSide(TModeType kind);

    const bool m_legacy;
    const TAllTimeData &m_data;
    TDCIRData &m_dcir;
    THalfCycleData &m_summary;
    std::vector<CycleStep> m_rows;
    bool m_neverCharges = false;
    State m_state;
};

} // namespace formats
