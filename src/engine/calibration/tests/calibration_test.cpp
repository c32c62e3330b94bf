#include "engine/calibration/runs/averager.h"
#include "engine/calibration/runs/calsheet.h"
#include "engine/calibration/tests/workshop.h"
#include "platform/texts/text.h"

#include <QDate>
#include <QLabel>

namespace engine::calibration {
namespace {

using namespace test;
using simulator::Meter;
using testing::HasSubstr;

void miscalibrate(Workshop &shop)
{
    shop.withChannel(0, [](simulator::Channel &channel) {
        channel.errors = simulator::HiddenErrors::about(0.02);
        channel.flutters = false;
    });
}

// Reads the instrument once "OK" allows it.
void answer(const std::function<double()> &instrument)
{
    QWidget &prompt = Workshop::window("TCalInputForm");
    ASSERT_TRUE(eventually([&] { return child(prompt, "OKBtn").isEnabled(); }));
    type(prompt, "InputEdit", QString::number(instrument(), 'f', 6));
    click(prompt, "OKBtn");
}

QWidget &openVerification(Workshop &shop)
{
    QWidget &form = shop.calibration();
    type(form, "VerifyEdit", QString("   %1AB123").arg(QDate::currentDate().month()));
    Q_EMIT child<QLineEdit>(form, "VerifyEdit").returnPressed();
    QWidget &uncertainties = shop.window("TUncertaintyForm");
    type(uncertainties, "ShuntValEdit", "0.01");
    lookAt(uncertainties);
    click(uncertainties, "ContinueBtn");
    QWidget &verification = shop.window("TSimpleVerForm");
    child<QLineEdit>(verification, "MeterIPEdit").setText("192.168.127.200");
    return verification;
}

// They come before any status.
void leavePointsOfChannel2Waiting(Workshop &shop)
{
    shop.withChannel(1, [](simulator::Channel &channel) {
        for (int point = 0; point < 100; ++point)
            channel.takeReport(simulator::Report);
    });
}

void allowVerification()
{
    putFile(Workshop::sysPath + "\\Debug.ini", "[ISO_Testing]\nLabAsR950=1\n");
}

void calibrateCurrentAndVoltage(Workshop &shop)
{
    QWidget &form = shop.openCalibration();
    click(form, "KeysightRB");
    type(form, "ShuntEdit", "0.01");
    shop.meter->with([](Meter &meter) {
        meter.overloads = meter.garbled = 2;
        meter.answersInPieces = true;
    });
    ASSERT_EQ(shop.run(form), "Done. Remember to save.");
    EXPECT_NEAR(shop.cell(form, "CalGrid", 3, 2).toDouble(), 1 / 1.02, 1e-4);
    EXPECT_NEAR(shop.cell(form, "CalGrid", 13, 2).toDouble(), 1 / 0.99, 1e-4);
    lookAt(form);

    pick(form, "CalModeCB", "Voltage");
    click(form, "ManualRB");
    const auto typeVoltages = [&] {
        for (const double volts : {1.25, 3.75}) {
            shop.applyVoltage(volts);
            answer([=] { return volts; });
        }
    };
    ASSERT_EQ(shop.run(form, typeVoltages), "Done. Remember to save.");
    click(form, "SaveBtn");
    EXPECT_EQ(shop.cell(form, "CalGrid", 3, 2), "");
    EXPECT_EQ(shop.user.seen().last(), "Done. Remember to save.");
}

TEST(Calibration, BringsAChannelFromTwoPercentToTwoHundredths)
{
    constexpr double tolerance = 5 * 0.0002;
    Workshop::Sides saved;
    {
        Workshop shop;
        shop.boards[0].brdType = 1;
        shop.open();
        miscalibrate(shop);
        calibrateCurrentAndVoltage(shop);
        saved = shop.stored(0);
        EXPECT_EQ(saved.chg.Islope2, 1);
    }
    Workshop shop;
    shop.boards[0].brdType = 1;
    shop.chParms[0].chg = saved.chg;
    allowVerification();
    shop.open();
    miscalibrate(shop);
    shop.openCalibration();
    QWidget &form = openVerification(shop);
    ASSERT_EQ(shop.run(form), "Done");
    for (const int point : {1, 2, 3})
        EXPECT_NEAR(shop.cell(form, "VerGrid", 1, point).toDouble(),
                    shop.cell(form, "VerGrid", 3, point).toDouble(), 1.5 * tolerance);
    EXPECT_NEAR(shop.cell(form, "VerGrid", 1, 3).toDouble(), 3.71, 0.01);
    EXPECT_EQ(child<QLabel>(form, "Label3").text(), "Meter ACAL performed");
    lookAt(form);
    shop.user.willAnswer(platform::Button::No);
    click(form, "RecVoltageUncBtn");
    EXPECT_NE(shop.cell(form, "VerGrid", 1, 3), "");
    shop.user.willAnswer(platform::Button::Yes);
    click(form, "RecVoltageUncBtn");
    EXPECT_EQ(shop.cell(form, "VerGrid", 1, 3), "");
    click(shop.calibration(), "CloseBtn");
    shop.check();
    EXPECT_FALSE(openWindow("TSimpleVerForm"));

    shop.applyVoltage(3.5);
    shop.start({charge("4").end("StepTime", " = ", "1:0:0").report("StepTime", "0:0:0.1"), endStep()}, {0});
    ASSERT_TRUE(eventually([&] { return shop.status[0].Rec_Number > 2; }));
    const double amperes = shop.trueAmperes();
    shop.engine->ChStopDLL(0, records::wordTrue, 0);
    ASSERT_TRUE(shop.reaches(0, ChannelState::Suspended));
    const formats::TTimeData point = shop.pointsOf(0).at(1);
    EXPECT_NEAR(amperes, 4, tolerance);
    EXPECT_NEAR(point.Current, amperes, tolerance);
    EXPECT_NEAR(point.Voltage, 3.5 + amperes * simulator::Cell().resistance, tolerance);
}

TEST(Calibration, TakesTypedValuesOnlyWithTheirOwnAverage)
{
    Workshop shop;
    shop.open();
    miscalibrate(shop);
    QWidget &form = shop.openCalibration();
    click(form, "DirectionRG1");
    click(form, "CurrModeToggle");
    type(form, "ShuntEdit", "0");
    EXPECT_EQ(shop.run(form), "Illegal shunt value.");
    type(form, "ShuntEdit", "0.01");
    const auto typeMillivolts = [&] {
        for (int point = 0; point < 2; ++point) {
            QWidget &prompt = shop.window("TCalInputForm");
            press(prompt, Qt::Key_Return);
            EXPECT_TRUE(prompt.isVisible());
            answer([&] { return shop.trueAmperes() * 10; });
        }
    };
    ASSERT_EQ(shop.run(form, typeMillivolts), "Done. Remember to save.");
    click(form, "SaveBtn");
    const records::CdParm side = shop.stored(0).dis;
    EXPECT_NEAR(side.Islope3, 1 / 1.019, 1e-4);
    EXPECT_NEAR(side.IoutSlope4, 1 / 1.019 / 0.98, 1e-4);
    EXPECT_EQ(std::tuple(side.Islope, side.IoutOffset2),
              std::tuple(side.Islope3, side.IoutOffset4)); // it has one range

    shop.startLongTest(1);
    ASSERT_TRUE(shop.reaches(1, ChannelState::Active));
    shop.engine->MainTimerEnabled(0);
    const auto measureUnpolled = [&] {
        ASSERT_TRUE(eventually([&] { return shop.trueAmperes() != 0; }));
        leavePointsOfChannel2Waiting(shop);
        processEventsFor(std::chrono::milliseconds(500));
        shop.engine->MainTimerEnabled(records::wordTrue);
    };
    EXPECT_EQ(shop.run(form, measureUnpolled, "CalDACBtn"), "Done. Remember to save.");
    EXPECT_NEAR(shop.cell(form, "CalGrid", 13, 2).toDouble(), 1 / 0.98, 2e-4);
}

TEST(Calibration, HaltsTheChannelOnEveryWayOut)
{
    Workshop shop;
    shop.open();
    QWidget &form = shop.openCalibration();
    const auto whenDriven = [&](std::function<void()> act) {
        return [&, act] {
            ASSERT_TRUE(eventually([&] { return shop.trueAmperes() > 0; }));
            act();
        };
    };
    const std::pair<std::function<void()>, const char *> cases[] = {
        {[&] { click(shop.window("TCalMeterForm"), "StopBtn"); }, "Calibration aborted."},
        {[&] { shop.engine->SafetyChStopDLL(0, 1); }, "Channel 1 has left the run: Problem."},
        {[&] { shop.meter->with([](Meter &meter) { meter.overloads = 5; }); }, "five times in a row"},
        {[&] { shop.meter->with(&Meter::powerCycle); }, "five times in a row"},
        {[&] { shop.simulatedBoards[0]->setFaults({.shortReplies = 1'000'000}); }, "gives no readings"}};
    click(form, "MeterRB");
    for (const auto &[act, message] : cases) {
        EXPECT_THAT(shop.run(form, whenDriven(act)).toStdString(), HasSubstr(message));
        shop.simulatedBoards[0]->setFaults({});
        EXPECT_TRUE(shop.comesToRest()) << message;
        EXPECT_EQ(shop.cell(form, "CalGrid", 3, 2), "");
    }
    EXPECT_EQ(
        shop.meter->with([](Meter &meter) { return meter.heard.first(9).join(';'); }),
        "SYST:BEEP;*RST;*CLS;DISP:TEXT ' TREVIK';DISP:WIND2:TEXT 'Calibrating....';DISP:TEXT?;DISP:TEXT:CLE;"
        "DISP:WIND2:TEXT:CLE;CONF:CURR:DC DEF, DEF");

    shop.simulatedBoards[0]->setFaults({.shortReplies = 1'000'000});
    EXPECT_THAT(shop.run(
                        form, [] {}, "CalDACBtn")
                    .toStdString(),
                HasSubstr("gives no readings"));
    shop.simulatedBoards[0]->setFaults({});
    EXPECT_TRUE(shop.comesToRest());

    shop.meter->setFaults({.silent = true});
    EXPECT_EQ(shop.told([&] { shop.run(form); }), "Cannot connect to the meter");
    click(form, "ManualRB");
    click(form, "StartBtn");
    whenDriven([&] { form.close(); })();
    EXPECT_EQ(shop.engine->CheckChanDLLVisible(), -1);
    shop.check();
    EXPECT_TRUE(shop.comesToRest());
    EXPECT_FALSE(openWindow("TCalInputForm"));

    // It was running by hand, and the run is still calling the meter.
    type(shop.check(), "ValueEdit", "1");
    click(shop.check(), "mnuStart");
    QWidget &again = shop.openCalibration();
    click(again, "MeterRB");
    click(again, "StartBtn");
    again.close();
    EXPECT_TRUE(shop.comesToRest());
}

// With the cell still on it.
TEST(Calibration, DrivesNoChannelForWhomeverDeclinesTheShort)
{
    Workshop shop;
    shop.open();
    QWidget &form = shop.openCalibration();
    shop.user.willAnswer(platform::Button::Cancel);
    EXPECT_EQ(shop.run(
                  form, [] {}, "CalDACBtn"),
              "Calibration aborted.");
    EXPECT_TRUE(shop.user.seen().filter("Insert a short").value(0).startsWith("Take the cell off"));
}

TEST(Calibration, AveragesNoOldStatus)
{
    using namespace std::chrono_literals;
    Workshop shop;
    shop.open();
    shop.simulatedBoards[0]->setFaults({.silent = true});
    Averager readings(0);
    readings.isSteady = [](bool) { return true; };
    readings.readingsPerAverage = [] { return 5; };
    readings.ticked = [] {};
    processEventsFor(100ms);
    readings.start();
    processEventsFor(2s);
    EXPECT_FALSE(readings.average());
    shop.simulatedBoards[0]->setFaults({});
    EXPECT_TRUE(eventually([&] { return readings.average().has_value(); }));

    shop.startLongTest(1);
    ASSERT_TRUE(shop.reaches(1, ChannelState::Active));
    shop.engine->MainTimerEnabled(0);
    readings.ResetReadings();
    readings.ticked = [&, ticks = 0]() mutable {
        if (++ticks == 10) { // still settling, when the board has told of all channels
            shop.applyVoltage(2.5);
            leavePointsOfChannel2Waiting(shop);
        }
        shop.engine->PollTester(0, 0, 0);
    };
    ASSERT_TRUE(eventually([&] { return readings.average().has_value(); }));
    EXPECT_NEAR(readings.average()->voltage.average, 0x8000, 10);
}

TEST(Calibration, FailsWhenNobodyTurnsTheKnob)
{
    Workshop shop;
    shop.open();
    QWidget &form = shop.openCalibration();
    pick(form, "CalModeCB", "Voltage");
    click(form, "MeterRB");
    const auto letSourceDrift = [&] {
        EXPECT_TRUE(eventually([&] { return shop.user.seen().filter("Set voltage source").size() == 2; }));
        shop.applyVoltage(3.601);
    };
    EXPECT_EQ(shop.run(form, letSourceDrift), "Failed: Low- and high-point readings identical");
    EXPECT_EQ(shop.cell(form, "CalGrid", 1, 2), "");
}

TEST(Calibration, OffersToSaveWhatHasBeenMeasuredBeforeItGoes)
{
    using platform::Button;
    Workshop shop;
    shop.open();
    QWidget &form = shop.openCalibration();
    QAbstractItemModel &grid = *child<QTableView>(form, "CalGrid").model();
    const auto leave = [&](const QString &slope, const char *button, Button answer) {
        grid.setData(grid.index(2, 2), slope); // of range 4
        shop.user.willAnswer(answer);
        const qsizetype before = shop.user.seen().size();
        shop.told([&] { click(form, button); });
        return shop.user.seen().value(before);
    };
    EXPECT_EQ(leave("9", "DirectionRG1", Button::Yes), "Save the new values for Charge?");
    EXPECT_THAT(shop.user.seen().last().toStdString(), HasSubstr("Nothing was saved"));
    EXPECT_EQ(shop.cell(form, "CalGrid", 3, 2), "9");
    leave("1.01", "DirectionRG1", Button::Yes);
    EXPECT_FLOAT_EQ(shop.stored(0).chg.Islope3, 1.01);
    EXPECT_EQ(shop.cell(form, "CalGrid", 3, 2), "");
    leave("1.02", "DirectionRG0", Button::No);
    EXPECT_EQ(leave("1.03", "CloseBtn", Button::Cancel), "Save the new values for Charge?");
    EXPECT_TRUE(eventually([&] { return child(form, "SaveBtn").isEnabled(); }));
    leave("1.03", "CloseBtn", Button::Yes);
    EXPECT_TRUE(eventually([&] { return !openWindow("TZiraziVuzForm"); }));
    EXPECT_EQ(std::pair(shop.stored(0).chg.Islope3, shop.stored(0).dis.Islope3), std::pair(1.03f, 1.0f));
}

TEST(Calibration, AsksBeforeItSavesWhatAMistypedReadingGives)
{
    Workshop shop;
    shop.open();
    QWidget &form = shop.openCalibration();
    const auto mistype = [&] {
        answer([&] { return shop.trueAmperes() / 10; });
        answer([&] { return shop.trueAmperes(); });
    };
    ASSERT_EQ(shop.run(form, mistype), "Done. Remember to save.");
    shop.user.willAnswer(platform::Button::No);
    click(form, "SaveBtn");
    EXPECT_EQ(shop.chParms[0].chg.Islope3, 1);
    shop.user.willAnswer(platform::Button::Yes);
    click(form, "SaveBtn");
    EXPECT_NEAR(shop.chParms[0].chg.Islope3, 1.9, 0.01);
}

TEST(Calibration, SavesAllValuesOrNone)
{
    Workshop shop;
    shop.open();
    for (const char *slope : {"2.1", "0", "-1", "one", "1e39"}) {
        CalSheet sheet;
        sheet.newValues[1] = slope;
        sheet.newValues[4] = "7";
        EXPECT_THAT(sheet.store(false).error().toStdString(), HasSubstr("V slope")) << slope;
    }
    EXPECT_EQ(std::tuple(shop.chParms[0].chg.Ioffset3, platform::trimmedText(shop.extParams[0].Idt)),
              std::tuple(0, "01/01/? 24:00"));

    QWidget &form = shop.openCalibration();
    QAbstractItemModel &grid = *child<QTableView>(form, "CalGrid").model();
    grid.setData(grid.index(10, 2), "1.5");
    shop.simulatedBoards[0]->setFaults({.silent = true});
    click(form, "SaveBtn");
    EXPECT_THAT(shop.user.seen().last().toStdString(),
                HasSubstr("channel 1 are stored, but board 1 did not take them"));
    EXPECT_EQ(shop.extParams[0].eccslope, 1.5);
    EXPECT_EQ(shop.text(form, "IdtEdit"), "I:   01/01/? 24:00");
    EXPECT_NE(shop.text(form, "ExtdtEdit"), "EXT: 01/01/? 24:00");
}

TEST(Calibration, KeepsTheRulesOfSystemType7)
{
    Workshop shop({.systemType = 7});
    shop.initialize();
    CalSheet sheet;
    sheet.newValues[1] = "1.5";
    sheet.newValues[15] = "70000";
    sheet.newValues[16] = "-5";
    must(sheet.store(true));
    EXPECT_EQ(std::tuple(shop.stored(0).dis.Vslope, shop.stored(0).chg.IoutSlope3), std::tuple(1.5, 1));
    must(sheet.store(false));
    EXPECT_EQ(std::tuple(shop.stored(0).chg.IoutSlope3, shop.stored(0).chg.IoutOffset3),
              std::tuple(65535, -5));
}

TEST(Verification, NeedsItsCodeAndTellsOfWhatFailed)
{
    Workshop shop;
    allowVerification();
    shop.open();
    QWidget &calibration = shop.openCalibration();
    type(calibration, "VerifyEdit", QString("   %1AB124").arg(QDate::currentDate().month()));
    Q_EMIT child<QLineEdit>(calibration, "VerifyEdit").returnPressed();
    EXPECT_FALSE(openWindow("TUncertaintyForm"));

    QWidget &form = openVerification(shop);
    shop.meter->with([](Meter &meter) { meter.failsAcal = true; });
    EXPECT_EQ(shop.run(
                  form, [] {}, "ACALBtn"),
              "ACAL failed; please manually run meter ACAL before verifying calibration.");
    EXPECT_EQ(std::tuple(child<QLabel>(form, "Label3").text(), shop.text(form, "TempEdit")),
              std::tuple("ACAL has not been performed.", "28.4"));

    // Nobody turns the knob of the voltage source.
    pick(form, "VerModeCB", "Voltage");
    type(form, "NPLCedit", "5");
    EXPECT_EQ(shop.run(form), "Failed: Low- and high-point readings identical");
    EXPECT_THAT(shop.user.seen(),
                testing::Contains("Set voltage source to 1.88 V and click OK when stabilized."));
    EXPECT_THAT(shop.meter->with([](Meter &meter) { return meter.heard; }),
                testing::Contains("VOLT:DC:NPLC 10"));
    EXPECT_EQ(shop.cell(form, "VerGrid", 3, 1), "3.60");
    EXPECT_TRUE(shop.comesToRest());

    pick(form, "VerModeCB", "Current");
    click(form, "ShuntEdit");
    type(shop.window("TUncertaintyForm"), "Unc10VEdit", "");
    EXPECT_EQ(shop.run(form),
              "Meter must have valid DC Voltage calibration uncertainties. Aborting calibration...");
    EXPECT_TRUE(child(shop.window("TUncertaintyForm"), "NoteLabel").isVisible());
}

} // namespace
} // namespace engine::calibration
