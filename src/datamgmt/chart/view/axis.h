#pragma once

#include "datamgmt/chart/view/plotlibrary.h"
#include "datamgmt/core/content/chartcontent.h"

namespace datamgmt {

template<typename Base>
class Ticker;

// One of the five axes of a chart.
class Axis : public QCPAxis
{
public:
    Axis(QCPAxisRect *parent, AxisType type);
    ~Axis() override;

    // Between the labels lies a multiple of `leastStep`: 1 for what is counted.
    void apply(const TAxisSettings &settings, const TFont &labelFont, double leastStep = 0);
    // What it shows unless it is zoomed. `values` are those of its curves; on a logarithmic axis only the
    // positive ones count.
    void fit(std::optional<QCPRange> values, std::optional<QCPRange> positiveValues);
    void setTickCount(int count);
    int room() { return calculateMargin(); } // of its labels and title
    QRectF ground();                         // of all of it, where a click means this axis

private:
    void setScale(bool isLogarithmic);

    TAxisSettings m_settings;
    double m_leastStep = 0;
    QSharedPointer<Ticker<QCPAxisTicker>> m_linear;
    QSharedPointer<Ticker<QCPAxisTickerLog>> m_logarithmic;
};

using Axes = std::array<Axis *, YAxisCount + 1>; // by their numbers

// The ground of the plot, laid out by the chart in place of the library.
class PlotArea : public QCPAxisRect
{
public:
    explicit PlotArea(QCustomPlot *canvas) : QCPAxisRect(canvas, false) { setAutoMargins(QCP::msNone); }

    std::function<void()> beforeTicks, afterTicks;

    void makeTicks() { QCPAxisRect::update(upPreparation); }
    void update(UpdatePhase phase) override
    {
        if (phase == upPreparation && beforeTicks)
            beforeTicks();
        QCPAxisRect::update(phase);
        if (phase == upMargins && afterTicks)
            afterTicks();
    }
};

} // namespace datamgmt
