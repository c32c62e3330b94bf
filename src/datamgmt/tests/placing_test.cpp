#include "datamgmt/chart/chartwindow.h"
#include "datamgmt/tests/clientfixture.h"

#include <QTest>

using namespace test;
using testing::ElementsAre;

namespace {

TEST_F(Client, TextsAndLinesOfAChartAreAddedEditedAndRemoved)
{
    putCell("Cell7.012");
    start({"Cell7.012", "Default.QCT"});
    auto &chart = dynamic_cast<datamgmt::ChartWindow &>(*activeChild());
    const datamgmt::ChartContent &content = chart.content();
    auto *canvas = child(chart, "Chart").findChild<QWidget *>();
    const QPoint place(150, 200);
    for (datamgmt::TCurveSettings &curve : chart.content().files.front().curves)
        curve.Plotted = false; // a click would choose its colour
    chart.view().contentChanged();

    onceOpen("AnnotationForm", [](QWidget &form) {
        type(form, "AnnotationEdit", "Rest");
        click(form, "AxisRadioGroup1");
        lookAt(form);
        click(form, "OKBtn");
    });
    choose("Addannotation1");
    EXPECT_TRUE(chart.isPlacing());
    EXPECT_FALSE(window->UnSavedData);
    QTest::mouseClick(canvas, Qt::LeftButton, {}, place);
    ASSERT_EQ(content.annotations.size(), 1);
    EXPECT_EQ(content.annotations[0].Axis, datamgmt::RightAxis);
    EXPECT_TRUE(window->UnSavedData);

    // Edited, it waits for its new place, and can't be taken away meanwhile.
    onceOpen("AnnotationForm", [](QWidget &form) { click(form, "OKBtn"); });
    QTest::mouseClick(canvas, Qt::RightButton, {}, place + QPoint(5, 0));
    ASSERT_TRUE(chart.isPlacing());
    QTest::mouseClick(canvas, Qt::RightButton, {}, place + QPoint(5, 0));
    child(chart, "PopupMenu1").hide();
    QTest::mouseClick(canvas, Qt::LeftButton, {}, place);
    ASSERT_EQ(content.annotations.size(), 1);

    onceOpen("AnnotationForm", [](QWidget &form) {
        type(form, "AnnotationEdit", "");
        click(form, "OKBtn");
    });
    QTest::mouseClick(canvas, Qt::RightButton, {}, place + QPoint(5, 0));
    EXPECT_TRUE(content.annotations.empty());

    onceOpen("LineForm", [](QWidget &form) {
        lookAt(form);
        click(form, "OKBtn");
    });
    choose("Addline1");
    QTest::mousePress(canvas, Qt::LeftButton, {}, place);
    QTest::mouseRelease(canvas, Qt::LeftButton, {}, place + QPoint(60, 60));
    ASSERT_EQ(content.lines.size(), 1);
    EXPECT_TRUE(content.lines[0].Arrow);
    QTest::mouseClick(canvas, Qt::RightButton, {}, place + QPoint(90, 90)); // on its extension
    EXPECT_TRUE(content.lines.empty());
    EXPECT_THAT(user.seen(), ElementsAre("Place annotation on the chart.", "Place annotation on the chart.",
                                         "Press left mouse button on starting point and drag to end point",
                                         "Remove line?"));
}

} // namespace
