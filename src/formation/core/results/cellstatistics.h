#pragma once

#include "formats/datafile/cycles/countersum.h"
#include "formats/formation/formationfile.h"
#include "records/numbers.h"

namespace formation {

// Gathers from a cell's data points what its formation has brought. Capacities, energies and impedances come
// in pairs: of the first cycle and of the last one.
class CellStatistics
{
public:
    explicit CellStatistics(int gradeStep) { m_cell.L2.GradeStep = records::u16(gradeStep); }

    // Of the procedure that the next data points belong to.
    struct Steps {
        std::vector<int> ends; // the numbers of its "End" steps: a test tells by which of them it has ended
        std::vector<formats::StepCounting> countings; // by number; the first is of no step
    };
    void setSteps(Steps steps) { m_steps = std::move(steps); }
    void take(const formats::TTimeData &point);

    // Behind the last data point. Place, grade and barcode are for others to fill in.
    formats::FormCellData finish();

private:
    void takeEnd(const formats::TTimeData &point);
    void takeCounters(const formats::TTimeData &point);
    void endHalfCycle(formats::TModeType half, bool rested, const formats::CounterSum::Counters &counted);
    void rateDischarge();
    void leaveGradeStep(double capacity, double energy, bool rests);

    formats::FormCellData m_cell;
    Steps m_steps;
    formats::CounterSum m_counters; // of the half-cycle
    bool m_isFirst = true;

    formats::TModeType m_flow = formats::TModeType::R,
                       m_before = formats::TModeType::R; // of the last data point and of the one before it
    formats::TModeType m_half = formats::TModeType::E;   // the half-cycle in progress
    int m_halfCycles = 0;
    double m_capacity = 0, m_energy = 0, m_voltage = 0;
    double m_loadVoltage = 0, m_loadCurrent = 0; // of the last charge or discharge
    bool m_restBegins = false;
    std::optional<double> m_restVoltage; // at the end of the last rest's first step
    double m_pulseImpedance = 0;

    bool m_inGradeStep = false;
    bool m_gradeRests = false; // the first load after the graded step gives its impedance
};

} // namespace formation
