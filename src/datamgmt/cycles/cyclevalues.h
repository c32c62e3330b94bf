#pragma once

#include "datamgmt/cycles/catalogue/cyclecurves.h"
#include "datamgmt/cycles/files/filecycles.h"

#include <unordered_map>

namespace datamgmt {

// How the half-cycles of a file are counted and their values derived. None of it needs the file again.
struct CycleOptions {
    bool UsePCycle = false;   // the cycles as the test procedure counts them
    bool Accumulated = false; // the energy runs on from one half-cycle to the next
    float basis = 1;          // of specific values, in g, cm2 or cm3
    int FadeRateInitCyc = 5;  // the cycle that the fade rate refers to
    int DCResStep = 1;        // the step whose end gives the DC resistance
};

// Goes over the half-cycles of a file and tells every value there:
//   for (CycleValues at(file, options); at.next();)
//       ... at.valueOf(CycleCurve::CC)
class CycleValues
{
public:
    CycleValues(const FileCycles &file, const CycleOptions &options);

    bool next();
    qsizetype index() const { return m_index; }
    // After the specific scaling.
    const formats::THalfCycleData &halfCycle() const { return m_halfCycle; }
    int cycle() const { return cycleOf(m_halfCycle); }
    bool isCharge() const { return m_halfCycle.HCMode == formats::TModeType::C; }
    // Without active time there is no mean power to accumulate, and no point.
    bool hasValues() const { return !m_options.Accumulated || m_halfCycle.TimeAct != 0; }

    // `number` is that of the user variable or the auxiliary input, from 1. Nothing where the curve has no
    // value: it belongs to the other side of the cycle, was not measured, or would divide by zero.
    std::optional<double> valueOf(CycleCurve curve, int number = 0) const;
    double valueOf(CycleXQuantity quantity) const;

private:
    int cycleOf(const formats::THalfCycleData &halfCycle) const
    {
        return m_options.UsePCycle ? halfCycle.CycleNumProc
                                   : formats::cycleOfHalfCycle(halfCycle.HalfCycleNumCalc);
    }
    void scale();
    void findFadeReference();
    void findResistances();

    const FileCycles &m_file;
    const CycleOptions m_options;
    struct Resistance {
        int firstHalfCycle;
        std::optional<double> value;
    };
    // By cycle. A restarted test may count several of the same number.
    std::unordered_map<int, std::vector<Resistance>> m_resistances;
    float m_fadeReference = 0;

    qsizetype m_index = -1;
    formats::THalfCycleData m_halfCycle;
    float m_previousCapacity = 0, m_previousEnergy = 0;
};

} // namespace datamgmt
