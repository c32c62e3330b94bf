#pragma once

#include "datamgmt/cycles/catalogue/cyclecurves.h"
#include "datamgmt/cycles/files/growingfile.h"
#include "formats/datafile/headerdata.h"

namespace datamgmt {

// What a data file holds for each half-cycle: a charge, a discharge or what else stands for one.
struct FileCycles {
    // The end of a step, and the change of the voltage by that of the current to the next one.
    struct StepEnd {
        qint32 HalfCycleNumCalc, CycleNumProc; // at its last point
        int StepNum;
        float resistance; // 0 when the current stayed
    };

    formats::THeaderData header; // the file's first
    std::vector<formats::THalfCycleData> halfCycles;
    int NumOfAux = 0;
    bool hasNewAux = false; // a restart has added inputs since the reading began; only a new reader has them
    std::vector<float> auxValues; // NumOfAux for each half-cycle, in V, A, degrees Celsius and kPa
    std::vector<StepEnd> stepEnds;

    // From 1. Not a number where the file has none.
    float auxValue(size_t halfCycle, int AuxNum) const
    {
        return AuxNum >= 1 && AuxNum <= NumOfAux
                   ? auxValues[halfCycle * size_t(NumOfAux) + size_t(AuxNum - 1)]
                   : std::numeric_limits<float>::quiet_NaN();
    }
};

// Keeps the half-cycles of one file and reads no record twice. One thread uses it.
class FileCyclesReader
{
public:
    explicit FileCyclesReader(const QString &FileName) : m_halfCycles(FileName), m_points(FileName) {}

    const QString &name() const { return m_halfCycles.name(); }
    const FileCycles &cycles() const { return m_cycles; }

    // Up to the end of what the file holds now; false when cancelled. The ends of the steps need a pass of
    // their own over all records; without them they are forgotten.
    Result<bool> readOn(bool withStepEnds, const GoOn &goOn);

private:
    void begin(const formats::TReadDataFile &reader);
    bool takeHalfCycle(formats::TReadDataFile &reader);
    void takeAuxValues(formats::TReadDataFile &reader);
    bool takePoints(formats::TReadDataFile &reader);
    void takeStepEnd(double nextVoltage, double nextCurrent);

    FileCycles m_cycles;
    std::vector<CycleCurve> m_auxKinds; // by the first header that has the input
    GrowingFile m_halfCycles, m_points;

    struct LastPoint {
        qint32 HalfCycleNumCalc = 1, CycleNumProc = 0;
        int StepNum = 0; // 0: there was none
        double Voltage = 0, Current = 0;
    } m_last;
    size_t m_cycleStart = 0; // of its first end among the ends of the steps
};

} // namespace datamgmt
