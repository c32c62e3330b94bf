#pragma once

#include "datamgmt/chart/view/seriesitem.h"
#include "datamgmt/core/content/chartcontent.h"

namespace datamgmt {

// The names of the curves, beside the plot or where the user dragged them.
class Legend : public QCPLayerable
{
public:
    explicit Legend(QCustomPlot *canvas) : QCPLayerable(canvas, "legend") {}

    void setEntries(std::vector<const SeriesItem *> entries) { m_entries = std::move(entries); }
    // Finds its place in the part of the chart that the headings leave, and notes it in the settings. Entries
    // for which there is no room are left out. What it takes from the plot, on each side.
    QMargins layOut(TChartSettings &settings, const QRect &room);

    QRect rect() const { return m_rect; } // empty while there is nothing to show
    const SeriesItem *entryAt(QPointF position) const;

protected:
    void applyDefaultAntialiasingHint(QCPPainter *painter) const override { painter->setAntialiasing(false); }
    void draw(QCPPainter *painter) override;

private:
    void arrange(const TChartSettings &settings, QSize room);
    QRect cellOf(size_t entry) const;

    std::vector<const SeriesItem *> m_entries;
    QFont m_font;
    QColor m_color;
    QRect m_rect;
    QSize m_cell;
    size_t m_columns = 1, m_shown = 0;
};

} // namespace datamgmt
