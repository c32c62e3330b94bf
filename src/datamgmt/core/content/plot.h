#pragma once

#include "datamgmt/core/content/chartcontent.h"
#include "datamgmt/core/content/numbers.h"

#include <map>
#include <memory>

// What a chart draws. It never changes once it is handed out, so any thread may read it.
namespace datamgmt {

using Values = std::vector<double>;
using RecordNumbers = std::vector<quint32>;
using ValuesPtr = NumbersPtr<double>;
using RecordNumbersPtr = NumbersPtr<quint32>;

// One line of the chart. Its look is that of its curve, so a new colour needs no reading.
struct Series {
    int file = 0;         // TDataFileRec::id
    size_t curve = 0;     // index in the file's curves
    int part = -1;        // index in the curve's parts; -1 for a curve without
    bool inLegend = true; // false for what continues another series
    bool onlyMarks = false;

    // Handed out again unchanged, the same numbers cost the chart no second look at their points.
    // As they came: X may run backwards. A Y that is no number leaves a gap. The curves of a file share their
    // X and the numbers of the records behind their points.
    ValuesPtr x, y;
    RecordNumbersPtr records; // null: nothing can be told of a point
    ValuesPtr potentials;     // V, only of an electrode
};

// Where the records of a file stand on X.
struct RecordPlaces {
    ValuesPtr x;
    RecordNumbersPtr records;
    // There, of those curves that hide some of their points. By their index in the file's.
    std::map<size_t, ValuesPtr> values;
};

// Where a row of a table takes several records of its file together: one of them.
struct TableRecord {
    quint32 RecNum;
    double x;
    int cycle;     // its row
    bool makesRow; // false: a later one of the cycle does
};

struct Plot {
    std::vector<Series> series;                                                  // in the order of the legend
    std::map<int, std::shared_ptr<const std::vector<TableRecord>>> tableRecords; // by file
    std::map<int, RecordPlaces> recordPlaces; // by file, where a table has a row for each record
    size_t scopeTraces = 0;                   // how many records are shown with their fast samples
};
using PlotPtr = std::shared_ptr<const Plot>;

// The points of each curve as one series, whatever its colours.
std::vector<Series> joined(const std::vector<Series> &series);

// The ranges that the axes show. A kind may load more detail for a narrow one.
struct ShownRange {
    double min = 0, max = 0;

    bool operator==(const ShownRange &) const = default;
};
struct ShownRanges {
    ShownRange X;
    std::array<ShownRange, YAxisCount> Y;
    bool isZoomed = false;

    bool operator==(const ShownRanges &) const = default;
};

struct SeriesLook {
    QString legend;
    TColor color = printing::clBlack;
    TPenStyle style = printing::psSolid;
    int width = 1;
    std::optional<PointerStyle> marks;
    quint8 axis = LeftAxis;
};

// Nothing for a series that is not shown any more: its file was removed, or its curve switched off.
std::optional<SeriesLook> lookOf(const ChartContent &content, const Series &series);

} // namespace datamgmt
