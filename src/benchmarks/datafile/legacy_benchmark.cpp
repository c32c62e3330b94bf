/*
 * Holds the reader of legacy files to three limits: its time and allocations for a file of 1 GB,
 * its time to go through many sections, and its growth with the size of a damaged file. Time is
 * mostly judged as a ratio, to a plain copying loop or to a smaller file, so that the speed of the
 * machine matters little.
 */
#include "benchmarks/datafile/largefile.h"
#include "formats/datafile/headerdata.h"

#include <random>

using namespace formats;
using namespace test::legacy;

namespace {

constexpr int recordSize = 264;

// The least that reading can cost: 500 records at a time, and a copy of each. It starts at byte 0
// without regard to the header, so the pieces needn't be real records; just the amount of data
// counts.
void copyEachRecord()
{
    const auto file = test::must(platform::File::open(dataFilePath, platform::File::Mode::Read));
    std::vector<char> buffer(500 * recordSize);
    std::array<char, recordSize> record;
    for (qint64 at = 0, count; (count = test::must(file.readAt(at, buffer))) > 0; at += count) {
        // A rest shorter than a record at the end of what was read is left out.
        for (qint64 i = 0; i + recordSize <= count; i += recordSize) {
            std::memcpy(record.data(), buffer.data() + i, recordSize);
            bench::keep(record);
        }
    }
}

} // namespace

TEST(LegacyDataFile, AGigabyteRecordByRecord)
{
    // oneCycle() has 4,000 records, so the blocks written give the number that the reader must
    // deliver.
    const qint64 records = 4000 * writeLargeFile(oneCycle(), gigabyte);
    const std::int64_t before = bench::allocations();
    ASSERT_EQ(readEachPoint(), records);
    // For about four million records the limit allows some 4,000 allocations in all, so one for
    // each record would exceed it a thousandfold.
    bench::report("legacy file, 1 GB: allocations", double(bench::allocations() - before) / double(records),
                  0.001, "a record");
    const double plain = bench::secondsOf(copyEachRecord);
    bench::report("legacy file, 1 GB: reading", bench::secondsOf(readEachPoint) / plain, 5,
                  "times a plain loop");
}

TEST(LegacyDataFile, FiveThousandSections)
{
    constexpr int sections = 5000;
    const Section subroutine{.subLevel = 1, .steps = std::vector<Step>(10, {"Dischrge"}), .withXml = true};
    FileBuilder content({.steps = std::vector<Step>(20, {" Charge "}),
                         .withXml = true,
                         .canProfile = "[Common]\nDataReqs=8"});
    content.records(1, 10);
    // Odd numbers enter the subroutine and even ones return to level 0, so the level changes at
    // each section. With the first one written above, that makes 5,000, and the last index is
    // 4,999.
    for (int i = 1; i < sections; ++i)
        (i % 2 ? content.section(subroutine) : content.returnTo(0)).records(1, 10);
    const QString path = content.save();

    const double seconds = bench::secondsOf([&] {
        TReadDataFile file(path);
        // Goes from header to header without asking for the points between.
        while (file.LoadNextHeader() == Delivered) {
        }
        EXPECT_EQ(headerOf(file).HeaderIndex, sections - 1);
    });
    bench::report("legacy file, 5,000 sections: opening all", seconds, 1, "s");
}

// Four times the bytes: 1 is linear, 4 would be quadratic.
TEST(LegacyDataFile, ResynchronisingStaysLinear)
{
    // A fixed seed, so that each run reads the same noise.
    std::mt19937 random(1);
    QByteArray noise(1 << 20, 0);
    std::ranges::generate(noise, [&] { return char(random() % 64); }); // holds tags, but no dates
    // The first 100 bytes of a record and then three whole ones, a thousand times over, so the
    // reader loses its place and finds it again all through the file.
    const QByteArray tornOften = (bytesOf({}).left(100) + bytesOf({}).repeated(3)).repeated(1000);

    for (const auto &[name, block] :
         {std::pair("legacy file, 1 GB of noise: time a byte", noise),
          std::pair("legacy file, 1 GB torn throughout: time a byte", tornOften)}) {
        writeLargeFile(block, gigabyte / 4);
        const double quarter = bench::secondsOf(readEachPoint, 3);
        writeLargeFile(block, gigabyte);
        // With a quarter in 2 s and the whole in 8 s the figure is 1; with the whole in 32 s it
        // would be 4.
        bench::report(name, bench::secondsOf(readEachPoint, 3) / (4 * quarter), 2, "times that of 256 MB");
    }
}
