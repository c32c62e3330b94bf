#include "benchmarks/datafile/largefile.h"
#include "datamgmt/discharge/filedischarge.h"

using namespace datamgmt;
using namespace test::legacy;

TEST(EndVoltages, AGigabyteIsReadOnce)
{
    writeLargeFile(oneCycle(), gigabyte);
    const GoOn always = [](int) { return true; };
    DischargeOptions options;
    for (int i = 0; i < 18; ++i)
        options.endVoltages.push_back(3.25 - 0.1 * i);
    const auto findEndVoltages = [&] {
        FileDischargeReader reader(dataFilePath);
        ASSERT_TRUE(reader.readOn(options, always).value());
        ASSERT_TRUE(reader.discharge().walk.endPoints().front().Found);
    };
    bench::report("end voltages of a file of 1 GB", bench::timesOf(findEndVoltages, readEachPoint), 1.3,
                  "times a bare pass");

    FileDischargeReader reader(dataFilePath);
    ASSERT_TRUE(reader.readOn(options, always).value());
    bench::report("end voltages of a file of 1 GB, 100 new records",
                  bench::secondsOf([&] {
                      addRecords(100, {.number = 1, .mode = 4, .step = 4});
                      ASSERT_TRUE(reader.readOn(options, always).value());
                  }) * 1000,
                  100, "ms");
}
