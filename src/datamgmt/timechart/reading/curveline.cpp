/*
 * Turns the placed records of a file into the points of its curves, batch by batch. makeLine picks
 * the kind of line for a curve. A ValueLine stores only Y values and borrows X and record numbers
 * from CommonPoints, while the current against cycles and the AC impedance keep points of their
 * own. CommonPoints and CommonValues must therefore be given the same records and add points and
 * gaps under the same conditions, or values would slip against their X. State such as the last
 * value is carried from one batch to the next.
 */
#include "datamgmt/timechart/reading/curveline.h"

#include "datamgmt/timechart/reading/curvevalues.h"
#include "datamgmt/timechart/reading/derivedlines.h"
#include "datamgmt/timechart/reading/pulselines.h"
#include "formats/datafile/modecodes.h"

namespace datamgmt {
namespace {

constexpr double gap = std::numeric_limits<double>::quiet_NaN();

// Recorded results stand for the cycle in which they were found to have changed.
bool takesNextValue(TimeCurve curve)
{
    using enum TimeCurve;
    return curve == ESR || curve == DCIR || curve == EVT || curve == EVH;
}

// One with a value at every record.
class ValueLine : public CurveLine
{
public:
    ValueLine(const LineOptions &options, const RecordOptions &records, ValuesOf valuesOf)
        : m_valuesOf(std::move(valuesOf)), m_y(records.quantity, takesNextValue(options.type))
    {}

    void reserve(size_t count) override { m_y.reserve(count); }

    void take(std::span<const PlacedRecord> records) override
    {
        // The buffer is kept between batches and only resized, so valuesOf fills exactly one value
        // for each record.
        m_values.resize(records.size());
        m_valuesOf(records, m_values.data());
        m_y.take(records, m_values.data());
    }

    std::vector<Series> series(const CommonPoints &common, const CurveScale &scale) override
    {
        return {{.x = common.x.soFar(), .y = m_y.soFar(scale), .records = common.records.soFar()}};
    }

private:
    const ValuesOf m_valuesOf;
    std::vector<double> m_values;
    CommonValues m_y;
};

// One with points of its own.
class OwnPointsLine : public CurveLine
{
public:
    std::vector<Series> series(const CommonPoints &, const CurveScale &scale) override
    {
        return {m_points.soFar(scale)};
    }

protected:
    PlacedPoints m_points;
};

// Against the programmed cycle the current has a point for every record beside that of the cycle.
class CurrentOfCycles : public OwnPointsLine
{
public:
    void take(std::span<const PlacedRecord> records) override
    {
        for (const PlacedRecord &at : records) {
            // The point of the finished cycle has to be added before m_last is overwritten. It
            // lies at the X of the record before, with that record's current, and a gap, if a new
            // line starts, comes behind it.
            if (at.followsCycle)
                m_points.add(at.lastX, m_last, at.lastRecNum);
            if (at.startsLine)
                m_points.addGap(at.lastX, at.lastRecNum);
            m_points.add(at.X, at.Current, at.record->RecNum);
            m_last = at.Current;
        }
    }

private:
    // Outlives a batch, since a cycle may end with one batch and be noticed only at the first
    // record of the next.
    double m_last = 0;
};

// Only some records tell of an AC impedance.
class ImpedanceLine : public OwnPointsLine
{
public:
    ImpedanceLine(const RecordOptions &records, ValuesOf valuesOf)
        : m_byCycle(records.quantity == TimeXQuantity::Cycle), m_valuesOf(std::move(valuesOf))
    {}

    void take(std::span<const PlacedRecord> records) override
    {
        m_values.resize(records.size());
        m_valuesOf(records, m_values.data());
        // Values are computed for the whole batch, and records of other modes are then passed over
        // without a gap. Against the cycle, only a record that directly follows a cycle gives a
        // point, placed at that cycle.
        const auto addPoint = [&](const PlacedRecord &at) {
            const int Mode = at.record->Mode;
            if (Mode != formats::mode::acImpedance && Mode != formats::mode::acImpedance2)
                return;
            // The index comes from the address, so the record must be a reference into the span
            // and not a copy.
            const double Y = m_values[size_t(&at - records.data())];
            if (!m_byCycle)
                m_points.add(at.X, Y, at.record->RecNum);
            else if (at.followsCycle)
                m_points.add(at.lastX, Y, at.lastRecNum);
        };
        eachPoint(records, addPoint,
                  [&](const PlacedRecord &at) { m_points.add(at.lastX, gap, at.record->RecNum); });
    }

private:
    const bool m_byCycle;
    const ValuesOf m_valuesOf;
    std::vector<double> m_values;
};

} // namespace

// The stored values are never changed. Scaled ones are cached and extended by what was appended
// since the last call, so repeated calls during reading do not compute everything again.
ValuesPtr CurveValues::soFar(const CurveScale &scale)
{
    if (scale == CurveScale())
        return m_values.soFar();
    // Another scale makes the cached values useless. The unscaled case returns above and leaves
    // them alone, so going back to the former scale continues where it stopped.
    if (std::exchange(m_scale, scale) != scale)
        m_scaled = {};
    m_scaled.reserve(m_values.size());
    for (size_t i = m_scaled.size(); i < m_values.size(); ++i)
        m_scaled.append(scale(m_values[i]));
    return m_scaled.soFar();
}

void CommonValues::reserve(size_t count)
{
    if (!m_byCycle)
        m_values.reserve(count);
}

// Against the cycle a value is added only once a record follows the cycle. With 3.0 and 3.1 in a
// cycle and 3.5 after it, the cycle gets 3.1, or 3.5 if the next value is taken.
void CommonValues::take(std::span<const PlacedRecord> records, const double *values)
{
    if (!m_byCycle) {
        eachPoint(
            records, [&](const PlacedRecord &at) { m_values.append(values[&at - records.data()]); },
            [&](const PlacedRecord &) { m_values.append(gap); });
        return;
    }
    for (size_t i = 0; i < records.size(); ++i) {
        if (records[i].followsCycle)
            m_values.append(m_takesNext ? values[i] : m_last);
        if (records[i].startsLine)
            m_values.append(gap);
        // Set last, because the test above still needs the value of the record before.
        m_last = values[i];
    }
}

void CommonPoints::reserve(size_t count)
{
    x.reserve(count);
    records.reserve(count);
}

void CommonPoints::take(std::span<const PlacedRecord> placed, TimeXQuantity quantity)
{
    const auto add = [this](double X, quint32 RecNum) {
        x.append(X);
        records.append(RecNum);
    };
    // The same two conditions in the same order as in CommonValues::take. A change to one must be
    // made in the other.
    if (quantity == TimeXQuantity::Cycle) {
        for (const PlacedRecord &at : placed) {
            if (at.followsCycle)
                add(at.lastX, at.lastRecNum);
            if (at.startsLine)
                add(at.lastX, at.lastRecNum);
        }
        return;
    }
    eachPoint(
        placed, [&](const PlacedRecord &at) { add(at.X, at.record->RecNum); },
        [&](const PlacedRecord &at) { add(at.lastX, at.lastRecNum); });
}

std::unique_ptr<CurveLine> makeLine(const LineOptions &options, const RecordOptions &records,
                                    const datastore::RecordStore &store)
{
    // Derived lines are asked for first, as some of their types also have plain values, which
    // would otherwise be drawn in their place.
    if (std::unique_ptr<CurveLine> derived = makeDerivedLine(options, records, store))
        return derived;
    if (options.hasPulses)
        return makePulseLine(options, records, valuesOf(options.type, options.Number, store));
    if (options.type == TimeCurve::I && records.quantity == TimeXQuantity::Cycle)
        return std::make_unique<CurrentOfCycles>();
    ValuesOf values = options.type == TimeCurve::Vref ? referenceValues(options, store)
                                                      : valuesOf(options.type, options.Number, store);
    // No line is made for an input that the file lacks, so callers must expect null.
    if (!values)
        return nullptr;
    if (options.type == TimeCurve::ACZ)
        return std::make_unique<ImpedanceLine>(records, std::move(values));
    return std::make_unique<ValueLine>(options, records, std::move(values));
}

} // namespace datamgmt
