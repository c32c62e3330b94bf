#pragma once

#include "printing/printobject.h"

namespace datamgmt {

// The pages of a group's report: a head on each, and below it rows of text in millimetres across and lines
// down, which go on on a further page.
class GroupSheet
{
public:
    static constexpr int textSize = 10;

    GroupSheet(printing::TMWPrintObject &Prn, QString name, QImage logo);

    void beginPage(int row = firstRow);
    void beginGraphPage(); // read turned by a quarter

    double row() const { return m_row; }
    void skip(int rows) { m_row += rows; }
    // Whether there was no room left for so many rows, and a new page has begun.
    bool breakPage(int rows = 1);

    // In the current row. What is wider is set smaller.
    void write(double x, const QString &text, double width = 0);
    void writeAt(double x, double row, const QString &text, double width = 0);
    void writeLine(double x, const QString &text) // and on to the next row
    {
        breakPage();
        write(x, text);
        skip(1);
    }
    void writeWrapped(double x, const QString &text); // likewise, on as many rows as it takes

    printing::TMWPrintObject &Prn;

private:
    static constexpr int firstRow = 12, lastRow = 58;

    void beginSheet(int angle);

    const QString m_name;
    const QImage m_logo;
    int m_pages = 0;
    double m_row = firstRow;
};

} // namespace datamgmt
