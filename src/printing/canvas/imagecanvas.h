/*
 * Runs each operation immediately on its own picture, so later ones can read the pixels of earlier
 * ones.
 */
#pragma once

#include "printing/canvas/canvas.h"

#include <QPainter>

namespace printing {

// A white picture that is drawn on at once.
class ImageCanvas : public Canvas
{
public:
    explicit ImageCanvas(QSize size, int pixelsPerInch = screenResolution)
        : Canvas(pixelsPerInch), m_image(size, QImage::Format_RGB32)
    {
        m_image.fill(Qt::white);
        m_painter.begin(&m_image);
    }

    const QImage &image() const { return m_image; }

    void paint(Operation operation) override
    {
        // Painting can't begin on an empty size; operations are then ignored.
        if (m_painter.isActive())
            operation(m_painter);
    }

private:
    QImage m_image;
    // Declared after the picture, so it is destroyed first.
    QPainter m_painter;
};

} // namespace printing
