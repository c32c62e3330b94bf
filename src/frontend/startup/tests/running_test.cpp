#include "formats/datafile/readdatafile.h"
#include "frontend/startup/engine/mainloop.h"
#include "frontend/startup/files/activefiles.h"
#include "frontend/startup/files/restartpoint.h"
#include "frontend/startup/state/channelcells.h"
#include "platform/files/files.h"
#include "testing/frontend/laboratory.h"

namespace {

using namespace frontend;
using test::Laboratory;
using test::must;
using testing::IsEmpty;

std::vector<formats::TTimeData> pointsOf(int channel)
{
    formats::TReadDataFile file(LocateActiveFile(FindActiveFile(channel)));
    std::vector<formats::TTimeData> points;
    for (formats::TTimeData point; file.LoadNextTimeData(point) == formats::Delivered;)
        points.push_back(point);
    return points;
}

TEST(SampleLaboratory, RunsItsProceduresAndReadsItsTemperatures)
{
    Laboratory lab({.channels = 32});
    lab.switchOn(20);
    lab.startTest({31}, "QuickCheck", "Quick");
    lab.startTest({8}, "FourRanges", "Ranges");
    lab.startTest({0}, "ShortCycles", "Cycles");
    lab.startTest({1}, "Capacity", "Capacity");
    ASSERT_TRUE(lab.reaches(31, ChannelState::Completed)) << lab.user->seen().join("|").toStdString();
    ASSERT_TRUE(lab.reaches(8, ChannelState::Completed));
    ASSERT_TRUE(lab.runUntil([] { return state().status[0].cycle >= 2; }));

    EXPECT_EQ(state().cells[31].text, "32 Completed");
    EXPECT_EQ(stateOf(1), ChannelState::Active);
    EXPECT_EQ(state().cells[1].backColor, modeColor(records::Mode::Charge));
    EXPECT_NEAR(dll::GetAuxValueRel(31, 0), 25.5, 2);
    EXPECT_GT(state().QuickTraces[31].Samples[0], 0);
    EXPECT_THAT(lab.user->seen(), IsEmpty());

    // The reader of data files is the judge of the restart points, in every range.
    int compared = 0;
    for (const formats::TTimeData &point : pointsOf(8)) {
        if (point.EndCode != 129)
            continue;
        const RestartPoint restart =
            must(ReadRestartPoint(LocateActiveFile("Ranges.009"), int(point.RecNum)));
        EXPECT_EQ(restart.step, ++compared);
        EXPECT_NEAR(restart.testTime, 10 * compared, 0.1);
        EXPECT_NEAR(restart.stepTime, 10, 0.1);
        EXPECT_NEAR(restart.capacity / point.Capacity, 1, 1e-3);
        EXPECT_NEAR(restart.energy / point.Energy, 1, 1e-3);
    }
    EXPECT_EQ(compared, 4);
    EXPECT_EQ(must(GetDataFileProcName(LocateActiveFile("Ranges.009"))), "FourRanges.000");
}

TEST(DefaultConfiguration, RunsATestAndCountsItsDischarge)
{
    Laboratory lab;
    for (const char *file : {"\\chData.cfg", "\\brd.cfg"})
        must(platform::removeFile(sample::sysPath + file));
    lab.putProcedure("Small",
                     {test::discharge("0.05").end("StepTime", " = ", "0:0:36").report("StepTime", "0:0:10"),
                      test::endStep()});
    lab.boards.push_back(
        must(simulator::SimulatedBoard::start({.hardware = {.fullCurrent = 0.1}, .speed = 30})));
    lab.bind();
    enterMainLoop();
    lab.putProcedure(
        "Rest", {test::rest().end("StepTime", " = ", "0:0:5").report("StepTime", "0:0:1"), test::endStep()});
    lab.startTest({0}, "Rest", "Rest");
    ASSERT_TRUE(lab.reaches(0, ChannelState::Completed)) << lab.user->seen().join("|").toStdString();

    // No current is safe until somebody has said so.
    state().chParms[7].dis.Ilim = 0.1f;
    state().chParms[7].dis.Plim = 1;
    lab.startTest({7}, "Small");
    ASSERT_TRUE(lab.reaches(7, ChannelState::Completed)) << lab.user->seen().join("|").toStdString();
    EXPECT_NEAR(std::ranges::max(pointsOf(7), {}, &formats::TTimeData::Capacity).Capacity, 0.0005, 1e-5);
}

} // namespace
