#pragma once

#include "datamgmt/chart/view/plotlibrary.h"
#include "datamgmt/core/content/plot.h"

namespace datamgmt {

// One series, drawn with no more points than the picture has room for.
class SeriesItem : public QCPAbstractPlottable
{
public:
    SeriesItem(QCPAxis *x, QCPAxis *y, Series series);

    void setLook(const SeriesLook &look);
    const Series &series() const { return m_series; }

    QCPRange getKeyRange(bool &found, QCP::SignDomain domain = QCP::sdBoth) const override;
    QCPRange getValueRange(bool &found, QCP::SignDomain domain = QCP::sdBoth,
                           const QCPRange &keys = QCPRange()) const override;
    // `details` becomes the index of the nearest point.
    double selectTest(const QPointF &position, bool onlySelectable,
                      QVariant *details = nullptr) const override;

protected:
    void draw(QCPPainter *painter) override;
    void drawLegendIcon(QCPPainter *painter, const QRectF &rect) const override;

private:
    std::vector<QPolygonF> visibleLines() const;
    void drawMarks(QCPPainter *painter) const;

    Series m_series;
    SeriesLook m_look;
};

} // namespace datamgmt
