/*
 * Turns drawing calls into operations on a QPainter and hands them to the virtual `paint`, which
 * may run them at once or keep them. Each operation therefore captures the font, pen or brush as
 * it is at the call, and later changes don't affect it. Operations share one painter, so they undo
 * changes of transform, composition mode and smoothing, while pen, brush and font are set anew by
 * those that need them. What depends on the output device, such as the thinnest line, is decided
 * when the operation runs.
 */
#include "printing/canvas/canvas.h"

#include "printing/canvas/floodfill.h"
#include "printing/canvas/typeface.h"

#include <QPaintEngine>
#include <QPainter>
#include <QtMath>

namespace printing {
namespace {

constexpr double pointsPerInch = 72;

// The table follows the order of TPenMode: pmXor is 14 and finds RasterOp_SourceXorDestination.
QPainter::CompositionMode compositionOf(TPenMode mode)
{
    constexpr std::array modes{
        QPainter::RasterOp_ClearDestination,       QPainter::RasterOp_SetDestination,
        QPainter::CompositionMode_Destination,     QPainter::RasterOp_NotDestination,
        QPainter::CompositionMode_SourceOver,      QPainter::RasterOp_NotSource,
        QPainter::RasterOp_SourceOrNotDestination, QPainter::RasterOp_SourceAndNotDestination,
        QPainter::RasterOp_NotSourceOrDestination, QPainter::RasterOp_NotSourceAndDestination,
        QPainter::RasterOp_SourceOrDestination,    QPainter::RasterOp_NotSourceAndNotDestination,
        QPainter::RasterOp_SourceAndDestination,   QPainter::RasterOp_NotSourceOrNotDestination,
        QPainter::RasterOp_SourceXorDestination,   QPainter::RasterOp_NotSourceXorDestination};
    return modes.at(mode);
}

QBrush toQBrush(TBrush brush)
{
    constexpr std::array patterns{Qt::SolidPattern, Qt::NoBrush,      Qt::HorPattern,   Qt::VerPattern,
                                  Qt::FDiagPattern, Qt::BDiagPattern, Qt::CrossPattern, Qt::DiagCrossPattern};
    return {toQColor(brush.Color), patterns.at(brush.Style)};
}

QPen toQPen(TPen pen, const QPainter &painter)
{
    constexpr std::array styles{Qt::SolidLine,      Qt::DashLine, Qt::DotLine,  Qt::DashDotLine,
                                Qt::DashDotDotLine, Qt::NoPen,    Qt::SolidLine};
    double width = std::max(pen.Width, 1);
    // In a picture no line may fade away: the thinnest is one pixel wide.
    if (painter.paintEngine()->type() == QPaintEngine::Raster
        && width * painter.combinedTransform().m11() <= 1)
        width = 0;
    return {toQColor(pen.Color), width, styles.at(pen.Style), Qt::RoundCap, Qt::RoundJoin};
}

QRectF between(QPoint corner, QPoint opposite)
{
    // The second corner isn't counted as a pixel of its own: from 10 to 20 is a width of 10, not
    // 11. The corners may come in any order.
    return QRectF(QPointF(corner), QPointF(opposite)).normalized();
}

// Edges along the axes stay sharp on a page that is otherwise smoothed.
template<typename Draw>
void unsmoothed(QPainter &painter, Draw draw)
{
    if (!painter.testRenderHint(QPainter::Antialiasing))
        return draw();
    painter.setRenderHint(QPainter::Antialiasing, false);
    draw();
    painter.setRenderHint(QPainter::Antialiasing);
}

// Some readers of PDF blur a picture that they enlarge, whatever the file says. So what may be a symbol goes
// out in the printer's own pixels.
QImage sharpened(const QImage &picture, QSize target)
{
    // Sixteen square inches, for example 2400 by 2400 pixels. The product is taken in 64 bits so
    // that a large target can't overflow.
    constexpr qint64 largestSymbol = 16LL * printerResolution * printerResolution;
    const bool mayBeSymbol = target.width() > picture.width() && target.height() > 0
                             && qint64(target.width()) * target.height() <= largestSymbol
                             && picture.allGray();
    // Without further arguments `scaled` repeats pixels instead of blending them, so edges stay
    // hard.
    return mayBeSymbol ? picture.scaled(target) : picture;
}

struct Sweep {
    int start; // sixteenths of a degree
    int span;
};

Sweep sweepOf(const QRectF &ellipse, QPoint from, QPoint to)
{
    constexpr int fullTurn = 360 * 16;
    const auto angleOf = [&](QPoint point) {
        // The ray is stretched as if the ellipse were a circle, and y is negated because it grows
        // downwards. In an ellipse of 200 by 100, the ray (100, -50) gives atan2(10000, 10000), so
        // 45 degrees or 720.
        const QPointF ray = point - ellipse.center();
        return qRound(
            16 * qRadiansToDegrees(std::atan2(-ray.y() * ellipse.width(), ray.x() * ellipse.height())));
    };
    const int start = angleOf(from);
    // Adding a turn keeps the remainder from being negative: from 1440 to 0 gives 4320, three
    // quarters counter-clockwise. Equal directions mean the whole ellipse.
    const int span = (angleOf(to) - start + fullTurn) % fullTurn;
    return {start, span == 0 ? fullTurn : span};
}

} // namespace

void Canvas::resetStyle()
{
    Font = {};
    Pen = {};
    Brush = {};
}

void Canvas::setScale(double scale)
{
    m_scale = scale;
    // Goes through `paint` to keep its place among recorded operations. It replaces the transform,
    // so scaling by 0.5 twice is still 0.5.
    paint([scale](QPainter &painter) { painter.setWorldTransform(QTransform::fromScale(scale, scale)); });
}

double Canvas::fontScale() const
{
    // Typeface measures at its reference size, and this factor leads from there to canvas pixels:
    // 8 points at 600 per inch are about 66.7 pixels. The factor of setScale isn't included, so
    // measured texts are in the same units as coordinates.
    return std::max(Font.Size, 1) * m_pixelsPerInch / pointsPerInch / Typeface::referenceSize;
}

int Canvas::TextWidth(const QString &text) const
{
    return qRound(Typeface::of(Font).width(text) * fontScale());
}

int Canvas::TextHeight() const
{
    // Rounded up, so that lines set at this distance don't overlap: 12.2 becomes 13.
    return qCeil(Typeface::of(Font).height() * fontScale());
}

void Canvas::TextOut(QPoint topLeft, const QString &text, int degrees)
{
    if (text.isEmpty())
        return;
    // Applied from right to left: the text is scaled, turned about its corner, then moved. Qt
    // turns clockwise for positive angles, hence the minus.
    const QTransform placement =
        QTransform::fromTranslate(topLeft.x(), topLeft.y()).rotate(-degrees).scale(fontScale(), fontScale());
    // `face` is kept as a pointer, so the typeface must outlive the operation, which a Sheet may
    // replay much later.
    paint(
        [placement, text, face = &Typeface::of(Font), color = Font.Color, ground = Brush](QPainter &painter) {
            const QTransform before = painter.worldTransform();
            // `true` combines it with the transform in force, so setScale applies to text too.
            painter.setWorldTransform(placement, true);
            if (ground.Style != bsClear)
                unsmoothed(painter, [&] {
                    painter.fillRect(QRectF(0, 0, face->width(text), face->height()), toQColor(ground.Color));
                });
            painter.setFont(face->font());
            painter.setPen(toQColor(color));
            painter.drawText(QPointF(0, face->ascent()), face->glyphsOf(text));
            painter.setWorldTransform(before);
        });
}

template<typename Draw>
void Canvas::paintWithPen(Draw draw)
{
    // Other modes mix with what is already there; a Sheet is told so and then prints the page as a
    // picture.
    if (Pen.Mode != pmCopy)
        needPixels();
    paint([draw = std::move(draw), pen = Pen](QPainter &painter) {
        painter.setPen(toQPen(pen, painter));
        if (pen.Mode == pmCopy)
            return draw(painter);
        painter.setCompositionMode(compositionOf(pen.Mode));
        draw(painter);
        // Later operations on this painter expect the normal mode.
        painter.setCompositionMode(compositionOf(pmCopy));
    });
}

void Canvas::Line(QPoint from, QPoint to)
{
    paintWithPen([line = QLineF(from, to)](QPainter &painter) {
        if (line.dx() == 0 || line.dy() == 0)
            unsmoothed(painter, [&] { painter.drawLine(line); });
        else
            painter.drawLine(line);
    });
}

void Canvas::Polyline(const QPolygon &points)
{
    paintWithPen([points](QPainter &painter) { painter.drawPolyline(points); });
}

void Canvas::FillRect(QPoint corner, QPoint opposite)
{
    paint([area = between(corner, opposite), brush = Brush](QPainter &painter) {
        unsmoothed(painter, [&] { painter.fillRect(area, toQBrush(brush)); });
    });
}

void Canvas::RoundRect(QPoint corner, QPoint opposite, QSize cornerEllipse)
{
    paintWithPen([area = between(corner, opposite), cornerEllipse, brush = Brush](QPainter &painter) {
        painter.setBrush(toQBrush(brush));
        // The size is that of the whole corner ellipse, while Qt takes radii: 20 by 10 gives 10
        // and 5.
        painter.drawRoundedRect(area, cornerEllipse.width() / 2.0, cornerEllipse.height() / 2.0);
    });
}

void Canvas::Ellipse(QPoint corner, QPoint opposite)
{
    paintWithPen([area = between(corner, opposite), brush = Brush](QPainter &painter) {
        painter.setBrush(toQBrush(brush));
        painter.drawEllipse(area);
    });
}

void Canvas::Arc(QPoint corner, QPoint opposite, QPoint from, QPoint to)
{
    const QRectF area = between(corner, opposite);
    paintWithPen([area, sweep = sweepOf(area, from, to)](QPainter &painter) {
        painter.drawArc(area, sweep.start, sweep.span);
    });
}

void Canvas::Pie(QPoint corner, QPoint opposite, QPoint from, QPoint to)
{
    const QRectF area = between(corner, opposite);
    paintWithPen([area, sweep = sweepOf(area, from, to), brush = Brush](QPainter &painter) {
        painter.setBrush(toQBrush(brush));
        painter.drawPie(area, sweep.start, sweep.span);
    });
}

void Canvas::FloodFill(QPoint start, TColor color, TFillStyle style)
{
    // The cast below is unchecked and needs a QImage as the device. This call makes a Sheet play
    // into one when it prints.
    needPixels();
    paint([=, brush = Brush](QPainter &painter) {
        const auto &image = *static_cast<const QImage *>(painter.device());
        // All runs are found before the first is filled, since filling changes the pixels that the
        // search reads.
        const auto runs =
            floodedRuns(image, painter.combinedTransform().map(start), toQColor(color).rgb(), style);
        painter.save();
        // The runs are in device pixels, so window, viewport and scale must not apply to them.
        painter.resetTransform();
        for (const QRect &run : runs)
            painter.fillRect(run, toQBrush(brush));
        painter.restore();
    });
}

void Canvas::StretchDraw(const QRect &target, const QImage &picture)
{
    paint([target, picture](QPainter &painter) {
        // Asked when it runs, as one recorded page can go to the preview and to a PDF.
        const bool inPdf = painter.paintEngine()->type() == QPaintEngine::Pdf;
        unsmoothed(painter,
                   [&] { painter.drawImage(target, inPdf ? sharpened(picture, target.size()) : picture); });
    });
}

} // namespace printing
