#include "datamgmt/chart/view/chartview.h"
#include "datamgmt/chart/view/plotlibrary.h"
#include "platform/numbers.h"

namespace datamgmt {

void ChartView::followMouse()
{
    m_canvas->setInteraction(QCP::iRangeZoom);
    m_canvas->setSelectionRectMode(QCP::srmZoom);
    connect(m_canvas->selectionRect(), &QCPSelectionRect::accepted, this, [this] {
        m_isZoomed = true;
        Q_EMIT zoomed();
    });
    connect(m_canvas, &QCustomPlot::mouseDoubleClick, this, &ChartView::undoZoom);
    connect(m_canvas, &QCustomPlot::mouseMove, this,
            [this](const QMouseEvent *event) { showReadOut(event->position()); });
}

void ChartView::showReadOut(QPointF position)
{
    const bool isInside = m_canvas->axisRect()->rect().contains(position.toPoint(), true);
    const auto valueAt = [&](int number) {
        constexpr int digits = 6;
        const double pixel = number == XAxis ? position.x() : position.y();
        return platform::formatGeneral(isInside ? m_axes[number]->pixelToCoord(pixel) : 0, digits);
    };
    Q_EMIT pointerMoved(QString("X: %1; Y left: %2; Y right: %3; Add Y left: %4; Add Y right: %5")
                            .arg(valueAt(XAxis), valueAt(LeftAxis), valueAt(RightAxis), valueAt(AddLeftAxis),
                                 valueAt(AddRightAxis)));
}

bool ChartView::isBusy() const
{
    return m_canvas->selectionRect()->isActive();
}

} // namespace datamgmt
