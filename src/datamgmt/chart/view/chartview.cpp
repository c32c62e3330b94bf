#include "datamgmt/chart/view/chartview.h"

#include "datamgmt/chart/view/seriesitem.h"

#include <QPicture>
#include <QVBoxLayout>

namespace datamgmt {

ChartView::ChartView(ChartContent &content, const ChartKind &kind, QWidget *parent)
    : QWidget(parent), m_content(content), m_kind(kind), m_canvas(new QCustomPlot)
{
    setObjectName("Chart");
    setMinimumSize(240, 140);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_canvas);
    m_canvas->setPlottingHint(QCP::phFastPolylines);
    m_canvas->setLocale(QLocale::c());
    m_canvas->setAutoAddPlottableToLegend(false);
    makeAxes();
    followMouse();
    contentChanged();
}

void ChartView::contentChanged()
{
    ApplySettingsToChart();
    updateSeries();
    UpdateAxesInUse();
    updateItems();
    fitAxes();
    redraw();
}

void ChartView::setPlot(PlotPtr plot)
{
    m_plot = std::move(plot);
    for (SeriesItem *item : std::exchange(m_items, {})) {
        if (item)
            m_canvas->removePlottable(item);
    }
    m_items.resize(m_plot->series.size());
    updateSeries();
    UpdateAxesInUse();
    fitAxes();
    redraw();
}

void ChartView::updateSeries()
{
    for (size_t i = 0; i < m_items.size(); ++i) {
        SeriesItem *&item = m_items[i];
        const Series &series = m_plot->series[i];
        const std::optional<SeriesLook> look = lookOf(m_content, series);
        if (item && (!look || item->valueAxis() != m_axes[look->axis])) {
            m_canvas->removePlottable(item);
            item = nullptr;
        }
        if (!look)
            continue;
        if (!item)
            item = new SeriesItem(m_axes[XAxis], m_axes[look->axis], series);
        item->setLook(*look);
    }
    // In the order of the series, whichever was made anew.
    m_canvas->legend->clearItems();
    for (SeriesItem *item : m_items) {
        if (item && !item->name().isEmpty())
            item->addToLegend();
    }
}

void ChartView::paint(QPainter &painter, const QRect &target)
{
    QPicture picture;
    {
        QCPPainter recorder(&picture);
        recorder.setMode(QCPPainter::pmVectorized);
        m_canvas->toPainter(&recorder, m_canvas->width(), m_canvas->height());
    }
    painter.save();
    painter.translate(target.topLeft());
    painter.scale(double(target.width()) / m_canvas->width(), double(target.height()) / m_canvas->height());
    painter.drawPicture(0, 0, picture);
    painter.restore();
}

void ChartView::redraw()
{
    m_canvas->replot(QCustomPlot::rpQueuedReplot);
}

} // namespace datamgmt
