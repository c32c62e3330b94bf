/*
 * Measures the time and memory it takes to record a long table, then the time to show its pages
 * and print it from the preview, and last the recording of a very long curve. The preview's part
 * is handed over as a function before report.Quit() is called, and runs once the form is open.
 */
#include "benchmarks/figures.h"
#include "platform/files/files.h"
#include "printing/tests/support/printing.h"

#include <malloc.h>

using namespace printing;
using test::Printing;

namespace {

double megabytesInUse()
{
    const struct mallinfo2 heap = mallinfo2();
    // Large blocks are mapped outside the heap by malloc and counted in hblkhd alone, so both
    // numbers are needed.
    return double(heap.uordblks + heap.hblkhd) / 1e6;
}

} // namespace

TEST_F(Printing, ALongTableIsRecordedShownAndPrinted)
{
    const double before = megabytesInUse();
    const auto record = [&] { test::layOutTable(report, 6000, 13); };
    // Recorded once, so that the memory reported next is that of a single table.
    bench::report("recording 6,000 rows of 13 boxed cells", bench::secondsOf(record, 1), 1, "s");
    bench::report("memory of that recording", megabytesInUse() - before, 100, "MB");

    report.Preview = true;
    test::onceOpen("PreviewForm", [&](QWidget &preview) {
        double slowest = 0;
        const int last = report.Pages()->Count();
        // Pages from the end, the middle and the start, since the slowest of them is reported: of
        // 100 pages these are 100, 99, 50 and 1.
        for (const int page : {last, last - 1, last / 2, 1})
            slowest = std::max(slowest, bench::secondsOf([&] {
                                   bench::keep(report.pictureOfPage(page, {816, 1056}));
                               }));
        bench::report("showing any page of it", slowest * 1000, 50, "ms");
        bench::report("printing it", bench::secondsOf([&] { report.PrintFromPreview(); }, 1), 10, "s");
        preview.close();
    });
    report.Quit();
    EXPECT_TRUE(platform::fileExists(test::outputPath));
}

TEST_F(Printing, ALongCurveIsRecorded)
{
    const auto record = [&] { test::layOutChart(report, 1'000'000); };
    bench::report("recording a curve of a million points", bench::secondsOf(record, 3), 0.5, "s");
}
