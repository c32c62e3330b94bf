/*
 * Measures and draws the title and the foot of the chart. The layout asks for both heights and
 * keeps that room free, and draw then writes the texts along the edges of the canvas.
 */
#pragma once

#include "datamgmt/chart/view/plotlibrary.h"
#include "datamgmt/core/content/chartcontent.h"

namespace datamgmt {

// The chart's title above the plot, and its foot. Either may have several lines, but the title of a time
// chart is a single one.
class Headings : public QCPLayerable
{
public:
    Headings(QCustomPlot *canvas, const TChartSettings &settings, bool hasTitleLine)
        : QCPLayerable(canvas, "axes"),
          m_settings(settings),
          m_titleFlags(hasTitleLine ? Qt::TextSingleLine : 0)
    {}

    // Measured with the same flags as it is drawn with, or the room wouldn't fit the text.
    int titleHeight() const { return heightOf(m_settings.Title, m_settings.TitleFont, m_titleFlags); }
    int footHeight() const { return heightOf(m_settings.Foot, m_settings.FootFont); }

protected:
    void applyDefaultAntialiasingHint(QCPPainter *painter) const override { painter->setAntialiasing(true); }
    void draw(QCPPainter *painter) override
    {
        const QRect all = parentPlot()->viewport().adjusted(gap, gap, -gap, -gap);
        painter->setFont(chartFont(m_settings.TitleFont));
        painter->setPen(printing::toQColor(m_settings.TitleFont.Color));
        painter->drawText(all, Qt::AlignHCenter | Qt::AlignTop | m_titleFlags, m_settings.Title);
        painter->setFont(chartFont(m_settings.FootFont));
        painter->setPen(printing::toQColor(m_settings.FootFont.Color));
        painter->drawText(all, Qt::AlignHCenter | Qt::AlignBottom, m_settings.Foot);
    }

private:
    static constexpr int gap = 4;

    static int heightOf(const QString &text, const TFont &font, int flags = 0)
    {
        const QFontMetrics metrics(chartFont(font));
        // An empty text takes no room, not even the gap; one 16 pixels high takes 20.
        return text.isEmpty() ? 0 : metrics.size(flags, text).height() + gap;
    }

    // A reference, so new texts and fonts show at the next replot. The settings must outlive this
    // object.
    const TChartSettings &m_settings;
    const int m_titleFlags;
};

} // namespace datamgmt
