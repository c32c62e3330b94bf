#pragma once

#include "datamgmt/chart/view/plotlibrary.h"
#include "datamgmt/core/content/chartcontent.h"

namespace datamgmt {

// The chart's title, a single line above the plot, and its foot, which may have several.
class Headings : public QCPLayerable
{
public:
    Headings(QCustomPlot *canvas, const TChartSettings &settings)
        : QCPLayerable(canvas, "axes"), m_settings(settings)
    {}

    int titleHeight() const { return heightOf(m_settings.Title, m_settings.TitleFont); }
    int footHeight() const { return heightOf(m_settings.Foot, m_settings.FootFont); }

protected:
    void applyDefaultAntialiasingHint(QCPPainter *painter) const override { painter->setAntialiasing(true); }
    void draw(QCPPainter *painter) override
    {
        const QRect all = parentPlot()->viewport().adjusted(gap, gap, -gap, -gap);
        painter->setFont(chartFont(m_settings.TitleFont));
        painter->setPen(printing::toQColor(m_settings.TitleFont.Color));
        painter->drawText(all, Qt::AlignHCenter | Qt::AlignTop | Qt::TextSingleLine, m_settings.Title);
        painter->setFont(chartFont(m_settings.FootFont));
        painter->setPen(printing::toQColor(m_settings.FootFont.Color));
        painter->drawText(all, Qt::AlignHCenter | Qt::AlignBottom, m_settings.Foot);
    }

private:
    static constexpr int gap = 4;

    static int heightOf(const QString &text, const TFont &font)
    {
        const QFontMetrics metrics(chartFont(font));
        return text.isEmpty() ? 0 : metrics.size(0, text).height() + gap;
    }

    const TChartSettings &m_settings;
};

} // namespace datamgmt
