#include "engine/base/stores/runningsteps.h"

#include "engine/base/tests/storefixture.h"
#include "testing/fulldisk.h"

using namespace engine::base;
using test::Image;
using test::must;

namespace {

constexpr int size = 2048;
constexpr int firstEnd = 1560, highest = firstEnd + 16; // of its first condition

struct RunningSteps : test::StoreFixture {
    RunningSteps()
    {
        bench.initialize();
        LoadPosXX();
    }

    // The program ends without a shutdown, and runs again.
    void restart()
    {
        bench.startProgramAnew();
        bench.initialize();
        LoadPosXX();
    }

    static float &highestOf(int channel) { return runningStep(channel).run.ends[0].MaxVal; }
    static float storedHighestOf(int channel)
    {
        return stored<float>("RunningStep.dat", channel * size + highest);
    }

    static bool isStored(int channel, float value)
    {
        return test::eventually([&] {
            ManageDataFiles();
            return storedHighestOf(channel) == value;
        });
    }
};

TEST_F(RunningSteps, OutliveTheProgram)
{
    highestOf(3) = 4.2f;
    highestOf(7) = 4.1f;
    ASSERT_TRUE(isStored(7, 4.1f));
    restart();
    EXPECT_EQ(highestOf(3), 4.2f);
    EXPECT_EQ(highestOf(7), 4.1f);

    clearRunningStep(3);
    restart();
    EXPECT_EQ(highestOf(3), 0);
    EXPECT_EQ(highestOf(7), 4.1f);
}

TEST_F(RunningSteps, LeaveNoTimeToTheNextTest)
{
    runningStep(3).test_time = runningStep(3).step_time = 5000;
    highestOf(3) = 4.2f;
    storeRunningStep(3);
    highestOf(3) = 0; // as after a resume
    storeRunningStep(3);

    clearRunningStep(3);
    restart();
    EXPECT_EQ(runningStep(3).test_time, 0);
}

TEST_F(RunningSteps, AreKnownAlsoWhereTheTestBeganWithThem)
{
    storeRunningStep(3);
    runningStep(3).test_time = runningStep(3).step_time = 5;
    storeRunningStep(3);
    restart();
    EXPECT_EQ(runningStep(3).test_time, 5);
}

TEST_F(RunningSteps, OfAnotherVersionAreNotTakenUp)
{
    put("RunningStep.dat", Image(2 * size)
                               .set<quint16>(0, 99)
                               .set(highest, 4.2f)
                               .set<quint16>(size, 1)
                               .set(size + highest, 4.1f));
    restart();
    EXPECT_EQ(highestOf(0), 0);
    EXPECT_EQ(highestOf(1), 4.1f);
}

TEST_F(RunningSteps, AFullDiskIsReportedOnceAndMadeUpFor)
{
    highestOf(1) = 1;
    storeRunningStep(1);
    {
        const test::FullDisk full(size);
        highestOf(1) = 2;
        storeRunningStep(1);
        storeRunningStep(1);
    }
    EXPECT_EQ(bench.countEvents(0, 102), 1);
    EXPECT_EQ(storedHighestOf(1), 1);
    EXPECT_TRUE(isStored(1, 2));
}

TEST_F(RunningSteps, AFileThatCouldNotBeReadIsKept)
{
    must(platform::makeFolders(path("RunningStep.dat")));
    restart();
    EXPECT_EQ(bench.countEvents(0, 102), 1);
    must(platform::moveFile(path("RunningStep.dat"), path("Folder")));
    const Image before = Image(2 * size).set<quint16>(0, 1).set(highest, 4.2f);
    put("RunningStep.dat", before);

    highestOf(1) = 1;
    storeRunningStep(1);

    const QStringList copies = platform::findFiles(bench.sysPath, "RunningStep.dat *.unread");
    ASSERT_EQ(copies.size(), 1);
    EXPECT_TRUE(content(copies[0]) == before);
    EXPECT_EQ(storedHighestOf(0), 0) << "it belongs to an earlier step";
}

} // namespace
