/*
 * Prints a procedure as the grid shows it, and previews a list of procedure files, both by way of
 * Report. ProcedureReport cuts the grid's columns into bands that fit the page width and goes
 * through all steps for one band before it starts the next. The range from m_first up to, but not
 * including, m_end is the current band, which the headings and rows both follow. Nothing is laid
 * out until begin() has succeeded, and Quit() ends the report.
 */
#include "procedure_editor/windows/print/printouts.h"

#include "procedure_editor/editing/gridlayout.h"
#include "procedure_editor/windows/print/report.h"
#include "procedure_editor/windows/settings/fonts.h"

using namespace printing;

namespace editor {
namespace {

class ProcedureReport
{
public:
    ProcedureReport(QWidget *owner, const Procedure &procedure, const ProcedurePrint &job)
        : m_report(owner, procedure.FileName, job.ShowPreview), m_procedure(procedure), m_job(job)
    {}

    void print()
    {
        if (!m_report.begin())
            return;
        SetPageDefaults();
        // CreateColumns moves m_end on by at least one column each time, which is what ends this
        // loop.
        while (m_end < m_job.columnWidths.size()) {
            if (m_end > 0)
                m_report.NewPage();
            // The headings take their edges from the report's columns, so these have to be created
            // first.
            CreateColumns();
            AddColumnHeaders();
            // The bound is inclusive: a result of 5 prints the steps 0 to 5.
            for (int step = 0; step <= ProcedureSteps(m_procedure.StepInfo); ++step)
                writeStep(step);
        }
        m_report.Quit();
    }

private:
    // The report numbers its columns from 1, the grid from 0.
    static int numberOf(int column) { return column + 1; }

    void SetPageDefaults()
    {
        const TFont font = printerFont(gridSettings().HeaderFont);
        const double right = m_report.rightMargin(), bottom = m_report.bottomMargin();
        m_report.SetHeaderDim(Report::margin, 0.5, right, 1.5 * m_report.GetLineHeightInches() + 0.625, true,
                              0, 0);
        m_report.SetHeaderInfo(1, 0.5, "Filename: " + m_procedure.FileName, AlignLeft, font);
        m_report.SetHeaderInfo(2, 0.65, "Comment: " + m_procedure.Description.simplified(), AlignLeft, font);
        m_report.SetFooterDim(Report::margin, bottom - 0.4, right, bottom, true, 0, 0);
    }

    // The next band. A column that is wider than the page gets one of its own.
    void CreateColumns()
    {
        m_first = m_end;
        for (double x = Report::margin; m_end < m_job.columnWidths.size(); ++m_end) {
            const double width = double(m_job.columnWidths[m_end]) / m_job.pixelsPerInch;
            const double room = m_report.rightMargin() - x;
            // With 7.5 inches of room and 96 pixels per inch, columns of 288 pixels take 3 inches
            // each: two fit, and the third finds 1.5 left and starts the next band. The first
            // column of a band is taken whatever its width and cut to the room, or the band would
            // stay empty and print() would never end.
            if (width > room && m_end > m_first)
                break;
            m_report.CreateColumn(numberOf(m_end), x, std::min(width, room));
            x += width;
        }
    }

    void AddColumnHeaders()
    {
        QStringList titles;
        for (int column = m_first; column < m_end; ++column)
            titles << columnTitle(Column(column));
        m_report.writeHeadings(1.5, numberOf(m_first), titles);
    }

    // Lines are counted in the same font in every band, so that the pages of the bands lie side by side.
    void writeStep(int step)
    {
        for (int slot = 0, rows = filledRows(m_procedure.StepInfo[step]); slot < rows; ++slot) {
            m_report.SetFontInfo(printerFont(cellFont(m_loopLevels[step], false)));
            if (m_report.GetLinesLeft() < 2) {
                m_report.NewPage();
                AddColumnHeaders();
            }
            // Pages that weren't chosen are still gone through line by line, so that the page
            // numbers and breaks stay the same; only their rows are left out.
            if (m_job.pages.isEmpty() || m_job.pages.contains(m_report.page()))
                writeRow(step, slot);
            // writeRow leaves the font of its last cell, perhaps that of an error, and NextLine
            // must move on by the height of the usual one.
            m_report.SetFontInfo(printerFont(cellFont(m_loopLevels[step], false)));
            m_report.NextLine();
        }
        m_report.NextLine();
    }

    void writeRow(int step, int slot)
    {
        QStringList texts;
        for (int column = m_first; column < m_end; ++column)
            texts << shownText(m_procedure.StepInfo, {step, slot, Column(column)});
        // A row without text in this band gets thinner lines.
        const int lineWidth = texts.join("").isEmpty() ? 1 : 2;
        for (int column = m_first; column < m_end; ++column) {
            const bool hasError = CellHasError(m_procedure.StepError[step], slot, Column(column));
            m_report.SetFontInfo(printerFont(cellFont(m_loopLevels[step], hasError)));
            // texts starts at the band's first column: in a band from column 7, column 9 reads
            // texts[2].
            m_report.writeCell(numberOf(column), texts[column - m_first], lineWidth, AlignCenter);
        }
    }

    Report m_report;
    const Procedure &m_procedure;
    const ProcedurePrint &m_job;
    // Computed from m_procedure, so it must stay declared after it, as members are initialised in
    // the order of their declaration.
    const std::vector<int> m_loopLevels = StepFont(m_procedure.StepInfo);
    int m_first = 0, m_end = 0; // the columns of the band
};

} // namespace

void PrintProcedure(QWidget *owner, const Procedure &procedure, const ProcedurePrint &job)
{
    ProcedureReport(owner, procedure, job).print();
}

void previewProcedureList(QWidget *owner, const TProcData &files)
{
    enum { NameColumn = 1, DescriptionColumn };
    constexpr double nameWidth = 1.5;
    constexpr TColor lightGrey = 0xEBEBEB;
    Report report(owner, "Procedures", true);
    if (!report.begin())
        return;
    report.CreateColumn(NameColumn, Report::margin, nameWidth);
    // The third argument is a width, not a right edge, so the margin and the name column are taken
    // off the right margin.
    report.CreateColumn(DescriptionColumn, Report::margin + nameWidth,
                        report.rightMargin() - Report::margin - nameWidth);
    const auto writeHeadings = [&] {
        report.writeHeadings(Report::margin + 0.5, NameColumn, {"FileName", "Description"});
    };
    writeHeadings();
    for (const ListedFile &file : files) {
        if (report.GetLinesLeft() < 2) {
            report.NewPage();
            writeHeadings();
        }
        report.writeCell(NameColumn, file.FileName, 1, AlignLeft);
        // Grey marks a file without a description.
        report.writeCell(DescriptionColumn, file.FileDesc.simplified(), 1, AlignLeft,
                         file.FileDesc.isEmpty() ? lightGrey : clWhite);
        report.NextLine();
    }
    report.Quit();
}

} // namespace editor
