/*
 * Supplies the texts and colours that all kinds of charts share, and what a ChartKind does where
 * it overrides nothing. Titles, units and legend labels follow from the arguments alone; only
 * AutoColors remembers something between calls, its place in the turn.
 */
#include "datamgmt/core/content/chartkind.h"

#include "formats/datafile/headerdata.h"
#include "platform/files/paths.h"

namespace datamgmt {

TColor AutoColors::next()
{
    // Blue, red, black, green, purple, aqua, fuchsia, gray, silver, maroon, olive, teal, orange, navy, lime
    // and the first grays again.
    static constexpr TColor colors[] = {0xFF0000, 0x0000FF, 0x000000, 0x008000, 0x800080, 0xFFFF00,
                                        0xFF00FF, 0x808080, 0xC0C0C0, 0x000080, 0x008080, 0x808000,
                                        0x00A5FF, 0x800000, 0x00FF00, 0xC0C0C0, 0x808080};
    // The highest byte is blue and the lowest red, so 0xFF0000 is blue.
    const TColor color = colors[m_next];
    // After the 17th colour, index 16, the turn starts again at 0.
    m_next = (m_next + 1) % std::size(colors);
    return color;
}

const char *basisUnit(const TChartSettings &settings)
{
    // Mass goes before area, and area before volume, as in specificTitle. With none of them set
    // this still gives "g", while specificTitle leaves the quantity as it is.
    const bool byMass = settings.PlotSpecificMass;
    return !byMass && settings.PlotSpecificArea     ? "cm2"
           : !byMass && settings.PlotSpecificVolume ? "cm3"
                                                    : "g";
}

QString specificTitle(const TChartSettings &settings, const QString &quantity)
{
    const char *unit = settings.PlotSpecificMass     ? "/g"
                       : settings.PlotSpecificArea   ? "/cm2"
                       : settings.PlotSpecificVolume ? "/cm3"
                                                     : nullptr;
    // "Capacity/Ah" by area becomes "Specific Capacity/Ah/cm2".
    return unit ? "Specific " + quantity + unit : quantity;
}

QString legendLabel(const TDataFileRec &file, const formats::THeaderData &header,
                    const TChartSettings &settings)
{
    QString label = platform::fileNameOf(file.DataFileName);
    if (settings.ProcNameInLegend)
        label += "; " + header.ProcName;
    if (settings.ProcDescInLegend)
        label += "; " + header.ProcDesc;
    return label;
}

QString ChartKind::quantityTitle(const ChartContent &content, int axis) const
{
    // An index behind the end of the names gives an empty title.
    return (axis == XAxis ? XDataNames : YDataNames).value(content.settings.axis(axis).Data);
}

ChartTable ChartKind::tableOf(const ChartContent &content, const PlotPtr &plot, const TDataFileRec &file,
                              ShownRange) const
{
    // The range on X is ignored here: the table gets all points of the plot.
    return tableOfPoints(*this, content, plot, file);
}

} // namespace datamgmt
