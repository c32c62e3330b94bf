/*
 * Makes texts fit into a given width, first with a smaller font and then by cutting them.
 * FittedText changes the print object's font size for as long as it lives, so a text must be
 * measured and written within that time; writeBetween() does this for one line, and
 * writeInColumn() finds the limits from a column.
 */
#include "datamgmt/reports/paper/fitting.h"

namespace datamgmt {

using namespace printing;

namespace {

constexpr int smallestSize = 5; // points

} // namespace

FittedText::FittedText(TMWPrintObject &Prn, QString text, double width)
    : m_Prn(Prn), m_size(Prn.GetFontSize()), m_text(std::move(text))
{
    for (int size = m_size; size > smallestSize && Prn.GetWidthOfText(m_text) > width;)
        Prn.SetFontSize(--size);
    if (Prn.GetWidthOfText(m_text) <= width)
        return;
    const QString whole = m_text;
    qsizetype fitting = 0, tooLong = whole.size();
    // `tooLong` letters are known not to fit, while 0 is taken as fitting, so that at worst "…"
    // alone remains. Of 10 letters it tries 5, 7 and 6 if six fit.
    while (tooLong - fitting > 1) {
        const qsizetype middle = (fitting + tooLong) / 2;
        (Prn.GetWidthOfText(whole.left(middle) + "…") <= width ? fitting : tooLong) = middle;
    }
    m_text = whole.left(fitting).trimmed() + "…";
}

void writeBetween(TMWPrintObject &Prn, double left, double right, double y, const QString &text,
                  TextAlignment alignment)
{
    if (text.isEmpty())
        return;
    // Has to be measured before FittedText reduces the font.
    const double line = Prn.GetLineHeight();
    const FittedText fitted(Prn, text, right - left);
    const double room = right - left - fitted.width();
    const double x = alignment == AlignRight    ? left + room
                     : alignment == AlignCenter ? left + room / 2
                                                : left;
    Prn.WriteLine(x, y + (line - Prn.GetLineHeight()) * 0.8, fitted.text()); // on the same base line
    Prn.SetYPosition(y);
}

void writeInColumn(TMWPrintObject &Prn, int column, double y, const QString &text, TextAlignment alignment)
{
    const double padding = Prn.PixelsToMeasurementH(3);
    writeBetween(Prn, Prn.GetColumnLeft(column) + padding, Prn.GetColumnRight(column) - padding, y, text,
                 alignment);
}

} // namespace datamgmt
