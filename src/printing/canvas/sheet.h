#pragma once

#include "printing/canvas/canvas.h"

#include <QMargins>

#include <vector>

namespace printing {

// A piece of paper, in pixels.
struct PaperGeometry {
    QSize size;
    QMargins gutters; // the border on which the printer can't print

    QSize printableSize() const { return size.shrunkBy(gutters); }
};

// One page at the printer's resolution, with its origin in the printable corner. It keeps what is drawn until
// the page is complete; the preview and the printer both get their pages from here.
class Sheet : public Canvas
{
public:
    Sheet() : Canvas(printerResolution) {}

    void paint(Operation operation) override { m_operations.push_back(std::move(operation)); }
    void clear(); // font, pen and brush stay

    QImage toImage(const PaperGeometry &paper, QSize imageSize) const;
    // The painter's pixels are the printer's, counted from the paper's corner.
    void print(QPainter &painter, const PaperGeometry &paper) const;

private:
    void needPixels() override { m_needsPixels = true; }
    void play(QPainter &painter, const PaperGeometry &paper, QSize targetSize) const;

    std::vector<Operation> m_operations;
    bool m_needsPixels = false;
};

} // namespace printing
