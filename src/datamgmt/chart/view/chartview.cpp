/*
 * Builds the chart's widget and keeps one curve item for each shown series of the plot. A change
 * of settings or looks enters through contentChanged, new data through setPlot. Both run
 * updateSeries, then bring the axes up to date and queue a replot. m_items runs parallel to the
 * series of m_plot, with null where one isn't shown, so the two must change together. For paper,
 * paint records the canvas in another shape and then puts the screen's layout back.
 */
#include "datamgmt/chart/view/chartview.h"

#include "datamgmt/chart/view/headings.h"
#include "datamgmt/chart/view/legend.h"
#include "datamgmt/chart/view/overlay.h"
#include "datamgmt/chart/view/placeditems.h"
#include "datamgmt/frame/printedpage.h"

#include <QPicture>
#include <QThreadPool>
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
    m_canvas->setCursor(Qt::CrossCursor);
    m_canvas->setFocusPolicy(Qt::NoFocus);
    // The axes come first, because the placed items are handed them and contentChanged below
    // attaches curves to them.
    makeAxes();
    m_placed = new PlacedItems(m_canvas, m_content, m_axes);
    m_headings = new Headings(m_canvas, m_content.settings, m_kind.type == PlotType::Time);
    m_legend = new Legend(m_canvas);
    m_overlay = new Overlay(m_canvas);
    followMouse();
    contentChanged();
}

void ChartView::contentChanged()
{
    ApplySettingsToChart();
    updateSeries();
    UpdateAxesInUse();
    fitAxes();
    redraw();
}

void ChartView::setPlot(PlotPtr plot)
{
    // The overlay keeps a plain pointer, and its item may be removed below.
    m_overlay->highlighted = nullptr;
    // Most series are those of the former plot, and their items know them well.
    std::vector<SeriesItem *> former = std::exchange(m_items, {});
    const auto isSame = [](const Series &one, const Series &other) {
        return one.file == other.file && one.curve == other.curve && one.part == other.part
               && one.inLegend == other.inLegend && one.onlyMarks == other.onlyMarks && one.x == other.x
               && one.y == other.y && one.records == other.records;
    };
    for (const Series &series : plot->series) {
        // Taking an item leaves null behind, so each former item serves one series at most, even
        // if two series are equal.
        const auto found = std::ranges::find_if(
            former, [&](const SeriesItem *item) { return item && isSame(item->series(), series); });
        m_items.push_back(found == former.end() ? nullptr : std::exchange(*found, nullptr));
    }
    std::erase(former, nullptr);
    // updateSeries reads m_plot by index, so the new plot has to be in place before it runs.
    PlotPtr formerPlot = std::exchange(m_plot, std::move(plot));
    // The items that give way are removed only after this call, which may still read their points.
    updateSeries(former);
    for (SeriesItem *item : former)
        m_canvas->removePlottable(item);
    // To give hundreds of megabytes back takes the system a while.
    QThreadPool::globalInstance()->start([formerPlot = std::move(formerPlot)] {});
    UpdateAxesInUse();
    fitAxes();
    redraw();
}

// Of the items that give way, one may know the beginning of a series that has grown.
void ChartView::updateSeries(const std::vector<SeriesItem *> &former)
{
    // Each item is dereferenced here, so `former` must hold no null; setPlot erases them
    // beforehand.
    const auto beginningOf = [&](const Series &series) {
        const auto found = std::ranges::find_if(
            former, [&](const SeriesItem *item) { return item->points().isBeginningOf(series); });
        return found == former.end() ? nullptr : &(*found)->points();
    };
    std::vector<const SeriesItem *> named;
    m_overlay->highlighted = nullptr;
    for (size_t i = 0; i < m_items.size(); ++i) {
        SeriesItem *&item = m_items[i];
        const Series &series = m_plot->series[i];
        const std::optional<SeriesLook> look = lookOf(m_content, series);
        // Without a look the series is hidden. Its slot stays as null, so the indexes still match
        // those of the plot.
        if (item && !look) {
            m_canvas->removePlottable(item);
            item = nullptr;
        }
        if (!look)
            continue;
        if (!item)
            item = new SeriesItem(m_axes[XAxis], m_axes[look->axis], series, beginningOf(series));
        // A kept item may have been moved to another axis by the settings.
        item->setValueAxis(m_axes[look->axis]);
        item->setLook(*look);
        if (!look->legend.isEmpty())
            named.push_back(item);
    }
    m_legend->setEntries(std::move(named));
}

// The picture has the canvas's area in the target's shape. A canvas of 800 x 600 and a target of
// 2000 x 1000 give a height of sqrt(480000 / 2), about 490, and a width of 980.
void ChartView::paint(QPainter &painter, const QRect &target)
{
    if (target.isEmpty())
        return;
    const QSizeF screen = m_canvas->size();
    const double shape = double(target.width()) / target.height(),
                 height = std::sqrt(screen.width() * screen.height() / shape);
    const QSize size = QSizeF(height * shape, height).toSize().expandedTo({1, 1});
    // Laying it out notes places in the settings.
    const TChartSettings settings = m_content.settings;
    // The legend's place is in pixels of the screen, so it moves in proportion: 400 of 800 becomes
    // 490 of 980.
    m_content.settings.LegendCusLeftPos = qRound(settings.LegendCusLeftPos * size.width() / screen.width());
    m_content.settings.LegendCusTopPos = qRound(settings.LegendCusTopPos * size.height() / screen.height());
    QPicture picture;
    {
        // The recorder must be destroyed, and so finished, before the picture is played; hence the
        // block.
        QCPPainter recorder(&picture);
        recorder.setModes(QCPPainter::pmVectorized | QCPPainter::pmNoCaching);
        m_overlay->setVisible(false);
        m_canvas->toPainter(&recorder, size.width(), size.height());
        m_overlay->setVisible(true);
    }
    m_content.settings = settings;
    // The recording left a layout for `size`. With the settings back, these phases restore the one
    // for the screen, which the mouse is measured against.
    for (const auto phase :
         {QCPLayoutElement::upPreparation, QCPLayoutElement::upMargins, QCPLayoutElement::upLayout})
        m_canvas->plotLayout()->update(phase);
    painter.save();
    painter.translate(target.topLeft());
    painter.scale(double(target.width()) / size.width(), double(target.height()) / size.height());
    playPicture(painter, picture);
    painter.restore();
}

void ChartView::redraw()
{
    // Queued, so that several changes in a row cost a single replot.
    m_canvas->replot(QCustomPlot::rpQueuedReplot);
}

} // namespace datamgmt
