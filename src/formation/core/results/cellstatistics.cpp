/*
 * Condenses the data points of one cell into the figures of its record. Points come in by take()
 * in the order of the test, with setSteps() before those of a new procedure, and finish() closes
 * what is still running. A charge or discharge counts as one half-cycle until current flows the
 * other way, so a rest behind it still belongs to it and supplies the voltage for its impedance.
 * The values of the graded step are stored when a point of another step arrives.
 */
#include "formation/core/results/cellstatistics.h"

#include "formats/datafile/modecodes.h"

namespace formation {
namespace {

using namespace formats;

struct HalfCycleFields {
    float TFormCellDataL3::*capacity, TFormCellDataL3::*energy, TFormCellDataL3::*impedance;
    float TFormCellDataL4::*pulseImpedance;
};
using L3 = TFormCellDataL3;
using L4 = TFormCellDataL4;
constexpr HalfCycleFields startCharge{&L3::StartChgCap, &L3::StartChgE, &L3::StartChgImp, &L4::StartChgACimp};
constexpr HalfCycleFields startDischarge{&L3::StartDisChgCap, &L3::StartDisChgE, &L3::StartDisChgImp,
                                         &L4::StartDisACimp};
constexpr HalfCycleFields lastCharge{&L3::LastChgCap, &L3::LastChgE, &L3::LastChgImp, &L4::LastChgACimp};
constexpr HalfCycleFields lastDischarge{&L3::LastDisChgCap, &L3::LastDisChgE, &L3::LastDisChgImp,
                                        &L4::LastDisACimp};

double impedanceOf(double volts, double amps)
{
    return amps == 0 ? 0 : volts / amps;
}

bool isFlow(TModeType kind)
{
    return kind == TModeType::C || kind == TModeType::D;
}

} // namespace

void CellStatistics::take(const TTimeData &point)
{
    // Kept from before this point: the lines below overwrite them, while a half-cycle or graded
    // step that this point ends must be closed with the earlier values.
    const double capacity = m_capacity, energy = m_energy, voltage = m_voltage;
    const CounterSum::Counters counted = m_counters.sum();
    m_voltage = point.Voltage;
    if (std::exchange(m_isFirst, false))
        m_cell.L3.StartVoltage = float(m_voltage);
    takeEnd(point);
    if (point.Mode == mode::acImpedance || point.Mode == mode::acImpedance2)
        m_pulseImpedance = point.ACZ;
    takeCounters(point);

    m_before = std::exchange(m_flow, modeClassOf(point.Mode));
    const bool flows = isFlow(m_flow);
    // Must come before the load values are renewed further down, as the impedance needs those of
    // the half-cycle that ends. Charge, rest, charge stays one half-cycle; m_half starts as E, so
    // the first current ends none.
    if (flows && isFlow(m_half) && m_half != m_flow)
        endHalfCycle(m_half, m_before == TModeType::R, counted);

    if (m_flow == TModeType::R && m_before != TModeType::R) {
        m_restBegins = true;
        m_restVoltage.reset();
    }
    if (m_restBegins && point.EndCode >= endcode::firstStepEnd) {
        m_restBegins = false;
        m_restVoltage = m_voltage;
    }
    if (flows) {
        m_half = m_flow;
        m_loadVoltage = m_voltage;
        m_loadCurrent = point.Current;
    }

    const bool wasInGradeStep = std::exchange(m_inGradeStep, point.StepNum == m_cell.L2.GradeStep);
    if (wasInGradeStep && !m_inGradeStep)
        leaveGradeStep(capacity, energy, m_flow == TModeType::R);
    // Works on the first load after the rest, whose values have just been stored: 3.5 V at 2 A
    // after 3.3 V at rest give 0.1.
    if (m_gradeRests && m_flow != TModeType::R) {
        m_gradeRests = false;
        m_cell.L2.GradeImp = float(std::abs(impedanceOf(m_loadVoltage - voltage, m_loadCurrent)));
    }
}

void CellStatistics::takeEnd(const TTimeData &point)
{
    TFormCellDataL6 &end = m_cell.L6;
    const auto step = quint8(point.StepNum);
    if (end.EndStepNum != step && point.EndCode == endcode::endOfTest) {
        if (const auto found = std::ranges::find(m_steps.ends, int(step)); found != m_steps.ends.end())
            end.EndCount = quint8(found - m_steps.ends.begin() + 1);
    }
    end.EndStepNum = step;
    end.EndStepCode = point.EndCode;
}

// While no current flows the board's counters may begin anew.
void CellStatistics::takeCounters(const TTimeData &point)
{
    if (isFlow(modeClassOf(point.Mode)) || point.Mode == mode::suspended) {
        m_capacity = point.Capacity;
        m_energy = point.Energy;
    }
    const std::vector<StepCounting> &countings = m_steps.countings;
    m_counters.take(point, point.StepNum < countings.size() ? countings[point.StepNum] : StepCounting());
}

void CellStatistics::endHalfCycle(TModeType half, bool rested, const CounterSum::Counters &counted)
{
    // Without a rest voltage the jump is 0. The voltage falls after a charge, hence the changed
    // sign: from 4.2 V at 2 A down to 4.1 V gives 0.05.
    const double jump = m_restVoltage.value_or(m_loadVoltage) - m_loadVoltage;
    const double impedance = impedanceOf(half == TModeType::C ? -jump : jump, m_loadCurrent);
    const double pulseImpedance = std::exchange(m_pulseImpedance, 0);
    // Pointers to members need aligned records, unlike those of the file.
    alignas(float) TFormCellDataL3 sums = m_cell.L3;
    alignas(float) TFormCellDataL4 pulses = m_cell.L4;
    const auto store = [&](const HalfCycleFields &to) {
        sums.*to.capacity = float(counted.Capacity);
        sums.*to.energy = float(counted.Energy);
        sums.*to.impedance = float(rested ? impedance : 0);
        pulses.*to.pulseImpedance = float(pulseImpedance);
    };
    const int cycle = cycleOfHalfCycle(++m_halfCycles);
    // The first cycle is stored under both start and last, so a cell with a single cycle has both
    // filled.
    if (cycle == 1)
        store(half == TModeType::C ? startCharge : startDischarge);
    store(half == TModeType::C ? lastCharge : lastDischarge);
    sums.LastCycle = cycle;
    m_cell.L3 = sums;
    m_cell.L4 = pulses;
    m_counters.begin();
    if (half == TModeType::D)
        rateDischarge();
}

// By the charge before it: one that follows may only be for storage.
void CellStatistics::rateDischarge()
{
    const TFormCellDataL3 &cycles = m_cell.L3;
    // The mean loss per cycle as a share of the first discharge: 2.0 falling to 1.8 in cycle 11
    // gives 0.2 / (10 * 2.0) = 0.01. Cycle 1 would divide by zero.
    if (cycles.LastCycle > 1 && cycles.StartDisChgCap != 0)
        m_cell.L2.FadeRate = (cycles.StartDisChgCap - cycles.LastDisChgCap)
                             / (float(cycles.LastCycle - 1) * cycles.StartDisChgCap);
    if (cycles.LastChgCap != 0)
        m_cell.L2.CoulEff = cycles.LastDisChgCap / cycles.LastChgCap;
}

void CellStatistics::leaveGradeStep(double capacity, double energy, bool rests)
{
    TFormCellDataL2 &grade = m_cell.L2;
    grade.GradeCapacity = float(capacity);
    grade.GradeEnergy = float(energy);
    // m_halfCycles counts finished half-cycles and may still be 0 here. gradeOfCell() takes a
    // GradeCycle of 0 as a graded step that wasn't left.
    grade.GradeCycle = cycleOfHalfCycle(std::max(m_halfCycles, 1));
    m_cell.L4.GradeACimp = float(std::exchange(m_pulseImpedance, 0));
    m_gradeRests = rests;
}

FormCellData CellStatistics::finish()
{
    // No opposite current comes any more to end it. Call this once: m_half stays set, and a second
    // call would count the half-cycle again.
    if (isFlow(m_half))
        endHalfCycle(m_half, m_before == TModeType::R || m_flow == TModeType::R, m_counters.sum());
    return m_cell;
}

} // namespace formation
