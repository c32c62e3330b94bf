/*
 * Walks through a test's records and notes for each end voltage the record that reached it and the
 * one under load before, so that PlotData can interpolate load time, totals and counters between
 * the two. Each record goes through the load timer and Delivery, whose growth is added to the
 * walk's own totals for wanted records only. A section must be entered before its records are
 * taken, since it holds their step parameters and the converter's resolution.
 */
#include "datamgmt/discharge/dischargewalk.h"

#include "formats/datafile/headerdata.h"
#include "formats/datafile/modecodes.h"

namespace datamgmt {

using namespace formats;

namespace {

constexpr double nothingLeft = -std::numeric_limits<double>::infinity();

// A counter that began anew between two records stands where the second one has it.
double counterBetween(double before, double after, double fraction)
{
    // Capacity going from 1.5 to 0 at a new step gives 0, where a plain interpolation would give
    // 0.75 halfway.
    return after < before ? after : before + fraction * (after - before);
}

} // namespace

TData EndPoint::PlotData() const
{
    const auto between = [this](double TData::*value) {
        return before.*value + fraction * (after.*value - before.*value);
    };
    const auto counter = [this](double TData::*value) {
        return counterBetween(before.*value, after.*value, fraction);
    };
    return {.Voltage = after.Voltage,
            .LoadTime = between(&TData::LoadTime),
            .Cycle = between(&TData::Cycle),
            .TestTime = between(&TData::TestTime),
            .StepTime = counter(&TData::StepTime),
            .Capacity = counter(&TData::Capacity),
            .TotCapacity = between(&TData::TotCapacity),
            .Energy = counter(&TData::Energy),
            .TotEnergy = between(&TData::TotEnergy),
            .PCount = between(&TData::PCount)};
}

DischargeSection::DischargeSection(const TReadDataFile &reader)
{
    constexpr double highestCount = 65535;
    THeaderData header;
    reader.GetHeaderData(header);
    voltageCount = (double(header.MaxV) - header.MinV) / highestCount;
    // Fills index 0, so that a step's number is its index. The loop stops at the first step the
    // reader doesn't deliver, and step() answers for later numbers with a default one.
    steps.emplace_back();
    StepParamStr step;
    while (int(steps.size()) <= header.TestStepNum
           && reader.GetTestStepStr(int(steps.size()), step) == Delivered)
        steps.emplace_back(step);
}

const DischargeSection::Step &DischargeSection::step(size_t StepNum) const
{
    static const Step missing;
    return StepNum < steps.size() ? steps[StepNum] : missing;
}

DischargeWalk::DischargeWalk(std::span<const double> endVoltages)
{
    // Without end voltages this stays minus infinity, which no finite voltage reaches, so
    // findEndVoltages returns at once.
    m_highestLeft = nothingLeft;
    for (double EndV : endVoltages) {
        m_endPoints.push_back({.EndV = EndV});
        m_highestLeft = std::max(m_highestLeft, EndV);
    }
}

void DischargeWalk::take(const TReadDataFile &reader, const TTimeData &point, bool isWanted)
{
    if (const int header = reader.headerIndex(); std::exchange(m_headerIndex, header) != header)
        enterSection(DischargeSection(reader));
    take(point, isWanted);
}

void DischargeWalk::take(const TTimeData &point, bool isWanted)
{
    const DischargeSection::Step &step = m_section.step(point.StepNum);
    // The timer and Delivery see unwanted records too, so that the next wanted one adds only its
    // own growth.
    const double loadTimeBefore = m_load.total();
    m_load.AccumulateLoadTime(point, step.load);
    const Delivery::Amount grown = m_delivery.take(point, step.counting);
    if (!isWanted) {
        m_wasUnderLoad = false;
        return;
    }
    m_loadTime += m_load.total() - loadTimeBefore;
    m_total += grown;
    if (m_load.isUnderLoad() && !m_wasUnderLoad)
        ++m_pulses;
    // Set before the checks below, which thus ask about this record's load and not the previous
    // one's.
    m_wasUnderLoad = m_load.isUnderLoad();
    // A damaged record has no voltage, and a stopped cell has recovered.
    if (std::isnan(point.Voltage) || isStopped(point.Mode))
        return;

    // The load stays on in a step that neither rests nor discharges, and so in a charge.
    const bool charges = modeClassOf(point.Mode) == TModeType::C;
    // Of two loads the first tells the voltage.
    const auto &[first, second] = step.load.levels;
    const bool isBesideALoad =
        point.EndCode == endcode::pulseSecondLevel && (first.isLoad || !second.takesTime);
    if (m_wasUnderLoad && !charges && !isBesideALoad) {
        const TData now = loaded(point);
        findEndVoltages(now);
        m_last = now;
    } else if (point.EndCode == endcode::endOfTest) {
        // The end record of a test may reach an end voltage even without load, but doesn't become
        // the last one under load.
        findEndVoltages(loaded(point));
    }
}

TData DischargeWalk::loaded(const TTimeData &point) const
{
    return {.Voltage = point.Voltage,
            .LoadTime = m_loadTime,
            .Cycle = double(point.CycleNumProc),
            .TestTime = point.TestTime,
            .StepTime = point.StepTime,
            .Capacity = point.Capacity,
            .TotCapacity = m_total.Capacity,
            .Energy = point.Energy,
            .TotEnergy = m_total.Energy,
            .PCount = double(m_pulses)};
}

// A board ends a step at the nearest count of its converter, which may lie above the end voltage.
void DischargeWalk::findEndVoltages(const TData &now)
{
    const auto hasReached = [&](double EndV) { return now.Voltage <= EndV + m_section.voltageCount; };
    if (!hasReached(m_highestLeft))
        return;
    m_highestLeft = nothingLeft;
    for (EndPoint &each : m_endPoints) {
        if (each.Found)
            continue;
        if (!hasReached(each.EndV)) {
            m_highestLeft = std::max(m_highestLeft, each.EndV);
            continue;
        }
        each.Found = true;
        each.after = now;
        each.before = m_last.value_or(TData());
        // From 1.85 V to 1.55 V an end voltage of 1.6 V has the fraction 0.25 / 0.3, or 5/6. It is
        // 1 for a voltage reached exactly or within a count above, and stays 0 where no record
        // under load came before, which leaves the zeros of `before`.
        if (now.Voltage >= each.EndV)
            each.fraction = 1;
        else if (each.before.Voltage > each.EndV && m_last)
            each.fraction = (each.before.Voltage - each.EndV) / (each.before.Voltage - now.Voltage);
    }
}

} // namespace datamgmt
