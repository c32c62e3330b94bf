#pragma once

#include "datamgmt/frame/printedpage.h"

#include <QPen>
#include <QPolygonF>

namespace datamgmt {

// A drawing as simple shapes in pixels, cut at what clips them, for the formats that Qt doesn't write.
class Drawing
{
public:
    virtual ~Drawing() = default;

    virtual void line(const QPolygonF &points, const QPen &pen) = 0;
    virtual void area(const QList<QPolygonF> &borders, const QColor &color) = 0; // by the even-odd rule
    // Turned clockwise about the start of its base line.
    virtual void text(QPointF start, const QString &text, const QFont &font, const QColor &color,
                      double degrees) = 0;
};

void drawInto(Drawing &drawing, const DrawPage &draw, QSize size);

} // namespace datamgmt
