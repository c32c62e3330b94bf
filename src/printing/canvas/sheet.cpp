#include "printing/canvas/sheet.h"

#include <QPainter>

namespace printing {

void Sheet::clear()
{
    m_operations.clear();
    m_needsPixels = false;
    setScale(scale());
}

QImage Sheet::toImage(const PaperGeometry &paper, QSize imageSize) const
{
    QImage image(imageSize, QImage::Format_RGB32);
    if (image.isNull())
        return image;
    image.fill(Qt::white);
    QPainter painter(&image);
    // A flood would leak through a smoothed border.
    painter.setRenderHint(QPainter::Antialiasing, !m_needsPixels);
    play(painter, paper, imageSize);
    return image;
}

void Sheet::print(QPainter &painter, const PaperGeometry &paper) const
{
    painter.setRenderHint(QPainter::LosslessImageRendering);
    // PDF knows neither floods nor pen modes, so such a page goes out as a picture.
    constexpr double pictureScale = 300.0 / printerResolution;
    if (m_needsPixels)
        painter.drawImage(QRect({}, paper.size), toImage(paper, paper.size * pictureScale));
    else
        play(painter, paper, paper.size);
}

void Sheet::play(QPainter &painter, const PaperGeometry &paper, QSize targetSize) const
{
    painter.save();
    painter.setViewport(QRect({}, targetSize));
    painter.setWindow(QRect({-paper.gutters.left(), -paper.gutters.top()}, paper.size));
    for (const Operation &operation : m_operations)
        operation(painter);
    painter.restore();
}

} // namespace printing
