/*
 * Measures opening, zooming and extending time charts of very large files, in time, memory and
 * responsiveness. The fixture writes the data file and owns the chart's content, the view and the
 * reader that turns content into plots. A test adds files first and then loads: the reader works
 * on a second thread while the test's thread keeps handling events and notes the first picture and
 * the longest pause. Later loads keep the reader, so they show what a change costs once the file
 * has been read.
 */
#include "benchmarks/datafile/largefile.h"
#include "datamgmt/chart/view/chartview.h"
#include "datamgmt/core/content/shownpart.h"
#include "datamgmt/timechart/timechart.h"
#include "formats/datafile/headerdata.h"
#include "platform/files/files.h"

#include <QApplication>

#include <future>

#include <malloc.h>

using namespace datamgmt;
using namespace test::legacy;

namespace {

using Clock = std::chrono::steady_clock;

double secondsSince(Clock::time_point start)
{
    return std::chrono::duration<double>(Clock::now() - start).count();
}

double residentBytes()
{
    // Hands freed heap pages back to the system first, so that the resident size counts what is
    // still in use.
    malloc_trim(0);
    constexpr double pageSize = 4096;
    // The second field of statm is the resident size in pages.
    return test::contentOf("/proc/self/statm").split(' ').value(1).toDouble() * pageSize;
}

// A chart with voltage and current of months.
class MonthsOfATest : public testing::Test
{
protected:
    MonthsOfATest()
    {
        // Stamps each record of the repeated block with its own time, cycle and number. The member
        // records runs on across blocks, so the values keep rising through the file and it ends as
        // the total count. With 300 ticks, or 3 s, a record, a gigabyte spans more than four
        // months.
        writeLargeFile(oneCycle(), gigabyte, [this](QByteArray &block) {
            constexpr int recordSize = 264, testTime = 21, cycle = 11, number = 230;
            constexpr qint64 ticksPerRecord = 300;
            for (qsizetype at = 0; at < block.size(); at += recordSize, ++records) {
                put(block, at + testTime, records * ticksPerRecord);
                // Records 0 to 3999 belong to cycle 1, record 4000 begins cycle 2.
                put(block, at + cycle, qint32(records / 4000 + 1));
                put(block, at + number, qint32(records + 1));
            }
        });
        view.resize(1600, 900);
        view.show();
        view.contentChanged();
        draw();
    }

    static void draw()
    {
        QApplication::processEvents(); // draws
        QApplication::processEvents(); // shows
    }
    void addFile(const QString &path)
    {
        formats::TReadDataFile file(path);
        formats::THeaderData header;
        file.GetHeaderData(header);
        // Points into the vector, so it is valid only until the push_back below; makeCurves has to
        // come before that.
        const TDataFileRec *before = content.files.empty() ? nullptr : &content.files.back();
        TDataFileRec added{.id = int(content.files.size()) + 1, .DataFileName = path};
        kind.makeCurves(added, file, header, before, content.settings, colors);
        content.files.push_back(std::move(added));
    }
    void load()
    {
        // Both moments start here, so the first pause counts from the start of the load.
        loadStart = lastMoment = Clock::now();
        const auto showSoon = [this](const PlotPtr &plot) {
            // The reader calls this on its own thread. The queued call moves setPlot to the thread
            // of the view, because widgets may be touched only there.
            QMetaObject::invokeMethod(
                &view, [this, plot] { view.setPlot(plot); }, Qt::QueuedConnection);
        };
        // The shown ranges are read here, on the view's thread, and copied into the task. The
        // content is taken by reference and must not change until the task ends.
        std::future<LoadOutcome> loading = std::async(std::launch::async, [&, shown = view.shownRanges()] {
            return reader->load(content, shown, {.show = showSoon});
        });
        constexpr auto moment = std::chrono::milliseconds(1);
        while (loading.wait_for(moment) != std::future_status::ready) {
            constexpr int oneEvent = 0; // ms
            QApplication::processEvents(QEventLoop::AllEvents, oneEvent);
            // Still 0 only until the fixture's first picture, so later loads don't overwrite the
            // time.
            if (firstPicture == 0 && !view.plot()->series.empty()) {
                draw();
                firstPicture = secondsSince(loadStart);
            }
            // Measures the time since the previous turn of the loop, including its 1 ms wait, the
            // events and any drawing; the longest turn is how long the window stood still.
            longestStill = std::max(longestStill, secondsSince(std::exchange(lastMoment, Clock::now())));
        }
        const LoadOutcome outcome = loading.get();
        ASSERT_TRUE(outcome.problems.empty());
        view.setPlot(outcome.plot);
        draw();
    }
    double secondsToLoad()
    {
        const auto loadAfresh = [this] {
            // Without a new reader, later runs could profit from what the first one read. The old
            // one goes first, so that two never exist together.
            reader.reset();
            reader = kind.makeReader();
            load();
        };
        return bench::secondsOf(loadAfresh, 3);
    }
    // Hands change the run's number from 0 up, so that it can ask for something new each time. The
    // reader stays the same, and change itself is timed too.
    void report(const char *name, double goal, std::function<void(int run)> change)
    {
        int run = 0;
        bench::report(name, bench::secondsOf([&] {
                                change(run++);
                                view.contentChanged();
                                load();
                            }) * 1000,
                      goal, "ms");
    }
    void zoom(double min, double max)
    {
        content.settings.X.Min = min;
        content.settings.X.Max = max;
        // Equal limits mean automatic ones, so zoom(0, 0) undoes a zoom.
        content.settings.X.MinAuto = content.settings.X.MaxAuto = min == max;
        view.contentChanged();
    }
    void plotAgainst(quint8 quantity)
    {
        content.settings.X.Data = quantity;
        content.settings.XScale = kind.XScales[quantity];
        view.contentChanged();
    }

    // The order matters: the content takes its settings from the kind, and the view and the reader
    // are made from the members above them.
    const TimeChartKind kind;
    AutoColors colors;
    ChartContent content{.settings = kind.newSettings()};
    ChartView view{content, kind};
    std::unique_ptr<ChartReader> reader = kind.makeReader();
    qint64 records = 0;
    Clock::time_point loadStart, lastMoment;
    double firstPicture = 0, longestStill = 0;
};

} // namespace

TEST_F(MonthsOfATest, OpenAndZoomLikeASmallOne)
{
    const double bare = bench::secondsOf(readEachPoint);
    addFile(dataFilePath);
    // Taken after the curves are made but before the first load, so the difference is what loading
    // keeps.
    const double memory = residentBytes();
    const double whole = secondsToLoad();
    bench::report("time chart of 1 GB, first picture", firstPicture, 0.3, "s");
    bench::report("time chart of 1 GB, all points", whole / bare, 3, "times a bare pass");
    bench::report("time chart of 1 GB, memory", (residentBytes() - memory) / double(records), 130,
                  "bytes a record");
    ASSERT_EQ(view.plot()->series.at(0).x->size(), records);

    // The left edge moves with each run: 1000 to 2000, then 1010 to 2000.
    report("time chart of 1 GB, zoom", 100, [&](int run) { zoom(1000 + 10 * run, 2000); });
    report("time chart of 1 GB, zoom undone", 100, [&](int) { zoom(0, 0); });
    report("time chart of 1 GB, another unit", 100, [&](int run) {
        content.settings.Y[RightAxis].Data = run % 2 ? 1 : 2;
        view.contentChanged();
    });
    report("time chart of 1 GB, 100 new records", 100,
           [this](int) { addRecords(100, {.mode = 4, .step = 4, .seconds = 3.0 * double(records)}); });
    constexpr quint8 capacity = 4, voltage = 6;
    report("time chart of 1 GB, another quantity on X", 1000,
           [&](int run) { plotAgainst(run % 2 ? voltage : capacity); });
    for (const quint8 quantity : {capacity, voltage}) {
        plotAgainst(quantity);
        load();
        report("time chart of 1 GB against voltage or capacity, zoom", 250,
               [&](int run) { zoom(3.1 + run * 0.01, 3.2); });
        report("time chart of 1 GB against voltage or capacity, zoom undone", 250, [&](int) { zoom(0, 0); });
    }
}

TEST_F(MonthsOfATest, FiveOfThemTakeFiveTimesAsLong)
{
    addFile(dataFilePath);
    const double one = secondsToLoad();
    for (int number = 1; number < 5; ++number) {
        // Replaces every 7 in the path, so the path needs one for the copies to get names of their
        // own.
        const QString path = QString(dataFilePath).replace("7", QString::number(number));
        test::must(platform::copyFile(dataFilePath, path));
        addFile(path);
    }
    // Forgets the pauses of the single file, so that only loads of all five count.
    longestStill = 0;
    const double five = secondsToLoad();
    bench::report("five time charts of 1 GB in one", five / one, 5, "times one");
    bench::report("five time charts of 1 GB in one, longest stand-still", longestStill * 1000, 300, "ms");
}
