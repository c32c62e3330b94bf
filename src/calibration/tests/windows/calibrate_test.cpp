#include "calibration/tests/core/bench.h"
#include "calibration/windows/main/maincalform.h"
#include "testing/windows/windows.h"

#include <QAbstractButton>
#include <QTabWidget>

using namespace calibration;
using namespace test;

namespace {

TEST(CalibratePage, RunsWhatIsTickedAndCanBeStopped)
{
    CalibrationBench bench;
    Operator user;
    TMainCalForm window(*bench.session);
    window.start({});
    child<QTabWidget>(window, "PageControl1").setCurrentIndex(2);
    for (const char *name : {"SingleChannel", "rgCalType1", "rgTask2", "ChargeOnly", "Range4"})
        click(window, name);
    EXPECT_EQ(bench.session->settings.calibrate.task, 2);
    auto &stop = child<QAbstractButton>(window, "btnStopCal");
    EXPECT_FALSE(stop.isEnabled());
    click(window, "btnStartCal");
    EXPECT_TRUE(stop.isEnabled());
    calibration::Run &run = bench.session->run;
    run.activity.TotalActions = 40;
    SummaryRow &row = run.begin({2, false, 3}, Phase::VerifyBefore);
    row.passed = row.isDone = true;
    row.points.fill({"1.000E-04", "2.000E-05", "0.004%"});
    run.begin({2, false, 3}, Phase::Calibrate);
    run.addReading({{2, false, 3}, 0.075, 0.07500123, 0.0749});
    click(window, "Button2");
    lookAt(*openWindow("TCalRunningSummary"), "TCalRunningSummary");
    lookAt(window, "TMainCalForm_calibrate");
    click(window, "btnStopCal");
    EXPECT_TRUE(eventually([&] { return child<QAbstractButton>(window, "btnStartCal").isEnabled(); }));
    EXPECT_FALSE(stop.isEnabled());
    bench.session->link.clear();
}

} // namespace
