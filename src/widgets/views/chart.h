#pragma once

#include <QColor>
#include <QWidget>

#include <map>
#include <optional>
#include <span>

class QCPAbstractPlottable;
class QCPAxis;
class QCPItemText;
class QCustomPlot;

namespace widgets {

// Curves and bars over one horizontal axis, each on one of several vertical ones. Dragging zooms into a
// rectangle, the wheel zooms around the pointer, and a double click shows everything again. Changes cost
// little: the chart is drawn once for all of them, when the event loop comes round and only while it is
// visible.
class Chart : public QWidget
{
    Q_OBJECT

public:
    enum Axis : int { Bottom, Left, Right }; // addAxis gives more

    struct Curve {
        QString legend; // empty: not in the legend
        QColor color = Qt::blue;
        int axis = Left;
        int width = 1;
        // Joins the points as they came and not by their x. For some thousands; the other kind takes
        // millions.
        bool inArrivalOrder = false;
        qsizetype mostPoints = std::numeric_limits<qsizetype>::max(); // the oldest fall away
        // Draws bars from 0 in place of a line, each as wide as this along the horizontal axis.
        double barWidth = 0;
    };

    explicit Chart(const QString &name, QWidget *parent = nullptr);

    int addAxis(Axis side);
    void setAxisTitle(int axis, const QString &title);
    // An end that isn't given follows the points.
    void setAxisRange(int axis, std::optional<double> min, std::optional<double> max);
    std::pair<double, double> shownRange(int axis);

    void setHint(const QString &text); // shown while there is no curve
    void hideGrid();
    void putLegendBeside(); // in place of over the curves, where it would hide the newest points

    int addCurve(const Curve &curve);
    void removeCurve(int curve);
    void append(int curve, std::span<const QPointF> points);
    void append(int curve, QPointF point) { append(curve, {&point, 1}); }
    void clear(int curve);
    qsizetype pointCount(int curve) const;
    QPointF point(int curve, qsizetype index) const;

    void setZoomable(bool zoomable);
    void resetZoom();

    QSize sizeHint() const override { return {560, 320}; }

Q_SIGNALS:
    void pointClicked(int curve, QPointF point); // or the bar that stands for it

protected:
    void showEvent(QShowEvent *event) override;

private:
    struct AxisState {
        QCPAxis *axis;
        std::optional<double> min, max;
    };
    struct CurveState {
        QCPAbstractPlottable *plottable;
        Curve look;
        double arrived = 0;
    };

    void followMouse();
    void changed();
    void fitAxes();

    QCustomPlot *m_plot;
    QCPItemText *m_hint, *m_zoomHint;
    std::vector<AxisState> m_axes;
    std::map<int, CurveState> m_curves;
    int m_nextCurve = 1;
    bool m_zoomed = false;
    QPoint m_pressedAt;
};

} // namespace widgets
