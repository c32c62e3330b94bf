#include "frontend/status/tests/desk.h"

#include "frontend/startup/config/channelfiles.h"
#include "frontend/status/timers/autotestcommands.h"
#include "frontend/status/timers/combinedchannels.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/sysevent.h"

#include <QProgressBar>

namespace {

using namespace frontend;
using namespace test;
using testing::ElementsAre;
using testing::IsEmpty;
using enum records::ChannelState;

class Branches : public testing::Test
{
protected:
    Branches()
    {
        lab.bind();
        desk.emplace();
    }

    Laboratory lab;
    std::optional<Desk> desk;
    int stops = 0;
    const StandIn<void(qint32, qint32, qint32)> stop{dll::ChStopDLL, [this](int, int, int) { ++stops; }};
    const StandIn<void()> noStates{dll::UpdateStat, [] {}};
};

TEST_F(Branches, TheThirdLowReadingInARowStopsTestingOnce)
{
    setStates({{2, Active}});
    DiskWatch watch;
    const auto judge = [&](std::initializer_list<int> kibibytes) {
        for (const int free : kibibytes)
            watch.judge(free < 0 ? Result<quint64>(failure("No answer.")) : quint64(free) * 1024);
    };
    judge({4999, 4999, 5000, 4999, -1, -1, -1, 4999});
    EXPECT_EQ(stops, 0);
    EXPECT_EQ(lab.countEvents(0, 100), 1);
    EXPECT_EQ(desk->statusLine(), "WARNING- Hard Drive is has less than 6 mb of free space !!!");

    judge({4999});
    EXPECT_EQ(desk->statusLine(), "Testing Shutdown due to Full Hard Drive, less than 5mb!!!");
    judge({0, 0, 0, -1, 5000});
    EXPECT_EQ(desk->statusLine(), "Hard drive space restored. Testing can be resumed.");
    judge({9000});
    EXPECT_EQ(stops, 8);
    EXPECT_EQ(stateOf(2), ShutDown);
    ASSERT_TRUE(eventually([&] { return lab.user->seen().size() == 1; }));
    EXPECT_TRUE(lab.user->seen()[0].endsWith(
        "The disk was full: all tests were suspended. Make room, then resume them."));
    EXPECT_EQ(lab.countEvents(0, 63) + lab.countEvents(0, 64), 2);
}

TEST_F(Branches, WhatChambersWaitForHidesNoWarning)
{
    const StandIn chambers(dll::ProcessEVChamber,
                           [] { mainWindow().showStatus("Chamber 1 waits for channel 2"); });
    for (const auto &[isActive, shown] :
         {std::pair(true, "Chamber 1 waits for channel 2"), {false, "The software has been suspended!!!"}}) {
        const StandIn activity(dll::CheckActivity, [=](qint32) { return qint16(isActive ? -1 : 0); });
        desk->window.HeartbeatTimer();
        EXPECT_EQ(desk->statusLine(), shown);
    }
}

TEST_F(Branches, AStalledShellStopsTestingOnceAndIsInTheLogIfATestWouldHaveGoneOn)
{
    settings().SystemType = 1;
    settings().Formation_WD_Timeout = 2;
    setStates({{2, PowerFail}});
    for (const bool isResumeDue : {false, true}) {
        const StandIn goesOn(dll::GoesOnUnlessStopped,
                             [=](int channel) { return isResumeDue && channel == 2; });
        memshare::ResetWDShell(&shellMemHandle());
        stops = 0;
        for (int second = 0; second < 5; ++second)
            desk->window.CommTimer();
        EXPECT_EQ(stops, 8);
        EXPECT_EQ(desk->statusLine(), "Shell is not responding. Testing Shutdown");
        EXPECT_EQ(lab.countEvents(0, records::ShellStalled), isResumeDue);
    }
}

TEST_F(Branches, ABusyFollowerIsBlockedOnceItIsFree)
{
    setStates({{1, Selected}, {2, Active}, {6, Blocked}});
    state().combinedChannels[0].NumBlocked = 3;
    must(storeAllChannels());
    UpdateCombined();
    EXPECT_THAT(channelsIn(Blocked), ElementsAre(1, 3));
    EXPECT_EQ(stateOf(2), Active);

    setStates({{2, Available}});
    desk->window.UpdateTimerVB();
    EXPECT_THAT(channelsIn(Blocked), ElementsAre(1, 2, 3));
}

TEST_F(Branches, TheSecondServesTheEngineAndLeavesTheIntermediateTab)
{
    settings().IntermediateTimeout = 3;
    desk->window.selectTab(MainStatus::Intermediate);
    state().LinkCounters = {{20, 1700, 0}};
    state().positions[0].Stat = Completed;
    state().EngineRequests = records::PositionsStored;
    desk->window.CommTimer();
    EXPECT_EQ(child<QProgressBar>(desk->window, "ComProgEdit0").text(), " 1700");
    EXPECT_EQ(state().cells[0].text, "1 Completed");
    EXPECT_EQ(state().EngineRequests + state().LinkCounters.Counts[1], 0);

    press(desk->window, Qt::Key_Down);
    desk->window.CommTimer();
    desk->window.CommTimer();
    EXPECT_EQ(desk->window.tab(), MainStatus::Intermediate);
    desk->window.CommTimer();
    EXPECT_EQ(desk->window.tab(), MainStatus::Normal);

    state().WindowModeRequest = 3;
    desk->window.CommTimer();
    desk->window.close();
    QApplication::processEvents();
    EXPECT_TRUE(desk->window.isMinimized() && !desk->grid().isVisible());
    EXPECT_THAT(lab.user->seen(), IsEmpty());
    QWidget editor;
    editor.show();
    editor.activateWindow();
    ASSERT_TRUE(eventually([&] { return editor.isActiveWindow(); }));
    state().WindowModeRequest = 0;
    desk->window.CommTimer();
    EXPECT_TRUE(!desk->window.isMinimized() && desk->grid().isVisible());
    EXPECT_TRUE(eventually([&] { return desk->window.isActiveWindow(); })) << "it takes scanned stops";
}

TEST_F(Branches, ATesterThatTheShellHidesStaysHiddenBehindAPowerFailure)
{
    const auto serve = [&](quint32 flag, quint16 windowMode) {
        memshare::SetFlagsInfo(&shellMemHandle(), &flag);
        state().WindowModeRequest = windowMode;
        desk->window.CommTimer();
    };
    serve(memshare::HideTester, 0);
    serve(0, 3);
    serve(0, 0);
    EXPECT_TRUE(desk->window.isMinimized()) << "it would take the scanned stops of the shell's trays";
    serve(memshare::ShowTester, 0);
    EXPECT_TRUE(!desk->window.isMinimized() && desk->grid().isVisible());
}

TEST_F(Branches, FailuresAndOverrunsAreLoggedAndNoBoxIsWaitedFor)
{
    QStringList boxes;
    platform::setMessageHook(
        [&](const platform::Message &message, auto) { boxes << message.text; }); // unanswered
    const StandIn chambers(dll::ProcessEVChamber, [] { throw std::out_of_range("No such chamber."); });
    desk->window.HeartbeatTimer();
    desk->window.HeartbeatTimer();
    QApplication::processEvents();
    EXPECT_THAT(
        boxes,
        ElementsAre("HeartbeatTimer error  5; Error #  9 was generated by TvkTest32; No such chamber."));
    EXPECT_EQ(lab.countEvents(0, 100), 2);

    qint64 now = 0;
    int lasts = 500;
    const StandIn clock(dll::GetTickCountCurrency, [&] { return now; });
    const StandIn slow(dll::UpdateTimer, [&] { now += lasts++; });
    desk->window.UpdateTimerVB();
    EXPECT_EQ(lab.countEvents(0, 211), 0);
    desk->window.UpdateTimerVB();
    EXPECT_EQ(lab.countEvents(0, 211) + lab.countEvents(0, 219) + lab.countEvents(0, 220), 3);
}

TEST_F(Branches, TheAutoTestLibraryStartsAndStops)
{
    QStringList started;
    const StandIn start(dll::StartTestDLL, [&](const records::TStartTestParams *params) {
        started << platform::trimmedText(params->TName) << platform::trimmedText(params->PName);
    });
    serveAutoTestCommands({.StartAutoTest = [](char *names) { qstrcpy(names, "T0"); }});
    serveAutoTestCommands({[](char *names) { qstrcpy(names, " T1\tP1"); },
                           [](qint16 *channel, qint16 *command) { *command = ++*channel < 3; }});
    EXPECT_THAT(started, ElementsAre("T1", "P1"));
    EXPECT_EQ(stops, 2);
}

} // namespace
