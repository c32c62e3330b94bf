#include "printing/tests/support/printing.h"

using namespace printing;
using namespace test;

namespace {

constexpr int dots = 100; // an inch, in the pictures below

TColor colorAt(const QImage &picture, double x, double y)
{
    return toColor(picture.pixelColor(int(x * dots), int(y * dots)));
}

void drawShapes(TMWPrintObject &report)
{
    report.SetLineWidth(6);
    report.SetBrushColor(clYellow);
    report.Ellipse(0, 0, 2, 1);
    report.RoundRect(3, 0, 5, 1, 1, 1);
    report.Pie(0, 2, 2, 4, 2, 3, 1, 2); // the upper right quarter
    report.Arc(3, 2, 5, 4, 5, 3, 3, 3);
    report.Polygon({0, 5, 2, 5, 1, 6});
    report.ClearCanvasArea(3, 5, 4, 6, clGreen);
    report.GradientFill(0, 7, 5, 8, clBlack, clRed, RightToLeft);
}

// With margins of one inch.
void expectShapes(const QImage &page)
{
    struct Spot {
        double x, y;
        TColor color;
    };
    for (const Spot spot : {Spot{2, 1.5, clYellow},
                            {1.05, 1.05, clWhite},
                            {5, 1.1, clYellow},
                            {4.05, 1.05, clWhite},
                            {2.4, 3.6, clYellow},
                            {1.6, 3.6, clWhite},
                            {5, 3.5, clWhite},
                            {2, 6.3, clWhite},
                            {4.5, 6.5, clGreen},
                            {1.025, 8.5, 252},
                            {5.975, 8.5, clBlack}})
        EXPECT_EQ(colorAt(page, spot.x, spot.y), spot.color) << spot.x << ", " << spot.y;
}

} // namespace

TEST_F(Printing, PrintsAChartWithTurnedTextLogoAndAnUnbrokenCurve)
{
    layOutChart(report, 3000);
    const Pdf pdf = printed();
    keepPicture(pdf.picture(1, dots), "chart");
    EXPECT_EQ(pdf.pageSize(), QSizeF(11, 8.5));
    EXPECT_THAT(pdf.placeOf("Edge").left(), Near(10));
    EXPECT_THAT(pdf.placeOf("Potential").left(), Near(0.5));
    EXPECT_THAT(pdf.placeOf("Potential").bottom(), Near(5));
    EXPECT_TRUE(pdf.text(1).normalized(QString::NormalizationForm_C).contains(u'Ω'));
    EXPECT_FALSE(pdf.imageList().contains("jpeg"));
    EXPECT_FALSE(pdf.imageList().contains("yes")) << "interpolated";

    const QImage page = pdf.picture(1, 300);
    EXPECT_EQ(page.pixelColor(1505, 125), Qt::blue);
    EXPECT_EQ(page.pixelColor(1805, 125), Qt::white);
    int gaps = 0;
    for (int x = 400; x < 2530; ++x) {
        int y = 600;
        while (y < 1900 && page.pixelColor(x, y).green() > 128)
            ++y;
        gaps += y == 1900;
    }
    EXPECT_EQ(gaps, 0);
}

TEST_F(Printing, DrawsTheSameShapesRecordedAndDirect)
{
    for (const bool direct : {false, true}) {
        printToFile();
        report.PrintDirect = direct;
        report.Start();
        report.SetPageMargins(1, 1, 1, 1);
        drawShapes(report);
        const QImage page = printed().picture(1, dots);
        keepPicture(page, "shapes");
        expectShapes(page);
    }
}

TEST_F(Printing, AddsTheMarginsToACurveOnce)
{
    report.Start();
    report.SetPageMargins(1, 1, 1, 1);
    report.SetLineWidth(30);
    report.MoveTo(0, 0);
    report.LineTo(1, 0);
    report.LineTo(1, 2);
    const QImage page = printed().picture(1, dots);
    EXPECT_EQ(colorAt(page, 1.5, 1), clBlack);
    EXPECT_EQ(colorAt(page, 2, 2), clBlack);
    EXPECT_EQ(colorAt(page, 2.5, 2.5), clWhite);
}

TEST_F(Printing, SendsOnlyAPageWithFloodOrPenModeAsAPicture)
{
    report.Start();
    report.SetBrushStyle(bsClear);
    report.Ellipse(1, 1, 3, 3);
    report.SetBrushColor(clRed);
    report.FloodFill(2, 2, clBlack, fsBorder);
    report.SetPenMode(pmNot);
    report.DrawLine(0, 2, 4, 2, 60);
    report.SetPenMode(pmCopy);
    report.NewPage();
    report.WriteLine(1, 1, "Text");
    const Pdf pdf = printed();
    EXPECT_FALSE(pdf.imageList().contains("jpeg"));
    const QImage page = pdf.picture(1, 3 * dots).scaledToWidth(850); // poppler's own shrinking shifts colours
    EXPECT_EQ(colorAt(page, 2, 1.5), clRed);
    EXPECT_EQ(colorAt(page, 1.1, 1.1), clWhite);
    EXPECT_EQ(colorAt(page, 2, 2), clWhite ^ clRed);
    EXPECT_EQ(pdf.text(2), "Text");
}

TEST_F(Printing, DrawsOnAnImageWithoutAPrinter)
{
    Printer().offerFile(false);
    report.PrintDone = [] { ADD_FAILURE(); };
    ImageCanvas canvas({800, 1000}, dots);
    report.SetPrinterCanvas(&canvas);
    ASSERT_TRUE(report.Start());
    EXPECT_EQ(report.GetPageSize(), QSizeF(8, 10));
    report.ClearCanvas(clSilver);
    report.NewPage();
    EXPECT_EQ(report.CurrentPageNumber(), 1);
    report.SetFontSize(72);
    report.WriteLine(1, 1, " ");
    report.SetTransparent(true);
    report.WriteLine(3, 1, " ");
    report.SetScale(2);
    report.ClearCanvasArea(2, 2, 3, 3, clBlue);
    report.Quit();

    EXPECT_EQ(colorAt(canvas.image(), 1.1, 1.5), clWhite);
    EXPECT_EQ(colorAt(canvas.image(), 3.1, 1.5), clSilver);
    EXPECT_EQ(colorAt(canvas.image(), 5.9, 5.9), clBlue);
    EXPECT_FALSE(report.Start()) << "the canvas serves one job";
}
