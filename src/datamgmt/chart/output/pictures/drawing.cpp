/*
 * Lets ordinary QPainter code draw into a Drawing, which knows only lines, areas and texts.
 * drawInto() opens a painter on a Device, whose Engine gets the painter's calls, maps them to page
 * coordinates, cuts them to the current clip and passes them on. The transform, pen and brush are
 * read from the painter's state at each call, while the clip is kept by updateState().
 */
#include "datamgmt/chart/output/pictures/drawing.h"

#include "datamgmt/chart/view/clipping.h"
#include "printing/canvas/canvas.h"

#include <QPaintEngine>
#include <QPainter>
#include <QPainterPath>

namespace datamgmt {
namespace {

class Engine final : public QPaintEngine
{
public:
    // m_clip starts as a copy of m_page, so m_page must stay declared before it.
    Engine(Drawing &drawing, QSizeF size)
        : QPaintEngine(AllFeatures
                       & ~(PatternBrush | PerspectiveTransform | ConicalGradientFill | PorterDuff)),
          m_drawing(drawing),
          m_page({}, size),
          m_clip(m_page)
    {}

    bool begin(QPaintDevice *) override { return true; }
    bool end() override { return true; }
    Type type() const override { return User; }

    void updateState(const QPaintEngineState &state) override
    {
        const DirtyFlags changed = state.state();
        if (changed & (DirtyClipRegion | DirtyClipPath)) {
            // The clip is kept as one upright rectangle in page coordinates, the bounding box of
            // the region or path set.
            const QRectF rect = state.transform().mapRect(changed & DirtyClipPath
                                                              ? state.clipPath().boundingRect()
                                                              : QRectF(state.clipRegion().boundingRect()));
            const Qt::ClipOperation operation = state.clipOperation();
            // A replacing clip is cut to the page, others to the clip so far. On a page of 400 by
            // 300, a new clip from -10 to 90 across becomes 0 to 90.
            m_clip = operation == Qt::NoClip        ? m_page
                     : operation == Qt::ReplaceClip ? rect & m_page
                                                    : rect & m_clip;
        }
        if (changed & DirtyClipEnabled && !state.isClipEnabled())
            m_clip = m_page;
    }

    void drawPolygon(const QPointF *points, int count, PolygonDrawMode mode) override
    {
        QPolygonF border = state->transform().map(QPolygonF(QList<QPointF>(points, points + count)));
        if (mode != PolylineMode) {
            // Repeats the first point so that stroke() also draws the closing edge. A polyline
            // stays open and isn't filled.
            border << border.first();
            fill({border});
        }
        stroke(border);
    }
    void drawPath(const QPainterPath &path) override
    {
        const QList<QPolygonF> borders = path.toSubpathPolygons(state->transform());
        // The subpaths are filled together, so that one inside another can make a hole, but each
        // is stroked on its own.
        fill(borders);
        for (const QPolygonF &border : borders)
            stroke(border);
    }
    void drawTextItem(const QPointF &position, const QTextItem &item) override
    {
        const QTransform &transform = state->transform();
        const QPointF start = transform.map(position);
        // Text is never cut: it goes out whole or not at all.
        if (!m_clip.contains(start) && !m_clip.intersects({start, QSizeF(item.width(), item.ascent())}))
            return;
        QFont font = item.font();
        // This is the length that a vertical unit gets, whatever the rotation. Scaled by 2 and
        // turned by 90 degrees, m21 is -2 and m22 is 0, so a font of 10 pixels gets 20. QFontInfo
        // also knows the pixels of a font set in points.
        const double growth = std::hypot(transform.m21(), transform.m22());
        font.setPixelSize(std::max(1, qRound(QFontInfo(font).pixelSize() * growth)));
        m_drawing.text(start, item.text(), font, state->pen().color(),
                       qRadiansToDegrees(std::atan2(transform.m12(), transform.m11())));
    }
    void drawPixmap(const QRectF &, const QPixmap &, const QRectF &) override {} // a chart has none

private:
    void fill(const QList<QPolygonF> &borders)
    {
        const QBrush brush = state->brush();
        QList<QPolygonF> shown;
        // A border wholly inside the clip passes unchanged; others are cut and may come out empty,
        // which the receiver of the area must bear.
        for (const QPolygonF &border : borders)
            shown << (m_clip.contains(border.boundingRect()) ? border : border.intersected(m_clip));
        if (brush.style() != Qt::NoBrush)
            m_drawing.area(shown, brush.color());
    }

    void stroke(const QPolygonF &line)
    {
        QPen pen = state->pen();
        if (pen.style() == Qt::NoPen || line.isEmpty())
            return;
        // A cosmetic pen keeps its width under scaling. Others grow by the root of the change in
        // area: doubling both directions gives a determinant of 4 and a growth of 2. Pens thinner
        // than 1, also those of width 0, count as 1 before that.
        const double growth = pen.isCosmetic() ? 1 : std::sqrt(std::abs(state->transform().determinant()));
        pen.setWidthF(std::max(pen.widthF(), 1.0) * growth);
        // A line whose points all coincide has no length to draw, so it becomes a square as wide
        // as the pen: at (10, 10) with a width of 3 it reaches from 8.5 to 11.5.
        if (const QRectF box = line.boundingRect(); box.isNull() && m_clip.contains(box.topLeft())) {
            const double half = pen.widthF() / 2;
            return m_drawing.area({box.adjusted(-half, -half, half, half)}, pen.color());
        }
        // Collects the clipped segments as long as each begins where the last one ended. A line
        // that leaves the clip and comes back elsewhere is thus passed on as two, with no stroke
        // along the edge between them.
        QPolygonF shown;
        const auto flush = [&] {
            if (!shown.isEmpty())
                m_drawing.line(std::exchange(shown, {}), pen);
        };
        for (qsizetype i = 1; i < line.size(); ++i) {
            const std::optional<QLineF> part = clipped({line[i - 1], line[i]}, m_clip);
            if (part && !shown.isEmpty() && shown.last() != part->p1())
                flush();
            if (part && shown.isEmpty())
                shown << part->p1();
            if (part)
                shown << part->p2();
        }
        flush();
    }

    Drawing &m_drawing;
    const QRectF m_page;
    QRectF m_clip;
};

class Device final : public QPaintDevice
{
public:
    Device(Drawing &drawing, QSize size) : m_engine(drawing, size), m_size(size) {}

    QPaintEngine *paintEngine() const override { return &m_engine; }

protected:
    // Qt asks here for size and resolution. Logical and physical resolution are both that of the
    // screen, which fonts sized in points depend on. At 96 pixels per inch, for example, a width
    // of 960 would be 254 mm.
    int metric(PaintDeviceMetric metric) const override
    {
        constexpr double millimetresPerInch = 25.4;
        constexpr int colors = 24;
        const auto millimetres = [](int pixels) {
            return qRound(pixels * millimetresPerInch / printing::screenResolution);
        };
        switch (metric) {
        case PdmWidth:
            return m_size.width();
        case PdmHeight:
            return m_size.height();
        case PdmWidthMM:
            return millimetres(m_size.width());
        case PdmHeightMM:
            return millimetres(m_size.height());
        case PdmDepth:
            return colors;
        case PdmDpiX:
        case PdmDpiY:
        case PdmPhysicalDpiX:
        case PdmPhysicalDpiY:
            return printing::screenResolution;
        case PdmNumColors:
            return 1 << colors;
        default:
            return QPaintDevice::metric(metric);
        }
    }

private:
    // Mutable because paintEngine() is const but must return a pointer through which the painter
    // changes the engine.
    mutable Engine m_engine;
    const QSize m_size;
};

} // namespace

void drawInto(Drawing &drawing, const DrawPage &draw, QSize size)
{
    // The device is declared before the painter so that it outlives it; the painter ends when this
    // function returns, and the drawing is complete then.
    Device device(drawing, size);
    QPainter painter(&device);
    draw(painter, size);
}

} // namespace datamgmt
