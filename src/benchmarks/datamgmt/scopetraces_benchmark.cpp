/*
 * Measures how soon a time chart shows scope traces when zoomed into a large data file. The test
 * writes the file, makes the curves from its header and loads the whole chart once, untimed. The
 * same reader then loads one second at a time, so the figure covers only the zoom.
 */
#include "benchmarks/figures.h"
#include "datamgmt/timechart/timechart.h"
#include "formats/datafile/headerdata.h"
#include "formats/tests/ng/ngfile.h"
#include "platform/files/file.h"

using namespace datamgmt;

namespace {

// Ten records a second, each with its samples.
QString putLargeFile()
{
    constexpr qint64 gigabyte = 1 << 30;
    constexpr quint32 pointsInBlock = 4000;
    constexpr int pointSize = 190;
    const test::NgFile start;
    const QString path = test::putFile("C:\\data\\Cycling.000", start);
    auto file = test::must(platform::File::open(path, platform::File::Mode::Update));
    test::Image block;
    for (quint32 i = 0; i < pointsInBlock; ++i)
        block += test::NgPoint{.mode = 2, .current = 5000, .state = test::discharging}.bytes();
    quint32 number = 0;
    for (qint64 at = start.size(); at < gigabyte; at += block.size()) {
        for (qsizetype point = 0; point < block.size(); point += pointSize) {
            block.put<quint32>(point + 12, ++number);
            // The ULL keeps the product in 64 bits: at ten records a second one step is 100,000
            // microseconds, and some 43,000 records would already overflow 32 bits.
            block.put<quint64>(point + 82, number * 100'000ULL);
        }
        test::must(file.writeAt(at, block));
    }
    return path;
}

} // namespace

TEST(ScopeTracesOfALargeFile, AppearWithTheZoom)
{
    const TimeChartKind kind;
    AutoColors colors;
    ChartContent content{.settings = kind.newSettings()};
    content.settings.X.Data = 2;
    content.settings.XScale = 1;
    content.files = {{.id = 1, .DataFileName = putLargeFile()}};
    formats::TReadDataFile file(content.files[0].DataFileName);
    formats::THeaderData header;
    file.GetHeaderData(header);
    kind.makeCurves(content.files[0], file, header, nullptr, content.settings, colors);
    const std::unique_ptr<ChartReader> reader = kind.makeReader();
    reader->load(content, {}, {});

    size_t samples = 0;
    double begin = 300'000;
    const double seconds = bench::secondsOf([&] {
        const ShownRanges shown{.X = {begin, begin + 1}, .Y = {}, .isZoomed = true};
        samples = reader->load(content, shown, {}).plot->series.back().x->size();
        // Each run moves on by 10,000 s, so no run can reuse the second loaded before it.
        begin += 10'000;
    });
    // One second holds about ten records, so more than 200 points can only come from the samples
    // within them.
    EXPECT_GT(samples, 200u);
    bench::report("time chart of 1 GB, zoom to a second with scope traces", seconds, 0.3, "s");
}
