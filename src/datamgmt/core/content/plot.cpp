/*
 * Finds how a series is drawn, and merges the pieces of a curve back into one series. lookOf reads
 * legend, colour and axis from the chart content at the time of the call, so a changed setting
 * shows without new points. joined depends on the order of its input: a piece has to follow the
 * series that it continues.
 */
#include "datamgmt/core/content/plot.h"

namespace datamgmt {

std::optional<SeriesLook> lookOf(const ChartContent &content, const Series &series)
{
    const TDataFileRec *file = content.file(series.file);
    if (!file || series.curve >= file->curves.size())
        return std::nullopt;
    const TCurveSettings &curve = file->curves[series.curve];
    // -1 and an index beyond the parts both fall back to the look of the curve.
    const bool isPart = series.part >= 0 && size_t(series.part) < curve.parts.size();
    if (!curve.Plotted || (isPart && !curve.parts[series.part].Plotted))
        return std::nullopt;
    const bool hasOwnName = isPart && !curve.parts[series.part].Legend.isEmpty();
    SeriesLook look{.legend = hasOwnName ? curve.parts[series.part].Legend : curve.Legend,
                    .color = isPart ? curve.parts[series.part].CurveColor : curve.CurveColor,
                    .style = curve.Style,
                    .width = curve.Width,
                    .axis = quint8(std::min<int>(curve.Yaxis, AddRightAxis))};
    if (curve.DataMarksON || series.onlyMarks)
        look.marks = curve.PointerStyle;
    if (!series.inLegend)
        look.legend.clear();
    return look;
}

namespace {

template<typename T>
NumbersPtr<T> joined(const NumbersPtr<T> &first, const NumbersPtr<T> &second)
{
    // A copy, because numbers that were handed out are const and may be shared.
    std::vector<T> all = *first;
    all.insert(all.end(), second->begin(), second->end());
    return std::make_shared<const std::vector<T>>(std::move(all));
}

} // namespace

std::vector<Series> joined(const std::vector<Series> &series)
{
    std::vector<Series> curves;
    for (const Series &next : series) {
        if (!next.inLegend && !next.records)
            continue; // a line between two others
        // Pieces of the same curve with another curve between them stay apart, since just the last
        // one is looked at.
        const bool goesOn = !next.inLegend && !curves.empty() && curves.back().file == next.file
                            && curves.back().curve == next.curve;
        if (goesOn) {
            curves.back().x = joined(curves.back().x, next.x);
            curves.back().y = joined(curves.back().y, next.y);
            curves.back().records = joined(curves.back().records, next.records);
        } else {
            curves.push_back(next);
        }
    }
    // Those of a file still share their X.
    for (size_t i = 1; i < curves.size(); ++i) {
        // Comparing neighbours is enough: of three equal X the third takes that of the second,
        // which is by then the first.
        if (curves[i].file == curves[i - 1].file && *curves[i].x == *curves[i - 1].x)
            curves[i].x = curves[i - 1].x;
    }
    return curves;
}

} // namespace datamgmt
