#include "datamgmt/chart/chartwindow.h"
#include "datamgmt/program/windowkinds.h"
#include "datamgmt/timechart/catalogue/timecurves.h"
#include "datamgmt/timechart/timechart.h"
#include "records/position.h"
#include "testing/bench/tester.h"
#include "testing/windows/windows.h"

using namespace datamgmt;
using namespace test;
using enum records::ChannelState;

namespace {

Step timed(Step step, const char *next)
{
    return step.end("StepTime", " = ", "0:1:0", next).report("StepTime", "0:0:5");
}

using Curve = std::pair<Values, Values>;

std::vector<Curve> curvesOf(const Plot &plot)
{
    constexpr double gap = -1e9;
    std::vector<Curve> curves;
    for (const Series &series : plot.series) {
        curves.emplace_back(*series.x, *series.y);
        std::ranges::replace_if(
            curves.back().second, [](double y) { return std::isnan(y); }, gap);
    }
    return curves;
}

// One way to show the test, read on each time.
struct Layout {
    ChartContent content;
    std::unique_ptr<ChartReader> reader = TimeChartKind().makeReader();

    std::vector<Curve> load(ChartReader &with) const { return curvesOf(*with.load(content, {}, {}).plot); }
};

std::vector<Layout> layoutsOf(const ChartContent &content)
{
    std::vector<Layout> layouts;
    for (quint8 quantity = 0; quantity < timeXChoices().size(); ++quantity) {
        for (quint16 mode = 1; mode <= 6; ++mode) {
            Layout layout{content};
            layout.content.settings.X.Data = quantity;
            layout.content.settings.XScale = timeXChoices()[quantity].XScale;
            layout.content.settings.XCapMode = mode;
            layout.content.settings.XStepTime = quantity == 0;
            layouts.push_back(std::move(layout));
        }
    }
    return layouts;
}

TEST(LiveTimeChart, EqualsANewOneWhileATestRunsThroughASubroutineAndAPauseToTheArchive)
{
    putFile("C:\\DuvEzav.cfg", "\"C:\\Trevik\"\r\n\"Lab1\"\r\n");
    Tester tester;
    tester.addBoard(Bench::Transport::Udp, 30);
    tester.switchOn();
    putProcedure(Tester::procedureFile("Inner.000"), "", {timed(discharge("2"), "002"), endStep()});
    tester.start({timed(charge("3"), "002"), timed(rest(), "003"),
                  Step("SubRout ", "", "Inner").end("StepTime", " = ", "0:0:1", "004"),
                  timed(charge("2"), "005"), endStep()},
                 {0});
    ASSERT_TRUE(tester.reaches(0, Active));

    TMainForm window(windowKinds());
    putFile("C:\\Trevik\\System\\Lab1\\KVEL\\Default.QCT",
            "*********Trevik Template File*********\r\nVersion\t1.0\r\nCreated:\t\r\n\r\n"
            "Time Chart\t1\r\n\tChart settings\r\n\tCurve\t1\r\n\t\tDataFileName\tTEMPLATE\r\n\r\n");
    window.start({Tester::dataFile(0), "Default.QCT"});
    auto &chart = *window.findChild<ChartWindow *>();
    ASSERT_TRUE(eventually([&] { return !chart.isLoading(); }));
    const std::vector<Layout> layouts = layoutsOf(chart.content());
    const auto follow = [&] {
        chart.refresh(true);
        for (const Layout &layout : layouts)
            layout.load(*layout.reader);
        return eventually([&] { return !chart.isLoading(); });
    };
    ASSERT_TRUE(eventually([&] { return follow() && tester.positions[0].SubLvl == 1; }));
    tester.engine->ChStopDLL(0, records::wordTrue, 0);
    ASSERT_TRUE(eventually([&] { return follow() && tester.positions[0].Stat == Suspended; }));
    tester.engine->ResumePosDLL(0, 0);
    ASSERT_TRUE(eventually([&] { return follow() && tester.positions[0].Stat == Completed; }));
    ASSERT_TRUE(follow());
    for (const Layout &layout : layouts) {
        SCOPED_TRACE(layout.content.settings.X.Data * 10 + layout.content.settings.XCapMode);
        EXPECT_EQ(layout.load(*layout.reader), layout.load(*TimeChartKind().makeReader()));
    }
    const std::vector<Curve> curves = curvesOf(*chart.view().plot());
    ASSERT_EQ(curves.size(), 2);
    EXPECT_EQ(curves[0].first.size(), Tester::pointsOf(0).size());
    EXPECT_NEAR(layouts[0].load(*layouts[0].reader)[0].first.back() * 3600, 60, 1e-6)
        << "the discharge in the subroutine";

    tester.engine->ResetChan(0);
    ASSERT_TRUE(eventually([&] { return follow() && chart.fileNames().first().contains("\\Archive\\"); }));
    EXPECT_EQ(curvesOf(*chart.view().plot()), curves);
    lookAt(window, "LiveTimeChart");
}

} // namespace
