/*
 * Measures how fast data points are read from NG files and indexed files built in memory, how many
 * allocations that takes, and what frequent section changes cost. Each figure rests on
 * countPoints, which goes through a whole file and whose count is checked against the number of
 * points written.
 */
#include "benchmarks/figures.h"
#include "formats/tests/indexed/indexedfile.h"
#include "formats/tests/ng/ngfile.h"

using namespace formats;

namespace {

constexpr int pointCount = 500'000, sectionCount = 5000;

int countPoints(TReadDataFile &file)
{
    int count = 0;
    // Starting over lets the same open file be counted several times.
    file.ResetFile();
    for (TTimeData point; file.LoadNextTimeData(point) == Delivered;)
        ++count;
    return count;
}

void measurePoints(const std::string &format, const QByteArray &content)
{
    test::OpenFile file(content);
    // Taken after the file is opened, so that the allocations of opening it are left out.
    const std::int64_t before = bench::allocations();
    ASSERT_EQ(countPoints(file), pointCount);
    const double allocations = double(bench::allocations() - before);
    const double seconds = bench::secondsOf([&] { countPoints(file); });
    bench::report((format + ": one data point").c_str(), seconds / pointCount * 1e9, 1000, "ns");
    bench::report((format + ": allocations for 500,000 points").c_str(), allocations, 100, "");
}

} // namespace

TEST(NgFiles, Points)
{
    measurePoints("NG file", test::NgFile().points(1, pointCount));
}

TEST(IndexedFiles, Points)
{
    measurePoints("indexed file", test::IndexedBytes().points(1, pointCount));
}

// A subroutine call changes the procedure with every section.
TEST(NgFiles, Sections)
{
    const test::NgSection main, called{.steps = test::cyclingSteps().repeated(2)};
    test::NgFile content;
    // Odd sections take the doubled steps and even ones the plain steps, so no two neighbours
    // share a procedure. Each holds the single point i, which makes 5,000 points in all.
    for (quint32 i = 1; i <= sectionCount; ++i)
        content.section(i % 2 ? called : main).points(i, i);
    test::OpenFile file(content);
    const double seconds = bench::secondsOf([&] { EXPECT_EQ(countPoints(file), sectionCount); });
    bench::report("NG file: 5,000 sections", seconds, 1, "s");
}
