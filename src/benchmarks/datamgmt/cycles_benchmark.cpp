#include "benchmarks/datafile/largefile.h"
#include "datamgmt/cycles/cyclevalues.h"

using namespace datamgmt;
using namespace test::legacy;

namespace {

const GoOn always = [](int) { return true; };

size_t readCycles(bool withStepEnds)
{
    FileCyclesReader reader(dataFilePath);
    EXPECT_TRUE(reader.readOn(withStepEnds, always).value());
    return reader.cycles().halfCycles.size();
}

void addRecords(int count)
{
    auto file = test::must(platform::File::open(dataFilePath, platform::File::Mode::Update));
    test::must(
        file.writeAt(test::must(file.size()), bytesOf({.number = 1, .mode = 4, .step = 4}).repeated(count)));
}

} // namespace

TEST(CyclesOfAFile, AGigabyteIsReadOnce)
{
    const qint64 cycles = writeLargeFile(oneCycle(), gigabyte);
    const double bare = bench::secondsOf(readEachPoint);
    ASSERT_EQ(readCycles(false), size_t(2 * cycles - 1));
    bench::report("cycles of a file of 1 GB", bench::secondsOf([] { readCycles(false); }) / bare, 1.5,
                  "times a bare pass");
    bench::report("cycles of a file of 1 GB, with DC resistances",
                  bench::secondsOf([] { readCycles(true); }) / bare, 2.5, "times a bare pass");

    FileCyclesReader reader(dataFilePath);
    ASSERT_TRUE(reader.readOn(true, always).value());
    bench::report("cycles of a file of 1 GB, 100 new records",
                  bench::secondsOf([&] {
                      addRecords(100);
                      ASSERT_TRUE(reader.readOn(true, always).value());
                  }) * 1000,
                  100, "ms");
}

TEST(CyclesOfAFile, TheValuesOfTwentyFilesAreDerivedAtOnce)
{
    constexpr int files = 20, halfCycles = 10'000;
    FileCycles file;
    file.halfCycles.resize(halfCycles);
    for (int i = 0; i < halfCycles; ++i) {
        file.halfCycles[size_t(i)].HalfCycleNumCalc = i + 1;
        file.halfCycles[size_t(i)].HCMode = i % 2 ? formats::TModeType::D : formats::TModeType::C;
    }
    bench::report("all values of 20 files of 5,000 cycles", bench::secondsOf([&] {
                      double sum = 0;
                      for (int i = 0; i < files; ++i) {
                          for (CycleValues at(file, {}); at.next();) {
                              for (const CycleCurveInfo &info : cycleCurves())
                                  sum += at.valueOf(info.curve).value_or(0);
                          }
                      }
                      bench::keep(sum);
                  }),
                  0.2, "s");
}
