/*
 * Scrolls a column of equally sized pages and paints those in sight, asking the renderer for a
 * picture when none is kept. The scroll bars hold the position: showPage and stepPages move the
 * vertical one, and currentPage, placeOf and paintEvent work everything out from it. A new page
 * size drops the kept pictures and resets the scroll ranges, while a resized window resets just
 * the ranges.
 */
#include "printing/windows/pagepane.h"

#include <QPainter>
#include <QScrollBar>

namespace printing {
namespace {

constexpr int gap = 5;
constexpr int aboveFirstPage = 10;
constexpr int besidePage = 30;
constexpr int line = 20;

} // namespace

PagePane::PagePane(int pageCount, Renderer render) : m_pageCount(pageCount), m_render(std::move(render))
{
    setFrameShape(NoFrame);
    verticalScrollBar()->setSingleStep(line);
    horizontalScrollBar()->setSingleStep(line);
}

int PagePane::pitch() const
{
    return m_pageSize.height() + gap;
}

void PagePane::setPageSize(QSize size)
{
    m_pageSize = size;
    m_pictures.clear();
    setRanges();
    viewport()->update();
}

void PagePane::setRanges()
{
    const QSize room = viewport()->size();
    verticalScrollBar()->setRange(0,
                                  std::max(m_pageCount * pitch() + aboveFirstPage + gap - room.height(), 0));
    verticalScrollBar()->setPageStep(room.height());
    horizontalScrollBar()->setRange(0, std::max(m_pageSize.width() + besidePage - room.width(), 0));
    horizontalScrollBar()->setPageStep(room.width());
}

int PagePane::currentPage() const
{
    const int position = verticalScrollBar()->value();
    // The last page may be too short to reach the top of the window, so the end of the range
    // counts as the last page. Position 0 is excepted, or a document that fits whole would report
    // its last page instead of page 1. With a pitch of 805, position 1610 gives page 3.
    return position > 0 && position == verticalScrollBar()->maximum() ? m_pageCount : position / pitch() + 1;
}

void PagePane::showPage(int page)
{
    verticalScrollBar()->setValue((page - 1) * pitch());
}

void PagePane::stepPages(int pages)
{
    verticalScrollBar()->setValue(verticalScrollBar()->value() + pages * pitch());
}

QRect PagePane::placeOf(int page) const
{
    const int spare = viewport()->width() - m_pageSize.width();
    return {QPoint((spare > 0 ? spare / 2 : gap) - horizontalScrollBar()->value(),
                   aboveFirstPage + (page - 1) * pitch() - verticalScrollBar()->value()),
            m_pageSize};
}

void PagePane::paintEvent(QPaintEvent *)
{
    const int top = verticalScrollBar()->value() - aboveFirstPage;
    // With a pitch of 805, a window 600 high and the bar at 700, top is 690, so pages 1 and 2 are
    // painted.
    const int first = std::max(top, 0) / pitch() + 1;
    const int last = std::min((top + viewport()->height()) / pitch() + 1, m_pageCount);
    constexpr int keptAround = 2;
    std::erase_if(m_pictures, [&](const auto &kept) {
        return kept.first < first - keptAround || kept.first > last + keptAround;
    });

    QPainter painter(viewport());
    painter.fillRect(viewport()->rect(), Qt::darkGray);
    for (int page = first; page <= last; ++page) {
        // Pictures are rendered in device pixels and drawn into a rectangle in logical ones, which
        // keeps them sharp on scaled screens. An empty picture is kept too, so a page that failed
        // isn't rendered again at the next repaint.
        if (!m_pictures.contains(page))
            m_pictures[page] = m_render(page, m_pageSize * devicePixelRatio());
        painter.drawImage(placeOf(page), m_pictures[page]);
    }
}

void PagePane::resizeEvent(QResizeEvent *)
{
    setRanges();
}

} // namespace printing
