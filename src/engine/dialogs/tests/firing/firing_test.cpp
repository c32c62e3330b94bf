#include "engine/dialogs/firing/firing.h"
#include "engine/library/linkedengine.h"
#include "platform/files/inifile.h"
#include "records/position.h"
#include "records/vocabulary.h"
#include "simulator/firing/firingcontroller.h"
#include "testing/bench/tester.h"
#include "testing/windows/scan.h"
#include "testing/windows/windows.h"

#include <QComboBox>
#include <QLabel>
#include <QSpinBox>
#include <QTest>

using namespace test;
using namespace engine::dialogs::firing;
using platform::Button;
using simulator::FiringSupply;
using Controller = simulator::FiringController;

namespace {

constexpr double pace = 25;
constexpr int channel = 2, noFiring = 0, agilent = 1, tdk = 2;
constexpr QStringView section = u"SET-TWO-EXT-PS";

struct FiringControl : testing::Test, Tester {
    FiringControl() : Tester(engine::linkedApi())
    {
        settings.Special_GUI = records::TwoFiringSupplies;
        putFile(sysPath + "\\System.ini", "[SET-TWO-EXT-PS]\r\nT1Offset=25\r\nV1Slope=2\r\n");
        addBoard();
        switchOn();
        engine::base::setPace(pace);
        rig.controller->with([](Controller &inside) { inside.speed = pace; });
        open();
    }
    ~FiringControl() override { engine->StopFiringControl(); }

    void open()
    {
        engine->ShowFiringControlForm(channel);
        window = openWindow("FiringControlForm");
        EXPECT_TRUE(isIn(Idle));
    }

    void startTest() { start({rest().end("StepTime", " = ", "1:0:0", "002"), endStep()}, {channel}); }

    bool controllerReaches(Controller::State state)
    {
        return eventually(
            [&] { return rig.controller->with([&](Controller &inside) { return inside.state == state; }); });
    }

    void fill(int supply, const QString &volts = "20", const QString &threshold = "5")
    {
        child<QComboBox>(*window, "PSCombo").setCurrentIndex(supply);
        child<QLineEdit>(*window, "VoltageEdit").setText(volts);
        child<QLineEdit>(*window, "ThresholdEdit").setText(threshold);
    }

    // Refused when the controller was late for the poll before.
    void startFiring()
    {
        EXPECT_TRUE(eventually([&] {
            click(*window, "StartBtn");
            return !child(*window, "StartBtn").isEnabled();
        }));
    }

    // The button waits for somebody to press it.
    void arm()
    {
        rig.controller->with([](Controller &inside) { inside.isButtonPressed = false; });
        fill(tdk);
        startFiring();
        ASSERT_TRUE(isIn(WaitingToStart));
        startTest();
        ASSERT_TRUE(controllerReaches(Controller::Armed));
    }

    int polls()
    {
        return rig.controller->with([](Controller &inside) { return inside.heard(0); });
    }

    bool isIn(FireState state)
    {
        return eventually(
            [&] { return child(*window, QString("StatusRow%1").arg(state)).styleSheet().endsWith("lime"); });
    }

    bool isTold(const QString &words) const
    {
        return eventually([&] { return !user.seen().filter(words).isEmpty(); }, std::chrono::seconds(30));
    }

    void calibrate(const char *button, int supply, double ohms, double gain)
    {
        rig.controller->with([&](Controller &inside) {
            inside.igniterOhms = ohms, inside.gain = gain, inside.relayDelay = 40;
        });
        if (child(*window, button).isHidden())
            QTest::keyClicks(window->focusWidget() ? window->focusWidget() : window, "QWPLTRZN");
        ASSERT_TRUE(eventually([&] { return child(*window, button).isVisible(); }));
        fill(supply);
        user.willAnswer(Button::Ok);
        user.willAnswer(Button::Yes);
        click(*window, button);
    }

    static double key(QStringView name)
    {
        return must(platform::IniFile::load(sysPath + "\\System.ini")).readFloat(section, name, -1);
    }

    static bool isDead(simulator::SimulatedFiringSupply &supply)
    {
        return eventually([&] { return supply.with(&FiringSupply::output) == FiringSupply::Output(); });
    }

    simulator::FiringRig rig = must(simulator::FiringRig::start("boards0"));
    QWidget *window;
};

TEST(FiringInputs, HaveTheLimitsOfTheirSupply)
{
    struct Case {
        decltype(&firingVoltage) read;
        const SupplyKind &supply;
        const char *text, *refusal;
    };
    for (const Case &c :
         {Case{firingVoltage, agilentSupply, "19,999", ""},
          Case{firingVoltage, agilentSupply, "20", "The firing voltage must be smaller than 20 Volts."},
          Case{firingVoltage, tdkSupply, "15", ""},
          Case{firingVoltage, tdkSupply, "14.9", "The firing voltage must be larger than 15 Volts."},
          Case{firingVoltage, tdkSupply, "NaN", "Not a number"}, Case{firingThreshold, tdkSupply, "67", ""},
          Case{firingThreshold, agilentSupply, "10.1", "The threshold current must be smaller than 10 Amps."},
          Case{firingThreshold, agilentSupply, "0", "The firing current must be larger than 0 Amps."}}) {
        const Result<float> value = c.read(c.supply, c.text);
        EXPECT_EQ(value ? QString() : value.error(), c.refusal) << c.text;
    }
}

TEST_F(FiringControl, FiresOnlyWhenTheChannelRunsAndRecordsThePulse)
{
    fill(agilent, "12");
    startFiring();
    ASSERT_TRUE(isIn(WaitingToStart) && engine->FiringStartTest());
    const auto heard = [&] {
        return rig.agilent->with([](FiringSupply &supply) { return supply.heard.join(); });
    };
    EXPECT_TRUE(eventually([&] { return heard().endsWith("OUTP ON\n"); }));
    EXPECT_EQ(heard(), "SYST:REM\n*RST\nSYST:BEEP\nDISP:TEXT 'TREVIK INC'\nDISP:TEXT?\nDISP:TEXT:CLE\n"
                       "SYST:REM\n*RST\nVOLT:RANG HIGH\nCURR:PROT MAX\nAPPL 12.000, 10.000\nOUTP ON\n");
    processEventsFor(std::chrono::milliseconds(100));
    EXPECT_EQ(rig.controller->with([](Controller &inside) { return inside.state; }), Controller::SetUp);

    startTest();
    engine->FiringStartEnded(records::wordTrue);
    ASSERT_TRUE(eventually([&] { return child(*window, "ActualTime").isVisible(); }));
    EXPECT_EQ(child<QLineEdit>(*window, "ActualVoltage").text(), "24.01 V");
    EXPECT_EQ(child<QLineEdit>(*window, "ActualTime").text(), "1002 ms");
    EXPECT_FALSE(child(*window, "VCalBtn").isVisible());
    lookAt(*window);
    QByteArrayList commands = rig.controller->with([](Controller &inside) { return inside.commands; });
    commands.erase(std::ranges::unique(commands).begin(), commands.end()); // it may have been late
    EXPECT_EQ(commands.join(), QByteArray::fromHex("0301 0000 0000 00000000  0101 0202 0001 24270000"
                                                   "0302 0202 0001 24270000  0304 0202 0002 24270000"));

    const QByteArray file = contentOf(dataFile(channel));
    const QByteArray slot = file.mid(platform::valueAt<qint32>(file, 181) - 1, 55);
    EXPECT_EQ(std::tuple(platform::valueAt<quint16>(slot), platform::valueAt<quint32>(slot, 10), +slot[54]),
              std::tuple(1, 10020u, 41));
    EXPECT_NEAR(platform::valueAt<float>(slot, 6), 6, 0.01);
    click(*window, "CloseBtn");
    EXPECT_FALSE(engine->FiringControlVisible());
}

TEST_F(FiringControl, NamesItsChannel)
{
    EXPECT_EQ(window->windowTitle(), "Firing Control - channel 3");
}

TEST_F(FiringControl, AStartThatFailsOrIsAbortedStartsNothingAndLeavesTheSupplyDead)
{
    fill(tdk);
    rig.tdk->with([](FiringSupply &supply) { supply.answersWrongly = true; });
    startFiring();
    EXPECT_TRUE(isTold("Could not initialize communication with firing power supply."));
    rig.tdk->with([](FiringSupply &supply) { supply.answersWrongly = false; });

    startFiring();
    rig.controller->setFaults({.silent = true});
    EXPECT_TRUE(isTold("Communication failure with the Firing Controller"));
    EXPECT_TRUE(isDead(*rig.tdk) && !engine->FiringStartTest());
    EXPECT_TRUE(rig.tdk->with([](FiringSupply &supply) { return supply.heard.contains("PV 20.000\n\r"); }));

    rig.controller->setFaults({});
    ASSERT_TRUE(isIn(Idle));
    startFiring();
    click(*window, "AbortBtn");
    processEventsFor(std::chrono::milliseconds(200));
    EXPECT_TRUE(isDead(*rig.tdk) && !engine->FiringStartTest() && engine->FiringStartCancel());
}

TEST_F(FiringControl, AnAbortDisarmsThoughItsFirstStopsAreLost)
{
    arm();
    // The answer to a poll that is still on its way seems to be that of the stop.
    const int before = polls();
    rig.controller->setFaults({.lateReplies = 1, .delay = std::chrono::milliseconds(80)});
    ASSERT_TRUE(eventually([&] { return polls() > before; }));
    rig.controller->setFaults({.lostRequests = 2});
    click(*window, "AbortBtn");
    EXPECT_TRUE(controllerReaches(Controller::Disarmed));
}

// 500 typed behind the 1000 that stand there are a quarter of an hour.
TEST_F(FiringControl, AnAbortEndsAPulseThatHasBegun)
{
    fill(tdk);
    child<QSpinBox>(*window, "DurationEdit").setValue(1'000'500);
    startFiring();
    ASSERT_TRUE(isIn(WaitingToStart));
    startTest();
    const auto isFiring = [](Controller &inside) {
        return inside.state == Controller::Firing && inside.commands.last().startsWith("\3\4");
    };
    ASSERT_TRUE(eventually([&] { return rig.controller->with(isFiring); }));
    press(*window, Qt::Key_Space);
    ASSERT_TRUE(engine->FiringControlVisible()) << "a stray blank has aborted";
    click(*window, "AbortBtn");
    EXPECT_TRUE(controllerReaches(Controller::Disarmed));
    EXPECT_TRUE(isDead(*rig.tdk) && !engine->FiringControlVisible());
}

TEST_F(FiringControl, IsAbortedWhileAMessageIsOpen)
{
    arm();
    QDialog message;
    message.setModal(true);
    message.show();
    processEventsFor(std::chrono::milliseconds(20));
    QTest::mouseClick(window->windowHandle(), Qt::LeftButton, {},
                      child(*window, "AbortBtn").mapTo(window, QPoint(5, 5)));
    EXPECT_TRUE(controllerReaches(Controller::Disarmed));
}

TEST_F(FiringControl, StaysInFrontOfAnAlarmThatFillsTheScreen)
{
    arm();
    QWidget alarm;
    alarm.showFullScreen();
    alarm.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&alarm));
    EXPECT_TRUE(QTest::qWaitForWindowActive(window));
    press(*window, Qt::Key_Space);
    EXPECT_TRUE(engine->FiringControlVisible()) << "a blank that was meant for another window has aborted";
}

TEST_F(FiringControl, IsDisarmedWhenItsTestIsOverButNotWhileThatIsInterrupted)
{
    using enum records::ChannelState;
    arm();
    engine->MainTimerEnabled(0); // the states are those of this test
    for (const records::ChannelState over : {Suspended, Completed}) {
        positions[channel].Stat = PowerFail;
        ASSERT_TRUE(eventually([this, before = polls()] { return polls() > before + 2; }));
        EXPECT_TRUE(engine->FiringControlVisible());
        positions[channel].Stat = over;
        EXPECT_TRUE(controllerReaches(Controller::Disarmed));
        EXPECT_TRUE(isTold("Channel 3 was not fired: its test has stopped."));
        EXPECT_FALSE(engine->FiringControlVisible());

        open();
        fill(tdk);
        startFiring();
        ASSERT_TRUE(isIn(WaitingToStart));
        positions[channel].Stat = Active;
        ASSERT_TRUE(controllerReaches(Controller::Armed));
    }
}

// Until its board has told of the stop, its state is that of a running test.
TEST_F(FiringControl, IsNotArmedForATestThatHasBeenStopped)
{
    using enum records::ChannelState;
    const auto wasArmed = [this] {
        return rig.controller->with([](Controller &inside) {
            return std::ranges::any_of(inside.commands, [](const QByteArray &command) {
                return command.startsWith(QByteArray::fromHex("0302"));
            });
        });
    };
    engine->MainTimerEnabled(0);
    for (const records::ChannelState told : {Suspended, Active}) {
        fill(tdk);
        startFiring();
        ASSERT_TRUE(isIn(WaitingToStart));
        setState(channel, told);
        engine->FiringStartEnded(records::wordTrue);
        engine->SafetyChStopDLL(channel, 0);
        EXPECT_TRUE(eventually([&] { return wasArmed() || !engine->FiringControlVisible(); }));
        EXPECT_FALSE(wasArmed());
        open();
    }
}

TEST_F(FiringControl, FiresForNoStartButItsOwn)
{
    fill(tdk);
    startFiring();
    ASSERT_TRUE(isIn(WaitingToStart));
    engine->FiringStartEnded(records::wordTrue); // and refused
    EXPECT_FALSE(engine->FiringControlVisible());
    EXPECT_TRUE(isTold("Channel 3 was not fired: its test did not start."));
    EXPECT_TRUE(isDead(*rig.tdk) && controllerReaches(Controller::Disarmed));

    open();
    startTest();
    fill(tdk);
    startFiring();
    EXPECT_TRUE(isTold("another test was started on it meanwhile"));
    EXPECT_TRUE(isDead(*rig.tdk) && controllerReaches(Controller::Disarmed));
    EXPECT_TRUE(!engine->FiringStartTest() && engine->FiringStartCancel());
}

TEST_F(FiringControl, StartsWithoutFiringOrWithoutASupplyAndShowsTheControllersError)
{
    fill(noFiring);
    click(*window, "StartBtn");
    EXPECT_TRUE(engine->FiringStartTest() && !engine->FiringControlVisible());

    putFile(sysPath + "\\Debug.ini", "[General]\r\nDebugFiring=1\r\n");
    open();
    EXPECT_FALSE(engine->FiringStartTest());
    fill(tdk, "", "15");
    click(*window, "DebugFiringBtn");
    ASSERT_TRUE(isIn(WaitingToStart) && engine->FiringStartTest());
    EXPECT_EQ(rig.controller->with([](Controller &inside) { return inside.commands.last(); }),
              QByteArray::fromHex("0101 0208 6600 10270000"));
    EXPECT_TRUE(rig.tdk->with([](FiringSupply &supply) { return supply.heard.isEmpty(); }));

    rig.controller->with([](Controller &inside) { inside.state = Controller::ArmAborted; });
    const QLabel &problem = child<QLabel>(*window, "StatusRow6");
    EXPECT_TRUE(eventually([&] { return problem.text() == "Arm aborted"; }));
    EXPECT_TRUE(problem.styleSheet().endsWith("red"));
}

TEST_F(FiringControl, CalibratesVoltageAndCurrent)
{
    calibrate("VCalBtn", tdk, 1000, 0.8);
    ASSERT_TRUE(isTold("V cal done"));
    EXPECT_NEAR(key(u"V2Slope"), 1.25, 0.005);
    EXPECT_EQ(key(u"T2Offset"), 40);
    lookAt(*window, "FiringControlForm-Calibration");

    calibrate("ICalBtn", agilent, 0.01, 0.5);
    ASSERT_TRUE(isTold("I cal done"));
    EXPECT_NEAR(key(u"I1Slope"), 2, 0.01);
    EXPECT_NEAR(key(u"I1Offset"), 0, 0.05);
    EXPECT_TRUE(isDead(*rig.tdk) && isDead(*rig.agilent));
}

// It is typed where the focus happens to be.
TEST_F(FiringControl, ShowsTheServicePasswordInNoMessage)
{
    constexpr int humanMs = 120;
    fill(tdk);
    scan(*window, "QWPLTRZN", humanMs);
    ASSERT_TRUE(eventually([this] { return child(*window, "VCalBtn").isVisible(); }));
    user.willAnswer(Button::Cancel);
    click(*window, "VCalBtn");
    EXPECT_EQ(user.seen().size(), 1);
    child(*window, "PSCombo").setFocus();
    scan(*window, "QWPLTRZN", humanMs);
    press(*window, Qt::Key_Return);
    EXPECT_EQ(user.seen().size(), 2) << "the list has no such entry";
    EXPECT_TRUE(user.seen().filter("QWPLTRZN").isEmpty());
}

TEST_F(FiringControl, ACalibrationThatFailsChangesNothingAndLeavesTheSupplyDead)
{
    calibrate("VCalBtn", tdk, 1000, 0);
    EXPECT_TRUE(isTold("do not follow") && isDead(*rig.tdk));
    // Out of reach until the first pulse is over, it still tells of the one before.
    rig.controller->setFaults({.lostRequests = 8});
    calibrate("ICalBtn", tdk, 0.01, 0.5);
    EXPECT_TRUE(isTold("No reply from PIC") && isDead(*rig.tdk));
    EXPECT_EQ(key(u"I2Slope"), 1);
    rig.controller->with([](Controller &inside) { inside.isButtonPressed = false; });
    calibrate("VCalBtn", tdk, 1000, 1);
    EXPECT_TRUE(isTold("No reply from PIC") && isDead(*rig.tdk));
    EXPECT_EQ(key(u"V2Slope"), 1);
}

TEST_F(FiringControl, ACalibrationEndsWithAnAbortBesideItsQuestions)
{
    QString question;
    const platform::MessageHook answering = platform::setMessageHook({});
    platform::setMessageHook([&](const platform::Message &message, const auto &answered) {
        if (message.text.contains(question)) {
            EXPECT_FALSE(child(*window, "StartBtn").isEnabled());
            click(*window, "AbortBtn");
        }
        answering(message, answered);
    });
    for (const char *each : {"Do you want to save?", "Calibrate firing voltage"}) {
        question = each;
        calibrate("VCalBtn", tdk, 1000, 0.8);
        ASSERT_TRUE(eventually([this] { return !engine->FiringControlVisible(); }));
        open();
    }
    platform::setMessageHook(answering);
    EXPECT_TRUE(isTold("Nothing was saved"));
    EXPECT_EQ(key(u"V2Slope"), 1);
    EXPECT_EQ(rig.controller->with([](Controller &inside) { return inside.state; }), Controller::Disarmed);
}

} // namespace
