#include "datamgmt/chart/view/legend.h"

namespace datamgmt {
namespace {

constexpr int border = 4, iconWidth = 24, gap = 5;

} // namespace

QSize Legend::layOut(const TChartSettings &settings, QSize room)
{
    m_font = chartFont(settings.LegendFont);
    m_color = printing::toQColor(settings.LegendFont.Color);
    const QFontMetrics metrics(m_font);
    int widest = 0;
    for (const SeriesItem *entry : m_entries)
        widest = std::max(widest, metrics.horizontalAdvance(entry->name()));
    const QSize inside = room - QSize(2 * border, 2 * border);
    m_cell = {std::min(iconWidth + 2 * gap + widest, inside.width()), metrics.height() + 1};

    const bool isBeside = settings.LegendAlign != 1 && settings.LegendAlign != 3;
    const size_t count = m_entries.size();
    const auto fitting = [](int size, int cell) { return size_t(std::max(size / std::max(cell, 1), 1)); };
    m_columns =
        isBeside ? 1
                 : std::clamp<size_t>(fitting(inside.width(), m_cell.width()), 1, std::max<size_t>(count, 1));
    size_t rows = std::min((count + m_columns - 1) / m_columns, fitting(inside.height(), m_cell.height()));
    if (!isBeside)
        rows = std::min(rows, size_t(std::max(settings.MaxRows, 1)));
    m_shown = settings.LegendON ? std::min(count, rows * m_columns) : 0;
    const QSize size(int(m_columns) * m_cell.width() + 2 * border, int(rows) * m_cell.height() + 2 * border);
    m_rect.setSize(m_shown > 0 ? size : QSize(0, 0));
    return m_rect.size();
}

QRect Legend::cellOf(size_t entry) const
{
    const QPoint place(int(entry % m_columns) * m_cell.width(), int(entry / m_columns) * m_cell.height());
    return {m_rect.topLeft() + QPoint(border, border) + place, m_cell};
}

const SeriesItem *Legend::entryAt(QPointF position) const
{
    for (size_t i = 0; i < m_shown; ++i) {
        if (cellOf(i).contains(position.toPoint()))
            return m_entries[i];
    }
    return nullptr;
}

void Legend::draw(QCPPainter *painter)
{
    if (m_shown == 0)
        return;
    painter->setPen(QPen(Qt::black, 1));
    painter->setBrush(Qt::white);
    painter->drawRect(m_rect.adjusted(0, 0, -1, -1));
    painter->setFont(m_font);
    const QFontMetrics metrics(m_font);
    for (size_t i = 0; i < m_shown; ++i) {
        const QRect cell = cellOf(i);
        painter->setBrush(Qt::NoBrush);
        m_entries[i]->drawIcon(painter,
                               {QPointF(cell.left() + gap, cell.top()), QSizeF(iconWidth, cell.height())});
        painter->setPen(m_color);
        const QRect text = cell.adjusted(iconWidth + 2 * gap, 0, 0, 0);
        painter->drawText(text, Qt::AlignVCenter | Qt::TextSingleLine,
                          metrics.elidedText(m_entries[i]->name(), Qt::ElideMiddle, text.width() + 1));
    }
}

} // namespace datamgmt
