/*
 * Measures how fast cycles are found in a file of 1 GB and how fast a chart of many cycles is
 * redrawn. The reading is compared with a bare pass over the same points, so a second pass over
 * the file would show at once. Reading on after a few new records has a limit of its own in
 * milliseconds, far too short for starting again at the beginning.
 */
#include "benchmarks/datafile/largefile.h"
#include "datamgmt/chart/view/chartview.h"
#include "datamgmt/cyclechart/cyclechart.h"
#include "datamgmt/cycles/cyclevalues.h"
#include "formats/datafile/headerdata.h"

#include <QApplication>

using namespace datamgmt;
using namespace test::legacy;

namespace {

// Asked by the readers whether to go on; this one lets them finish.
const GoOn always = [](int) { return true; };

size_t readCycles(bool withStepEnds)
{
    // A new reader for each call, so that the whole file is read again and nothing is left over
    // from the last run.
    FileCyclesReader reader(dataFilePath);
    EXPECT_TRUE(reader.readOn(withStepEnds, always).value());
    return reader.cycles().halfCycles.size();
}

} // namespace

TEST(CyclesOfAFile, AGigabyteIsReadOnce)
{
    const qint64 cycles = writeLargeFile(oneCycle(), gigabyte);
    const double bare = bench::secondsOf(readEachPoint);
    // Each block has one charge and one discharge, and one half cycle fewer than their sum is
    // expected: 1,000 blocks give 1,999. The check makes sure that the time below is that of a
    // full reading.
    ASSERT_EQ(readCycles(false), size_t(2 * cycles - 1));
    bench::report("cycles of a file of 1 GB", bench::secondsOf([] { readCycles(false); }) / bare, 1.5,
                  "times a bare pass");
    bench::report("cycles of a file of 1 GB, with DC resistances",
                  bench::secondsOf([] { readCycles(true); }) / bare, 2.5, "times a bare pass");

    FileCyclesReader reader(dataFilePath);
    // Reads the whole file before the timing, so that just the new records are left for it.
    ASSERT_TRUE(reader.readOn(true, always).value());
    bench::report("cycles of a file of 1 GB, 100 new records",
                  bench::secondsOf([&] {
                      // Adds 100 records of rest, 26,400 bytes, which carry on the last step of
                      // the block. Adding them is part of the time.
                      addRecords(100, {.number = 1, .mode = 4, .step = 4});
                      ASSERT_TRUE(reader.readOn(true, always).value());
                  }) * 1000,
                  100, "ms");
}

TEST(CycleChart, TwentyFilesOfFiveThousandCyclesAreDrawnAtOnce)
{
    constexpr int files = 20, cycles = 5000;
    // The same content for each of the 20 files: 5,000 cycles of four records.
    const QByteArray cell = fileOfShortCycles(cycles);

    const CycleChartKind kind;
    ChartContent chart{.settings = kind.newSettings()};
    chart.settings.Y[RightAxis].Data = 7; // V
    AutoColors colors;
    for (int id = 1; id <= files; ++id) {
        TDataFileRec file{.id = id,
                          .DataFileName = test::putFile(QString("C:\\data\\Cell.%1").arg(id), cell)};
        formats::TReadDataFile reader(file.DataFileName);
        kind.makeCurves(file, reader, headerOf(reader), nullptr, chart.settings, colors);
        for (const CycleCurve curve : {CycleCurve::CV, CycleCurve::DV}) {
            file.curves[size_t(curve)].Plotted = true;
            file.curves[size_t(curve)].Yaxis = RightAxis;
        }
        chart.files.push_back(std::move(file));
    }
    ChartView view(chart, kind);
    view.resize(1600, 900);
    view.show();
    view.contentChanged();
    const std::unique_ptr<ChartReader> reader = kind.makeReader();
    const auto draw = [&] {
        // Switches between the two units in each run, so that the values have to be made anew and
        // the old plot can't serve.
        chart.settings.Y[LeftAxis].Data ^= 1; // mAh and Ah: other values
        view.setPlot(reader->load(chart, view.shownRanges(), {}).plot);
        view.contentChanged();
        QApplication::processEvents(); // draws
        QApplication::processEvents(); // shows
    };
    // The first drawing isn't timed, and it gives the plot whose size is checked next: 80 series,
    // with a point for each cycle.
    draw();
    ASSERT_EQ(view.plot()->series.size(), 4 * files);
    ASSERT_EQ(view.plot()->series.front().x->size(), cycles);
    bench::report("cycle chart of 20 files of 5,000 cycles, another unit", bench::secondsOf(draw), 0.2, "s");
}
