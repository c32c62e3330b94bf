#include "datamgmt/core/content/plot.h"

namespace datamgmt {

std::optional<SeriesLook> lookOf(const ChartContent &content, const Series &series)
{
    const TDataFileRec *file = content.file(series.file);
    if (!file || series.curve >= file->curves.size())
        return std::nullopt;
    const TCurveSettings &curve = file->curves[series.curve];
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

} // namespace datamgmt
