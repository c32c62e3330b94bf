#pragma once

#include "datamgmt/core/content/plot.h"
#include "datamgmt/timechart/reading/recordwalk.h"

#include <functional>

namespace datamgmt {

// The points of a series while they grow.
struct Points {
    GrowingNumbers<double> x, y;
    GrowingNumbers<quint32> records;

    void add(double X, double Y, quint32 RecNum)
    {
        x.append(X);
        y.append(Y);
        records.append(RecNum);
    }
};

// Where those curves of a file have their points that have one for each record.
struct CommonPoints {
    GrowingNumbers<double> x;
    GrowingNumbers<quint32> records;

    void reserve(size_t count);
    void take(std::span<const PlacedRecord> records, TimeXQuantity quantity);
};

// What decides the points of a curve, beside the place of the records.
struct LineOptions {
    size_t curve = 0; // index in the file's
    TimeCurve type = TimeCurve::V;
    int Number = 0;
    double YScale = 1, YOffset = 0; // of its axis
    bool PlotNeg = false;

    double shown(double value) const { return (value * YScale + YOffset) * (PlotNeg ? -1 : 1); }
    bool operator==(const LineOptions &) const = default;
};

// One curve of a file while its records are gone through. It gets each of them once, in order.
class CurveLine
{
public:
    virtual ~CurveLine() = default;
    virtual void take(std::span<const PlacedRecord> records) = 0;
    // All of its series as far as they are, in the order of the legend. `file` and `curve` are set later.
    virtual std::vector<Series> series(const CommonPoints &common) const = 0;
};

// The value of each record; not a number where it has none.
using ValuesOf = std::function<void(std::span<const PlacedRecord>, double *values)>;

std::unique_ptr<CurveLine> makeLine(const LineOptions &options, const RecordOptions &records,
                                    const datastore::RecordStore &store);

} // namespace datamgmt
