/*
 * Drives a ChartView with simulated mouse events and compares what it shows, reports and writes
 * back into the chart's content. The Chart fixture holds that content and the view on it; a test
 * changes the content, calls apply() to have it drawn, and then uses drag() or single clicks.
 * valuesAt() translates a pixel into axis values by way of the view's own read-out, which gives
 * the tests their expected numbers. Zooming changes that translation, so such values are read
 * beforehand.
 */
#include "datamgmt/chart/view/chartview.h"
#include "datamgmt/chart/view/plotlibrary.h"
#include "datamgmt/chart/view/seriespoints.h"
#include "datamgmt/timechart/timechart.h"
#include "testing/windows/windows.h"

#include <gmock/gmock.h>

#include <QSignalSpy>
#include <QTest>

using namespace datamgmt;
using namespace test;
using testing::ElementsAre;

namespace {

// A chart with a curve on each of its axes, and its user's mouse.
class Chart : public testing::Test
{
protected:
    Chart()
    {
        const auto time = std::make_shared<Values>(Values{0, 1, 2, 3, 4});
        const auto records = std::make_shared<RecordNumbers>(RecordNumbers{1, 2, 3, 5, 8});
        const Values shapes[] = {
            {3, 4.2, 4.2, 3, 3}, {1, 1, 0, -1, 0}, {20, 25, 30, 25, 20}, {0, 1, 1, 0, 0}};
        TDataFileRec file{.id = 1, .curves = std::vector<TCurveSettings>(YAxisCount)};
        Plot plot;
        for (quint8 axis = 0; axis < YAxisCount; ++axis) {
            file.curves[axis] = {.Plotted = true,
                                 .Yaxis = axis,
                                 .Legend = QString("Curve on axis %1").arg(axis),
                                 .CurveColor = std::array<TColor, 4>{0xFF0000, 0x0000FF, 0x008000, 0}[axis]};
            plot.series.push_back({.file = 1,
                                   .curve = axis,
                                   .x = time,
                                   .y = std::make_shared<Values>(shapes[axis]),
                                   .records = records});
        }
        content.files.push_back(std::move(file));
        // The tests give places in pixels and count on this size, where 90 pixels are a tenth of
        // the width.
        view.resize(900, 600);
        view.show();
        apply();
        view.setPlot(std::make_shared<Plot>(std::move(plot)));
        draw();
    }

    void apply()
    {
        // The view works on content itself, so a test edits that in place and only has to announce
        // the change.
        view.contentChanged();
        draw();
    }
    // Lets pending events run, so that a queued repaint is done before a test looks.
    static void draw() { QTest::qWait(0); }
    void drag(QPoint from, QPoint to, Qt::MouseButton button = Qt::LeftButton)
    {
        QTest::mousePress(canvas, button, {}, from);
        // The moves are built by hand to carry the held button. The one halfway makes the view see
        // a movement before the final place.
        for (const QPoint place : {(from + to) / 2, to}) {
            QMouseEvent move(QEvent::MouseMove, place, canvas->mapToGlobal(place), Qt::NoButton, button, {});
            QApplication::sendEvent(canvas, &move);
        }
        QTest::mouseRelease(canvas, button, {}, to);
        draw();
    }
    // The values under the pointer, for X and the four Y axes.
    QList<double> valuesAt(QPoint place)
    {
        QString text;
        // sendEvent() returns after the delivery, so text is filled by then. The connection must
        // be cut before the return because its handler refers to this local.
        const auto connection = QObject::connect(&view, &ChartView::pointerMoved,
                                                 [&](const QString &readOut) { text = readOut; });
        QMouseEvent move(QEvent::MouseMove, place, canvas->mapToGlobal(place), Qt::NoButton, Qt::NoButton,
                         {});
        QApplication::sendEvent(canvas, &move);
        QObject::disconnect(connection);
        QList<double> values;
        // The parts read "name: value" with X first, so a Y axis is found at its number plus one.
        // Text that isn't a number counts as 0.
        for (const QString &part : text.split("; "))
            values << part.section(": ", 1).toDouble();
        return values;
    }

    // The order of these members matters: content is made from kind, view from both, and canvas is
    // searched for in view.
    const TimeChartKind kind;
    ChartContent content{.settings = kind.newSettings()};
    ChartView view{content, kind};
    QWidget *canvas = view.findChild<QWidget *>();
    const QPoint middle{400, 300};
};

TEST_F(Chart, TitlesTellQuantityBasisAndLevel)
{
    TChartSettings &settings = content.settings;
    struct Case {
        int axis;
        quint8 data;
        const char *own, *title;
    };
    const auto expectTitles = [&](std::initializer_list<Case> cases) {
        // titleOf() is asked right after the change, without apply(). What a case sets stays for
        // the cases after it.
        for (const Case &c : cases) {
            settings.axis(c.axis).Data = c.data;
            settings.axis(c.axis).AltCaption = c.own;
            EXPECT_EQ(view.titleOf(c.axis), c.title);
        }
    };
    expectTitles(
        {{LeftAxis, 0, "", "Voltage/V"}, {XAxis, 4, "", "Capacity/Ah"}, {XAxis, 0, "Hours", "Hours"}});
    settings.PlotSpecific = settings.PlotSpecificArea = true;
    settings.Y[RightAxis].VLevelAct = true;
    // The level is rounded to four decimals, 3.1416, and follows even an own caption, but it is
    // left out for quantity 28 on the same axis.
    settings.Y[RightAxis].VLevel = 3.14159;
    expectTitles({{LeftAxis, 2, "", "Specific Current/mA/cm2"},
                  {XAxis, 0, "", "Time/h"},
                  {RightAxis, 9, "Own", "Own to 3.1416 V"},
                  {RightAxis, 28, "", "Specific Capacity/uAh/cm2"}});
    settings.PlotSpecificArea = false;
    expectTitles({{LeftAxis, 2, "", "Current/mA"}});
}

// A growing test passes through lengths that are round for a wider plot than this one.
TEST_F(Chart, LabelsKeepTheirDistanceAtEveryLength)
{
    auto *plot = static_cast<QCustomPlot *>(canvas);
    const QCPAxis *X = plot->axisRect()->axis(QCPAxis::atBottom);
    for (double last = 0.01; last < 0.02; last += 0.0005) {
        Plot longer;
        longer.series = {{.file = 1,
                          .curve = 0,
                          .x = std::make_shared<Values>(Values{0, last}),
                          .y = std::make_shared<Values>(Values{3, 4}),
                          .records = std::make_shared<RecordNumbers>(RecordNumbers{1, 2})}};
        view.setPlot(std::make_shared<Plot>(std::move(longer)));
        draw();
        // This is a division of whole numbers, so more than 48 means at least 49 pixels for a
        // label.
        EXPECT_GT(plot->axisRect()->width() / X->tickVectorLabels().size(), 48) << last;
    }
}

TEST_F(Chart, UndoingAZoomBringsAllAxesBackToTheSettings)
{
    // One axis gets fixed limits, so that undoing has to bring back a set range beside the
    // automatic ones.
    content.settings.Y[RightAxis].MinAuto = content.settings.Y[RightAxis].MaxAuto = false;
    content.settings.Y[RightAxis].Min = -5;
    content.settings.Y[RightAxis].Max = 5;
    apply();
    const ShownRanges before = view.shownRanges();
    EXPECT_EQ(before.Y[RightAxis], (ShownRange{-5, 5}));

    // Pixels count downward, so (300, 400) is the lower left corner of the rectangle dragged next
    // and holds the new minimum of X and of each Y axis.
    const QList<double> corner = valuesAt({300, 400});
    drag({300, 200}, {500, 400});
    const ShownRanges zoomed = view.shownRanges();
    EXPECT_TRUE(zoomed.isZoomed);
    EXPECT_NEAR(zoomed.X.min, corner[0], 1e-4);
    for (int axis = 0; axis < YAxisCount; ++axis)
        EXPECT_NEAR(zoomed.Y[axis].min, corner[axis + 1], 1e-4) << axis;
    // Dragging with the right button shifts the picture: moved to the right, it shows smaller X
    // values. The undo below has to take back this shift as well as the zoom.
    drag(middle, middle + QPoint(50, 20), Qt::RightButton);
    EXPECT_LT(view.shownRanges().X.min, zoomed.X.min);

    view.undoZoom();
    EXPECT_EQ(view.shownRanges(), before);
}

TEST_F(Chart, RefusesTheSixthZoomIntoTwoSeconds)
{
    content.settings.X.Data = 2; // in seconds
    content.settings.XScale = 1;
    apply();
    QSignalSpy refused(&view, &ChartView::zoomRefused);
    const auto zoom = [&] { drag({250, 200}, {550, 400}); };
    while (view.shownRanges().X.max - view.shownRanges().X.min > 2)
        zoom();
    for (int times = 0; times < 5; ++times)
        zoom();
    EXPECT_EQ(refused.count(), 0);
    // Taken after the last zoom that was accepted, since the refused one must leave the ranges as
    // they are.
    const ShownRanges shown = view.shownRanges();
    zoom();
    EXPECT_EQ(refused.count(), 1);
    EXPECT_EQ(view.shownRanges(), shown);
}

TEST_F(Chart, PlacesTextsAndLinesWhereTheMouseDropsThem)
{
    QSignalSpy edited(&view, &ChartView::edited);
    const QPoint end(600, 200);
    // Index 0 is X, and a Y axis has its number plus one: index 4 is AddRightAxis, used by the
    // line, and index 3 AddLeftAxis, used by the text.
    const QList<double> atMiddle = valuesAt(middle), atEnd = valuesAt(end);
    view.place(TLine{.Axis = AddRightAxis, .Arrow = true});
    EXPECT_TRUE(view.isBusy());
    drag(middle, end);
    ASSERT_EQ(content.lines.size(), 1);
    EXPECT_NEAR(content.lines[0].XPosStart, atMiddle[0], 1e-4);
    EXPECT_NEAR(content.lines[0].YPosEnd, atEnd[4], 1e-4);

    // Its start is moved within the reach of four pixels; a fifth one zooms.
    drag(middle + QPoint(4, -4), {300, 300});
    // The drag began beside the start of the line and took only that along, so the other end must
    // still be at its old place.
    EXPECT_LT(content.lines[0].XPosStart, atMiddle[0]);
    EXPECT_NEAR(content.lines[0].XPosEnd, atEnd[0], 1e-4);
    EXPECT_FALSE(view.shownRanges().isZoomed);

    view.place(TAnnotation{.Text = "End of charge", .Axis = AddLeftAxis});
    QTest::mouseClick(canvas, Qt::LeftButton, {}, {5, 5}); // beside the plot
    EXPECT_TRUE(content.annotations.empty());
    QTest::mouseClick(canvas, Qt::LeftButton, {}, middle);
    ASSERT_EQ(content.annotations.size(), 1);
    EXPECT_NEAR(content.annotations[0].YPos, atMiddle[3], 1e-4);
    // Placing the line, moving its start and placing the text make three edits. The click beside
    // the plot made none and left the text waiting for its place.
    EXPECT_EQ(edited.count(), 3);
    EXPECT_FALSE(view.isBusy());

    // The text stands to the right of its place, half above and half below.
    QSignalSpy texts(&view, &ChartView::annotationClicked), menus(&view, &ChartView::menuAsked);
    // The first two places lie on the text, the third on free ground, where the click asks for the
    // menu.
    for (const QPoint place : {middle + QPoint(3, -5), middle + QPoint(60, 5), QPoint(500, 100)})
        QTest::mouseClick(canvas, Qt::RightButton, {}, place);
    EXPECT_EQ(texts.count(), 2);
    EXPECT_EQ(menus.count(), 1);
    lookAt(view, "ChartWithItems");
}

TEST_F(Chart, AxesAndLegendStayWhereTheyWereDragged)
{
    TChartSettings &settings = content.settings;
    settings.AxisUseCusPos = settings.LegendUseCusPos = true;
    apply();
    // From the first pixel of the plot on its left, where the left axis is.
    const auto leftEdge = [&] {
        int x = 0;
        // Outside the plot the read-out is five zeros, so the scan stops at the first pixel that
        // has a position.
        while (valuesAt({x, 300}) == QList<double>(5, 0))
            ++x;
        return x;
    };
    const int before = leftEdge();
    drag({before, 300}, {before + 90, 300});
    // One percent is 9 pixels, so rounding to the nearest one shifts the edge by up to 4.5, which
    // the tolerance of 6 covers.
    EXPECT_NEAR(leftEdge(), before + 90, 6); // margins are whole percents of 900 pixels

    const QPoint legend(settings.LegendCusLeftPos, settings.LegendCusTopPos);
    // The legend is grasped 10 pixels inside its corner, so it moves by -290 - 10 = -300 across
    // and 60 - 10 = 50 down.
    drag(legend + QPoint(10, 10), legend + QPoint(-290, 60));
    EXPECT_EQ(QPoint(settings.LegendCusLeftPos, settings.LegendCusTopPos), legend + QPoint(-300, 50));
    EXPECT_FALSE(view.shownRanges().isZoomed);
    lookAt(view, "DraggedAxes");
}

TEST_F(Chart, StaysAsItIsWhileItIsPrintedInAnotherShape)
{
    TChartSettings &settings = content.settings;
    settings.LegendUseCusPos = true;
    // The position is the middle of the view, 450 of 900 and 300 of 600, which on paper of 500 by
    // 1000 becomes (250, 500).
    settings.LegendCusLeftPos = 450;
    settings.LegendCusTopPos = 300;
    apply();
    const TChartSettings before = settings;
    const QList<double> values = valuesAt(middle);
    QImage paper(500, 1000, QImage::Format_RGB32);
    paper.fill(Qt::white);
    {
        QPainter painter(&paper);
        view.paint(painter, paper.rect());
    }
    EXPECT_EQ(settings, before);
    EXPECT_EQ(valuesAt(middle), values);
    // The legend's corner is in the middle there too.
    const auto isFrame = [&](QPoint place) { return paper.pixelColor(place).lightness() < 160; };
    int width = 0;
    // Follows the dark upper edge of the legend from just right of its corner. Looking at three
    // rows of pixels allows for a rounding by one either way.
    while (isFrame({252 + width, 501}) || isFrame({252 + width, 500}) || isFrame({252 + width, 499}))
        ++width;
    EXPECT_GT(width, 50);
}

TEST_F(Chart, KeepsItsRoomBesideALongName)
{
    content.settings.LegendON = false;
    apply();
    const int alone = view.plotSize().width();
    content.settings.LegendON = true;
    content.files[0].curves[0].Legend = QString(200, u'n');
    apply();
    // The legend may take a third of the view, 900 / 3 = 300 pixels, and 60 more, however long the
    // name is.
    EXPECT_GT(view.plotSize().width(), alone - view.width() / 3 - 60); // with its icon and frame
    lookAt(view, "ChartWithALongName");
}

TEST_F(Chart, TellsTheRecordBehindAClick)
{
    QSignalSpy clicks(&view, &ChartView::seriesClicked);
    content.settings.Y[LeftAxis].MinAuto = false; // so that only one curve runs there
    content.settings.Y[LeftAxis].Min = 2;
    for (const int axis : {int(RightAxis), int(AddLeftAxis), int(AddRightAxis)})
        content.files[0].curves[axis].Plotted = false;
    apply();
    QPoint place(0, 300);
    // Clicks along one height, 3 pixels further each time, until a click hits the curve. The curve
    // rises from 3 to 4.2 between X values 0 and 1, so the first hit from the left has to lie
    // there.
    while (clicks.isEmpty() && place.x() < view.width()) {
        place.rx() += 3;
        QTest::mouseClick(canvas, Qt::LeftButton, {}, place);
    }
    ASSERT_EQ(clicks.count(), 1);
    EXPECT_EQ(clicks[0][0].value<size_t>(), 0);
    EXPECT_NEAR(valuesAt(place)[0], 0.5, 0.5);
}

// Between two passes through the picture lie thousands of points outside.
TEST_F(Chart, DrawsEachPassOfACyclingTestFromEdgeToEdge)
{
    constexpr int passes = 9, pointsInPass = 3000;
    Values x, y;
    for (int i = 0; i < passes * pointsInPass; ++i) {
        const int pass = i / pointsInPass, place = i % pointsInPass;
        // Even passes run upward from 0 and odd ones downward from 3000, so the picture is crossed
        // in both directions.
        x.push_back(pass % 2 ? pointsInPass - place : place);
        y.push_back(pass);
    }
    auto *plot = static_cast<QCustomPlot *>(canvas);
    QCPAxis &X = *plot->axisRect()->axis(QCPAxis::atBottom), &Y = *plot->axisRect()->axis(QCPAxis::atLeft);
    // The limits fall between points, so to reach both edges a line must include the neighbours
    // outside, 2000 and 2011.
    X.setRange(2000.2, 2010.7);
    Y.setRange(-1, passes);
    const QRect clip = plot->axisRect()->rect();
    const SeriesPoints points(std::make_shared<Values>(x), std::make_shared<Values>(y));
    std::map<int, std::pair<double, double>> drawn; // from where to where, by pass
    for (const QPolygonF &line : points.lines({X, Y, clip})) {
        for (const QPointF point : line) {
            // A new pass starts with its limits the wrong way round, so that its first point sets
            // both.
            auto &[from, to] = drawn.try_emplace(qRound(Y.pixelToCoord(point.y())), 1e9, -1e9).first->second;
            from = std::min(from, point.x());
            to = std::max(to, point.x());
        }
    }
    ASSERT_EQ(drawn.size(), passes);
    for (const auto &[pass, part] : drawn) {
        EXPECT_LE(part.first, clip.left()) << pass;
        EXPECT_GE(part.second, clip.right()) << pass;
    }
}

TEST_F(Chart, DrawsWhatADamagedFileAsksFor)
{
    TChartSettings &settings = content.settings;
    settings.LegendAlign = 7;
    settings.LegendPos = -500;
    settings.MaxRows = -1;
    settings.Y[LeftAxis] = {
        .Data = 200, .Min = 10, .Max = 5, .MinAuto = false, .MaxAuto = false, .MinorTicks = -3};
    settings.Y[RightAxis] = {.LogAxis = true, .Increment = 1e-300, .AutIncr = false}; // with values below 0
    // Taken at its word, this increment would ask for 4 / 1e-9, or four billion, steps over the
    // curve's X values from 0 to 4.
    settings.X = {.AxisPos = -1000, .Increment = 1e-9, .AutIncr = false};
    content.annotations.push_back({.Text = "?", .Axis = 99, .XPos = 1e300, .YPos = -1e300});
    content.lines.push_back({.Axis = 99, .XPosStart = -1e300, .XPosEnd = std::nan("")});
    apply();
    lookAt(view, "DamagedChart");
    settings.AxisUseCusPos = true;
    settings.LeftAxisCusPos = 5000;
    settings.AddRightAxisCusPos = -1e300;
    apply();
    // Even with the axes sent far out of the picture, a place outside the plot has to read as five
    // zeros.
    EXPECT_EQ(valuesAt({-10, -10}), QList<double>(5, 0));
}

} // namespace
