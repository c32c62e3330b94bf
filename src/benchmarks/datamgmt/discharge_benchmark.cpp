/*
 * Measures the search for the end voltages of discharges, in one file of 1 GB and in several files
 * at once. Both are compared with bare passes over the same data, which for several files run side
 * by side as well, so that the limits hold for any number of processors. A reader that is kept
 * must also manage 100 new records without going through the file again.
 */
#include "benchmarks/datafile/largefile.h"
#include "datamgmt/discharge/filedischarge.h"
#include "datamgmt/statistics/core/keptfiles.h"

#include <thread>

using namespace datamgmt;
using namespace test::legacy;

namespace {

const GoOn always = [](int) { return true; };

DischargeOptions eighteenVoltages()
{
    DischargeOptions options;
    // From 3.25 down to 1.55 in steps of 0.1. The discharge in oneCycle() lies between 3.2 and 3.3
    // V, so the first voltage is the one that can be expected to be found, and the lower ones keep
    // the search busy.
    for (int i = 0; i < 18; ++i)
        options.endVoltages.push_back(3.25 - 0.1 * i);
    return options;
}

} // namespace

TEST(EndVoltages, AGigabyteIsReadOnce)
{
    writeLargeFile(oneCycle(), gigabyte);
    const DischargeOptions options = eighteenVoltages();
    const auto findEndVoltages = [&] {
        FileDischargeReader reader(dataFilePath);
        ASSERT_TRUE(reader.readOn(options, always).value());
        ASSERT_TRUE(reader.discharge().walk.endPoints().front().Found);
    };
    bench::report("end voltages of a file of 1 GB", bench::timesOf(findEndVoltages, readEachPoint), 1.3,
                  "times a bare pass");

    FileDischargeReader reader(dataFilePath);
    // Brings the reader to the end of the file outside the timing; the same reader then goes on
    // from there.
    ASSERT_TRUE(reader.readOn(options, always).value());
    bench::report("end voltages of a file of 1 GB, 100 new records",
                  bench::secondsOf([&] {
                      addRecords(100, {.number = 1, .mode = 4, .step = 4});
                      ASSERT_TRUE(reader.readOn(options, always).value());
                  }) * 1000,
                  100, "ms");
}

TEST(EndVoltages, SeveralFilesAreReadAtOnce)
{
    writeLargeFile(oneCycle(), gigabyte / 4);
    const int count = int(std::thread::hardware_concurrency());
    std::vector<DataFilePlace> files;
    // One file under a different id for each processor, so that each entry is read for itself.
    for (int id = 0; id < count; ++id)
        files.push_back({id, dataFilePath});
    const auto findEndVoltages = [&, options = eighteenVoltages()] {
        // KeptFiles is made anew in each run, so it holds no reader that has already been through
        // its file.
        const auto outcome = KeptFiles<FileDischargeReader>().read(
            files, [&](FileDischargeReader &file) { return file.readOn(options, always); });
        ASSERT_EQ(outcome.files.size(), files.size());
    };
    const auto passSideBySide = [&] {
        // The threads are joined when the vector goes, so the work ends with the slowest pass.
        std::vector<std::jthread> threads;
        for (int i = 0; i < count; ++i)
            threads.emplace_back(readEachPoint);
    };
    const double bare = bench::secondsOf(passSideBySide);
    bench::report("end voltages of a file for each processor", bench::secondsOf(findEndVoltages) / bare, 1.5,
                  "times bare passes side by side");
}
