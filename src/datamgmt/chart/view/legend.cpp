/*
 * Arranges the entries of the legend in a grid, places it, draws it and finds the entry under the
 * pointer. layOut has to run first: through arrange it sets the cell size, the columns, the number
 * of shown entries and the rectangle, which drawing and finding rely on. It returns the margins
 * that the plot must leave free.
 */
#include "datamgmt/chart/view/legend.h"

namespace datamgmt {
namespace {

constexpr int border = 4, iconWidth = 24, gap = 5;

// The settings store these as numbers, so their order must stay. A number beyond Top counts as
// Right.
enum Align { Right, Bottom, Left, Top };

Align alignOf(const TChartSettings &settings)
{
    return settings.LegendAlign > Top ? Right : Align(settings.LegendAlign);
}

bool isBeside(Align align)
{
    return align == Right || align == Left;
}

} // namespace

QMargins Legend::layOut(TChartSettings &settings, const QRect &room)
{
    constexpr int around = 8;
    const Align align = alignOf(settings);
    // Beside the plot the legend gets half of the width at most.
    arrange(settings, isBeside(align) ? QSize(room.width() / 2, room.height()) : room.size());
    if (m_rect.isEmpty())
        return {};

    const QRect chart = parentPlot()->viewport();
    QPoint place(settings.LegendCusLeftPos, settings.LegendCusTopPos);
    if (!settings.LegendUseCusPos) {
        const QSize left = room.size() - m_rect.size();
        const int x = align == Left ? 0 : align == Right ? left.width() : left.width() / 2;
        // LegendPos is a percentage of the whole chart, while y counts from the top of `room`: 50
        // in a chart of 600 with `room` starting at 30 gives 270.
        const int y = align == Top      ? 0
                      : align == Bottom ? left.height()
                                        : chart.height() * settings.LegendPos / 100 - room.top();
        place = room.topLeft() + QPoint(x, std::clamp(y, 0, std::max(left.height(), 0)));
    }
    // Always within reach of the mouse.
    const QSize farthest = (chart.size() - m_rect.size()).expandedTo({0, 0});
    place = {std::clamp(place.x(), 0, farthest.width()), std::clamp(place.y(), 0, farthest.height())};
    m_rect.moveTopLeft(place);
    // At a place of the user's own it lies over the chart and takes no margin. Otherwise its place
    // is noted, and a later switch to his own places starts from there.
    if (settings.LegendUseCusPos)
        return {};
    settings.LegendCusLeftPos = place.x();
    settings.LegendCusTopPos = place.y();
    return {align == Left ? m_rect.width() + around : 0, align == Top ? m_rect.height() + around : 0,
            align == Right ? m_rect.width() + around : 0, align == Bottom ? m_rect.height() + around : 0};
}

void Legend::arrange(const TChartSettings &settings, QSize room)
{
    m_font = chartFont(settings.LegendFont);
    m_color = printing::toQColor(settings.LegendFont.Color);
    const QFontMetrics metrics(m_font);
    int widest = 0;
    for (const SeriesItem *entry : m_entries)
        widest = std::max(widest, metrics.horizontalAdvance(entry->name()));
    // Longer names are shortened by draw.
    widest = std::min(widest, parentPlot()->viewport().width() / 3);
    const QSize inside = room - QSize(2 * border, 2 * border);
    m_cell = {std::min(iconWidth + 2 * gap + widest, inside.width()), metrics.height() + 1};

    // At least one, so that the divisions below and in cellOf never meet a zero.
    const auto fitting = [](int size, int cell) { return size_t(std::max(size / std::max(cell, 1), 1)); };
    const size_t count = m_entries.size();
    size_t rows = fitting(inside.height(), m_cell.height());
    const size_t mostColumns = fitting(inside.width(), m_cell.width());
    // Beside the plot, rows fill first: 25 entries with room for 10 rows need 3 columns, and then
    // 9 rows. Above or below, columns fill first: 7 entries with room for 4 columns take 2 rows,
    // if MaxRows allows.
    if (isBeside(alignOf(settings))) {
        m_columns = std::clamp<size_t>((count + rows - 1) / rows, 1, mostColumns);
    } else {
        m_columns = std::min(mostColumns, std::max<size_t>(count, 1));
        rows = std::min(rows, size_t(std::max(settings.MaxRows, 1)));
    }
    rows = std::min(rows, (count + m_columns - 1) / m_columns);
    // Entries beyond the grid are left out. With none shown the rectangle is empty, so layOut
    // takes no room and draw does nothing.
    m_shown = settings.LegendON ? std::min(count, rows * m_columns) : 0;
    m_rect.setSize(m_shown == 0 ? QSize(0, 0)
                                : QSize(int(m_columns) * m_cell.width() + 2 * border,
                                        int(rows) * m_cell.height() + 2 * border));
}

// Row by row: with 4 columns, entry 5 stands in the second column of the second row.
QRect Legend::cellOf(size_t entry) const
{
    const QPoint place(int(entry % m_columns) * m_cell.width(), int(entry / m_columns) * m_cell.height());
    return {m_rect.topLeft() + QPoint(border, border) + place, m_cell};
}

// Null on the border, in an empty cell or outside the legend.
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
    // The pen draws one pixel beyond the right and bottom of a rectangle, so this keeps the frame
    // within m_rect.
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
        // Shortened in the middle, so that the beginning and the end of a name stay readable.
        painter->drawText(text, Qt::AlignVCenter | Qt::TextSingleLine,
                          metrics.elidedText(m_entries[i]->name(), Qt::ElideMiddle, text.width() + 1));
    }
}

} // namespace datamgmt
