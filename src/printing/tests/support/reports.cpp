#include "printing/tests/support/reports.h"

using namespace printing;

namespace test {

void layOutTable(TMWPrintObject &report, int rows, int columns)
{
    report.UseMarginOffset = false;
    report.Title = "Formation.000";
    report.OnNewPage = [&report, page = 0]() mutable {
        report.WriteLineAlign(report.GetPageHeight() - 0.5, QString("Page %1").arg(++page), AlignCenter, 0);
    };
    report.Start();
    report.GetPrinterSpecs();
    const double right = report.GetPageWidth() - 0.5;
    const double bottom = report.GetPageHeight() - 0.5;
    report.SetMargins(0.5, bottom, 0.5, right);
    report.SetHeaderDim(0.5, 0.5, right, 0.8, true, 0, clBlack);
    report.SetHeaderInfo(1, 0.5, "Filename: Formation.000", AlignLeft, {.Size = 10, .Style = fsBold});
    report.SetDetailTopBottom(1, bottom - 0.5);
    report.SetTopOfPage();
    report.SetPenColor(clSilver);
    const double width = (right - 0.5) / columns;
    for (int column = 1; column <= columns; ++column)
        report.CreateColumn(column, 0.5 + (column - 1) * width, width);

    for (int row = 1; row <= rows; ++row) {
        const double y = report.GetYPosition();
        for (int column = 1; column <= columns; ++column) {
            report.SetFontInfo({.Size = 7, .Color = row % 5 == 0 ? clRed : clBlack});
            report.TextColumnBox(report.GetColumnLeft(column), y - 0.02, report.GetColumnRight(column),
                                 y + report.GetLineHeightInches() + 0.02, 2, clWhite,
                                 QString("R%1C%2").arg(row).arg(column), column, AlignCenter);
        }
        if (report.GetLinesLeft() < 2)
            report.NewPage();
        report.NextLine();
    }
}

void layOutTabbedReport(TMWPrintObject &report)
{
    report.Title = "Discharge";
    report.PrintPageNumbers = true;
    report.Start();
    const TFont body{"Times New Roman", 10};
    report.SetFontInfo(body);
    report.SetMargins(0.25, 10.5, 0.25, 8);
    report.SetHeaderDim(0.25, 0.5, 7.5, 0.9, true, 2, clSilver);
    report.SetHeaderInfo(1, 0.6, "BATTERY DISCHARGE TEST", AlignCenter, {"Times New Roman", 12, fsBold});
    report.SetDetailTopBottom(1, 10);
    report.SetPageNumberInfo(0.15, "Page %d", AlignCenter, true, body);
    report.SetTopOfPage();
    for (int page = 1; page <= 3; ++page) {
        if (page > 1)
            report.NewPage();
        report.NextLine();
        for (const auto &[tab, text] : {std::pair(0.1, "MACHINE"), {1.0, ":"}, {1.5, "Lab%1"}}) {
            report.SetTab(tab);
            report.WriteLine(0.25, onThisLine, QString(text).replace("%1", QString::number(page)));
        }
    }
}

void layOutChart(TMWPrintObject &report, int points)
{
    report.SetPaperSize(PAPER_A4);
    report.Start();
    report.SetPaperSize(PAPER_LETTER);
    report.SetOrientation(poLandscape);
    report.SetMeasure(mtMM);
    report.SetMargins(0, 0, 0, 0);
    report.SetDetailTopBottom(0, 0);

    QImage logo(96, 48, QImage::Format_RGB32);
    logo.fill(Qt::blue);
    report.PrintGraphic(centred, 10, ownSize, ownSize, logo);
    report.SetFontInfo({"Times New Roman", 18});
    report.WriteLine(254, 190, "Edge");
    report.SetFontAngle(90);
    report.WriteLine(12.7, 127, "Potential");
    report.SetFontAngle(0);
    report.SetFontName("Symbol");
    report.WriteLine(120, 174, "W");
    report.DrawBox(33, 45, 215, 165, 6);

    report.SetPenColor(clRed);
    report.SetLineWidth(4);
    report.MoveTo(33, 105);
    for (int point = 1; point <= points; ++point)
        report.LineTo(33 + 182.0 * point / points, 105 - 50 * std::sin(9.0 * point / points));
}

} // namespace test
