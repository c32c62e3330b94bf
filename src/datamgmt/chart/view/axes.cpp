#include "datamgmt/chart/view/chartview.h"
#include "datamgmt/chart/view/seriesitem.h"

namespace datamgmt {
namespace {

QFont fontOf(const TFont &font)
{
    QFont made(font.Name, font.Size);
    made.setBold(font.Style & printing::fsBold);
    made.setItalic(font.Style & printing::fsItalic);
    made.setUnderline(font.Style & printing::fsUnderline);
    made.setStrikeOut(font.Style & printing::fsStrikeOut);
    return made;
}

QPen penOf(const TGridStyle &grid)
{
    static constexpr Qt::PenStyle styles[] = {Qt::SolidLine, Qt::DashLine, Qt::DotLine, Qt::DashDotLine,
                                              Qt::DashDotDotLine};
    return QPen(printing::toQColor(grid.GridColor), grid.GridWidth,
                grid.GridPenStyle < std::size(styles) ? styles[grid.GridPenStyle] : Qt::SolidLine);
}

} // namespace

void ChartView::makeAxes()
{
    QCPAxisRect *rect = m_canvas->axisRect();
    m_axes = {m_canvas->yAxis, m_canvas->yAxis2, rect->addAxis(QCPAxis::atLeft),
              rect->addAxis(QCPAxis::atRight), m_canvas->xAxis};
    rect->setRangeZoomAxes(rect->axes());
    rect->setRangeDragAxes(rect->axes());
}

QString ChartView::titleOf(int number) const
{
    const bool isX = number == XAxis;
    const TAxisSettings &axis = isX ? m_content.settings.X : m_content.settings.Y[number];
    const QStringList &names = isX ? m_kind.XDataNames : m_kind.YDataNames;
    return axis.AltCaption.isEmpty() ? names.value(axis.Data) : axis.AltCaption;
}

void ChartView::applyAxis(int number)
{
    const TAxisSettings &settings = number == XAxis ? m_content.settings.X : m_content.settings.Y[number];
    QCPAxis &axis = *m_axes[number];
    axis.setLabel(titleOf(number));
    axis.setLabelFont(fontOf(settings.Font));
    axis.setLabelColor(printing::toQColor(settings.Font.Color));
    axis.setTickLabelFont(fontOf(m_content.settings.AxisFont));
    axis.setTickLabelColor(printing::toQColor(m_content.settings.AxisFont.Color));
    axis.setScaleType(settings.LogAxis ? QCPAxis::stLogarithmic : QCPAxis::stLinear);
    axis.grid()->setVisible(settings.GridStyle.GridON);
    axis.grid()->setPen(penOf(settings.GridStyle));
}

void ChartView::ApplySettingsToChart()
{
    for (int number = 0; number < int(m_axes.size()); ++number)
        applyAxis(number);
    const TChartSettings &settings = m_content.settings;
    m_canvas->legend->setVisible(settings.LegendON);
    m_canvas->legend->setFont(fontOf(settings.LegendFont));
}

void ChartView::UpdateAxesInUse()
{
    for (int number = 0; number < YAxisCount; ++number)
        m_axes[number]->setVisible(number == LeftAxis || !m_axes[number]->plottables().isEmpty());
}

void ChartView::fitAxes()
{
    if (m_isZoomed)
        return;
    for (int number = 0; number < int(m_axes.size()); ++number) {
        const TAxisSettings &settings = number == XAxis ? m_content.settings.X : m_content.settings.Y[number];
        QCPAxis &axis = *m_axes[number];
        std::optional<QCPRange> extent;
        for (const SeriesItem *item : m_items) {
            bool found = false;
            if (item && (number == XAxis || item->valueAxis() == &axis)) {
                const QCPRange range =
                    number == XAxis ? item->getKeyRange(found) : item->getValueRange(found);
                if (found)
                    extent = extent ? extent->expanded(range) : range;
            }
        }
        QCPRange range = extent.value_or(QCPRange(0, 1));
        if (range.size() == 0)
            range = {range.lower - 1, range.upper + 1};
        axis.setRange(settings.MinAuto ? range.lower : settings.Min,
                      settings.MaxAuto ? range.upper : settings.Max);
    }
}

ShownRanges ChartView::shownRanges() const
{
    const auto rangeOf = [](const QCPAxis *axis) {
        return ShownRange{axis->range().lower, axis->range().upper};
    };
    ShownRanges shown{.X = rangeOf(m_axes[XAxis]), .Y = {}, .isZoomed = m_isZoomed};
    for (int number = 0; number < YAxisCount; ++number)
        shown.Y[number] = rangeOf(m_axes[number]);
    return shown;
}

void ChartView::undoZoom()
{
    m_isZoomed = false;
    fitAxes();
    redraw();
    Q_EMIT zoomed();
}

} // namespace datamgmt
