/*
 * Adapts TMWPrintObject to the editor's reports, with sizes in inches. writeCell draws the box of
 * a cell at once but only collects its text; when a page is finished, OnNewPage writes the
 * collected texts over the boxes and adds the page number. begin() has to come before any heading
 * or cell, as it sets the unit and the margins.
 */
#include "procedure_editor/windows/print/report.h"

#include "printing/printer/printer.h"
#include "procedure_editor/windows/settings/fonts.h"

using namespace printing;

namespace editor {

Report::Report(QWidget *owner, const QString &title, bool preview) : TMWPrintObject(owner)
{
    Title = title;
    Preview = preview;
    UseMarginOffset = UseQualitySetting = ShowPrintDialog = false;
    UseDisplayPanel = ShowProgress = ClipColumns = true;
    // The handler keeps this pointer, so a report must stay where it was constructed.
    OnNewPage = [this] {
        writeTexts();
        SetFontInfo(printerFont(gridSettings().HeaderFont));
        WriteLineAlign(bottomMargin(), QString("Page %1").arg(++m_finishedPages), AlignCenter, 0);
    };
}

bool Report::begin()
{
    GetPrinterSpecs();
    // Without printer settings the default number of copies applies.
    Copies = Printer().settings().value_or(PrinterSettings()).copies;
    if (!Start())
        return false;
    SetTransparent(true);
    SetMeasure(mtInches);
    SetMargins(margin, bottomMargin(), margin, rightMargin());
    // GetLineHeightInches measures the current font, so the heading font must be set before the
    // detail area is derived from it.
    SetFontInfo(printerFont(gridSettings().HeaderFont));
    SetDetailTopBottom(2 * GetLineHeightInches() + 0.625, bottomMargin() - 0.5);
    Increment();
    return true;
}

void Report::writeHeadings(double y, int first, const QStringList &titles)
{
    SetPenColor(clBlack);
    SetFontInfo(printerFont(gridSettings().HeaderFont));
    SetYPosition(y);
    for (int column = first; const QString &title : titles) {
        TextColumnBox(GetColumnLeft(column), y - 0.1, GetColumnRight(column),
                      y + GetLineHeightInches() + 0.225, 1, clWhite, title, column, AlignCenter);
        ++column;
    }
    SetYPosition(y + 2 * GetLineHeightInches() + 0.125);
    // The cell boxes that follow are drawn in silver, the headings in black.
    SetPenColor(clSilver);
}

void Report::writeCell(int column, const QString &text, int lineWidth, int alignment, TColor shading)
{
    constexpr double padding = 0.02;
    const double y = GetYPosition();
    DrawBoxShade(GetColumnLeft(column), y, GetColumnRight(column), y + GetLineHeightInches() + padding,
                 lineWidth, shading);
    // The font is kept with the text, since others will have been set by the time it is written.
    // The line position isn't moved, so the cells of a row share y until the caller calls
    // NextLine.
    m_texts.push_back({column, y, text, alignment, GetFont()});
}

void Report::writeTexts()
{
    // The exchange empties m_texts, so the next page starts without the texts of this one.
    for (const auto &[column, y, text, alignment, font] : std::exchange(m_texts, {})) {
        SetFontInfo(font);
        WriteLineColumnAlign(column, y, text, alignment, 0);
    }
}

} // namespace editor
