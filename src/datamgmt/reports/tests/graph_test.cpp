#include "datamgmt/reports/graph/clipping.h"
#include "datamgmt/reports/graph/graph.h"
#include "datamgmt/reports/paper/fitting.h"
#include "datamgmt/reports/paper/markup.h"
#include "printing/tests/support/printing.h"

using namespace datamgmt;
using namespace printing;
using namespace test;

namespace {

TEST(GraphAxis, IsDividedByItsSpan)
{
    struct Case {
        GraphAxis axis;
        double div;
        int minorDiv, decimals;
        double max;
    };
    for (const Case &c :
         {Case{scaledX("", 0, 2350), 500, 5, 0, 2500}, Case{scaledX("", 0, 3.7), 0.5, 5, 1, 4},
          Case{scaledY("", 0, 1.6), 0.1, 5, 1, 1.7}, Case{scaledX("", 0, 0.8), 0.15, 3, 2, 0.9},
          Case{scaledX("", 0, 8.8), 1.5, 3, 1, 9}, Case{scaledY("", 0, 4), 0.5, 5, 1, 4.5},
          Case{scaledX("", 0, 126), 40, 4, 0, 160}, Case{scaledY("", 7, 7), 0.2, 4, 1, 1}}) {
        EXPECT_NEAR(c.axis.div, c.div, 1e-9);
        EXPECT_EQ(c.axis.minorDiv, c.minorDiv) << c.div;
        EXPECT_EQ(c.axis.decimals, c.decimals) << c.div;
        EXPECT_NEAR(c.axis.max, c.max, 1e-9);
    }
}

TEST(GraphAxis, TakesOnlyWhatDividesIt)
{
    const GraphAxis own = scaledX("", 0, 3.7);
    const GraphAxis typed = withCells(own, {"0,7", "2.5", "0.25", "2", "2"});
    EXPECT_THAT(typed.majorTicks(),
                testing::Pointwise(testing::DoubleNear(1e-9), {0.75, 1.0, 1.25, 1.5, 1.75, 2.0, 2.25, 2.5}));
    EXPECT_EQ(typed.label(0.75), "0.75");
    for (const AxisCells &cells :
         {AxisCells{"Auto", "Auto", "Auto", "Auto", "Auto"}, AxisCells{"5", "", "0", "2.5", "-1"},
          AxisCells{"", "", "-1", "0", "x"}, AxisCells{"", "", "0.0001", "100000", ""}}) {
        const GraphAxis kept = withCells(own, cells);
        EXPECT_EQ(kept.majorTicks(), own.majorTicks());
        EXPECT_EQ(kept.minorTicks(), own.minorTicks());
        EXPECT_EQ(kept.decimals, own.decimals);
    }
}

TEST(GraphAxis, HasATickAtEachOfItsOwnLimits)
{
    EXPECT_EQ(fixedAxis("", 3.4f, 16.2f, 0.1, "").majorTicks().size(), 129u);
    EXPECT_LT(fixedAxis("", 0, 1e6, 0.1, "").majorTicks().size(), 100u);
    EXPECT_EQ(fixedAxis("", 2, 2, 0.1, "").max, 1);
}

TEST(CurvePoints, KeepTheShapeOfMillionsOfPoints)
{
    CurvePoints curve;
    constexpr int count = 3'000'000, spike = 1'234'567;
    for (int i = 0; i < count; ++i)
        curve.add(i, i == spike ? 9 : 3 + (i % 2) * 0.1);
    EXPECT_LT(curve.points().size(), 20'000u);
    EXPECT_EQ(curve.points().front(), QPointF(0, 3));
    EXPECT_EQ(curve.points().back(), QPointF(count - 1, 3.1));
    EXPECT_THAT(curve.points(), testing::Contains(QPointF(spike, 9)));
}

TEST(CurvePoints, AreCutAtTheEdgesOfThePlot)
{
    using Line = std::vector<QPointF>;
    const QRectF plot(0, 0, 10, 10);
    EXPECT_EQ(partsWithin(plot, {{5, 5}, {5, 20}, {8, 20}, {8, 5}, {9, 5}, {11, 5}}),
              (std::vector<Line>{{{5, 5}, {5, 10}}, {{8, 10}, {8, 5}, {9, 5}, {10, 5}}}));
    EXPECT_EQ(partsWithin(plot, {{-5, 1}, {15, 1}, {15, -1}, {-5, -1}}),
              (std::vector<Line>{{{0, 1}, {10, 1}}}));
}

class PrintedGraph : public Printing
{
protected:
    PrintedGraph()
    {
        report.UseMarginOffset = false;
        report.SetPaperSize(PAPER_LETTER);
    }

    static std::vector<GraphCurve> discharges(int count, double hours)
    {
        std::vector<GraphCurve> curves;
        const TColor colors[] = {clBlue, clRed, clBlack, clGreen};
        for (int cell = 0; cell < count; ++cell) {
            GraphCurve curve{.legend = QString("Cell%1.00%1").arg(cell + 1), .color = colors[cell % 4]};
            for (int i = 0; i <= 5000; ++i) {
                const double x = i / 5000.0;
                curve.points.add(x * hours * (1 - 0.02 * cell), 4.1 - x * 0.8 - std::pow(x, 20) * 1.2);
            }
            curves.push_back(std::move(curve));
        }
        return curves;
    }
};

TEST_F(PrintedGraph, HasFrameLevelsCurvesAndLegend)
{
    ASSERT_TRUE(report.Start());
    report.SetTransparent(true);
    const auto curves = discharges(4, 2.2);
    const auto draw = [&](const GraphLayout &layout, std::vector<GraphAxis> y, ReportGraph::Corner corner) {
        const ReportGraph graph(report, layout, scaledX("Time [h]", 0, 2.2), std::move(y));
        graph.drawFrame();
        graph.drawLevel(2.5);
        graph.drawCurves(curves);
        graph.drawLegend(curves, corner);
    };
    draw({.plot = {47, 147, 136, 109}, .lineUnit = 1}, {scaledY("Voltage [V]", 0, 4.1)},
         ReportGraph::BottomLeft);
    report.NewPage();
    draw({.plot = {40, 31, 140, 207},
          .isTurned = true,
          .titleSize = 14,
          .labelSize = 14,
          .hasBoldTitles = true,
          .belowForTitle = 14,
          .leftForTitle = 22},
         {scaledY("Potential (V)", 0, 4.1)}, ReportGraph::TopRight);
    report.NewPage();
    draw({.plot = {33, 45, 110, 100}, .font = "Times New Roman", .titleSize = 14, .labelSize = 12},
         {scaledY("Potential (V)", 0, 4.1), scaledY("Current (A)", 0, 2),
          scaledY("Temperature (^{o}C)", 18, 31)},
         ReportGraph::BottomLeft);
    const Pdf pdf = printed();
    for (int page = 1; page <= pdf.pageCount(); ++page)
        keepPicture(pdf.picture(page, 110), QString("Graph%1").arg(page));
    constexpr double inch = 25.4;
    // Centred 3 mm below the plot at 1.5 of 2.5 h, and beside it at 4 of 4.5 V.
    EXPECT_THAT(pdf.placeOf("1.5").center().x(), Near((47 + 136 * 1.5 / 2.5) / inch));
    EXPECT_NEAR(pdf.placeOf("4.0").center().y(), (147 + 109 * 0.5 / 4.5) / inch, 0.03);
    EXPECT_TRUE(pdf.text(1).contains("2.50"));
}

TEST_F(PrintedGraph, WritesMarkupAndWhatIsTooLong)
{
    ASSERT_TRUE(report.Start());
    report.SetFontInfo({"Arial", 12});
    WriteMarkup(report, 1, 1, "RL (m\\W)");
    WriteMarkup(report, 1, 2, "A ^{up} B _{low} C}");
    const QString comment = QString("A comment without an end ").repeated(10);
    writeBetween(report, 1, 3, 3, comment);
    writeBetween(report, 1, 3, 4, "fits", AlignRight);
    const Pdf pdf = printed();
    EXPECT_TRUE(pdf.text(1).contains("(mΩ)")) << pdf.text(1).toStdString();
    EXPECT_LT(pdf.placeOf("up").y(), pdf.placeOf("A").y());
    EXPECT_GT(pdf.placeOf("low").y(), pdf.placeOf("A").y());
    EXPECT_TRUE(pdf.text(1).contains("C}"));
    EXPECT_TRUE(pdf.text(1).contains("…"));
    EXPECT_THAT(pdf.placeOf("fits").right(), Near(3));
    EXPECT_EQ(report.GetFontSize(), 12);
}

} // namespace
