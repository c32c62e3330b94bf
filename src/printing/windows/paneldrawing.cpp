/*
 * Measures panel text and paints the parts of a panel: the ground, its raised or lowered edges and
 * a bar with a colour gradient. drawPanel goes from the outside inwards and returns the rectangle
 * that is left, in which the caller places its own content. The functions keep no state, so the
 * same style and area give the same picture.
 */
#include "printing/windows/paneldrawing.h"

#include "platform/texts/numbers.h"
#include "printing/canvas/typeface.h"

#include <QPainter>
#include <qdrawutil.h>

namespace printing {
namespace {

QSize textSize(const QFont &font, const QString &text)
{
    constexpr int widest = 10000;
    return QFontMetrics(font).boundingRect(0, 0, widest, 0, Qt::AlignHCenter | Qt::TextWordWrap, text).size();
}

} // namespace

int MeasureTextWidth(const QFont &font, const QString &text)
{
    return textSize(font, text).width();
}

int MeasureTextHeight(const QFont &font, const QString &text)
{
    return textSize(font, text).height();
}

int BevelThickness(const PanelStyle &style)
{
    // A bevel lies on two opposite sides: with width 3 and both bevels set this gives 2 * 3 * 2 =
    // 12.
    return 2 * style.BevelWidth * ((style.BevelInner != bvNone) + (style.BevelOuter != bvNone));
}

QFont barFont(const PanelStyle &style)
{
    return toQFont({style.LetterFont.Name, 8, style.LetterFont.Style});
}

QString percentText(double share)
{
    return platform::formatMask(u"##0", share * 100) + " %";
}

QRect drawPanel(QPainter &painter, const QRect &area, const PanelStyle &style)
{
    painter.fillRect(area, toQColor(style.PanelColor));
    QPalette edges;
    edges.setColor(QPalette::Light, Qt::white);
    edges.setColor(QPalette::Dark, Qt::darkGray);
    QRect inside = area;
    for (const TBevelCut bevel : {style.BevelOuter, style.BevelInner}) {
        // Half the remaining room is the limit, so the inside can't turn negative. In an area 4
        // high with bevel width 3, the outer bevel takes 2 and the inner one is skipped.
        const int width = std::min({style.BevelWidth, inside.width() / 2, inside.height() / 2});
        if (bevel == bvNone || width <= 0)
            continue;
        qDrawShadePanel(&painter, inside, edges, bevel == bvLowered, width);
        inside.adjust(width, width, -width, -width);
    }
    return inside;
}

void DrawGradientBar(QPainter &painter, const QRect &bar, int limit, TColor startColor, TColor stopColor)
{
    for (int x = bar.left(); x <= std::min(bar.right(), limit); ++x) {
        // Dividing by the width less one gives the last column a share of exactly 1; in a bar 101
        // wide, column 50 gets 0.5. The lower bound of 1 avoids a division by zero in a bar one
        // pixel wide.
        const double share = double(x - bar.left()) / std::max(bar.width() - 1, 1);
        painter.fillRect(x, bar.top(), 1, bar.height(), toQColor(blend(startColor, stopColor, share)));
    }
}

} // namespace printing
