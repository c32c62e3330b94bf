#pragma once

#include "datamgmt/core/content/plot.h"
#include "datamgmt/timechart/reading/recordwalk.h"

#include <functional>

namespace datamgmt {

// From a value to what the axis shows.
struct CurveScale {
    double YScale = 1, YOffset = 0;
    bool isNegative = false;

    double operator()(double value) const { return (value * YScale + YOffset) * (isNegative ? -1 : 1); }
    bool operator==(const CurveScale &) const = default;
};

// The values of a curve while they grow. They stay as they are, so that another unit is soon computed.
class CurveValues
{
public:
    void reserve(size_t count) { m_values.reserve(count); }
    void append(double value) { m_values.append(value); }
    ValuesPtr soFar(const CurveScale &scale);

private:
    GrowingNumbers<double> m_values, m_scaled;
    CurveScale m_scale;
};

// The points of a series that has its own places on X.
struct PlacedPoints {
    GrowingNumbers<double> x;
    CurveValues y;
    GrowingNumbers<quint32> records;

    void add(double X, double value, quint32 RecNum)
    {
        x.append(X);
        y.append(value);
        records.append(RecNum);
    }
    void addGap(double X, quint32 RecNum) { add(X, std::numeric_limits<double>::quiet_NaN(), RecNum); }
    Series soFar(const CurveScale &scale)
    {
        return {.x = x.soFar(), .y = y.soFar(scale), .records = records.soFar()};
    }
};

// The values of a curve that has one for each record, at the common points. Against the programmed cycle that
// is the cycle's last, or `takesNext`.
class CommonValues
{
public:
    CommonValues(TimeXQuantity quantity, bool takesNext = false)
        : m_byCycle(quantity == TimeXQuantity::Cycle), m_takesNext(takesNext)
    {}

    void reserve(size_t count);
    void take(std::span<const PlacedRecord> records, const double *values);
    ValuesPtr soFar(const CurveScale &scale) { return m_values.soFar(scale); }

private:
    const bool m_byCycle, m_takesNext;
    double m_last = 0;
    CurveValues m_values;
};

// Where those curves of a file have their points that have one for each record. A gap bears the number of the
// point before it.
struct CommonPoints {
    GrowingNumbers<double> x;
    GrowingNumbers<quint32> records;

    void reserve(size_t count);
    void take(std::span<const PlacedRecord> records, TimeXQuantity quantity);
};

struct LineOptions {
    size_t curve = 0; // index in the file's
    TimeCurve type = TimeCurve::V;
    int Number = 0;
    // Of those that are derived with a reference electrode, whose input is `Number`.
    int AuxMType = 0;
    double MinStep = 0;
    std::optional<double> VLevel; // V, to which a capacity counts
    // Of those that pulses split into several lines.
    bool hasPulses = false;
    TMultiLevelSettings levels;
    int PulseHiLoPlot = 0;

    bool operator==(const LineOptions &) const = default;
};

// One curve of a file while its records are gone through. It gets each of them once, in order.
class CurveLine
{
public:
    virtual ~CurveLine() = default;
    virtual void reserve(size_t) {} // for so many points, if there is one at each record
    virtual void take(std::span<const PlacedRecord> records) = 0;
    // All of its series as far as they are. `file` and `curve` are set later.
    virtual std::vector<Series> series(const CommonPoints &common, const CurveScale &scale) = 0;
    // At the common points, if the series may hide some.
    virtual ValuesPtr allValues(const CurveScale &) { return {}; }
};

// `addPoint` and `addGap` for each point of the curves that have one for every record.
template<typename Point, typename Gap>
void eachPoint(std::span<const PlacedRecord> records, Point addPoint, Gap addGap)
{
    for (const PlacedRecord &at : records) {
        if (at.isLeftOut ? at.beginsGap : at.startsLine)
            addGap(at);
        if (!at.isLeftOut)
            addPoint(at);
    }
}

// The value of each record; not a number where it has none.
using ValuesOf = std::function<void(std::span<const PlacedRecord>, double *values)>;

std::unique_ptr<CurveLine> makeLine(const LineOptions &options, const RecordOptions &records,
                                    const datastore::RecordStore &store);

} // namespace datamgmt
