#pragma once

#include "datamgmt/chart/view/seriespoints.h"

namespace datamgmt {

// One series on the chart. It keeps its picture, so that millions of points are only gone through again when
// the axes show another range.
class SeriesItem : public QCPAbstractPlottable
{
public:
    SeriesItem(QCPAxis *x, QCPAxis *y, Series series, const SeriesPoints *beginning);

    void setLook(const SeriesLook &look);
    const Series &series() const { return m_series; }

    const SeriesPoints &points() const { return m_points; }
    // The point nearest to `position`, when the curve runs through there.
    std::optional<size_t> pointAt(QPointF position) const;

    void drawCurve(QCPPainter *painter, int width) const;
    void drawIcon(QCPPainter *painter, const QRectF &rect) const; // in the legend

    QCPRange getKeyRange(bool &found, QCP::SignDomain domain = QCP::sdBoth) const override;
    QCPRange getValueRange(bool &found, QCP::SignDomain domain = QCP::sdBoth,
                           const QCPRange &keys = QCPRange()) const override;
    double selectTest(const QPointF &, bool, QVariant *) const override { return -1; }

protected:
    void draw(QCPPainter *painter) override { drawCurve(painter, m_look.width); }
    void drawLegendIcon(QCPPainter *painter, const QRectF &rect) const override { drawIcon(painter, rect); }

private:
    // What is drawn, in pixels, and for which axes it was made.
    struct Picture {
        QCPRange x, y;
        QCPAxis::ScaleType xScale = QCPAxis::stLinear, yScale = QCPAxis::stLinear;
        QRect clip;
        bool hasMarks = false;

        std::vector<QPolygonF> lines;
        QPolygonF marks;

        bool isFor(const Picture &other) const;
    };

    const Picture &picture() const;
    SeriesPoints::Ground ground() const { return {*keyAxis(), *valueAxis(), clipRect()}; }

    Series m_series;
    SeriesLook m_look;
    const SeriesPoints m_points;
    mutable Picture m_picture;
};

} // namespace datamgmt
