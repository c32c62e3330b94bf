/*
 * Draws a chart of twenty million noisy points and measures how it follows the mouse and how it
 * turns into a PDF. The fixture builds the curves, shows the view and draws it once, so that the
 * tests start from a finished picture. They then send mouse events straight to the canvas, and
 * each event is followed by a full round of drawing, which is thus part of the time measured.
 */
#include "benchmarks/figures.h"
#include "datamgmt/chart/view/chartview.h"
#include "datamgmt/timechart/timechart.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QBuffer>
#include <QMouseEvent>
#include <QPainter>
#include <QPdfWriter>

#include <random>

namespace {

using namespace datamgmt;

// Months of recording: twenty million points on four axes. Noise makes the longest lines.
class LargeChart : public testing::Test
{
protected:
    LargeChart()
    {
        constexpr size_t pointsPerCurve = 5'000'000;
        std::minstd_rand noise;
        auto time = std::make_shared<Values>(pointsPerCurve);
        // The number of the point over 3600: seconds as hours, up to about 1,389 of them. The four
        // curves share these values.
        for (size_t i = 0; i < time->size(); ++i)
            (*time)[i] = double(i) / 3600;
        TDataFileRec file{.id = 1};
        auto plot = std::make_shared<Plot>();
        for (quint8 axis = 0; axis < YAxisCount; ++axis) {
            auto values = std::make_shared<Values>(pointsPerCurve);
            // A slow wave between 3.1 and 4.1, shifted for each axis, with noise of up to 0.198 on
            // top, so that neighbouring points differ nearly everywhere.
            for (size_t i = 0; i < values->size(); ++i)
                (*values)[i] = 3.6 + 0.5 * std::sin(double(i) / 1e5 + axis) + double(noise() % 100) / 500;
            // The shift gives each curve a colour of its own: 0x800000, 0x080000, 0x008000 and
            // 0x000800.
            file.curves.push_back({.Plotted = true,
                                   .Yaxis = axis,
                                   .Legend = QString("Curve %1").arg(axis),
                                   .CurveColor = printing::TColor(0x800000 >> (axis * 4))});
            plot->series.push_back(
                {.file = 1, .curve = axis, .x = time, .y = std::move(values), .records = {}});
        }
        content.files.push_back(std::move(file));

        view.resize(1600, 900);
        view.show();
        // The view only refers to `content`, so it has to be told of the new file before it gets
        // the plot of its curves.
        view.contentChanged();
        view.setPlot(std::move(plot));
        draw();
    }

    static void draw()
    {
        QApplication::processEvents(); // draws
        QApplication::processEvents(); // shows
    }
    void mouse(QEvent::Type type, QPointF place)
    {
        // `isPressed` stands for the state after the event, as Qt has it: set it to true before a
        // press and to false before a release. A move names no button as its cause but still tells
        // which one is held.
        QWidget *canvas = view.findChild<QWidget *>();
        QMouseEvent event(type, place, canvas->mapToGlobal(place),
                          type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton,
                          isPressed ? Qt::LeftButton : Qt::NoButton, Qt::NoModifier);
        QApplication::sendEvent(canvas, &event);
        draw();
    }
    double milliseconds(std::function<void(int run)> work)
    {
        int run = 0;
        // Each run gets the next number, from 0, so that the work can differ from run to run. The
        // same event again might leave nothing to redraw.
        return bench::secondsOf([&] { work(run++); }, 9) * 1000;
    }

    // The order of these three matters: `content` takes its settings from `kind`, and `view` is
    // built on both.
    const TimeChartKind kind;
    ChartContent content{.settings = kind.newSettings()};
    ChartView view{content, kind};
    bool isPressed = false;
};

TEST_F(LargeChart, FollowsTheMouse)
{
    QString readOut;
    QObject::connect(&view, &ChartView::pointerMoved, [&](const QString &text) { readOut = text; });
    bench::report("chart of 20 million points, read-out", milliseconds([&](int run) {
                      mouse(QEvent::MouseMove, {700.0 + run, 400});
                  }),
                  30, "ms");
    // Shows that the pointer was really over the chart, and the read-out not an empty one.
    EXPECT_FALSE(readOut.startsWith("X: 0;"));

    const QPointF entry(content.settings.LegendCusLeftPos + 20, content.settings.LegendCusTopPos + 10);
    // Goes back and forth between two places 20 pixels apart in the legend, so that another curve
    // has to be highlighted in each run.
    bench::report("chart of 20 million points, curve highlighted by its legend entry",
                  milliseconds([&](int run) { mouse(QEvent::MouseMove, entry + QPointF(0, run % 2 * 20)); }),
                  150, "ms");

    const QPointF start(300, 300), end(900, 600);
    // From here on a press and a release draw a new line, whose end the next press takes hold of.
    view.place(TLine());
    isPressed = true;
    mouse(QEvent::MouseButtonPress, start);
    isPressed = false;
    mouse(QEvent::MouseButtonRelease, end);
    ASSERT_EQ(content.lines.size(), 1);
    // A copy from before the dragging, to compare with at the end.
    const TLine line = content.lines.front();
    isPressed = true;
    mouse(QEvent::MouseButtonPress, end);
    bench::report("chart of 20 million points, dragged end of a line",
                  milliseconds([&](int run) { mouse(QEvent::MouseMove, end + QPointF(5 * run, 5 * run)); }),
                  30, "ms");
    isPressed = false;
    // Let go beyond the last place of the runs, which is 40 pixels from the old end, so the line
    // must have grown to the right.
    mouse(QEvent::MouseButtonRelease, end + QPointF(50, 50));
    EXPECT_GT(content.lines.front().XPosEnd, line.XPosEnd);
}

TEST_F(LargeChart, BecomesASmallPdfSoon)
{
    QByteArray bytes;
    // The painter, the writer and the buffer go in that order at the end of the work, so the PDF
    // is complete in `bytes`, and its finishing is timed too.
    const double seconds = bench::secondsOf([&] {
        QBuffer buffer(&bytes);
        buffer.open(QIODevice::WriteOnly);
        QPdfWriter writer(&buffer);
        QPainter painter(&writer);
        view.paint(painter, painter.viewport());
    });
    bench::report("chart of 20 million points, PDF", seconds, 3, "s");
    bench::report("chart of 20 million points, size of the PDF", double(bytes.size()) / 1e6, 5, "MB");
}

} // namespace
