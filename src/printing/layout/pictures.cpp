/*
 * Takes pictures in the caller's measure, turns them into a TMWGraphic in inches, and either
 * stores that with the pages or draws it at once. Replaying enters at drawPicture, so that method
 * checks for itself whether it may draw.
 */
#include "printing/layout/failures.h"
#include "printing/printobject.h"

namespace printing {

void TMWPrintObject::PrintGraphic(double x, double y, double width, double height, const QImage &picture)
{
    if (!beginDrawing() || picture.isNull())
        return;
    // In PDF a picture of one bit a pixel would become a stencil, and its white see-through.
    const QImage plain =
        picture.convertToFormat(picture.hasAlphaChannel() ? QImage::Format_ARGB32 : QImage::Format_RGB32);
    if (plain.isNull())
        return tell("Error in TMWGrphic: Not enough memory for graphic.");
    // The margin of this moment travels with the picture in inches, so later margin changes do not
    // shift a stored one.
    const QPointF margin =
        UseMarginOffset ? QPointF(margins().left, margins().top) / m_pixelsPerInch : QPointF();
    const TMWGraphic graphic{inchesOf(x), inchesOf(y), inchesOf(width), inchesOf(height), margin, plain};
    if (isRecording())
        m_pages->StoreGraphic(graphic);
    else
        drawPicture(graphic);
}

void TMWPrintObject::drawPicture(const TMWGraphic &graphic)
{
    if (!m_printingOk || !reachesCanvas())
        return;
    const auto pixels = [this](double inches) {
        return isSentinel(inches) ? truncated(inches) : wholePixels(inches);
    };
    // One picture pixel counts as one dot at screenResolution: on a canvas of twice that
    // resolution, 100 x 50 becomes 200 x 100.
    const QSize own = graphic.Picture.size() * (double(m_pixelsPerInch) / screenResolution);
    const QPoint place(graphic.X == centred ? (m_paper.size.width() - own.width()) / 2 : pixels(graphic.X),
                       graphic.Y == centred ? (m_paper.size.height() - own.height()) / 2 : pixels(graphic.Y));
    const QSize size(graphic.width == ownSize ? own.width() : pixels(graphic.width),
                     graphic.height == ownSize ? own.height() : pixels(graphic.height));
    // Positions count from the paper's edge, so the gutters come off here.
    const QPoint shift(wholePixels(graphic.margin.x()) - m_paper.gutters.left(),
                       wholePixels(graphic.margin.y()) - m_paper.gutters.top());
    m_canvas->StretchDraw({place + shift, size}, graphic.Picture);
}

// Dropping the alpha channel first makes PrintGraphic take its opaque format.
void TMWPrintObject::PrintJPEG(double x, double y, double width, double height, const QImage &picture)
{
    PrintGraphic(x, y, width, height, picture.convertToFormat(QImage::Format_RGB32));
}

void TMWPrintObject::SetGraphicStoreMode(bool old)
{
    if (m_pages)
        m_pages->UseOldGraphicStore = old;
}

} // namespace printing
