/*
 * Shows the user's texts and lines over the plot and tells which of them lie under a position.
 * Items are named by their index in the content, so an index holds until the content's lists
 * change. Content and axes are held by reference: both must outlive this object, and a change to
 * them shows at the next drawing.
 */
#pragma once

#include "datamgmt/chart/view/axis.h"

namespace datamgmt {

// The texts and lines that the user placed on the chart, over its curves.
class PlacedItems : public QCPLayerable
{
public:
    PlacedItems(QCustomPlot *canvas, const ChartContent &content, const Axes &axes)
        : QCPLayerable(canvas, "axes"), m_content(content), m_axes(axes)
    {}

    QPointF pixelOf(double x, double y, quint8 axis) const;
    QPointF valueAt(QPointF pixel, quint8 axis) const;

    std::optional<size_t> annotationAt(QPointF position) const;
    std::vector<size_t> linesAt(QPointF position) const; // also on their extension
    struct LineEnd {
        size_t line;
        bool isStart;
    };
    std::optional<LineEnd> lineEndAt(QPointF position) const;

protected:
    void applyDefaultAntialiasingHint(QCPPainter *painter) const override { painter->setAntialiasing(true); }
    QRect clipRect() const override { return m_axes[XAxis]->axisRect()->rect(); }
    void draw(QCPPainter *painter) override;

private:
    QRectF rectOf(const TAnnotation &annotation) const;
    QLineF pixelsOf(const TLine &line) const;

    const ChartContent &m_content;
    const Axes &m_axes;
};

} // namespace datamgmt
