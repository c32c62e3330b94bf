#include "calibration/tests/core/states.h"
#include "calibration/windows/main/maincalform.h"
#include "platform/files/inichange.h"
#include "records/channel.h"
#include "testing/windows/windows.h"

#include <QAbstractButton>
#include <QLabel>
#include <QLineEdit>
#include <QSpinBox>
#include <QTabWidget>
#include <QTest>

using namespace calibration;
using namespace test;
using platform::Button;

namespace {

struct ChannelPage : testing::Test {
    ChannelPage()
    {
        must(bench.session->tester.ExtParams.change(0, [](records::ExtParam &ext) { ext.mode = 1; }));
        window.start({});
    }
    ~ChannelPage() override { bench.session->link.clear(); }

    QString textOf(const QString &name) { return child<QLineEdit>(window, name).text(); }
    bool isRunning() { return child<QAbstractButton>(window, "StartStopMaintenance").text() == "&Stop"; }

    CalibrationBench bench;
    Operator user;
    TMainCalForm window{*bench.session};
};

TEST_F(ChannelPage, RunsAChannelByHand)
{
    click(window, "rgControlMode1");
    click(window, "rgControlType1");
    type(window, "CommandValueEdit", "2,5");
    click(window, "StartStopMaintenance");
    EXPECT_TRUE(isRunning());
    EXPECT_EQ(textOf("ControlValueEdit"), "8000");
    EXPECT_TRUE(eventually([&] { return std::abs(textOf("AdjustedCurrentEdit").toDouble() - 2.5) < 0.1; }));
    lookAt(window, "TMainCalForm_running");

    click(window, "StartStopMaintenance");
    QTest::lastMouseTimestamp -= 400; // twice, as fast as a double click
    click(window, "StartStopMaintenance");
    EXPECT_FALSE(isRunning());
    EXPECT_TRUE(
        eventually([&] { return (bench.board->status(0).RF1 & records::modeCodeMask) == simulator::Idle; }));

    type(window, "CommandValueEdit", "99");
    click(window, "StartStopMaintenance");
    EXPECT_FALSE(isRunning());
    EXPECT_THAT(user.seen(), testing::ElementsAre("Value cannot exceed channel maximum, try again."));
}

TEST_F(ChannelPage, DrivesNoCellWithANumberOfAnotherUnit)
{
    enum Control { Output, Current, Voltage, Power, Resistance, ECC };
    const auto choose = [&](Control type) { click(window, QString("rgControlType%1").arg(int(type))); };
    for (const auto &[typedFor, then, unit, isKept] : {std::tuple(Output, Current, "A", true),
                                                       {Current, Voltage, "V", false},
                                                       {Voltage, ECC, "V", false},
                                                       {Voltage, Power, "W", false},
                                                       {Power, Resistance, "Ω", false}}) {
        choose(typedFor);
        type(window, "CommandValueEdit", "4.2");
        choose(then);
        EXPECT_EQ(textOf("CommandValueEdit"), isKept ? "4.2" : "") << unit;
        EXPECT_EQ(child<QLabel>(window, "CommandValueUnit").text(), unit);
    }
    const auto startsTwice = [&] {
        for (int start = 0; start < 2; ++start) {
            click(window, "StartStopMaintenance");
            EXPECT_FALSE(isRunning());
        }
    };
    choose(ECC);
    type(window, "CommandValueEdit", "4");
    child<QSpinBox>(window, "ChannelNr").setValue(2); // which has none
    startsTwice();
    choose(Voltage);
    type(window, "CommandValueEdit", "3.0V"); // no number, and neither is it 0 V
    startsTwice();
    choose(Resistance);
    type(window, "CommandValueEdit", "1,000"); // 1 ohm or 1000
    startsTwice();
}

TEST_F(ChannelPage, ShowsNoOldReadingsOnceItsBoardIsSilent)
{
    click(window, "rgControlMode1");
    click(window, "rgControlType1");
    type(window, "CommandValueEdit", "2");
    click(window, "StartStopMaintenance");
    const auto areShown = [&] { return textOf("AdjustedVoltageEdit").toDouble() > 3; };
    for (const bool isSilent : {false, true, false}) {
        bench.board->setFaults({.silent = isSilent});
        EXPECT_TRUE(eventually([&] { return areShown() == !isSilent; })) << isSilent;
        EXPECT_EQ(textOf("IOutEdit").isEmpty(), isSilent);
    }
}

TEST_F(ChannelPage, NeverStartsAChannelByAButtonThatSaysStop)
{
    must(bench.session->tester.ChParms.change(0, [](records::ChParm &each) { each.chg.Plim = 1; }));
    click(window, "rgControlMode1");
    type(window, "CommandValueEdit", "2");
    click(window, "StartStopMaintenance");
    const auto exceedsItsPower = [&] {
        return !child<QLineEdit>(window, "AdjustedPowerEdit").styleSheet().isEmpty();
    };
    ASSERT_TRUE(eventually(exceedsItsPower)); // so it is being stopped already
    EXPECT_TRUE(isRunning());
    click(window, "StartStopMaintenance");
    EXPECT_FALSE(isRunning());
}

TEST(TheChannelPage, TakesTheNumberThatTheTesterShows)
{
    CalibrationBench bench;
    must(platform::changeIni(sample::sysPath + "\\System.ini", [](platform::IniFile &ini) {
        ini.writeInt(u"System_Settings", u"ChannelNumberOffset", 100);
    }));
    bench.load();
    Operator user;
    TMainCalForm window(*bench.session);
    window.start({});
    auto &number = child<QSpinBox>(window, "ChannelNr");
    EXPECT_EQ(number.value(), 101);
    number.setValue(103);
    EXPECT_EQ(bench.session->channel, 2);
    number.setValue(100);
    EXPECT_EQ(number.value(), 116);
    child<QTabWidget>(window, "PageControl1").setCurrentIndex(2);
    EXPECT_EQ(child<QSpinBox>(window, "ChannelNo").value(), 116);
    for (const char *place : {"CtrlBdNr", "BrdNr"})
        EXPECT_EQ(child<QLabel>(window, place).text(), "Board 2 (address 1), position 8");
    bench.session->link.clear();
}

TEST(TheChannelPage, TakesTheSensorOfAnotherCellOnlyIfAsked)
{
    CalibrationBench bench({.channels = 16});
    putFile(sample::sysPath + "\\AuxAssignment.dat", QByteArray::fromHex("05001e00"));
    Operator user;
    TMainCalForm window(*bench.session);
    window.start({});
    user.willAnswer(Button::Ok, "30");
    user.willAnswer(Button::No);
    click(window, "TempMaxEdit");
    EXPECT_EQ(user.seen().last(), "Auxiliary input 30 is assigned to channel 6. Is it to watch channel 1?");
    EXPECT_EQ(child<QLineEdit>(window, "TempMaxChanEdit").text(), "Disabled");
    bench.session->link.clear();
}

TEST_F(ChannelPage, PassesOverJoinedChannelsOnlyByStep)
{
    for (const int channel : {1, 15}) // the last
        setState(bench, channel, records::ChannelState::Blocked);
    auto &number = child<QSpinBox>(window, "ChannelNr");
    type(window, "ChannelNr", "2"); // on the way to 24
    EXPECT_EQ(number.value(), 1);
    click(window, "StartStopMaintenance");
    EXPECT_EQ(number.value(), 2);
    EXPECT_FALSE(isRunning());
    for (const auto &[from, step, to] : {std::array{1, 1, 3}, {3, -1, 1}, {1, -1, 15}, {15, 1, 1}}) {
        number.setValue(from);
        number.stepBy(step);
        EXPECT_EQ(number.value(), to);
    }
}

TEST_F(ChannelPage, LeavesNoChannelRunningWhenTheProgramEnds)
{
    click(window, "rgControlMode1");
    type(window, "CommandValueEdit", "1");
    click(window, "StartStopMaintenance");
    const auto isIdle = [&] {
        return (bench.board->status(0).RF1 & records::modeCodeMask) == simulator::Idle;
    };
    EXPECT_TRUE(eventually([&] { return !isIdle(); }));
    EXPECT_TRUE(window.close());
    EXPECT_TRUE(isIdle());
}

TEST_F(ChannelPage, SetsTypedSpecificationsOfAGroup)
{
    user.willAnswer(Button::Ok, "4");
    user.willAnswer(Button::Ok, "3");
    click(window, "R4IMaxChgEdit");
    EXPECT_EQ(textOf("R4IMaxDisEdit"), "4.0");
    EXPECT_EQ(textOf("R4PBatChgEdit"), "15.0");
    user.willAnswer(Button::Ok, "0.5");
    user.willAnswer(Button::Ok, "4.5");
    click(window, "VSafeChgEdit");
    EXPECT_EQ(textOf("VSafeDisEdit") + " to " + textOf("VSafeChgEdit"), "0.5 to 4.5");
    EXPECT_EQ(bench.session->tester.ChParms[0].chg.Imax, 5.f); // until it is set

    user.willAnswer(Button::Ok, "2-3");
    for (int question = 0; question < 3; ++question)
        user.willAnswer(Button::Yes);
    click(window, "rgOnSetReset1");
    click(window, "SaveChSettingsButton");
    EXPECT_TRUE(eventually([&] { return user.seen().contains("Channels saved"); }));
    EXPECT_TRUE(user.seen().join(u'\n').contains("the full scale of channels 2 and 3."));
    EXPECT_EQ(bench.session->tester.ChParms[0].chg.Imax, 5.f);
    EXPECT_EQ(bench.session->tester.ChParms[1].chg.Imax, 3.f);
    EXPECT_EQ(bench.session->tester.ChParms[2].dis.Imax, 4.f);

    user.willAnswer(Button::Cancel);
    click(window, "SaveChSettingsButton");
    EXPECT_EQ(bench.session->tester.ChParms[3].chg.Imax, 5.f);
}

TEST(SetOfAllChannels, TellsWhichCellsWouldGetTheSensorOfAnother)
{
    CalibrationBench bench({.channels = 16});
    Operator user;
    TMainCalForm window{*bench.session};
    window.start({});
    for (const char *typed : {"1", "45"})
        user.willAnswer(Button::Ok, typed);
    click(window, "TempMaxEdit");
    user.willAnswer(Button::No);
    click(window, "rgOnSetReset2");
    click(window, "SaveChSettingsButton");
    EXPECT_TRUE(user.seen().last().contains("auxiliary input 1 also watches channels 2 to 16,"));
}

// Only the stored ones guard a cell.
TEST_F(ChannelPage, AsksBeforeItDropsATypedLimit)
{
    auto &pages = child<QTabWidget>(window, "PageControl1");
    auto &number = child<QSpinBox>(window, "ChannelNr");
    const std::function<void()> ways[] = {[&] { number.setValue(number.value() + 1); },
                                          [&] { click(window, "StartStopMaintenance"); },
                                          [&] { pages.setCurrentIndex(2); }, [&] { window.close(); }};
    ways[0]();
    EXPECT_TRUE(user.seen().isEmpty());
    type(window, "CommandValueEdit", "1");
    for (const auto &leave : ways) {
        for (const char *typed : {"0.5", "4.5"})
            user.willAnswer(Button::Ok, typed);
        click(window, "VSafeChgEdit");
        user.willAnswer(Button::No);
        leave();
        EXPECT_EQ(user.seen().last(), "Channel settings not set. Continue without setting?");
        EXPECT_EQ(textOf("VSafeChgEdit"), "4.5");
        EXPECT_TRUE(window.isVisible() && pages.currentIndex() == 0 && !isRunning());
        leave();
        EXPECT_NE(textOf("VSafeChgEdit"), "4.5");
        if (isRunning())
            click(window, "StartStopMaintenance");
        pages.setCurrentIndex(0);
    }
    EXPECT_FALSE(window.isVisible());
}

TEST_F(ChannelPage, TakesNoLimitBeyondTheMaximumByMouseEither)
{
    for (const auto &[field, tooMuch] : {std::pair("R4ILimChgEdit", "25"), {"R4PBatChgEdit", "250"}}) {
        const QString before = textOf(field);
        for (const char *typed : {tooMuch, "", tooMuch}) // the message between them is answered too
            user.willAnswer(Button::Ok, typed);
        click(window, field);
        EXPECT_EQ(user.seen().last(), "Limit must not exceed Maximum.");
        EXPECT_EQ(textOf(field), before);
    }
}

TEST_F(ChannelPage, TakesARefusedLimitAnewWhereItWasTyped)
{
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    for (const char *refused : {"4A", "25"}) {
        auto &field = child<QLineEdit>(window, "R4ILimChgEdit");
        field.setFocus();
        field.selectAll();
        QTest::keyClicks(&field, refused);
        QTest::keyClick(&field, Qt::Key_Tab);
        EXPECT_TRUE(window.focusWidget() == &field && field.selectedText() == field.text()) << refused;
    }
    EXPECT_THAT(user.seen(),
                testing::ElementsAre("Invalid value; try again", "Limit must not exceed Maximum."));
}

TEST_F(ChannelPage, OpensTheScalesOfTheExternalConverter)
{
    click(window, "UseEPCCheckBox");
    click(window, "EPCmaintButton");
    QWidget *epc = openWindow("TEPCmaintForm");
    ASSERT_TRUE(epc);
    lookAt(*epc);
    type(*epc, "VSlopeEdit", "1.5");
    click(*epc, "SaveBtn");
    EXPECT_EQ(bench.session->tester.ExtParams[0].EPCslope, 1.5f);
    child<QSpinBox>(window, "ChannelNr").setValue(2);
    EXPECT_FALSE(openWindow("TEPCmaintForm")) << "it would drive channel 2";
}

} // namespace
