#include "datamgmt/chart/chartwindow.h"
#include "datamgmt/cyclechart/cyclechart.h"
#include "datamgmt/program/windowkinds.h"
#include "testing/bench/tester.h"
#include "testing/windows/windows.h"

using namespace datamgmt;
using namespace test;
using enum records::ChannelState;

namespace {

Step timed(Step step, const char *next)
{
    return step.end("StepTime", " = ", "0:1:0", next).report("StepTime", "0:0:10");
}

std::vector<std::pair<Values, Values>> pointsOf(const Plot &plot)
{
    std::vector<std::pair<Values, Values>> points;
    for (const Series &series : plot.series)
        points.emplace_back(*series.x, *series.y);
    return points;
}

TEST(LiveCycleChart, FollowsATestThroughASuspensionToTheArchive)
{
    constexpr int channel = 0;
    putFile("C:\\DuvEzav.cfg", "\"C:\\Trevik\"\r\n\"Lab1\"\r\n");
    Tester tester;
    tester.addBoard(Bench::Transport::Udp, 100);
    tester.switchOn();
    tester.start({Step("  Do 1  "), Step("AdvCycle"), timed(charge("3"), "004"), timed(discharge("2"), "005"),
                  Step(" Loop 1 ").end("Loop Cnt", " = ", "4", "006"), endStep()},
                 {channel});
    ASSERT_TRUE(tester.reaches(channel, Active));

    TMainForm window(windowKinds());
    window.start({Tester::dataFile(channel), "Default.QCT"});
    auto &chart = *window.findChild<ChartWindow *>();
    EXPECT_EQ(chart.kind, "Cycle Chart");
    const auto refresh = [&] {
        chart.refresh(true);
        return eventually([&] { return !chart.isLoading(); });
    };
    const auto expectFresh = [&] {
        ASSERT_TRUE(refresh());
        const auto reader = CycleChartKind().makeReader();
        EXPECT_EQ(pointsOf(*chart.view().plot()),
                  pointsOf(*reader->load(chart.content(), chart.view().shownRanges(), {}).plot));
    };
    ASSERT_TRUE(eventually([&] { return refresh() && pointsOf(*chart.view().plot())[1].first.size() == 1; }));
    tester.engine->ChStopDLL(channel, records::wordTrue, 0);
    ASSERT_TRUE(tester.reaches(channel, Suspended));
    expectFresh();
    tester.engine->ResumePosDLL(channel, 0);
    ASSERT_TRUE(tester.reaches(channel, Completed));
    expectFresh();
    const auto points = pointsOf(*chart.view().plot());
    ASSERT_EQ(points.size(), 2);
    for (const auto &[curve, ampHours] : {std::pair(0, 0.05), {1, 2 / 60.}}) {
        EXPECT_EQ(points[curve].first, (Values{1, 2, 3, 4}));
        EXPECT_THAT(points[curve].second, testing::Each(testing::DoubleNear(ampHours, 1e-4)));
    }

    tester.engine->ResetChan(channel);
    ASSERT_TRUE(eventually([&] { return refresh() && chart.fileNames().first().contains("\\Archive\\"); }));
    EXPECT_EQ(pointsOf(*chart.view().plot()), points);
    lookAt(window, "LiveCycleChart");
}

} // namespace
