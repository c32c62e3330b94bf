/*
 * Paints a framed box with header lines and the top left part of a grid straight onto a QPainter.
 * The sizes derive from the width of the page, so the picture keeps its proportions on another
 * page size. drawOnPage works out the room and how many columns and rows fit, while PageCells
 * chooses the font once and draws the single cells with it.
 */
#include "datamgmt/statistics/frame/gridonpage.h"

namespace datamgmt {
namespace {

// Draws the cells of a table, all of one height.
class PageCells
{
public:
    PageCells(QPainter &painter, QSize page) : m_painter(painter)
    {
        // The font is measured at 100 pixels and then scaled so that the ten digits would fit 15
        // times across the page. If they are 556 wide at that size and the page is 4170 wide, the
        // font gets 100 * 4170 / (15 * 556) = 50 pixels.
        constexpr int probe = 100, linesOfDigits = 15;
        const QString digits = "0123456789";
        m_font.setPixelSize(probe);
        const double width = QFontMetricsF(m_font).horizontalAdvance(digits);
        m_font.setPixelSize(std::max(qRound(probe * page.width() / (linesOfDigits * width)), 1));
        lineHeight = qRound(1.2 * QFontMetricsF(m_font).height());
    }

    enum Style { Plain = 0, Bold = 1, Framed = 2, Right = 4, Overflowing = 8 };
    void draw(QRect cell, const QString &text, int style)
    {
        if (style & Framed)
            m_painter.drawRect(cell);
        const int padding = lineHeight / 8;
        const QRect room = cell.adjusted(padding, 0, -padding, 0);
        QFont font = m_font;
        font.setBold(style & Bold);
        // What is cut would be another number.
        const double width = QFontMetricsF(font).horizontalAdvance(text);
        // Shrinks the font in proportion: at 50 pixels, a text 120 wide in a room of 90 is drawn
        // at 37. Qt takes only pixel sizes above 0, hence the lower limit.
        if (!(style & Overflowing) && width > room.width())
            font.setPixelSize(std::max(int(font.pixelSize() * room.width() / width), 1));
        m_painter.setFont(font);
        m_painter.drawText(room,
                           int((style & Right ? Qt::AlignRight : Qt::AlignLeft) | Qt::AlignVCenter
                               | Qt::TextDontClip | Qt::TextSingleLine),
                           text);
    }

    int lineHeight;

private:
    QPainter &m_painter;
    QFont m_font{"Arial"};
};

// Stays 1 % of the page's width inside the target and 5 % inside the page, whichever is further
// in. The result is empty if the target lies wholly in the page's margin.
QRect withoutMargins(QRect target, QSize page)
{
    const int inside = qRound(page.width() * 0.01);
    const int side = qRound(page.width() * 0.05), end = qRound(page.height() * 0.05);
    return target.adjusted(inside, inside, -inside, -inside)
        .intersected(QRect({}, page).adjusted(side, end, -side, -end));
}

} // namespace

void drawOnPage(QPainter &painter, QRect target, QSize page, const std::vector<HeaderText> &header,
                const StatisticsGrid &grid, int titleWidth)
{
    constexpr int mostColumns = 20, columnsOfPage = 20;
    const QRect room = withoutMargins(target, page);
    if (room.isEmpty())
        return;
    painter.save();
    painter.setPen(QPen(Qt::black, 0));
    painter.setBrush(Qt::white);
    painter.drawRect(room);

    PageCells cells(painter, page);
    const int unit = std::max(qRound(double(page.width()) / columnsOfPage), 1), line = cells.lineHeight;
    const int left = room.left() + unit, firstNumber = left + titleWidth * unit;
    // The count includes the legends. On a page 1000 wide and filled by the target, unit is 50 and
    // room ends at 949; with a titleWidth of 3 the numbers start at 250, so 1 + 699 / 50 gives 14
    // columns.
    const int columns = std::min({grid.columnCount(), mostColumns, 1 + (room.right() - firstNumber) / unit});
    const auto place = [&](int column, int y) {
        return column == 0 ? QRect(left, y, titleWidth * unit, line)
                           : QRect(firstNumber + (column - 1) * unit, y, unit, line);
    };
    int y = room.top() + line;
    for (const HeaderText &each : header) {
        cells.draw(place(0, y), each.caption, PageCells::Bold);
        cells.draw(place(1, y), each.text, PageCells::Overflowing);
        y += line;
    }
    y += line;
    for (int column = 0; column < columns; ++column)
        cells.draw(place(column, y), grid.text(0, column),
                   PageCells::Framed | PageCells::Bold | PageCells::Right);
    y += 2 * line;
    // A row is drawn only if one more line fits below it, which keeps the table off the bottom
    // edge.
    for (int row = 1; row < grid.rowCount() && y + 2 * line < room.bottom(); ++row, y += line) {
        cells.draw(place(0, y), grid.text(row, 0),
                   PageCells::Framed | (grid.isHeading(row) ? PageCells::Bold : 0));
        for (int column = 1; column < columns; ++column)
            cells.draw(place(column, y), grid.text(row, column), PageCells::Framed | PageCells::Right);
    }
    painter.restore();
}

} // namespace datamgmt
