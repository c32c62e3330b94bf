#include "testing/bench/tester.h"
#include "testing/windows/windows.h"
#include "viewer/tests/gridtexts.h"
#include "viewer/windows/grid/recordgrid.h"
#include "viewer/windows/main/mainwindow.h"

using namespace test;
using enum records::ChannelState;

namespace {

Step timed(Step step, const char *next)
{
    return step.end("StepTime", " = ", "0:1:0", next).report("StepTime", "0:0:2");
}

TEST(LiveViewer, FollowsATestThroughASubroutineToTheArchive)
{
    putFile("C:\\DuvEzav.cfg", "\"C:\\Trevik\"\r\n\"Lab1\"\r\n");
    Tester tester;
    tester.addBoard(Bench::Transport::Udp, 100);
    tester.switchOn();
    putProcedure(Tester::procedureFile("Inner.000"), "", {timed(discharge("2"), "002"), endStep()});
    tester.start({timed(charge("1"), "002"),
                  Step("SubRout ", "", "Inner").end("StepTime", " = ", "0:0:1", "003"),
                  timed(charge("2"), "004"), endStep()},
                 {0});
    ASSERT_TRUE(tester.reaches(0, Active));

    viewer::TDataScope2Form window;
    window.start(Tester::dataFile(0));
    window.activateWindow();
    tester.user.willAnswer(platform::Button::Yes);
    tester.user.willAnswer(platform::Button::Ok, "5");
    click(window, "AutoRefresh1");
    child<QTimer>(window, "AutoTimer").setInterval(30);
    ASSERT_TRUE(tester.reaches(0, Completed));

    const auto points = Tester::pointsOf(0);
    expectNoGaps(points);
    const auto &grid = *window.findChild<viewer::RecordGrid *>();
    // As a window manager does when the progress of a slow load has closed. Only an active window refreshes.
    ASSERT_TRUE(eventually([&] {
        window.activateWindow();
        return grid.selectedRow() == std::ssize(points) - 1;
    }));
    EXPECT_EQ(rowsOf(grid.grid()), rowsOf(freshGrid(showing(Tester::dataFile(0)))));
    const auto inner = std::ranges::find(points, u'D', &formats::TTimeData::MainMode) - points.begin();
    EXPECT_EQ(grid.grid()->store.sectionOf(quint32(inner)).ProcName, "Inner.000");

    tester.engine->ResetChan(0);
    EXPECT_TRUE(eventually([&] {
        window.activateWindow();
        return child<QLabel>(window, "FilePanel").text().contains("Archive");
    }));
    EXPECT_EQ(grid.grid()->rows.size(), std::ssize(points));
    EXPECT_EQ(tester.user.seen().size(), 2);
}

} // namespace
