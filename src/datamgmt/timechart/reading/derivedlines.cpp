/*
 * Computes the curves that need more than the record at hand: derivatives, the resistance of
 * pulses, the capacity at a voltage and the rectangle of a firing pulse. makeDerivedLine picks a
 * line by the curve's type. The line then gets the records through take, batch by batch, and
 * carries what it needs of earlier ones in its members, so that a batch may end anywhere. Its
 * series hands out the points gathered so far, scaled. referenceValues stands apart: it turns the
 * readings of a reference electrode into potentials, one for each record.
 */
#include "datamgmt/timechart/reading/derivedlines.h"

#include "datamgmt/cycles/catalogue/cyclecurves.h"
#include "datamgmt/timechart/reading/curvevalues.h"
#include "formats/datafile/modecodes.h"

namespace datamgmt {
namespace {

using datastore::Quantity;
using datastore::RecordStore;

// The voltages of the reference electrode; null where the file has no such input.
ValuesOf referenceInput(const RecordStore &store, int AuxNum)
{
    // AuxNum counts from 1, the list from 0. value() yields a default unit for a number that the
    // list doesn't hold, where at() would not allow it.
    const bool isVoltage = auxUnitOf(store.file.inputs.auxUnits.value(AuxNum - 1)).curve == CycleCurve::AV;
    return isVoltage ? valuesOf(TimeCurve::AV, AuxNum, store) : ValuesOf();
}

// How the reference electrode is connected. The cathode lies above the anode by the cell's voltage.
enum Wiring { RefToAnode, AnodeToRef, RefToCathode, CathodeToRef };

// Brings the four wirings to one sign and one electrode. With a cell of 3.7 V, a reading of 3.8 V
// by CathodeToRef gives 3.8 - 3.7 = 0.1 V, and one of -3.8 V by RefToCathode gives -3.7 + 3.8 =
// 0.1 V as well. The cathode's potential is this plus the cell's voltage.
double anodePotential(int wiring, double cell, double reference)
{
    // The wiring comes as a plain number from the settings, so the default takes CathodeToRef and
    // also a number outside the enum.
    switch (wiring) {
    case RefToAnode:
        return -reference;
    case AnodeToRef:
        return reference;
    case RefToCathode:
        return -cell - reference;
    default:
        return reference - cell;
    }
}

// That of the cell, its anode and its cathode: by how much one quantity grows with the other. There is a
// point whenever the latter has moved far enough.
class DerivativeLine : public CurveLine
{
public:
    // MinStep is given in thousandths of a V or Ah, and its sign doesn't count: 5 and -5 both
    // become 0.005.
    DerivativeLine(const LineOptions &options, const RecordStore &store)
        : m_options(options),
          m_ofCapacity(options.type == TimeCurve::DC),
          m_least(std::abs(options.MinStep) / 1000),
          m_reference(referenceInput(store, options.Number))
    {}

    void take(std::span<const PlacedRecord> records) override
    {
        for (const PlacedRecord &at : records)
            takePotential(m_parts[0], at, at.record->Voltage, at.X);
        // Without a reference electrode only the cell's own part is filled, and series then
        // returns that one alone.
        if (!m_reference)
            return;
        m_inputs.resize(records.size());
        m_reference(records, m_inputs.data());
        for (size_t i = 0; i < records.size(); ++i) {
            const PlacedRecord &at = records[i];
            const double anode = anodePotential(m_options.AuxMType, at.record->Voltage, m_inputs[i]);
            const double cathode = anode + at.record->Voltage;
            // For DC the potential is also the place on the X axis, so each electrode's points lie
            // over its own potential and not over at.X, which is the cell's.
            takePotential(m_parts[1], at, anode, m_ofCapacity ? anode : at.X);
            takePotential(m_parts[2], at, cathode, m_ofCapacity ? cathode : at.X);
        }
    }

    std::vector<Series> series(const CommonPoints &, const CurveScale &scale) override
    {
        std::vector<Series> all;
        // The index tells the parts apart for the chart: 0 is the cell, 1 its anode, 2 its
        // cathode. Only the electrodes carry their potentials along.
        for (size_t i = 0; i < (m_reference ? m_parts.size() : 1); ++i) {
            all.push_back(m_parts[i].points.soFar(scale));
            all.back().part = int(i);
            if (i > 0)
                all.back().potentials = m_parts[i].potentials.soFar();
        }
        return all;
    }

private:
    // Each part keeps the place from which its next step is measured, since the three potentials
    // move at different rates and reach the least step at different records.
    struct Part {
        bool hasLast = false;
        double lastCapacity = 0, lastPotential = 0;
        PlacedPoints points;
        GrowingNumbers<double> potentials;

        // Points and potentials grow together, gaps included, so that the same index fits both.
        void add(double X, double value, double potential, quint32 RecNum)
        {
            points.add(X, value, RecNum);
            potentials.append(potential);
        }
    };

    // Measures from the last place that was accepted, not from the last record, so that small
    // moves add up. With DC and a least step of 0.005 V, potentials of 3.700, 3.703 and 3.706 V at
    // 1.00, 1.01 and 1.02 Ah give nothing at the second record, and 0.02 / 0.006 = 3.33 Ah/V at
    // the third.
    void takePotential(Part &part, const PlacedRecord &at, double potential, double X)
    {
        if (std::isnan(potential))
            return;
        // Only a differential capacity can be specific.
        const double capacity = m_ofCapacity ? at.Capacity : at.record->Capacity;
        // The first record is measured against itself: its step is 0, so it yields no value.
        if (!std::exchange(part.hasLast, true))
            std::tie(part.lastCapacity, part.lastPotential) = std::tie(capacity, potential);
        // After 2 Ah a new count of 0.01 Ah has grown by 0.01, not by -1.99.
        if (m_ofCapacity && part.lastCapacity > capacity)
            part.lastCapacity = 0; // it began anew
        if (at.isLeftOut ? at.beginsGap : at.startsLine)
            part.add(X, std::numeric_limits<double>::quiet_NaN(), potential, at.record->RecNum);

        // As a step begins, the current changes, and with it the voltage.
        const bool leaps = !m_ofCapacity && at.record->EndCode == 0 && capacity <= part.lastCapacity;
        // The jump in voltage isn't due to capacity, so the next step is measured from behind it.
        // Otherwise it would show as a spike in DV.
        if (leaps) {
            std::tie(part.lastCapacity, part.lastPotential) = std::tie(capacity, potential);
            return;
        }
        const double grown = capacity - part.lastCapacity, moved = potential - part.lastPotential;
        const double step = m_ofCapacity ? moved : grown;
        // The test for 0 is needed beside the least step, which may itself be 0: it keeps the
        // division below from a zero divisor. The last place stays, so that the step can go on
        // growing.
        if (step == 0 || std::abs(step) < m_least)
            return;
        // A record that is left out draws nothing but still moves the last place on, so that the
        // next value shown doesn't span the hidden part.
        if (!at.isLeftOut)
            part.add(X, m_ofCapacity ? grown / moved : moved / grown, potential, at.record->RecNum);
        std::tie(part.lastCapacity, part.lastPotential) = std::tie(capacity, potential);
    }

    const LineOptions m_options;
    const bool m_ofCapacity;
    const double m_least; // V or Ah
    const ValuesOf m_reference;
    std::vector<double> m_inputs;
    std::array<Part, 3> m_parts;
};

// For the lines with a single series, whose points don't coincide with the records. A derived
// class fills m_points in its take.
class OwnPoints : public CurveLine
{
public:
    explicit OwnPoints(const LineOptions &options) : m_options(options) {}
    std::vector<Series> series(const CommonPoints &, const CurveScale &scale) override
    {
        return {m_points.soFar(scale)};
    }

protected:
    const LineOptions m_options;
    PlacedPoints m_points;
};

// From the end of a pulse's first level to that of its second.
class PulseResistanceLine : public OwnPoints
{
public:
    using OwnPoints::OwnPoints;

    void take(std::span<const PlacedRecord> records) override
    {
        using namespace formats;
        for (const PlacedRecord &at : records) {
            const datastore::Record &record = *at.record;
            if (at.isLeftOut ? at.beginsGap : at.startsLine)
                m_points.addGap(at.X, record.RecNum);
            if (!at.isLeftOut && record.EndCode == endcode::pulseSecondLevel
                && m_last.EndCode == endcode::pulseFirstLevel) {
                // The value takes its sign from the current alone: from -1 to -3 A with 0.2 V
                // between them it is -0.2 / -2 = 0.1, from 1 to 3 A it is -0.1. Two equal currents
                // give 0 instead of a division by zero.
                const double change = record.Current - m_last.Current;
                const double resistance =
                    change != 0 ? -std::abs(record.Voltage - m_last.Voltage) / change : 0;
                m_points.add(at.X, resistance, record.RecNum);
            }
            // It is a copy, and is kept for records left out too, so that the two levels of a
            // pulse may lie in different batches but must follow each other directly.
            m_last = record;
        }
    }

private:
    datastore::Record m_last{};
};

// Of each programmed cycle, the capacity at which its discharge fell below a voltage.
class CapacityToLevelLine : public OwnPoints
{
public:
    using OwnPoints::OwnPoints;

    void take(std::span<const PlacedRecord> records) override
    {
        for (const PlacedRecord &at : records) {
            const Point now{at.Capacity, at.record->Voltage};
            if (at.followsCycle) {
                // A cycle's point is added only when the next cycle begins, at the last record of
                // the finished one. A cycle without a crossing gets none, and the one still
                // running isn't shown yet.
                if (m_found)
                    m_points.add(at.lastX, *m_found, at.lastRecNum);
                if (at.startsLine)
                    m_points.addGap(at.lastX, at.lastRecNum);
                m_found.reset();
                // The cycle may start right with its discharge. The voltage at the end of the
                // cycle before then tells whether its first record can be a fall.
                m_wasAbove = m_last.Voltage >= *m_options.VLevel;
            }
            // A rest after the discharge of the cycle before lies below, but didn't fall there.
            if (now.Voltage >= *m_options.VLevel)
                m_wasAbove = true;
            else if (!m_found && m_wasAbove && at.record->MainMode != 'C')
                m_found = crossing(now, isPulse(*at.record) ? m_beforeLast : m_last);
            // This must come after crossing, which needs the two points before this record.
            m_beforeLast = std::exchange(m_last, now);
        }
    }

private:
    struct Point {
        double Capacity = 0, Voltage = 0;
    };

    // Their points alternate between two levels, so that the last but one lies on the same.
    static bool isPulse(const datastore::Record &record)
    {
        using namespace formats;
        return record.EndCode == endcode::pulseFirstLevel || record.EndCode == endcode::pulseSecondLevel;
    }

    // Interpolates between two points. With a level of 3.0 V, 3.2 V at 1.0 Ah and 2.7 V at 1.1 Ah
    // give 1.0 + 0.1 * (-0.2 / -0.5) = 1.04 Ah.
    double crossing(const Point &now, const Point &before) const
    {
        // No line can be drawn from a point of an earlier count or from one already below the
        // level. Past this test the two voltages differ, so the divisor below isn't 0.
        if (now.Capacity < before.Capacity || before.Voltage < *m_options.VLevel)
            return now.Capacity;
        return before.Capacity
               + (now.Capacity - before.Capacity) * (*m_options.VLevel - before.Voltage)
                     / (now.Voltage - before.Voltage);
    }

    std::optional<double> m_found;
    bool m_wasAbove = false; // in this cycle
    Point m_last, m_beforeLast;
};

// The pulse that fires a thermal battery, as a rectangle.
class FiringPulseLine : public OwnPoints
{
public:
    FiringPulseLine(const LineOptions &options, double XScale, const RecordStore &store)
        : OwnPoints(options), m_XScale(XScale), m_store(store)
    {}

    void take(std::span<const PlacedRecord> records) override
    {
        constexpr int firing = 165, stepsOfRelay = 2;
        for (const PlacedRecord &at : records) {
            if (m_isDrawn)
                return;
            if (!m_firingStep && at.record->EndCode == firing) {
                m_firingStep = at.record->StepNum;
                m_isRelayDelayed = at.step->isRelayDelayed;
            }
            // Without the delay the pulse is due from the firing record on. With it, a firing in
            // step 4 is drawn at the first shown record of step 6.
            const bool isDue =
                m_firingStep && (!m_isRelayDelayed || at.record->StepNum == *m_firingStep + stepsOfRelay);
            if (isDue && !at.isLeftOut)
                draw(at);
        }
    }

private:
    void draw(const PlacedRecord &at)
    {
        enum { Voltage, Current, Width };
        const auto stored = [&](int part) {
            return m_store.series.at({Quantity::FiringPulse, part}).at(at.index);
        };
        // Set before the height is looked up, so that a pulse without a stored height isn't tried
        // again at the following records.
        m_isDrawn = true;
        const std::optional<double> height = stored(m_options.type == TimeCurve::FPV ? Voltage : Current);
        if (!height)
            return;
        const double begin = m_isRelayDelayed ? at.lastX : at.X;
        // The width is brought to the scale of the axis: 30 at an XScale of 60 spans 0.5. If none
        // is stored, the rectangle shrinks to a vertical stroke.
        const double end = begin + stored(Width).value_or(0) / m_XScale;
        const double Y = *height;
        for (const auto &[x, y] : {std::pair(begin, 0.0), {begin, Y}, {end, Y}, {end, 0.0}})
            m_points.add(x, y, at.record->RecNum);
    }

    const double m_XScale;
    // Held by reference, so the store must outlive this line.
    const RecordStore &m_store;
    std::optional<int> m_firingStep;
    bool m_isRelayDelayed = false, m_isDrawn = false;
};

} // namespace

ValuesOf referenceValues(const LineOptions &options, const RecordStore &store)
{
    const ValuesOf reference = referenceInput(store, options.Number);
    if (!reference)
        return {};
    // A copy, so that the function returned doesn't depend on the options of this call.
    const int wiring = options.AuxMType;
    // It is measured against one electrode, and shown against the other.
    const bool isCathode = wiring == RefToAnode || wiring == AnodeToRef;
    return [=](std::span<const PlacedRecord> records, double *values) {
        // The readings are written into values first and then replaced in place, one by one, by
        // the potentials.
        reference(records, values);
        for (const PlacedRecord &at : records) {
            const double cell = at.record->Voltage;
            *values = anodePotential(wiring, cell, *values) + (isCathode ? cell : 0);
            ++values;
        }
    };
}

std::unique_ptr<CurveLine> makeDerivedLine(const LineOptions &options, const RecordOptions &records,
                                           const RecordStore &store)
{
    switch (options.type) {
    case TimeCurve::DC:
    case TimeCurve::DV:
        return std::make_unique<DerivativeLine>(options, store);
    case TimeCurve::PR:
        return std::make_unique<PulseResistanceLine>(options);
    case TimeCurve::FPV:
    case TimeCurve::FPI:
        return std::make_unique<FiringPulseLine>(options, records.XScale, store);
    case TimeCurve::CC:
        // CapacityToLevelLine reads VLevel without a test and relies on this one.
        if (records.quantity == TimeXQuantity::Cycle && options.VLevel)
            return std::make_unique<CapacityToLevelLine>(options);
        return nullptr;
    default:
        return nullptr;
    }
}

} // namespace datamgmt
