#pragma once

#include "datamgmt/chart/view/seriesitem.h"

namespace datamgmt {

// What follows the mouse. It has a layer of its own, so that the chart below isn't drawn again.
class Overlay : public QCPLayerable
{
public:
    explicit Overlay(QCustomPlot *canvas) : QCPLayerable(canvas, "overlay") {}

    std::optional<QLineF> line;   // one that is being drawn
    std::optional<QRectF> zoomed; // the ground of the next zoom
    const SeriesItem *highlighted = nullptr;
    int highlightWidth = 1;

    void redraw() { layer()->replot(); }

protected:
    void applyDefaultAntialiasingHint(QCPPainter *painter) const override { painter->setAntialiasing(false); }
    void draw(QCPPainter *painter) override
    {
        painter->setBrush(Qt::NoBrush);
        if (highlighted) {
            painter->save();
            painter->setClipRect(highlighted->keyAxis()->axisRect()->rect());
            highlighted->drawCurve(painter, std::max(highlightWidth, highlighted->pen().width()));
            painter->restore();
        }
        if (line) {
            painter->setPen(QPen(Qt::gray, 1));
            painter->drawLine(*line);
        }
        if (zoomed) {
            painter->setPen(QPen(Qt::black, 1, Qt::DotLine));
            painter->drawRect(*zoomed);
        }
    }
};

} // namespace datamgmt
