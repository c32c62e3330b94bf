#pragma once

#include "datamgmt/chart/view/plotlibrary.h"
#include "datamgmt/core/content/plot.h"

namespace datamgmt {

// One series, drawn with no more points than the picture has room for. What it once found out of its points
// it keeps, so that a chart of millions of points is only gone through again for another range.
class SeriesItem : public QCPAbstractPlottable
{
public:
    SeriesItem(QCPAxis *x, QCPAxis *y, Series series);

    void setLook(const SeriesLook &look);
    const Series &series() const { return m_series; }

    // Of the points that can be drawn; nothing when there are none. On a logarithmic axis only the positive.
    std::optional<QCPRange> extentOfX(bool onlyPositive) const;
    std::optional<QCPRange> extentOfY(bool onlyPositive) const;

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
    struct Extent {
        double min = std::numeric_limits<double>::infinity(), max = -min, smallestPositive = min;
        void add(double value);
        std::optional<QCPRange> range(bool onlyPositive) const;
    };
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
    void addLines(Picture &picture, size_t first, size_t last) const;
    void addOneLine(Picture &picture, size_t first, size_t last) const;
    bool isOneLine() const;
    void addMarks(Picture &picture, size_t first, size_t last) const;
    std::pair<size_t, size_t> shownPoints() const; // the first, and that behind the last

    Series m_series;
    SeriesLook m_look;
    Extent m_x, m_y;
    bool m_isAscending = true; // along X
    bool m_hasGaps = false;
    mutable Picture m_picture;
};

} // namespace datamgmt
