#pragma once

#include "printing/printobject.h"

namespace datamgmt {

// While it lives, the text fits into the width (in the current measure): the font is smaller, down to 5
// points, and what is too long even then ends in "…". Afterwards the font is as before.
class FittedText
{
public:
    FittedText(printing::TMWPrintObject &Prn, QString text, double width);
    ~FittedText() { m_Prn.SetFontSize(m_size); }
    Q_DISABLE_COPY_MOVE(FittedText)

    const QString &text() const { return m_text; }
    double width() const { return m_Prn.GetWidthOfText(m_text); }

private:
    printing::TMWPrintObject &m_Prn;
    const int m_size;
    QString m_text;
};

// On one line with texts of the font's own size, between `left` and `right`.
void writeBetween(printing::TMWPrintObject &Prn, double left, double right, double y, const QString &text,
                  printing::TextAlignment alignment = printing::AlignLeft);
// In a column of the print object.
void writeInColumn(printing::TMWPrintObject &Prn, int column, double y, const QString &text,
                   printing::TextAlignment alignment = printing::AlignLeft);

} // namespace datamgmt
