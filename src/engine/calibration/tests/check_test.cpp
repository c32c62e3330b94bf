#include "engine/base/neighbours/dialogs.h"
#include "engine/calibration/channel/boardkinds.h"
#include "engine/calibration/check/combining.h"
#include "engine/calibration/check/livevalues.h"
#include "engine/calibration/tests/workshop.h"
#include "engine/prompts/editpermission.h"
#include "engine/start/remote/remotecheck.h"
#include "engine/watchdogs/audit/safeties.h"
#include "platform/files/files.h"
#include "records/position.h"

#include <QAbstractItemView>
#include <QLabel>
#include <QSpinBox>
#include <QTest>

namespace engine::calibration {
namespace {

using namespace test;
using platform::Button;
using testing::ElementsAre;
using testing::HasSubstr;

constexpr int stopCommand = 32, maintenanceCommand = 40, calibrationCommand = 112;

TEST(ChannelCheck, RunsAChannelByHandAndKeepsTestsOffIt)
{
    Workshop shop;
    shop.boards[0].brdType = 1;
    shop.chParms[0].dis.Ilim = 2;
    shop.auditSkipChannel = 0;
    shop.settings.ChannelNumberOffset = 100;
    shop.open();
    shop.simulatedBoards[0]->with([](simulator::Board &board) { board.readSteadily(); });
    QWidget &form = shop.check();
    click(form, "rgControlType1");
    type(form, "ValueEdit", "2.5");
    EXPECT_EQ(shop.told([&] { click(form, "mnuStart"); }),
              "Required discharge current exceeds range current limit.\r\nCannot run discharge.");
    EXPECT_EQ(shop.heard(maintenanceCommand), 0);

    shop.enterPassword();
    click(form, "IgnoreSafetyCheck");
    click(form, "mnuStart");
    EXPECT_EQ(shop.text(form, "ControlValueEdit"), "Control: 8000");
    ASSERT_TRUE(shop.reaches(0, ChannelState::Active));
    EXPECT_TRUE(eventually([&] { return shop.text(form, "CalIinEdit") == "Curr :   2.500"; }));
    EXPECT_EQ(shop.text(form, "IinEdit"), "Iin :       8000");
    EXPECT_NEAR(shop.trueAmperes(), -2.5, 1e-3);
    lookAt(form);

    // Between two commands of a run the channel shows as Available.
    shop.positions[0].Stat = ChannelState::Available;
    EXPECT_EQ(start::CheckRemoteStartFile(0, "Cell", "Road.000", 0, 0),
              start::RemoteCheckResult::ChannelBusy);
    EXPECT_EQ(shop.told([&] { shop.startLongTest(0); }), "No Channels were selected to be started.");
    shop.positions[0].Stat = ChannelState::PowerFail;
    EXPECT_THAT(shop.told([&] { click(form, "mnuStart"); }).toStdString(), HasSubstr("not Available"));
    shop.positions[0].Stat = ChannelState::Active;

    shop.auditSkipChannel = -1;
    EXPECT_TRUE(watchdogs::ProcessSafeties(0));
    EXPECT_TRUE(shop.reaches(0, ChannelState::Problem));
    shop.select(102); // as the main window calls it
    EXPECT_TRUE(shop.comesToRest(0));

    shop.engine->ChStopDLL(1, records::wordTrue, 0); // as "suspend all" does
    type(form, "ValueEdit", "1");
    click(form, "mnuStart");
    ASSERT_TRUE(shop.reaches(1, ChannelState::Active));
    processEventsFor(std::chrono::milliseconds(500));
    EXPECT_NEAR(shop.trueAmperes(1), -1, 1e-3);
    click(form, "mnuExit");
    EXPECT_EQ(shop.engine->CheckChanDLLVisible(), -1);
    EXPECT_TRUE(eventually([&] { return shop.engine->CheckChanDLLVisible() == 0; }));
    EXPECT_TRUE(shop.comesToRest(1));
    EXPECT_FALSE(platform::fileExists(shop.dataFile(0)));
    EXPECT_EQ(shop.countEvents(0, 102), 0);
}

TEST(ChannelCheck, SendsNothingToAChannelThatATestHasTaken)
{
    Workshop shop;
    shop.open();
    QWidget &calibration = shop.openCalibration();
    shop.startLongTest(0);
    ASSERT_TRUE(shop.reaches(0, ChannelState::Active));
    const auto traffic = [&] {
        return shop.heard(stopCommand) + shop.heard(maintenanceCommand) + shop.heard(calibrationCommand);
    };
    const int before = traffic();
    const QString refusal = "Channel 1 is not Available. Choose another channel.";
    for (const char *command : {"StartBtn", "CalDACBtn", "SaveBtn"})
        EXPECT_EQ(shop.told([&] { click(calibration, command); }), refusal) << command;
    click(calibration, "CloseBtn");
    for (const char *command : {"mnuStart", "SpecSetButton", "CopyToBoardButton"})
        EXPECT_EQ(shop.told([&] { click(shop.check(), command); }), refusal) << command;
    click(shop.check(), "mnuStop");
    click(shop.check(), "mnuExit");
    EXPECT_TRUE(eventually([&] { return shop.engine->CheckChanDLLVisible() == 0; }));
    EXPECT_EQ(traffic(), before);
    EXPECT_NEAR(shop.trueAmperes(), 1, 1e-3);
}

TEST(ChannelCheck, StopsACellThatWouldRunOtherwiseThanItShows)
{
    Workshop shop;
    shop.boards[0].brdType = 1;
    shop.open();
    QWidget &form = shop.check();
    for (const char *choice : {"rgControlMode0", "rgControlType1", "rgRange3"}) {
        for (const double amperes : {1, 2}) { // the second value goes over the running one
            type(form, "ValueEdit", QString::number(amperes));
            click(form, "mnuStart");
            EXPECT_TRUE(eventually([&] { return std::abs(std::abs(shop.trueAmperes()) - amperes) < 0.01; }));
        }
        click(form, choice);
        EXPECT_TRUE(eventually([&] { return shop.trueAmperes() == 0; })) << choice;
        EXPECT_TRUE(shop.comesToRest());
    }
}

TEST(ChannelCheck, StartsAnewWhileItsLastRunIsBeingStopped)
{
    Workshop shop;
    shop.open();
    QWidget &form = shop.check();
    type(form, "ValueEdit", "1");
    click(form, "mnuStart");
    ASSERT_TRUE(eventually([&] { return shop.trueAmperes() > 0.9; }));
    click(form, "rgControlType1");
    click(form, "mnuStart");
    EXPECT_TRUE(eventually([&] { return shop.trueAmperes() < -0.9; }));
    processEventsFor(std::chrono::milliseconds(300)); // three times what a stop takes here
    EXPECT_LT(shop.trueAmperes(), -0.9);
    click(form, "mnuStop");
    EXPECT_FALSE(takeChannel(0, Driver::Run)) << "a calibration waits";
}

TEST(ChannelCheck, DrivesNoCellWithANumberThatWasMeantOtherwise)
{
    enum Mode { Output, Current, Voltage, Resistance = 4, ECC, ELC, SimpleCal };
    Workshop shop;
    shop.extParams[0].mode = HasECC | HasELC;
    shop.open();
    QWidget &form = shop.check();
    const auto choose = [&](Mode mode) { click(form, QString("rgControlMode%1").arg(int(mode))); };
    const auto start = [&] { click(form, "mnuStart"); };
    const auto enter = [&](Mode mode, const char *value) {
        choose(mode);
        type(form, "ValueEdit", value);
    };
    const std::pair<const char *, std::function<void()>> ways[] = {
        {"volts as amperes",
         [&] {
             enter(Voltage, "4.2");
             choose(Current);
         }},
        {"no number as 0 V", [&] { enter(Voltage, "3.0V"); }},
        {"another channel at 0 V",
         [&] {
             enter(Voltage, "3");
             shop.select(2);
         }},
        {"when the password times out", [&] {
             shop.select(1);
             shop.enterPassword();
             enter(SimpleCal, "4.2");
             const prompts::EditPermission another([](bool) {});
         }}};
    for (const auto &[what, go] : ways) {
        go();
        EXPECT_EQ(shop.told(start), "Invalid Value, please try again.") << what;
        EXPECT_EQ(shop.text(form, "ValueEdit"), "") << what;
    }
    enter(Resistance, "4");
    EXPECT_EQ(shop.told(start), "Resistance is not valid in Charge mode.");
    EXPECT_EQ(shop.heard(maintenanceCommand) + shop.heard(maintenanceCommand + 1), 0);

    choose(ECC);
    EXPECT_EQ(child<QLabel>(form, "ValueLabel").text(), "Volts");
    enter(Current, "1");
    choose(Output);
    EXPECT_EQ(shop.text(form, "ValueEdit"), "1");
    choose(ELC); // which takes none
    start();
    EXPECT_EQ(shop.heard(maintenanceCommand), 1);
}

TEST(ChannelCheck, DrivesNoCellWithAThousandthOfItsResistance)
{
    Workshop shop;
    shop.open();
    QWidget &form = shop.check();
    click(form, "rgControlType1");
    click(form, "rgControlMode4");
    const auto restored = qScopeGuard([before = QLocale()] { QLocale::setDefault(before); });
    for (const auto &[locale, typed] : {std::pair("en_US", "1,000"), {"de_DE", "1.000"}}) {
        QLocale::setDefault(QLocale(locale));
        type(form, "ValueEdit", typed);
        EXPECT_EQ(shop.told([&] { click(form, "mnuStart"); }),
                  QString("\"%1\" may be 1 or 1000 ohms. Type one of these.").arg(typed));
        EXPECT_EQ(shop.heard(maintenanceCommand), 0);
    }
}

TEST(ChannelCheck, EncodesEachModeForItsBoard)
{
    using enum ControlMode;
    using enum Direction;
    struct Case {
        int systemType;
        quint8 specialRange;
        ManualSetting setting;
        double value;
        const char *modeAndValue;
        int range;
    };
    const Case cases[] = {{0, 0, {1, Discharge, 3, Current}, 9e-2, "1299990000", 0x11},
                          {0, 0, {1, Charge, 4, Output}, -1, "0100000000", 0},
                          {0, 0, {1, Charge, 4, Voltage}, 6, "03ffff0000", 0},
                          {0, 0, {1, Charge, 4, Power}, -12.5, "04ffffff7f", 0},
                          {0, 0, {1, Discharge, 4, Resistance}, 0.4, "15ff7f0200", 0},
                          {0, 0, {1, Discharge, 3, ECC}, 3, "0600800000", 0},
                          {0, 4, {1, Charge, 4, Current}, 5, "02ffff0000", 0x33},
                          {0, 4, {1, Discharge, 4, Current}, 5, "02ffff0000", 0},
                          {5, 0, {1, Charge, 4, Current}, 1.25, "02007f0000", 0},
                          {5, 0, {1, Charge, 4, Current}, 5, "02ffff0000", 0}};
    for (const Case &c : cases) {
        SCOPED_TRACE(c.modeAndValue);
        Workshop shop({.systemType = c.systemType});
        shop.boards[0].brdType = 1;
        shop.boards[0].SpecialRange = c.specialRange;
        shop.extParams[1].ECCminV = 1;
        shop.extParams[1].ECCmaxV = 5;
        shop.chParms[1].chg.Islope3 = 0.5;
        shop.chParms[1].chg.Ioffset3 = 128;
        shop.open();
        must(startManualRun(c.setting, *CheckSetValue(c.setting, c.value)));
        const QByteArray frame = shop.simulatedBoards[0]->with(
            [](simulator::Board &board) { return board.lastRequest(maintenanceCommand + 1); });
        EXPECT_EQ(frame.mid(15, 5).toHex(), c.modeAndValue);
        EXPECT_EQ(frame.at(46), c.range);
        EXPECT_FALSE(CheckSetValue({.mode = Resistance}, 0));
    }
}

// On some systems only the board watches the voltage, by the limits that it was sent last.
TEST(ChannelCheck, DrivesNoChannelWhoseBoardLacksTheSafeVoltages)
{
    Workshop shop;
    shop.open();
    static simulator::SimulatedBoard *failing = shop.simulatedBoards[0].get();
    neighbours::dialogs().AddCommStatsMessage = [](const records::MsgType &sent, bool, quint16) {
        if (sent.NormMsg.ProgBrd.CMD == calibrationCommand)
            failing->with([](simulator::Board &board) { board.channel(0).setCalibration({}); });
    };
    EXPECT_EQ(shop.told([&] { click(shop.check(), "mnuStart"); }),
              "The board does not hold the calibration and the safe voltages of channel 1.");
    EXPECT_EQ(shop.heard(maintenanceCommand), 0);
    EXPECT_TRUE(shop.comesToRest());
}

TEST(ChannelCheck, PassesOverBusyChannelsOnlyByStep)
{
    Workshop shop;
    shop.open();
    QWidget &form = shop.check();
    shop.startLongTest(1);
    ASSERT_TRUE(shop.reaches(1, ChannelState::Active));
    type(form, "ValueEdit", "1");
    click(form, "mnuStart");
    ASSERT_TRUE(shop.reaches(0, ChannelState::Active));

    auto &number = child<QSpinBox>(form, "ChanSpinEdit");
    type(form, "ChanSpinEdit", "2");
    EXPECT_EQ(shop.told([&] { click(form, "mnuStart"); }),
              "Channel 2 is not Available. Choose another channel.");
    EXPECT_EQ(number.value(), 1);
    EXPECT_EQ(shop.text(form, "ValueEdit"), "1");
    EXPECT_NEAR(shop.trueAmperes(), 1, 1e-3) << "nothing has changed";
    number.stepUp();
    EXPECT_EQ(number.value(), 3);
    EXPECT_TRUE(shop.comesToRest());
    for (const int beyondTheLast : {9, 48}) {
        shop.select(8);
        shop.select(beyondTheLast);
        EXPECT_EQ(number.value(), 8) << beyondTheLast;
    }
    number.stepUp();
    EXPECT_EQ(number.value(), 1);
}

TEST(ChannelCheck, ANumberThatIsNotThereDrivesNoCellAndKeepsNobodyFromStop)
{
    Workshop shop;
    shop.open();
    QWidget &form = shop.check();
    const auto typeChannel = [&](const char *number) {
        click(child(form, "ChanSpinEdit"), "qt_spinbox_lineedit");
        QTest::keyClicks(&child(form, "ChanSpinEdit"), number);
    };
    typeChannel("4");
    type(form, "ValueEdit", "1");
    click(form, "mnuStart");
    ASSERT_TRUE(shop.reaches(3, ChannelState::Active));
    typeChannel("40");
    EXPECT_THAT(shop.told([&] { click(form, "mnuStart"); }).toStdString(), HasSubstr("There is no 40."));
    EXPECT_NEAR(shop.trueAmperes(3), 1, 1e-3);
    typeChannel("40");
    click(form, "mnuStop");
    EXPECT_TRUE(shop.comesToRest(3));
    EXPECT_EQ(shop.trueAmperes(3), 0);
}

TEST(ChannelCheck, AStartBehindAStopDrivesNotTheChannelThatWasTypedOver)
{
    Workshop shop;
    shop.open();
    QWidget &form = shop.check();
    type(form, "ValueEdit", "1");
    click(form, "mnuStart");
    ASSERT_TRUE(shop.reaches(0, ChannelState::Active));
    click(child(form, "ChanSpinEdit"), "qt_spinbox_lineedit");
    QTest::keyClicks(&child(form, "ChanSpinEdit"), "4");
    click(form, "mnuStop");
    ASSERT_TRUE(shop.comesToRest(0));
    click(form, "mnuStart");
    EXPECT_EQ(child<QSpinBox>(form, "ChanSpinEdit").value(), 4);
    EXPECT_EQ(shop.text(form, "ValueEdit"), "");
}

TEST(ChannelCheck, ChoosesAvailableChannelsAndNamesWhatStoppedOne)
{
    Workshop shop;
    shop.initialize();
    for (const int busy : {1, 6, 7})
        shop.positions[busy].Stat = ChannelState::Active;
    const std::array<int, 3> cases[] = {{0, 1, 2}, {2, 1, 0}, {5, 6, 7}, {5, 7, 0}, {7, 8, 0}, {0, -1, 5}};
    for (const auto &[previous, wanted, chosen] : cases)
        EXPECT_EQ(chooseChannel(previous, wanted), chosen) << previous << " to " << wanted;

    shop.positions[0].Stat = ChannelState::Problem;
    shop.status[0].RF2 = 0xFD;
    base::arrays().safety[0].ProblemBM = 0x50;
    EXPECT_EQ(liveValuesOf({}).culprit, Quantity::Power);
    EXPECT_EQ(liveValuesOf({}).resistance, "Resis: 999.99");
}

TEST(ChannelLimits, AreCheckedStoredAndSent)
{
    Workshop shop({.auxBoards = 2});
    shop.chParms[0].chg.LowCurrentCtrlDelay = 9;
    shop.chParms[0].dis.Ilim = 0.0012345F; // shown with fewer digits
    shop.addAuxBoard(0);
    shop.addAuxBoard(1);
    shop.open();
    QWidget &form = shop.check();
    const auto set = [&] { click(form, "SpecSetButton"); };
    const std::array<const char *, 3> refused[] = {
        {"R4ILimChgEdit", "6", "Limit must not exceed Maximum."},
        {"R4PBatDisEdit", "25.1", "Limit must not exceed Maximum."},
        {"VSafeDisEdit", "-1", "Limit must not exceed Minimum."},
        {"VSafeChgEdit", "4V", "Invalid value; try again"}};
    for (const auto &[field, text, message] : refused) {
        const QString before = shop.text(form, field);
        type(form, field, text);
        EXPECT_EQ(shop.told(set), message);
        EXPECT_EQ(shop.text(form, field), before);
    }

    type(form, "R4ILimChgEdit", "-3");
    type(form, "VSafeChgEdit", "4,25");
    for (const char *answer : {"256", "45.3", "257"})
        shop.user.willAnswer(Button::Ok, answer);
    click(form, "TempMaxEdit");
    EXPECT_EQ(shop.told([&] { click(form, "GlobalChanEdit"); }), "Invalid entry");
    shop.engine->SetOperatorRights(~records::flagOf(records::Right::EditChannelSpecs));
    EXPECT_EQ(shop.told(set), records::featureDenied);
    shop.engine->SetOperatorRights(records::allRights);
    set();
    const auto stored = shop.stored(0);
    EXPECT_EQ(
        std::tuple(stored.chg.Ilim, stored.chg.Vsafe, stored.chg.TempMaxChanTemp, stored.dis.TempMaxChanTemp),
        std::tuple(3, 4.25, 256, 453));
    EXPECT_EQ(+stored.dis.Ilim, 0.0012345F);
    EXPECT_EQ(std::tuple(stored.chg.R1UsefulPct, stored.chg.LowCurrentCtrlDelay, stored.chg.GlobalAuxMonChan),
              std::tuple(100, 9, 0));
    EXPECT_EQ(shop.withChannel(
                  0, [](simulator::Channel &channel) { return quint16(channel.calibration().cal.VSafeHi); }),
              55705);
    lookAt(form, "TCheckChanForm-aux");

    // chData.cfg can be written, Ext.cfg cannot.
    must(platform::removeFile(shop.sysPath + "\\Ext.cfg"));
    must(platform::makeFolders(shop.sysPath + "\\Ext.cfg"));
    const int sent = shop.heard(calibrationCommand);
    type(form, "R4ILimChgEdit", "1");
    EXPECT_THAT(shop.told(set).toStdString(), HasSubstr("Nothing was changed."));
    EXPECT_EQ(std::tuple(shop.chParms[0].chg.Ilim, shop.stored(0).chg.Ilim, shop.heard(calibrationCommand)),
              std::tuple(3, 3, sent));
}

TEST(ChannelLimits, AreTypedAnewWhereTheyWereRefused)
{
    Workshop shop;
    shop.open();
    QWidget &form = shop.check();
    form.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&form));
    const QString discharge = shop.text(form, "VSafeDisEdit");
    type(form, "VSafeChgEdit", "4V");
    EXPECT_EQ(shop.told([&] { press(form, Qt::Key_Tab); }), "Invalid value; try again");
    QTest::keyClicks(form.focusWidget(), "4.1");
    EXPECT_EQ(shop.text(form, "VSafeChgEdit"), "4.1");
    EXPECT_EQ(shop.text(form, "VSafeDisEdit"), discharge);
}

// The calibration program stores any safe voltage.
TEST(ChannelLimits, BeyondTheMaximumKeepNobodyInTheirField)
{
    Workshop shop;
    shop.chParms[0].chg.Vsafe = shop.chParms[0].maxV + 1;
    shop.open();
    QWidget &form = shop.check();
    form.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&form));
    child(form, "VSafeChgEdit").setFocus();
    press(form, Qt::Key_Tab);
    EXPECT_EQ(form.focusWidget()->objectName(), "VSafeDisEdit");
}

// Only the stored ones guard a cell.
TEST(ChannelLimits, AreNotDroppedUnasked)
{
    Workshop shop({.auxBoards = 1});
    shop.addAuxBoard();
    shop.open();
    QWidget &form = shop.check();
    const QString question = "Channel settings not set. Continue without setting?";
    const auto enterLimits = [&] {
        type(form, "VSafeChgEdit", "4.1");
        for (const char *answer : {"5", "45"})
            shop.user.willAnswer(Button::Ok, answer);
        click(form, "TempMaxEdit");
    };
    const auto areShown = [&] {
        return shop.text(form, "VSafeChgEdit") == "4.1" && shop.text(form, "TempMaxChanEdit") == "AUX ch 5";
    };
    shop.select(3);
    EXPECT_THAT(shop.user.seen(), ElementsAre());
    const std::function<void()> copy = [&] { click(form, "CopyToBoardButton"); },
                                join = [&] { pick(form, "CombinedComboBox", "This channel + 1"); };
    enterLimits();
    for (const auto &use : {copy, join}) {
        shop.user.willAnswer(Button::No);
        EXPECT_EQ(shop.told(use), question);
        EXPECT_TRUE(areShown());
    }
    EXPECT_EQ(child<QComboBox>(form, "CombinedComboBox").currentText(), "This channel only");
    EXPECT_EQ(shop.told(copy), question);
    EXPECT_FALSE(areShown());

    const std::function<void()> ways[] = {[&] { shop.select(5); }, [&] { click(form, "mnuStart"); },
                                          [&] { click(form, "mnuExit"); }};
    for (int channel = 2; const auto &leave : ways) {
        type(form, "ValueEdit", "1");
        click(form, "mnuStart");
        ASSERT_TRUE(shop.reaches(channel, ChannelState::Active));
        enterLimits();
        click(form, "rgControlMode0"); // which looks at the value
        shop.user.willAnswer(Button::No);
        EXPECT_EQ(shop.told(leave), question);
        EXPECT_TRUE(areShown());
        EXPECT_TRUE(shop.comesToRest(channel)); // it isn't driven while the question waits
        EXPECT_EQ(shop.told(leave), question);
        EXPECT_FALSE(areShown());
        channel = 4;
    }
    EXPECT_TRUE(eventually([&] { return shop.engine->CheckChanDLLVisible() == 0; }));
}

TEST(ChannelLimits, AreCopiedWithoutTheScaleOfAVoltageDivider)
{
    Workshop shop;
    shop.open();
    shop.chParms[0].chg.Vsafe = 42;
    shop.voltageDividers[0] = {{0, 5, 4.2f, 20, 0, 0, 2.5f, 10}};
    shop.select(2);
    click(shop.check(), "CopyButton");
    EXPECT_EQ(shop.text(shop.check(), "VSafeChgEdit"), "4.2");
    EXPECT_EQ(shop.told([&] { click(shop.check(), "CopyToBoardButton"); }),
              "Channel 1 runs behind a voltage divider and was skipped.");
    EXPECT_EQ(std::tuple(shop.chParms[0].chg.Vsafe, shop.stored(7).chg.Vsafe, shop.stored(7).dis.Plim),
              std::tuple(42, 4.2f, 10));

    // The test ends while its scaled limit is on the screen.
    shop.select(1);
    shop.chParms[0].chg.Vsafe = 4.2f;
    EXPECT_EQ(shop.told([&] { click(shop.check(), "SpecSetButton"); }), "Limit must not exceed Maximum.");
    EXPECT_EQ(+shop.chParms[0].chg.Vsafe, 4.2f);
}

TEST(ChannelLimits, AreCopiedToNoChannelThatHoldsATest)
{
    Workshop shop;
    shop.open();
    shop.startLongTest(1);
    ASSERT_TRUE(shop.reaches(1, ChannelState::Active));
    shop.chParms[1].chg.Vsafe = 4.25;
    shop.chParms[0].chg.Vsafe = 3;
    shop.select(1);
    EXPECT_EQ(shop.told([&] { click(shop.check(), "CopyToBoardButton"); }),
              "Channel 2 holds a test and was skipped.");
    EXPECT_EQ(std::pair(+shop.chParms[1].chg.Vsafe, +shop.chParms[2].chg.Vsafe), std::pair(4.25f, 3.f));
}

TEST(ChannelLimits, AreCopiedToNoChannelThatIsNotRatedForThem)
{
    Workshop shop;
    shop.open();
    shop.chParms[0].chg.Vsafe = 4.75;
    shop.chParms[0].chg.Ilim = shop.chParms[0].chg.Imax * 1.0001F; // no reason to skip those like it
    shop.chParms[1].maxV = shop.chParms[1].chg.Vsafe = 4.25;
    const QString refusal = "Channel 2 is not rated for these limits and was skipped.";
    shop.select(2);
    EXPECT_EQ(shop.told([&] { click(shop.check(), "CopyButton"); }), refusal);
    shop.select(1);
    EXPECT_EQ(shop.told([&] { click(shop.check(), "CopyToBoardButton"); }), refusal);
    EXPECT_EQ(std::pair(+shop.chParms[1].chg.Vsafe, +shop.chParms[2].chg.Vsafe), std::pair(4.25f, 4.75f));
}

// The input, and how hot the cell may get. Each sensor lies on one cell.
TEST(TemperatureSensors, StayWithTheirCellsWhenLimitsAreCopied)
{
    using Sensor = std::pair<int, int>;
    Workshop shop({.auxBoards = 1});
    shop.addAuxBoard();
    const auto attach = [&](int channel, const Sensor &sensor) {
        shop.chParms[channel].chg.TempMaxChanTemp = records::i16(sensor.first);
        shop.chParms[channel].dis.TempMaxChanTemp = records::i16(sensor.second);
    };
    const auto sensorOf = [&](int channel) {
        const records::TVBChParm &each = shop.chParms[channel];
        return Sensor(each.chg.TempMaxChanTemp, each.dis.TempMaxChanTemp);
    };
    attach(0, {1, 450});
    attach(1, {2, 600});
    shop.open();
    EXPECT_THAT(shop.told([&] { click(shop.check(), "CopyToBoardButton"); }).toStdString(),
                testing::StartsWith("With these limits auxiliary input 1 also watches channels 3 to 8,"));
    EXPECT_EQ(sensorOf(1), Sensor(2, 450));
    EXPECT_EQ(sensorOf(2), Sensor(1, 450));

    attach(0, {0, 0});
    shop.select(2);
    click(shop.check(), "CopyButton");
    EXPECT_EQ(sensorOf(1), Sensor(2, 450)) << "its cell is still watched";
}

// Whoever wants another limit may type it where the input is asked for.
TEST(TemperatureSensors, OfAnotherCellAreNotTakenUnasked)
{
    Workshop shop({.auxBoards = 1});
    shop.addAuxBoard();
    shop.open();
    engine::base::arrays().auxAssignments[5].AbsAuxPos = {30};
    shop.user.willAnswer(Button::Ok, "30");
    shop.user.willAnswer(Button::No);
    click(shop.check(), "TempMaxEdit");
    EXPECT_EQ(shop.user.seen().last(),
              "Auxiliary input 30 is assigned to channel 6. Is it to watch channel 1?");
    EXPECT_EQ(shop.text(shop.check(), "TempMaxChanEdit"), "Disabled");
}

TEST(CombinedChannels, AreOfferedByPositionAndLimit)
{
    Workshop shop;
    shop.initialize();
    EXPECT_THAT(groupsOffered(0, 8), ElementsAre(0, 1, 3, 7));
    EXPECT_THAT(groupsOffered(0, 4), ElementsAre(0, 1, 3));
    EXPECT_THAT(groupsOffered(0, 0), ElementsAre(0));
    EXPECT_THAT(groupsOffered(1, 8), ElementsAre(0));
    EXPECT_THAT(groupsOffered(2, 8), ElementsAre(0, 1));
    EXPECT_THAT(groupsOffered(4, 8), ElementsAre(0, 1, 3));
    shop.positions[2].Stat = ChannelState::Blocked;
    EXPECT_THAT(groupsOffered(0, 8), ElementsAre(0, 1));
    shop.boards[0].brdType = 3;
    EXPECT_THAT(groupsOffered(0, 8), ElementsAre());
}

TEST(CombinedChannels, AreJoinedAndGetTheirOwnValuesBack)
{
    Workshop shop;
    shop.chParms[1].chg.Imax = 15;
    shop.chParms[3].maxV = 10;
    shop.open();
    QWidget &form = shop.check();
    const auto combine = [&](const char *item) {
        return shop.told([&] { pick(form, "CombinedComboBox", item); });
    };
    const QString reminder = "Remember to check the current and power safety values.";
    EXPECT_EQ(combine("This channel + 3"),
              "Channels cannot be combined because they do not have the same voltage specs.");
    shop.engine->SetOperatorRights(~records::flagOf(records::Right::Combine));
    EXPECT_EQ(combine("This channel + 1"), records::featureDenied);
    shop.engine->SetOperatorRights(records::allRights);

    EXPECT_EQ(combine("This channel + 1"), reminder);
    EXPECT_EQ(std::tuple(shop.stored(0).chg.Imax, shop.stored(0).chg.Plim, shop.positions[1].Stat),
              std::tuple(20, 100, ChannelState::Blocked));
    EXPECT_EQ(contentOf(shop.sysPath + "\\combCh.cfg").toHex(),
              "01000000a0400000a040" + QByteArray(140, '0'));
    EXPECT_EQ(shop.told([&] { click(form, "mnuStart"); }),
              "This channel is combined with others. It must be uncombined to run in this mode.");

    EXPECT_EQ(combine("This channel only"), reminder);
    EXPECT_EQ(std::tuple(shop.stored(0).chg.Imax, shop.stored(1).chg.Imax, shop.stored(1).chg.Ilim),
              std::tuple(5, 15, 5));
    EXPECT_TRUE(shop.comesToRest(0) && shop.comesToRest(1));
    EXPECT_EQ(shop.heard(maintenanceCommand + 1), 4);
}

TEST(CombinedChannels, AreOnlyJoinedFromTheOpenList)
{
    Workshop shop;
    shop.open();
    auto &list = child<QComboBox>(shop.check(), "CombinedComboBox");
    QTest::keyClick(&list, Qt::Key_Down);
    EXPECT_EQ(shop.positions[1].Stat, ChannelState::Available) << "one key has doubled the limits";
    QTest::keyClick(list.view(), Qt::Key_Down);
    QTest::keyClick(list.view(), Qt::Key_Return);
    EXPECT_EQ(shop.positions[1].Stat, ChannelState::Blocked);
}

} // namespace
} // namespace engine::calibration
