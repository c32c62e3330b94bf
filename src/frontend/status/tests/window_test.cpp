#include "frontend/status/tests/desk.h"

#include "frontend/startup/engine/mainloop.h"
#include "frontend/status/quick/quicktile.h"
#include "frontend/status/window/splash.h"
#include "platform/processes/instancelock.h"
#include "platform/question.h"
#include "platform/texts/text.h"
#include "records/vocabulary.h"

namespace {

using namespace frontend;
using namespace test;
using testing::ElementsAre;
using testing::IsEmpty;
using enum records::ChannelState;

TEST(ChannelGrid, KeepsItsStepsOfEightRows)
{
    EXPECT_EQ(gridRowsFor(31, 40), 24);
    EXPECT_EQ(gridRowsFor(31, 12), 12);
    EXPECT_EQ(gridRowsFor(7, 40), 1);
}

TEST(ChannelGrid, SelectsByClickAndBlockAndKeepsItsChannelThroughANewShape)
{
    Laboratory lab({.channels = 44});
    lab.bind();
    Desk desk;
    desk.window.resize(1000, 600);
    QApplication::processEvents();
    ASSERT_EQ(desk.grid().GridRows(), 16);
    setStates({{27, Completed}});

    desk.drag(desk.placeOf(18), desk.placeOf(18) + QPoint(3, 12)); // a click that slips
    desk.clickCell(45);                                            // behind the last
    EXPECT_THAT(channelsIn(Selected), ElementsAre(18));
    EXPECT_EQ(state().CurrentChannel, 18);

    desk.drag(44, 27);
    EXPECT_THAT(channelsIn(Selected), ElementsAre(18, 28, 43));
    desk.drag(17, 19);
    EXPECT_THAT(channelsIn(Selected), ElementsAre(17, 19, 28, 43));

    desk.clickCell(43);
    desk.window.resize(1000, 740);
    QApplication::processEvents();
    ASSERT_EQ(desk.grid().GridRows(), 24);
    EXPECT_EQ(desk.grid().currentIndex().data().toString(), "44 Available");
    press(desk.window, Qt::Key_Down);
    QTest::keyClicks(&desk.grid(), "12");
    EXPECT_EQ(state().CurrentChannel, 43);
    press(desk.window, Qt::Key_Left);
    press(desk.window, Qt::Key_Space, Qt::ControlModifier);
    EXPECT_THAT(channelsIn(Selected), ElementsAre(17, 28));

    settings().OnlySelectOneChannel = true;
    desk.drag(2, 30);
    EXPECT_THAT(channelsIn(Selected), ElementsAre(2));
    EXPECT_THAT(lab.user->seen(), IsEmpty());

    QContextMenuEvent menu(QContextMenuEvent::Mouse, desk.placeOf(5), desk.placeOf(5));
    QApplication::sendEvent(desk.grid().viewport(), &menu);
    ASSERT_TRUE(QApplication::activePopupWidget()) << "the menu of actions";
    QApplication::activePopupWidget()->close();
    EXPECT_EQ(state().CurrentChannel, 5);
    EXPECT_THAT(channelsIn(Selected), ElementsAre(2));

    putFile(systemFile(u"Active\\Old.003"), "data");
    desk.clickCell(2);
    ASSERT_TRUE(eventually([&] { return lab.user->seen().size() == 1; }));
    EXPECT_TRUE(lab.user->seen()[0].startsWith("There is data file in the active directory"));
}

TEST(MainStatus, OffersWhatTheSettingsAndTheTabAllow)
{
    Laboratory lab;
    lab.setKey(u"Misc_Options", u"No_Clear_All", "1");
    lab.setKey(u"Misc_Options", u"Company", "Cells Ltd");
    lab.setKey(u"Misc_Options", u"UseRegime", "1");
    lab.bind();
    Desk desk;
    const auto item = [&](const char *name) -> QAction & { return child<QAction>(desk.window, name); };
    EXPECT_EQ(child<QLabel>(desk.window, "SystemIDLabel").text(), paths().SystemID + " - Cells Ltd");
    EXPECT_FALSE(item("mnuClAll").isEnabled());
    for (const char *name : {"mnuEditRegime", "mnuEditWaveform", "mnuAlg", "mnuJump"})
        EXPECT_TRUE(item(name).isVisible()) << name;
    for (const char *name :
         {"mnuFRA", "mnuEV", "mnuSMB", "mnuCAN", "mnuT4Details", "mnuLogin", "mnuForceStepToStep"})
        EXPECT_FALSE(item(name).isVisible()) << name;
    EXPECT_FALSE(item("mnuForceStep").isEnabled() || item("mnuPrint").isEnabled());

    setStates({{1, Suspended}, {2, Problem}});
    QTest::mouseDClick(desk.grid().viewport(), Qt::LeftButton, {}, desk.placeOf(1));
    EXPECT_EQ(desk.window.tab(), MainStatus::Detailed);
    EXPECT_EQ(child<QLineEdit>(desk.window, "ChannelEdit").text(), "2");
    EXPECT_TRUE(item("mnuJump").isEnabled() && !item("mnuForceStep").isEnabled());
    desk.showDetails(3);
    EXPECT_FALSE(item("mnuJump").isEnabled());
    desk.showDetails(4);
    EXPECT_TRUE(item("mnuJump").isEnabled() && item("mnuForceStep").isEnabled());
}

TEST(MainStatus, ExplainsColorsOnlyWhereTheyTellTheState)
{
    Laboratory lab;
    lab.bind();
    Desk desk;
    const auto legendsShow = [&](MainStatus::Tab tab, int colors) {
        state().quickView.BackColorMode = colors;
        desk.window.selectTab(MainStatus::Normal);
        desk.window.selectTab(tab);
        return child(desk.window, "LegendItem0").isVisible();
    };
    EXPECT_TRUE(legendsShow(MainStatus::Normal, FixedGround));
    EXPECT_FALSE(legendsShow(MainStatus::Quick, FixedGround));
    EXPECT_FALSE(legendsShow(MainStatus::Quick, VoltageBandGround));
    lookAt(desk.window, "QuickByVoltage");
    EXPECT_TRUE(legendsShow(MainStatus::Quick, StatusGround));
    EXPECT_TRUE(legendsShow(MainStatus::Chart, FixedGround));
}

TEST(MainStatus, ACloseRequestLeavesTheMaintenancePageAndThenAsks)
{
    Laboratory lab;
    lab.bind();
    Desk desk;
    desk.window.setWindowTitle("Tester");
    click(desk.window, "mnuMaint");
    EXPECT_FALSE(desk.grid().isVisible());
    desk.window.close();
    EXPECT_TRUE(eventually([&] { return desk.grid().isVisible(); }));
    EXPECT_EQ(desk.window.windowTitle(), "Tester");

    lab.user->willAnswer(platform::Button::Cancel);
    desk.window.close();
    EXPECT_TRUE(eventually([&] { return !lab.user->seen().isEmpty(); }));
    EXPECT_THAT(lab.user->seen(), ElementsAre("Shutdown will suspend all active tests and stop program."));
    EXPECT_TRUE(desk.window.isVisible() && !mainLoop().ended);
}

TEST(MainStatus, AnswersALogoutWhateverCoversIt)
{
    const QString question = "Shutdown will suspend all active tests and stop program.";
    Laboratory lab;
    lab.bind();
    Desk desk;
    const auto answer = [&] {
        lab.user->willAnswer(platform::Button::Cancel);
        desk.window.answerLogout();
        return lab.user->seen().last();
    };
    click(desk.window, "mnuMaint");
    EXPECT_EQ(answer(), question);
    click(desk.window, "gosys");

    state().WindowModeRequest = 3;
    desk.window.CommTimer();
    ASSERT_FALSE(desk.grid().isVisible());
    EXPECT_EQ(answer(), question); // the formation shell that hid it is gone
    settings().Special_GUI = records::VeskGui;
    EXPECT_THAT(answer().toStdString(), testing::HasSubstr("Log in as administrator"));
    auto alarm = must(platform::InstanceLock::tryAcquire("TPowerFailForm"));
    EXPECT_THAT(answer().toStdString(), testing::HasSubstr("\"Exit program\""));

    const auto count = lab.user->seen().size();
    desk.window.close();
    QTest::qWait(50);
    EXPECT_EQ(lab.user->seen().size(), count);

    bool isRefused = false;
    platform::setQuestionHook(
        [&](const platform::Message &, const auto &, platform::Focus) -> std::function<void()> {
            isRefused = true;
            return [&] { isRefused = false; };
        });
    desk.window.answerLogout();
    desk.window.CommTimer();
    EXPECT_TRUE(isRefused);
    alarm.reset();
    state().WindowModeRequest = 0;
    desk.window.CommTimer();
    EXPECT_FALSE(isRefused) << "the power is back, and the administrator has logged in";
    platform::setQuestionHook({});
}

// 4, Enter and "Suspend" stopped the channel before.
TEST(MainStatus, TakesTheNextChannelBehindTheMaintenancePage)
{
    Laboratory lab;
    lab.bind();
    for (const auto &[tab, box, other] : {std::tuple(MainStatus::Detailed, "ChannelEdit", "StatusEdit"),
                                          {MainStatus::Chart, "ChannelSpinEdit", "XaxisCombo"}}) {
        Desk desk;
        desk.window.selectTab(tab);
        type(desk.window, box, "8");
        child(desk.window, other).setFocus();
        click(desk.window, "mnuMaint");
        click(desk.window, "gosys");
        press(desk.window, Qt::Key_4);
        EXPECT_EQ(child<QLineEdit>(desk.window, box).text(), "4");
    }
}

// A desktop's input method would take the letters of "SUSPEND.CMD" for Chinese.
TEST(MainStatus, LeavesScansToNoInputMethod)
{
    Laboratory lab;
    lab.bind();
    Desk desk;
    for (int tab = MainStatus::Detailed; tab <= MainStatus::Quick; ++tab) {
        desk.window.selectTab(MainStatus::Tab(tab));
        QWidget *focus = desk.window.focusWidget();
        EXPECT_FALSE(focus && takesInputMethod(*focus)) << focus->objectName().toStdString();
    }
}

class Looks : public testing::TestWithParam<int>
{
};

TEST_P(Looks, EveryTab)
{
    const int count = GetParam();
    Laboratory lab({.channels = count});
    lab.bind();
    state().debugSwitches.ShowDebugButtons = count == 8;
    for (int channel = 0; channel < count; ++channel) {
        records::VBPositionData &position = state().positions[channel];
        position.Stat = channel % 3 ? Active : ChannelState(channel / 3 % 21);
        state().status[channel] = {.Chan = quint8(channel),
                                   .RF1 = quint8(channel % 3 ? 1 << channel / 3 % 3 : 0),
                                   .cycle = 3 * channel,
                                   .current = 9000,
                                   .voltage = 45'000,
                                   .amp_ticks = 9'000'000'000,
                                   .watt_ticks = 400'000'000'000'000};
        platform::setField(position.ProcName, channel % 3 ? u"Capacity at 25 C" : u"");
        platform::setField(position.DataFileName,
                           channel % 3 ? QString("Lot 17 cell.%1").arg(channel + 1, 3, 10, QChar('0')) : "");
        UpdateMsGrd(channel);
        SetActiveColors(channel, state().status[channel].RF1);
    }
    const StandIn failed(dll::BoardStatusFailed,
                         [&](int board) { return quint8(count > 8 && board % 3 == 1); });
    const StandIn noStates(dll::UpdateStat, [] {});
    Desk desk;
    desk.window.resize(1280, 740);
    state().LinkCounters = {{320, 900, 0}};
    desk.window.CommTimer();
    desk.window.UpdateTimerVB();
    desk.window.UpdateTimerVB();
    desk.showDetails(count);
    for (int tab = 0; const char *name : {"Detailed", "Intermediate", "Normal", "Chart", "Quick"}) {
        desk.window.selectTab(MainStatus::Tab(tab++));
        lookAt(desk.window, name + QString::number(count));
    }
}

INSTANTIATE_TEST_SUITE_P(MainStatus, Looks, testing::Values(8, 64, 512));

TEST(Splash, ShowsItsStep)
{
    Splash splash;
    splash.showStep(35, "35% Chan stat in DLL initialized");
    lookAt(splash);
}

} // namespace
