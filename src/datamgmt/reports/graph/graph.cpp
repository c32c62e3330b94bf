/*
 * Draws a graph with axes, level lines, curves and legend on a printed page. Values go through
 * acrossOf() and downOf() into millimetres from the plot's top left corner as it is read, and Pen
 * turns these into places on the page, so the drawing methods need not know whether the page is
 * turned. Each public drawing method makes a Pen of its own, which sets up the print object and
 * restores it at the end. What is drawn later covers what is there, so the frame with its grid
 * comes before the curves and the legend.
 */
#include "datamgmt/reports/graph/graph.h"

#include "datamgmt/reports/graph/clipping.h"
#include "datamgmt/reports/paper/fitting.h"
#include "datamgmt/reports/paper/markup.h"
#include "platform/texts/numbers.h"

namespace datamgmt {

using namespace printing;

namespace {

// Millimetres.
constexpr double tick = 2, smallTick = 1.5, gap = 1;
// From the plot to the top of the X labels, to the right end of the labels on its left, and from a
// right axis to the right end of its labels.
constexpr double belowForLabels = 3, leftForLabels = 4, besideForLabels = 12;

// Of so many labels one is written, so that none touches the next.
int labelStep(double apart, double length)
{
    // Tries 1, 2, 5, 10, 20 and so on. Ticks 4 mm apart with labels of 11 mm give 5, as 8 mm are
    // too few and 20 mm are enough. A distance that is zero, negative or not a number would never
    // reach the length, so it ends the search at once.
    for (int power = 1;; power *= 10) {
        for (const int factor : {1, 2, 5}) {
            if (apart * factor * power >= length || !(apart > 0))
                return factor * power;
        }
    }
}

bool hasLabel(double value, const GraphAxis &axis, int step)
{
    // Counts ticks from zero, not from the start of the axis, so that zero keeps its label. With a
    // div of 0.5 and a step of 2, 1.5 is tick 3 and goes without, while 2.0 is tick 4. Rounding is
    // needed because 0.3 / 0.1 comes out just below 3.
    return std::llround(value / axis.div) % step == 0;
}

} // namespace

GraphLayout layoutInInches(const QRectF &plot, double leftForTitle)
{
    constexpr double millimetres = 25.4;
    // A plot 2 inches wide becomes 50.8 mm. The font sizes are points and need no conversion.
    return {.plot = QRectF(plot.topLeft() * millimetres, plot.size() * millimetres),
            .titleSize = 8,
            .labelSize = 8,
            .clipsCurves = true,
            .belowForTitle = 7,
            .leftForTitle = leftForTitle};
}

// Draws in millimetres from the plot's top left corner as it is read, and leaves the print object as it was.
class ReportGraph::Pen
{
public:
    // The initializers note the old state before the body changes anything, and Prn is declared
    // first because the others read from it. The layout is held by reference, so a Pen must not
    // outlive its graph.
    explicit Pen(const ReportGraph &graph)
        : Prn(graph.m_Prn),
          m_layout(graph.m_layout),
          m_measure(Prn.Measurement()),
          m_angle(Prn.GetFontAngle()),
          m_penColor(Prn.GetPenColor()),
          m_brushColor(Prn.GetBrushColor()),
          m_penWidth(Prn.GetLineWidth())
    {
        Prn.SaveCurrentFont();
        Prn.SetMeasure(mtMM);
        Prn.SetPenColor(clBlack);
        setFont(m_layout.labelSize);
    }
    ~Pen()
    {
        Prn.SetMeasure(m_measure);
        Prn.SetFontAngle(m_angle);
        Prn.SetPenColor(m_penColor);
        Prn.SetBrushColor(m_brushColor);
        Prn.SetLineWidth(m_penWidth);
        Prn.RestoreCurrentFont();
    }
    Q_DISABLE_COPY_MOVE(Pen)

    void setFont(int size, bool isBold = false, TColor color = clBlack) const
    {
        Prn.SetFontInfo({m_layout.font, size, TFontStyles(isBold ? fsBold : 0), color});
    }

    QPointF onPage(double across, double down) const
    {
        const QRectF &plot = m_layout.plot;
        // On a turned page `across` runs up from the bottom edge and `down` runs to the right. For
        // a plot from (20, 30) to (120, 180), 10 across and 5 down is the place (25, 170).
        return m_layout.isTurned ? QPointF(plot.left() + down, plot.bottom() - across)
                                 : QPointF(plot.left() + across, plot.top() + down);
    }

    void line(QPointF from, QPointF to, int units, TColor color = clBlack) const
    {
        const QPointF first = onPage(from.x(), from.y()), last = onPage(to.x(), to.y());
        Prn.SetPenColor(color);
        Prn.DrawLine(first.x(), first.y(), last.x(), last.y(), units * m_layout.lineUnit);
    }
    void box(const QRectF &box, int units, bool isFilled) const
    {
        // On a turned page the corners change sides and the height comes out negative;
        // normalized() puts them in order again.
        const QRectF area =
            QRectF(onPage(box.left(), box.top()), onPage(box.right(), box.bottom())).normalized();
        Prn.SetBrushColor(clWhite);
        if (isFilled)
            Prn.FillRect(area.left(), area.top(), area.right(), area.bottom());
        Prn.SetPenColor(clBlack);
        Prn.DrawBox(area.left(), area.top(), area.right(), area.bottom(), units * m_layout.lineUnit);
    }
    // With its top left corner there. `angle` is 0 or 90, which reads upwards.
    void text(double across, double down, const QString &text, int angle = 0) const
    {
        const QPointF place = onPage(across, down);
        Prn.SetFontAngle(angle + (m_layout.isTurned ? 90 : 0));
        WriteMarkup(Prn, place.x(), place.y(), text);
    }

    TMWPrintObject &Prn;

private:
    const GraphLayout &m_layout;
    const MeasureType m_measure;
    const int m_angle;
    const TColor m_penColor, m_brushColor;
    const int m_penWidth;
};

ReportGraph::ReportGraph(TMWPrintObject &Prn, GraphLayout layout, GraphAxis x, std::vector<GraphAxis> y)
    : m_Prn(Prn), m_layout(std::move(layout)), m_x(std::move(x)), m_y(std::move(y))
{}

double ReportGraph::width() const
{
    return m_layout.isTurned ? m_layout.plot.height() : m_layout.plot.width();
}

double ReportGraph::height() const
{
    return m_layout.isTurned ? m_layout.plot.width() : m_layout.plot.height();
}

double ReportGraph::acrossOf(double x) const
{
    // Not limited to the plot: a value beyond the axis gives a negative place or one past the
    // width.
    return (x - m_x.min) / (m_x.max - m_x.min) * width();
}

double ReportGraph::downOf(double y, size_t axis) const
{
    const GraphAxis &scale = m_y.at(axis);
    // The axis maximum lies at 0, as places count downwards: on an axis from 0 to 4 over 100 mm,
    // the value 1 lies 75 mm down. An axis number without an axis throws.
    return (scale.max - y) / (scale.max - scale.min) * height();
}

void ReportGraph::drawFrame() const
{
    const Pen pen(*this);
    drawXAxis(pen);
    for (size_t axis = 0; axis < m_y.size(); ++axis)
        drawYAxis(pen, axis);
    // Comes last so that the frame lies over the ends of grid lines and ticks.
    pen.box({0, 0, width(), height()}, 3, false);
}

void ReportGraph::drawXAxis(const Pen &pen) const
{
    const std::vector<double> ticks = m_x.majorTicks();
    double longest = 0;
    for (double x : ticks)
        longest = std::max(longest, m_Prn.GetWidthOfText(m_x.label(x)));
    // The widest label decides for all, with a gap of 1 mm on either side of it. It is measured in
    // the label font, which the Pen has set.
    const int step = labelStep(m_x.div / (m_x.max - m_x.min) * width(), longest + 2 * gap);
    for (double x : ticks) {
        if (!hasLabel(x, m_x, step))
            continue;
        const double across = acrossOf(x);
        pen.line({across, height()}, {across, 0}, 1, clSilver);
        pen.line({across, height()}, {across, height() - tick}, 3);
        const QString label = m_x.label(x);
        pen.text(across - m_Prn.GetWidthOfText(label) / 2, height() + belowForLabels, label);
    }
    // If some major ticks go without a label, they are drawn as the small ticks, and the minor
    // ones, which would be closer still, are left out.
    for (double x : step == 1 ? m_x.minorTicks() : ticks)
        pen.line({acrossOf(x), height()}, {acrossOf(x), height() - smallTick}, 3);

    // The font must be set before the title is measured for centring. Afterwards the label font
    // has to return, because drawYAxis() measures with the same Pen.
    pen.setFont(m_layout.titleSize, m_layout.hasBoldTitles, m_x.titleColor);
    pen.text((width() - markupWidth(m_Prn, m_x.title)) / 2, height() + m_layout.belowForTitle, m_x.title);
    pen.setFont(m_layout.labelSize);
}

void ReportGraph::drawYAxis(const Pen &pen, size_t axis) const
{
    const GraphAxis &scale = m_y[axis];
    const bool isLeft = axis == 0;
    // The first axis stands at the left edge; the others take their distance from rightAxes, which
    // needs an entry for each or at() throws. At distance 0 the axis falls on the frame and needs
    // no line of its own.
    const double at = isLeft ? 0 : width() + m_layout.rightAxes.at(axis - 1);
    const double inwards = isLeft ? 1 : -1;
    if (at > width())
        pen.line({at, height()}, {at, 0}, 3);

    const std::vector<double> ticks = scale.majorTicks();
    const int step = labelStep(scale.div / (scale.max - scale.min) * height(), m_Prn.GetLineHeight());
    for (double y : ticks) {
        if (!hasLabel(y, scale, step))
            continue;
        const double down = downOf(y, axis);
        if (isLeft)
            pen.line({0, down}, {width(), down}, 1, clSilver);
        pen.line({at, down}, {at + inwards * tick, down}, 3);
        // With the default layout this leaves 20 - 4 - 2 = 14 mm on the left and 12 - 1 = 11 mm on
        // the right.
        const double room = isLeft ? m_layout.leftForTitle - leftForLabels - 2 * gap : besideForLabels - gap;
        // Must live until the text is written, as its font size ends with it. The line height
        // below is that of the reduced font, which keeps the label centred on its tick.
        const FittedText label(m_Prn, scale.label(y), room);
        const double end = isLeft ? -leftForLabels : at + besideForLabels;
        pen.text(end - label.width(), down - m_Prn.GetLineHeight() / 2, label.text());
    }
    for (double y : step == 1 ? scale.minorTicks() : ticks)
        pen.line({at, downOf(y, axis)}, {at + inwards * smallTick, downOf(y, axis)}, 3);

    pen.setFont(m_layout.titleSize, m_layout.hasBoldTitles, scale.titleColor);
    // The title reads upwards, so it starts at its lower end: one of 40 mm beside a plot of 100 mm
    // starts 70 mm down and ends at 30.
    pen.text(isLeft ? -m_layout.leftForTitle : at + m_layout.besideForTitle,
             (height() + markupWidth(m_Prn, scale.title)) / 2, scale.title, 90);
    pen.setFont(m_layout.labelSize);
}

void ReportGraph::drawLevel(double y, const QString &label) const
{
    // A level outside the first Y axis is left out, not moved to the edge.
    if (y < m_y.at(0).min || y > m_y[0].max)
        return;
    const Pen pen(*this);
    const double down = downOf(y, 0);
    pen.line({0, down}, {width(), down}, 4);
    if (label.isEmpty())
        return;
    constexpr int labelSize = 14;
    constexpr double toEdge = 3, padding = 2;
    m_Prn.SetFontInfo({"Arial", labelSize, fsBold, clBlack});
    const QString text = platform::shownNumber(label, y);
    const double length = m_Prn.GetWidthOfText(text), line = m_Prn.GetLineHeight();
    // Puts the right edge of the box 3 mm inside the plot. The filled box is drawn after the line
    // and interrupts it behind the number.
    const double left = width() - toEdge - 2 * padding - length;
    pen.box({left, down - line / 2, length + 2 * padding, line}, 0, true);
    pen.text(left + padding, down - line / 2, text);
}

void ReportGraph::drawCurves(const std::vector<GraphCurve> &curves) const
{
    const Pen pen(*this);
    constexpr double column = 0.1; // mm: narrower than any line
    // The same 0.1 mm in units of X, since thinning comes before the conversion: 0.002 for an axis
    // from 0 to 3 over 150 mm.
    const double columnOfX = (m_x.max - m_x.min) * column / width();
    const QRectF plot(0, 0, width(), height());
    const auto draw = [&](const std::vector<QPointF> &line) {
        Values places;
        for (const QPointF &point : line) {
            // Without clipping, this is what puts points beyond an axis on the plot's edge.
            const QPointF place = pen.onPage(std::clamp(point.x(), 0.0, plot.width()),
                                             std::clamp(point.y(), 0.0, plot.height()));
            // PolyLine takes one flat list, X and Y in turn.
            places.insert(places.end(), {place.x(), place.y()});
        }
        if (!places.empty())
            m_Prn.PolyLine(places);
    };
    for (const GraphCurve &curve : curves) {
        std::vector<QPointF> line = thinned(curve.points.points(), columnOfX);
        for (QPointF &point : line)
            point = {acrossOf(point.x()), downOf(point.y(), curve.axis)};
        m_Prn.SetPenColor(curve.color);
        m_Prn.SetLineWidth(curve.width);
        if (m_layout.clipsCurves)
            std::ranges::for_each(partsWithin(plot, line), draw);
        else
            draw(line);
    }
}

void ReportGraph::drawLegend(const std::vector<GraphCurve> &curves, Corner corner) const
{
    if (curves.empty())
        return;
    const Pen pen(*this);
    constexpr double toEdge = 5, sample = 8, padding = 1;
    pen.setFont(m_layout.legendSize);
    const double line = m_Prn.GetLineHeight(), mostWidth = width() / 2;
    double longest = 0;
    for (const GraphCurve &curve : curves)
        longest = std::max(longest, std::min(markupWidth(m_Prn, curve.legend), mostWidth));
    // Across: padding, sample, padding, text, padding, so 30 mm of text make a box of 41 mm. Down:
    // a line for each curve and half the padding above and below. The box starts at the top left
    // and is moved for the other corners.
    QRectF box(toEdge, toEdge, longest + sample + 3 * padding, double(curves.size()) * line + padding);
    if (corner == TopRight || corner == BottomRight)
        box.moveRight(width() - toEdge);
    if (corner == BottomLeft || corner == BottomRight)
        box.moveBottom(height() - toEdge);
    pen.box(box, 2, true);
    double down = box.top() + padding / 2;
    for (const GraphCurve &curve : curves) {
        pen.line({box.left() + padding, down + line / 2}, {box.left() + padding + sample, down + line / 2}, 2,
                 curve.color);
        const FittedText legend(m_Prn, curve.legend, mostWidth);
        // A long legend may have got a smaller font. The rows keep the height measured before, and
        // the text is centred within its row.
        pen.text(box.left() + 2 * padding + sample, down + (line - m_Prn.GetLineHeight()) / 2, legend.text());
        down += line;
    }
}

} // namespace datamgmt
