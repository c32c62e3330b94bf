#include "engine/base/timing/profiling.h"
#include "engine/library/linkedengine.h"
#include "platform/files/files.h"
#include "platform/time/clock.h"
#include "testing/bench/bench.h"

using namespace engine::base;
using namespace test;

TEST(Profiling, ReportsTheLastThreeSamples)
{
    Bench bench(engine::linkedApi());
    bench.initialize();
    {
        const ProfileBracket forgotten(16);
    }
    StartProfileSample();
    StartProfileMon(95);
    StartProfileMon(95);
    platform::sleepMs(5);
    EndProfileMon(96);
    EndProfileMon(96);
    EndProfileMon(99);
    StartProfileSample();
    EndProfileMon(98);
    StartProfileSample();
    for (const int slot : {16, 16, -1, 100})
        const ProfileBracket bracket(slot);
    must(WriteProfileDataFile());

    const QString folder = Bench::sysPath + "\\LogFiles";
    const QStringList names = platform::findFiles(folder, "ProfileData *-*-* *-*-*_???.txt");
    ASSERT_EQ(names.size(), 1);
    const QStringList lines = must(platform::readLines(folder + '\\' + names[0]));
    ASSERT_EQ(lines.size(), 5 + 100 * 9);
    EXPECT_TRUE(lines[0].startsWith("Profile data from Lab1 generated at "));
    const auto line = [&](int slot, int row) { return lines[6 + 9 * slot + row]; };
    EXPECT_EQ(line(96, 0), "ID:\t96\tData points");
    EXPECT_EQ(line(16, 2), "Count          \t0\t0\t2");
    EXPECT_EQ(line(96, 2), "Count          \t1\t0\t0");
    EXPECT_EQ(line(98, 2), "Count          \t0\t1\t0");
    EXPECT_EQ(line(99, 5), "Min Time [ms]  \t0.00\t0.00\t0.00");
    EXPECT_GE(line(96, 5).section('\t', 1, 1).toDouble(), 5);

    RequestProfiling();
    EXPECT_TRUE(takeProfilingRequest());
    EXPECT_FALSE(takeProfilingRequest());
}
