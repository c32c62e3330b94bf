/*
 * Measures how fast the statistics window of the whole program fills and scrolls with many files.
 * A template that plots all 50 values and 20 copies of one data file go to the main form as start
 * arguments. Once the window has loaded, the test checks the grid's size, times a refresh up to
 * the finished picture and then times repaints at changing scroll positions.
 */
#include "benchmarks/datafile/largefile.h"
#include "datamgmt/program/windowkinds.h"
#include "datamgmt/statistics/frame/statisticswindow.h"

#include <QScrollBar>
#include <QTableView>

using namespace datamgmt;
using namespace test::legacy;

namespace {

void waitFor(const ChildWindow &window)
{
    // Sleeps until an event arrives instead of spinning, so the end of loading has to reach this
    // thread as an event.
    while (window.isLoading())
        QApplication::processEvents(QEventLoop::WaitForMoreEvents);
    QApplication::processEvents(); // draws
    QApplication::processEvents(); // shows
}

} // namespace

TEST(CycleStatistics, TwentyFilesOfFiveThousandCyclesAreShownAtOnce)
{
    constexpr int files = 20, cycles = 5000, values = 50;
    const QString folder = "C:\\Trevik\\System\\Lab1\\";
    test::putFile("C:\\DuvEzav.cfg", "\"C:\\Trevik\"\r\n\"Lab1\"\r\n");
    QByteArray all = "*********Trevik Template File*********\r\nVersion\t1.0\r\nCreated:\t\r\n\r\n"
                     "Cycle Statistics Chart\t1\r\n\tChart settings\r\n\t\tWindowState\tMaximized\r\n"
                     "\t\tXCapRangeStr\tall\r\n\tCurve\t1\r\n\t\tDataFileName\tTEMPLATE\r\n";
    for (int i = 1; i <= values; ++i)
        all += "\t\tPlotted\t" + QByteArray::number(i) + "\tTRUE\r\n";
    test::putFile(folder + "KVEL\\All.QCT", all);
    QStringList arguments{"All.QCT"};
    const QByteArray cell = fileOfShortCycles(cycles);
    for (int number = 1; number <= files; ++number)
        arguments << test::putFile(QString("C:\\data\\Cell.%1").arg(number, 3, 10, QChar(u'0')), cell);

    TMainForm client(windowKinds());
    client.start(arguments);
    auto &window = *client.findChild<StatisticsWindow *>();
    waitFor(window);
    ASSERT_EQ(window.statistics().grid->columnCount(), 1 + cycles);
    // 3 + 26 * 51 = 1,329 rows, under 5,001 columns.
    ASSERT_EQ(window.statistics().grid->rowCount(), 3 + (files + 6) * (values + 1));
    bench::report("cycle statistics of 20 files of 5,000 cycles, all values", bench::secondsOf([&] {
                      window.refresh();
                      waitFor(window);
                  }),
                  1, "s");
    auto &view = *window.findChild<QTableView *>();
    int step = 0;
    bench::report("cycle statistics of 20 files of 5,000 cycles, scrolling",
                  bench::secondsOf([&] {
                      ++step;
                      // The division comes first: a maximum of 5,000 moves by 714 a run. Qt clamps
                      // values beyond the maximum, so after about seven runs the view would stand
                      // still.
                      view.horizontalScrollBar()->setValue(view.horizontalScrollBar()->maximum() / 7 * step);
                      view.verticalScrollBar()->setValue(view.verticalScrollBar()->maximum() / 7 * step);
                      // repaint() paints before it returns, which keeps the drawing inside the
                      // measured time; update() would only queue it.
                      view.viewport()->repaint();
                  }) * 1000,
                  50, "ms");
}
