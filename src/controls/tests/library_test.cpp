#include "controls/library.h"

#include "controls/advancedstripchart.h"
#include "controls/detailstripchart.h"
#include "controls/groupbox.h"
#include "testing/windows/windows.h"
#include "widgets/views/chart.h"

#include <QGridLayout>

namespace controls {
namespace {

using testing::ElementsAre;
using testing::Pair;
using widgets::Chart;

TEST(Library, ReportsItsVersionWhateverIsWritten)
{
    const std::unique_ptr<QWidget> carrier(test::must(createControl("TvkTest32.DeclarationsX", "Version")));
    EXPECT_TRUE(carrier->setProperty("TvkTest32XVersion", 7));
    EXPECT_EQ(carrier->property("TvkTest32XVersion").toInt(), 5);
    EXPECT_FALSE(createControl("TvkTest32.Nothing", "Nothing"));
}

TEST(Library, MakesEveryControlAndLetsItBeDrivenByName)
{
    GroupBoxX window("Controls", "All controls");
    auto *grid = new QGridLayout(&window);
    for (const QString name :
         {"DetailStripChart", "AdvancedStripChartX", "ProgressBarX", "SpinButtonX", "SpinEditX", "FloatEditX",
          "DateTimePickerX", "DeclarationsX", "ComboBoxX", "ButtonX", "GroupBoxX"}) {
        QWidget *control = test::must(createControl("TvkTest32." + name, name));
        EXPECT_EQ(control->metaObject()->className(), "controls::" + name);
        EXPECT_TRUE(control->property("Enabled").toBool());
        control->setProperty("Caption", name);
        control->setProperty("Value", 12);
        control->setProperty("Position", 40);
        grid->addWidget(control, grid->count() / 2, grid->count() % 2);
    }
    bool isSpinEdit = false;
    QMetaObject::invokeMethod(&test::child(window, "SpinEditX"), "ClassNameIs",
                              Q_RETURN_ARG(bool, isSpinEdit), Q_ARG(QString, "tspinedit"));
    EXPECT_TRUE(isSpinEdit);
    test::lookAt(window);
}

TEST(AdvancedStripChart, HandsOutTheLowestOfTenHandles)
{
    AdvancedStripChartX chart("StripChart");
    const auto add = [&] { return chart.AddCurve(AdvancedStripChartX::LeftAxis, 0, "Voltage", 1000); };
    for (int handle = 1; handle <= 10; ++handle)
        EXPECT_EQ(add(), handle);
    EXPECT_EQ(add(), 0);
    chart.RemoveCurve(3);
    chart.RemoveCurve(-1);
    EXPECT_FALSE(chart.AddDataPoint(3, 0, 0));
    EXPECT_TRUE(chart.AddDataPoint(11, 0, 0));
    EXPECT_EQ(add(), 3);
    chart.RemoveAllCurves();
    EXPECT_FALSE(chart.AddDataPoint(10, 0, 0));
    EXPECT_EQ(add(), 1);
}

TEST(AdvancedStripChart, KeepsTheNewestPointsInTheirOrderOfArrival)
{
    AdvancedStripChartX chart("StripChart");
    const int curve = chart.AddCurve(AdvancedStripChartX::RightAxis, 0, "Current", 3);
    for (const double x : {9, 7, 8, 6})
        chart.AddDataPoint(curve, x, -x);
    EXPECT_THAT(chart.points(curve), ElementsAre(QPointF(7, -7), QPointF(8, -8), QPointF(6, -6)));

    chart.SetAxis(AdvancedStripChartX::BottomAxis, true, false, 5, 20, "Time");
    chart.SetAxis(3, false, false, 0, 1, "None");
    EXPECT_THAT(chart.Chart->shownRange(Chart::Bottom), Pair(6, 20));

    chart.ClearAllCurves();
    chart.AddDataPoint(curve, 1, 2);
    EXPECT_THAT(chart.points(curve), ElementsAre(QPointF(1, 2)));
}

TEST(DetailChart, ScrollsThroughTheLatestSamples)
{
    DetailStripChart chart("Detail");
    chart.ClearChart();
    EXPECT_THAT(chart.Chart1->shownRange(Chart::Left), Pair(11, 398));
    chart.AddToChart(5, 3.5, 100);
    EXPECT_THAT(chart.Chart1->shownRange(Chart::Bottom), Pair(4, 6));
    EXPECT_THAT(chart.Chart1->shownRange(Chart::Left), Pair(2.5, 4.5));

    for (int time = 338; time > 5; --time)
        chart.AddToChart(time, 3.5, 100);
    EXPECT_EQ(chart.Chart1->pointCount(chart.Series2), 333);
    EXPECT_EQ(chart.Chart1->point(chart.Series1, 0).x(), 6);

    chart.ClearChart();
    EXPECT_EQ(chart.Chart1->pointCount(chart.Series1), 0);
    EXPECT_THAT(chart.Chart1->shownRange(Chart::Bottom), Pair(6, 338));
}

} // namespace
} // namespace controls
