/*
 * Lays out the report's sheets on the print object, either upright pages with a logo, name and
 * page number at the head, or graph pages with text turned by 90 degrees. The current row is kept
 * in text lines and becomes millimetres only when something is written, row 12 lying at 54 mm. A
 * page must be begun before anything is written, since that sets the font and pen.
 */
#include "datamgmt/reports/cellgroup/groupsheet.h"

#include "datamgmt/reports/paper/fitting.h"
#include "datamgmt/reports/paper/markup.h"

namespace datamgmt {

using namespace printing;

namespace {

// Millimetres.
constexpr double rowHeight = 4.5, rightEdge = 205;
constexpr double left = 25, top = 40, numberLeft = 173;

} // namespace

GroupSheet::GroupSheet(TMWPrintObject &Prn, QString name, QImage logo)
    : Prn(Prn), m_name(std::move(name)), m_logo(std::move(logo))
{
    Prn.SetPaperSize(PAPER_LETTER);
    Prn.SetOrientation(poPortrait);
    Prn.SetMeasure(mtMM);
    Prn.SetMargins(0, Prn.GetPageHeight(), 0, Prn.GetPageWidth());
}

void GroupSheet::beginSheet(int angle)
{
    // The first sheet uses the page that is already there, and only later ones ask for a new one.
    if (m_pages++ > 0)
        Prn.NewPage();
    Prn.SetPenColor(clBlack);
    Prn.SetFontInfo({"Arial", textSize});
    Prn.SetFontAngle(angle);
}

void GroupSheet::beginPage(int row)
{
    beginSheet(0);
    m_row = row;
    const double bottom = top + Prn.GetLineHeight();
    if (!m_logo.isNull()) {
        constexpr int mostPixels = 105; // high; what is smaller keeps its size
        constexpr double mostWidth = 90;
        // The strictest limit wins, and 1.0 prevents enlarging. An image 210 pixels high and 120
        // mm wide gives 1, 0.5 and 0.75, so it is printed 60 mm wide.
        const double shrink = std::min({1.0, mostPixels / double(m_logo.height()),
                                        mostWidth / Prn.PixelsToMMHorizontal(m_logo.width())});
        const double width = Prn.PixelsToMMHorizontal(m_logo.width()) * shrink;
        const double height = Prn.PixelsToMMVertical(m_logo.height()) * shrink;
        Prn.PrintGraphic((Prn.GetPageWidth() - width) / 2, bottom - Prn.PixelsToMMVertical(mostPixels), width,
                         height, m_logo);
    }
    writeBetween(Prn, left, left + 35, top, m_name);
    writeBetween(Prn, numberLeft, rightEdge, top, QString("Page: %1").arg(m_pages));
}

void GroupSheet::beginGraphPage()
{
    constexpr double across = 32, nameBottom = 244, numberBottom = 39, nameWidth = 56;
    beginSheet(90);
    {
        const FittedText name(Prn, "Test Number:  " + m_name, nameWidth);
        Prn.WriteLine(across, nameBottom, name.text());
    }
    Prn.WriteLine(across, numberBottom, QString("Page: %1").arg(m_pages));
}

bool GroupSheet::breakPage(int rows)
{
    // The last row itself may be used: at row 57 two rows still fit, as 57 + 2 - 1 is 58, but
    // three begin a new page.
    if (m_row + rows - 1 <= lastRow)
        return false;
    beginPage();
    return true;
}

void GroupSheet::write(double x, const QString &text, double width)
{
    writeAt(x, m_row, text, width);
}

void GroupSheet::writeAt(double x, double row, const QString &text, double width)
{
    // A width of 0 means all the room up to the right edge, 180 mm for text at 25.
    const FittedText fitted(Prn, text, width > 0 ? width : rightEdge - x);
    WriteMarkup(Prn, x, row * rowHeight, fitted.text());
}

void GroupSheet::writeWrapped(double x, const QString &text)
{
    QStringList lines;
    Prn.WrapText(text, lines, x, rightEdge);
    // Empty text still takes one row, so blank lines remain visible as gaps.
    if (lines.isEmpty())
        lines << QString();
    for (const QString &line : lines) {
        breakPage();
        Prn.WriteLine(x, m_row * rowHeight, line);
        skip(1);
    }
}

} // namespace datamgmt
