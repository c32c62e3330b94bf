/*
 * Rebuilds the canvas's texts and lines from the annotations and lines of the content.
 */
#include "datamgmt/chart/view/chartview.h"
#include "datamgmt/chart/view/plotlibrary.h"

namespace datamgmt {

void ChartView::updateItems()
{
    // This removes every item on the canvas, whoever made it.
    m_canvas->clearItems();
    for (const TAnnotation &annotation : m_content.annotations) {
        auto *item = new QCPItemText(m_canvas);
        // A number beyond AddRightAxis counts as that axis, which keeps the index within m_axes.
        item->position->setAxes(m_axes[XAxis], m_axes[std::min<int>(annotation.Axis, AddRightAxis)]);
        item->position->setCoords(annotation.XPos, annotation.YPos);
        item->setPositionAlignment(Qt::AlignLeft | Qt::AlignTop);
        item->setText(annotation.Text);
        item->setBrush(Qt::white);
    }
    for (const TLine &line : m_content.lines) {
        auto *item = new QCPItemLine(m_canvas);
        for (QCPItemPosition *end : {item->start, item->end})
            end->setAxes(m_axes[XAxis], m_axes[std::min<int>(line.Axis, AddRightAxis)]);
        item->start->setCoords(line.XPosStart, line.YPosStart);
        item->end->setCoords(line.XPosEnd, line.YPosEnd);
        // The tail is at `start`, so the arrow points to where the line begins.
        if (line.Arrow)
            item->setTail(QCPLineEnding::esSpikeArrow);
    }
}

} // namespace datamgmt
