/*
 * Draws a certificate as pages of titled tables, on the current printer or on the one for PDF
 * files. printCertificate() chooses the printer, print() opens and closes the document, and
 * CertificatePages lays out what lies between. The layout runs twice through the same code, once
 * only to count the pages. Everything goes through the one canvas of Printer(), and the height of
 * a line follows from the font that was set last.
 */
#include "calibration/windows/verification/certificateprint.h"

#include "printing/printer/printer.h"

namespace calibration {
namespace {

using printing::Printer;
using Section = Certificate::Section;

constexpr char title[] = "Calibration Certificate";
constexpr int titleSize = 16, sectionSize = 11, largestText = 9, smallestText = 4;

// Lays out the pages twice: first to count them.
class CertificatePages
{
public:
    explicit CertificatePages(const Certificate &certificate) : m_certificate(certificate)
    {
        constexpr int marginsPerInch = 2;
        // Half an inch: at 600 pixels per inch the margin is 300 pixels.
        m_margin = canvas().pixelsPerInch() / marginsPerInch;
        // Measured once, before both passes, so that they use the same sizes and break the pages
        // at the same places.
        for (const Section &section : certificate.sections)
            m_tables.push_back(measure(section));
    }

    void print()
    {
        layOut(false);
        // The counting pass leaves the number of its last page in m_page, which is the total for
        // "Page 1 of 3".
        m_pageCount = m_page;
        layOut(true);
    }

private:
    struct Table {
        int textSize = largestText;
        std::vector<int> columns; // their left edges
    };

    static printing::Canvas &canvas() { return Printer().Canvas(); }
    // The text ends two margins above the edge, because the page number stands just above the
    // lower margin. On a page of 6600 pixels with a margin of 300, text ends at 6000 and the page
    // number at 6300.
    int bottom() const { return Printer().PageHeight() - 2 * m_margin; }

    static void setFont(int size, bool isBold = false)
    {
        canvas().Font = {.Size = size, .Style = printing::TFontStyles(isBold ? printing::fsBold : 0)};
    }

    // The letters of a table shrink until its widest texts stand beside each other.
    Table measure(const Section &section) const
    {
        // A section without column titles is taken to have two columns.
        std::vector<QString> widest(std::size_t(section.columns.isEmpty() ? 2 : section.columns.size()));
        std::vector<int> widths(widest.size());
        // Measured in bold, as the column titles are written.
        setFont(largestText, true);
        const auto take = [&](const QStringList &row) {
            for (std::size_t column = 0; column < widest.size(); ++column) {
                // A row with fewer texts than columns gives empty ones for the rest.
                const QString text = row.value(int(column));
                if (const int width = canvas().TextWidth(text); width > widths[column]) {
                    widths[column] = width;
                    widest[column] = text;
                }
            }
        };
        take(section.columns);
        std::ranges::for_each(section.rows, take);
        // Goes down from size 9 one step at a time, and at 4 takes the table as it is, even if too
        // wide.
        for (Table table;; --table.textSize) {
            setFont(table.textSize, true);
            const int gap = canvas().TextWidth("M");
            int x = m_margin;
            table.columns.clear();
            for (const QString &text : widest) {
                table.columns.push_back(x);
                x += canvas().TextWidth(text) + gap;
            }
            // The gap after the last column doesn't count. With a margin of 300, texts of 1000 and
            // 2000 and a gap of 50, the columns start at 300 and 1350, x ends at 3400, and 3350 is
            // compared with the right margin.
            if (x - gap <= Printer().PageWidth() - m_margin || table.textSize == smallestText)
                return table;
        }
    }

    void layOut(bool draws)
    {
        m_draws = draws;
        m_page = 0;
        beginPage();
        setFont(titleSize, true);
        writeLine({m_margin}, {title});
        for (std::size_t index = 0; index < m_tables.size(); ++index)
            writeSection(m_certificate.sections[index], m_tables[index]);
    }

    void beginPage()
    {
        // BeginDoc() has already opened the first page, so a new one is asked for from the second
        // on, and not while counting.
        if (++m_page > 1 && m_draws)
            Printer().NewPage();
        m_y = m_margin;
        // Changes the font, so whoever calls this has to set its own again before writing. For the
        // sections writeTitles() does that.
        setFont(largestText);
        if (m_draws)
            canvas().TextOut({m_margin, Printer().PageHeight() - m_margin - canvas().TextHeight()},
                             QString("Page %1 of %2").arg(m_page).arg(m_pageCount));
    }

    void writeLine(const std::vector<int> &columns, const QStringList &texts)
    {
        // While counting, the loop is skipped but m_y still moves on, which keeps both passes in
        // step.
        for (std::size_t column = 0; m_draws && column < columns.size(); ++column)
            canvas().TextOut({columns[column], m_y}, texts.value(int(column)));
        m_y += canvas().TextHeight();
    }

    void writeTitles(const Section &section, const Table &table)
    {
        setFont(sectionSize, true);
        m_y += canvas().TextHeight() / 2;
        writeLine({m_margin}, {section.title});
        setFont(table.textSize, true);
        if (!section.columns.isEmpty())
            writeLine(table.columns, section.columns);
        setFont(table.textSize);
    }

    void writeSection(const Section &section, const Table &table)
    {
        constexpr int fewestLines = 6; // a title doesn't stand alone at the end of a page
        setFont(sectionSize, true);
        if (m_y + fewestLines * canvas().TextHeight() > bottom())
            beginPage();
        writeTitles(section, table);
        for (const QStringList &row : section.rows) {
            // The font is that of the table here, as writeTitles() left it, so one more row is
            // measured at its true height. On the new page the titles are repeated above the
            // remaining rows.
            if (m_y + canvas().TextHeight() > bottom()) {
                beginPage();
                writeTitles(section, table);
            }
            writeLine(table.columns, row);
        }
    }

    const Certificate &m_certificate;
    std::vector<Table> m_tables;
    int m_margin = 0, m_y = 0, m_page = 0, m_pageCount = 0;
    bool m_draws = false;
};

Result<bool> print(const Certificate &certificate)
{
    Printer().Title = title;
    return Printer().BeginDoc().and_then([&](bool begun) -> Result<bool> {
        // Not an error: false is handed on as the value, and nothing is drawn.
        if (!begun)
            return false;
        CertificatePages(certificate).print();
        return Printer().EndDoc().map([] { return true; });
    });
}

} // namespace

Result<bool> printCertificate(const Certificate &certificate, const std::optional<QString> &pdfPath)
{
    if (!pdfPath)
        return print(certificate);
    const int before = Printer().PrinterIndex();
    return Printer()
        .SetPrinterIndex(int(Printer().Printers().indexOf(printing::pdfPrinterName)))
        .and_then([&] {
            Printer().setOutputFile(*pdfPath);
            const Result<bool> printed = print(certificate);
            // The former printer is selected again whether printing succeeded or failed, and the
            // outcome of printing is returned after that. If the selection itself fails, its error
            // is returned instead.
            return Printer().SetPrinterIndex(before).and_then([&] { return printed; });
        });
}

} // namespace calibration
