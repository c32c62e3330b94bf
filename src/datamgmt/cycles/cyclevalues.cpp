/*
 * Walks over the half-cycles of a file and derives the values of curves and axes from the current
 * one. The constructor first goes through the whole file for what a single half-cycle can't tell:
 * the reference capacity of the fade rate and the DC resistances by cycle. Then next() copies a
 * half-cycle, scales the copy and remembers capacity and energy of the one before, and both
 * valueOf functions read that state. So next() must have returned true before a value is asked
 * for, and the file must outlive this object.
 */
#include "datamgmt/cycles/cyclevalues.h"

#include <ranges>

namespace datamgmt {

using formats::THalfCycleData, formats::TModeType;
using enum CycleCurve;

namespace {

constexpr double secondsPerHour = 3600, minutesPerHour = 60;

using Value = std::optional<double>;

// Nothing for the first half-cycle, whose predecessor counts as 0. 1.9 Ah after 2 Ah give 0.95.
Value ratio(float value, float previous)
{
    return value == 0 || previous == 0 ? Value() : Value(double(value) / previous);
}

// What the rest after the half-cycle recovers, by the current before it.
double restResistance(const THalfCycleData &h, float VRest)
{
    // The voltage falls in the rest after a charge and rises after a discharge; the order of the
    // operands makes both changes positive. A charge that ends at 4.2 V and 2 A and rests to 4.1 V
    // gives 0.05 ohm.
    const double change = h.HCMode == TModeType::C ? double(h.VEnd) - VRest : double(VRest) - h.VEnd;
    return h.IEnd == 0 ? 0 : change / h.IEnd;
}

Value capacitance(const THalfCycleData &h)
{
    // Charge in coulombs by the change of voltage: 1 Ah between 3.0 and 4.2 V is 3600 / 1.2 = 3000
    // F.
    return h.VEnd == h.VStart ? Value()
                              : Value(h.Capacity * secondsPerHour / std::abs(double(h.VEnd) - h.VStart));
}

Value measured(float value)
{
    constexpr float none = 1e-9F;
    return std::abs(value) <= none ? Value() : Value(value);
}

} // namespace

CycleValues::CycleValues(const FileCycles &file, const CycleOptions &options)
    : m_file(file), m_options(options)
{
    findFadeReference();
    findResistances();
}

void CycleValues::findFadeReference()
{
    // The first match counts, where a restarted test has the cycle twice. Without a match the
    // reference stays 0, and FADR has no value.
    const auto found = std::ranges::find_if(m_file.halfCycles, [this](const THalfCycleData &h) {
        return h.HCMode == TModeType::D && cycleOf(h) == m_options.FadeRateInitCyc;
    });
    if (found != m_file.halfCycles.end())
        m_fadeReference = found->Capacity;
}

void CycleValues::findResistances()
{
    int last = -1;
    for (const FileCycles::StepEnd &end : m_file.stepEnds) {
        const int cycle =
            m_options.UsePCycle ? end.CycleNumProc : formats::cycleOfHalfCycle(end.HalfCycleNumCalc);
        std::vector<Resistance> &ofCycle = m_resistances[cycle];
        // A change of the cycle number starts a new entry, so step ends in the cycles 1, 1, 2, 1
        // leave two entries for cycle 1. The entry stays empty if the run lacks the chosen step;
        // if the step ends several times, the last one counts.
        if (std::exchange(last, cycle) != cycle)
            ofCycle.push_back({end.HalfCycleNumCalc, std::nullopt});
        if (end.StepNum == m_options.DCResStep)
            ofCycle.back().value = end.resistance;
    }
}

bool CycleValues::next()
{
    if (m_index + 1 >= std::ssize(m_file.halfCycles))
        return false;
    // Must come before the copy is overwritten. These values are scaled already, so their ratios
    // to the next half-cycle don't depend on the basis.
    if (m_index >= 0) {
        m_previousCapacity = m_halfCycle.Capacity;
        m_previousEnergy = m_halfCycle.Energy;
    }
    m_halfCycle = m_file.halfCycles[size_t(++m_index)];
    scale();
    // Only after scale(), since m_previousEnergy is scaled too and the result must not be divided
    // by the basis again. From 5 to 8 Wh in 90 active minutes the mean power is 3 * 60 / 90 = 2 W.
    if (m_options.Accumulated && m_halfCycle.TimeAct != 0)
        m_halfCycle.MeanP =
            float((double(m_halfCycle.Energy) - m_previousEnergy) * minutesPerHour / m_halfCycle.TimeAct);
    return true;
}

void CycleValues::scale()
{
    THalfCycleData &h = m_halfCycle;
    if (m_options.basis == 1)
        return;
    for (float *value : {&h.Capacity, &h.Energy, &h.MeanP, &h.MeanI, &h.IEnd, &h.MeanS})
        *value /= m_options.basis;
    // Resistance is voltage by current, so it grows where the current is divided: with a basis of
    // 2, 0.1 ohm becomes 0.2. Voltages and times stay as they are.
    for (float *value : {&h.MeanR, &h.PulseRFirst, &h.PulseRMean, &h.PulseRLast, &h.DCIRFirst, &h.DCIRMean,
                         &h.DCIRLast, &h.ACImpFirst, &h.ACImpMean, &h.ACImpLast})
        *value *= m_options.basis;
}

std::optional<double> CycleValues::valueOf(CycleCurve curve, int number) const
{
    const THalfCycleData &h = m_halfCycle;
    // Past this check the half-cycle is on the curve's side, which is why the charge and discharge
    // curves can share their cases below.
    if (infoOf(curve).ofCharge != isCharge())
        return std::nullopt;
    switch (curve) {
    case CC:
    case DC:
        return h.Capacity;
    case CE:
    case DE:
        return h.Energy;
    case CV:
    case DV:
        return h.MeanV;
    case CP:
    case DP:
        return h.MeanP;
    case CTT:
    case DTT:
        return h.TimeTot;
    case CAT:
    case DAT:
        return h.TimeAct;
    case CV0:
    case DV0:
        return h.VEnd;
    case CI0:
    case DI0:
        return h.IEnd;
    case CV1:
    case DV1:
        return h.VEnd1 == 0 ? Value() : h.VEnd1; // no rest has followed
    case CV2:
    case DV2:
        return h.VEnd2;
    case CR1:
    case DR1:
        return h.VEnd1 == 0 ? Value() : restResistance(h, h.VEnd1);
    case CR2:
    case DR2:
        return restResistance(h, h.VEnd2);
    case Dcoef:
    case Ccoef:
        return ratio(h.Capacity, m_previousCapacity);
    case Deff:
    case Ceff:
        return ratio(h.Energy, m_previousEnergy);
    case CFPR:
    case DFPR:
        return measured(h.PulseRFirst);
    case CMPR:
    case DMPR:
        return measured(h.PulseRMean);
    case CLPR:
    case DLPR:
        return measured(h.PulseRLast);
    case MCI:
    case MDI:
        return h.MeanI;
    case MCR:
    case MDR:
        return h.MeanR;
    case MCS:
    case MDS:
        return h.MeanS;
    case CF:
    case DF:
        return capacitance(h);
    case FDCIR:
        return measured(h.DCIRFirst);
    case MDCIR:
        return measured(h.DCIRMean);
    case LDCIR:
        return measured(h.DCIRLast);
    case FACIMP:
        return measured(h.ACImpFirst);
    case MACIMP:
        return measured(h.ACImpMean);
    case LACIMP:
        return measured(h.ACImpLast);
    case FADR: {
        // Taken from the file, unscaled like the reference; the scaled copy would bring the basis
        // into the quotient. With a reference of 2 Ah, 1.8 Ah in cycle 100 give (1 - 0.9) / 100 =
        // 0.001 per cycle.
        const double capacity = m_file.halfCycles[size_t(m_index)].Capacity;
        return m_fadeReference == 0 || cycle() == 0 ? Value() : (1 - capacity / m_fadeReference) / cycle();
    }
    case DCRES: {
        // Among several runs of the same cycle number, the latest that has begun counts: with runs
        // from the half-cycles 3 and 41, half-cycle 20 takes the first and 45 the second. If that
        // run has no value, no earlier one stands in.
        const auto ofCycle = m_resistances.find(cycle());
        if (ofCycle == m_resistances.end())
            return std::nullopt;
        // A step that ends its half-cycle counts for the next one.
        const auto found = std::ranges::find_if(
            std::views::reverse(ofCycle->second),
            [last = h.HalfCycleNumCalc + 1](const Resistance &each) { return each.firstHalfCycle <= last; });
        return found == ofCycle->second.rend() ? Value() : found->value;
    }
    case VARiable:
        return number >= 1 && number <= mostVariables ? Value(h.VarData[size_t(number - 1)]) : Value();
    case AV:
    case AT:
    case AP:
    case AZ:
    case AI: {
        const float value = m_file.auxValue(size_t(m_index), number);
        return std::isnan(value) ? Value() : Value(value);
    }
    case A0:
        break;
    }
    return std::nullopt;
}

double CycleValues::valueOf(CycleXQuantity quantity) const
{
    switch (quantity) {
    case CycleXQuantity::CycleNumber:
        break;
    case CycleXQuantity::Time:
        return m_halfCycle.HalfCycleTime / minutesPerHour;
    case CycleXQuantity::Capacity:
        return m_halfCycle.Capacity;
    case CycleXQuantity::Energy:
        return m_halfCycle.Energy;
    case CycleXQuantity::Power:
        return m_halfCycle.MeanP;
    case CycleXQuantity::Voltage:
        return m_halfCycle.MeanV;
    case CycleXQuantity::Current:
        return m_halfCycle.IEnd;
    }
    return cycle();
}

} // namespace datamgmt
