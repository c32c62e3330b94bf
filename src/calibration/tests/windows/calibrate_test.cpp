#include "calibration/tests/core/bench.h"
#include "calibration/windows/calibrate/leakagenoiseform.h"
#include "calibration/windows/main/maincalform.h"
#include "records/channel.h"
#include "simulator/calibrators/rig.h"
#include "testing/windows/windows.h"

#include <QAbstractButton>
#include <QAction>
#include <QLineEdit>
#include <QSpinBox>
#include <QTabWidget>
#include <QTest>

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

TEST(CalibratePage, ShowsTheStoredChoicesAndKeepsThem)
{
    CalibrationBench bench;
    Operator user;
    const QByteArray stored =
        "[Calibrate Options]\r\nType=1\r\nInput=1\r\nTask=3\r\nDischarge Mode=1\r\nRange 2=1\r\n"
        "All Channels=1\r\n";
    putFile(sample::sysPath + "\\Calibrate.ini", stored);
    TMainCalForm window(*bench.session);
    window.start({});
    child<QTabWidget>(window, "PageControl1").setCurrentIndex(2);
    for (const char *name : {"rgCalType1", "rgInput1", "rgTask3", "DischargeOnly", "Range2", "AllChannels"})
        EXPECT_TRUE(child<QAbstractButton>(window, name).isChecked()) << name;
    const CalibrateOptions &options = bench.session->settings.calibrate;
    EXPECT_EQ(options.task, 3);
    EXPECT_TRUE(options.dischargeMode && !options.chargeMode && options.allChannels && options.ranges[1]);
    bench.session->link.clear();
}

TEST(CalibratePage, TakesATypedChannelAsAWhole)
{
    CalibrationBench bench;
    Operator user;
    TMainCalForm window(*bench.session);
    window.start({});
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    bench.session->channel = 14;
    child<QTabWidget>(window, "PageControl1").setCurrentIndex(2);
    auto &number = child<QSpinBox>(window, "ChannelNo");
    const auto typeOver = [&](const char *typed) {
        click(number, "qt_spinbox_lineedit");
        QTest::keyClicks(&number, typed);
    };
    typeOver("14");
    EXPECT_EQ(bench.session->channel, 14) << "1 is on the way";
    click(window, "AllChannels");
    EXPECT_EQ(bench.session->channel, 13);
    typeOver("40");
    click(window, "SingleChannel");
    EXPECT_TRUE(child<QAbstractButton>(window, "AllChannels").isChecked()) << "there is no channel 40";
    EXPECT_EQ(number.value(), 14);
    typeOver("9");
    child<QAction>(window, "NoiseAndLeakage").trigger(); // KDE and XFCE take Ctrl+F1 for themselves
    EXPECT_EQ(child<QSpinBox>(*openWindow("TLeakageNoiseForm"), "Channel").value(), 9);
    bench.session->link.clear();
}

TEST(CalibratePage, TakesTypedConstantsOnSystemType7)
{
    CalibrationBench bench({.channels = 16, .systemType = 7, .temperatures = false});
    Operator user;
    TMainCalForm window(*bench.session);
    window.start({});
    child<QTabWidget>(window, "PageControl1").setCurrentIndex(2);
    const auto edit = [&](const QString &slope) {
        user.willAnswer(platform::Button::Ok, slope);
        user.willAnswer(platform::Button::Ok, "-2");
        child<QAction>(window, "ManuallyEditR4Charge1").trigger();
    };
    edit("1,01");
    EXPECT_TRUE(eventually([&] { return user.seen().contains("Change saved"); }));
    edit("2");
    EXPECT_TRUE(eventually([&] { return user.seen().last().contains("nothing was saved"); }));
    EXPECT_FLOAT_EQ(bench.session->tester.ChParms[0].chg.Islope3, 1.01f);
    EXPECT_EQ(bench.session->tester.ChParms[0].chg.Ioffset3, -2);
    bench.session->link.clear();
}

TEST(CalibratePage, SavesWhatIsNewAndRestoresDefaults)
{
    CalibrationBench bench;
    Operator user;
    TMainCalForm window(*bench.session);
    window.start({});
    child<QTabWidget>(window, "PageControl1").setCurrentIndex(2);
    for (const char *name : {"SingleChannel", "rgCalType0", "ChargeOnly", "Range4"})
        click(window, name);
    const Target target{};
    bench.session->newConstants[target] = {1.01, 5};
    const auto saved = [&] { return user.seen().count("New calibration values have been saved."); };
    click(window, "SaveChCalButton");
    EXPECT_TRUE(eventually([&] { return saved() == 1; }));
    EXPECT_FLOAT_EQ(bench.session->tester.ChParms[0].chg.Islope3, 1.01f);
    EXPECT_EQ(bench.session->tester.ChParms[0].dis.Islope3, 1);

    const QString question = "You are about to overwrite with default cal values.  Overwrite?";
    for (const auto &[choice, asked] :
         {std::pair("AllChannels", "All channels: " + question), {"SingleChannel", question}}) {
        click(window, choice);
        user.willAnswer(platform::Button::Cancel);
        click(window, "btnReset");
        EXPECT_EQ(user.seen().last(), asked);
    }
    EXPECT_FLOAT_EQ(bench.session->tester.ChParms[0].chg.Islope3, 1.01f);
    click(window, "btnReset");
    EXPECT_TRUE(eventually([&] { return saved() == 2; }));
    EXPECT_EQ(bench.session->tester.ChParms[0].chg.Islope3, 1);
}

TEST(CalibratePage, AsksForTheShuntOfAFastCalibration)
{
    CalibrationBench bench({.channels = 16, .systemType = 1, .fourRanges = false, .temperatures = false});
    Operator user;
    TMainCalForm window(*bench.session);
    window.start({});
    child<QTabWidget>(window, "PageControl1").setCurrentIndex(2);
    click(window, "SingleChannel");
    click(window, "ChargeOnly");
    lookAt(window, "TMainCalForm_fast");
    click(window, "FastCalBtn");
    const auto form = [&] { return window.findChild<QWidget *>("TShuntValueForm"); };
    ASSERT_TRUE(eventually([&] { return form() && form()->isVisible(); }));
    lookAt(*form(), "TShuntValueForm");
    type(*form(), "ShuntValue", "0");
    click(*form(), "OKBtn");
    EXPECT_EQ(user.seen().last(), "The value of a shunt must be a number above 0.");
    const auto rig = must(simulator::CalibrationRig::start({bench.board.get()}, {}));
    bench.session->settings.meter.model = MeterModel::KS34465A;
    click(*form(), "CalShuntBtn");
    EXPECT_TRUE(eventually([&] { return child<QLineEdit>(*form(), "ShuntValue").text() == u"0.05"; }));
    bench.session->run.stop();
    EXPECT_TRUE(eventually([&] { return !form()->isVisible(); }));

    EXPECT_TRUE(eventually([&] { return bench.session->run.state() == Run::State::Idle; }));
    bench.session->settings.equipment.equipment = Equipment::None;
    TLeakageNoiseForm test(*bench.session, nullptr);
    test.show();
    lookAt(test, "TLeakageNoiseForm");
    click(test, "StartBtn");
    EXPECT_TRUE(user.seen().last().startsWith("These tests need an auto-calibrator."));
}

} // namespace
