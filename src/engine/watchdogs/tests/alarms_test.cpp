#include "engine/library/linkedengine.h"
#include "engine/link/commands/doors.h"
#include "engine/watchdogs/alarms/interlock.h"
#include "engine/watchdogs/alarms/stacklight.h"
#include "platform/time/clock.h"
#include "records/position.h"
#include "simulator/auxboard/auxboard.h"
#include "testing/bench/tester.h"
#include "testing/windows/windows.h"

#include <QPlainTextEdit>
#include <QScreen>

using namespace test;
using namespace engine::watchdogs;
using namespace std::chrono_literals;
using enum records::ChannelState;
using simulator::Board;

namespace {

TEST(Interlock, SuspendsTheTestsAndStaysUntilItIsAnswered)
{
    Tester tester(engine::linkedApi());
    tester.settings.Interlock_Smoke_detect = records::wordTrue;
    simulator::SimulatedBoard &board = tester.addBoard();
    board.with([](Board &each) { each.hasAlarmInputs = true; });
    tester.status[0].cycle = 3 << 24;
    tester.switchOn();
    tester.start({charge("1").end("StepTime", " = ", "1:0:0"), endStep()}, {3, 4});
    ASSERT_TRUE(tester.reaches(4, Active));

    board.with([](Board &each) { each.interlockOpen = true; });
    ASSERT_TRUE(tester.reaches(3, Suspended) && eventually([] { return openWindow("DLockForm"); }));
    board.with([](Board &each) { each.smoke = true; });
    const QLabel &alarm = child<QLabel>(*openWindow("DLockForm"), "Label1");
    ASSERT_TRUE(eventually([&] { return alarm.text().contains("Smoke"); }));
    EXPECT_TRUE(alarm.text().startsWith("Interlock Alarm. All tests suspended!\nSmoke Alarm "));
    board.with([](Board &each) { each.interlockOpen = each.smoke = false; });
    ASSERT_TRUE(eventually([&] { return tester.status[0].cycle >> 24 == 3; }));
    QWidget &window = *openWindow("DLockForm");
    EXPECT_FALSE(window.isMaximized() || window.isFullScreen())
        << "GNOME keeps no maximised window on top, and a full screen can't be moved aside";
    EXPECT_GT(window.width(), window.screen()->availableSize().width() / 2) << "nobody could read it";
    window.setWindowState(window.windowState() | Qt::WindowMinimized);
    EXPECT_TRUE(eventually([&] { return !window.isMinimized(); })) << "nobody would see the next alarm";
    engine::link::DoorUnlockCountdown(0);
    lookAt(window);
    EXPECT_THAT(child<QLabel>(window, "Label2").text().toStdString(),
                testing::StartsWith("Doors will unlock in"));

    tester.engine->ResumePosDLL(4, 0);
    ASSERT_TRUE(tester.reaches(4, Active));
    click(window, "ShutDownBtn");
    EXPECT_EQ(std::tuple(tester.positions[3].Stat, tester.positions[4].Stat),
              std::tuple(Suspended, ShutDown));
    EXPECT_FALSE(board.with([](Board &each) { return each.channel(4).isRunning(); }));
    EXPECT_TRUE(tester.engineRequests & records::ShutDown);

    EXPECT_TRUE(isAlarmUnacknowledged());
    click(window, "OKBtn");
    EXPECT_FALSE(isAlarmUnacknowledged() || openWindow("DLockForm"));
}

// Whether the first channel stops while the others are worked at, one after the other.
bool stopsDuring(simulator::SimulatedBoard &board, const std::function<void(int channel)> &work)
{
    constexpr int rounds = 300; // a minute
    for (int round = 0; round < rounds; ++round) {
        work(1 + round % 7);
        platform::sleepMs(200);
        if (!board.with([](Board &each) { return each.channel(0).isRunning(); }))
            return true;
    }
    return false;
}

TEST(Smoke, StopsTheCellsWhileATrayIsCleared)
{
    Tester tester(engine::linkedApi());
    tester.settings.Interlock_Smoke_detect = records::wordTrue;
    simulator::SimulatedBoard &board = tester.addBoard();
    board.with([](Board &each) { each.hasAlarmInputs = true; });
    tester.switchOn();
    tester.start({charge("1").end("StepTime", " = ", "9:0:0"), endStep()}, {0});
    ASSERT_TRUE(tester.reaches(0, Active));
    std::optional<bool> hasStopped;
    tester.onMainTimer = [&] { // no other tick comes before it has
        board.with([](Board &each) { each.smoke = true; });
        hasStopped = stopsDuring(board, [&](int channel) { tester.engine->ResetChan(channel); });
        tester.onMainTimer = {};
    };
    ASSERT_TRUE(eventually([&] { return hasStopped.has_value(); }, 100s));
    EXPECT_TRUE(*hasStopped);
}

// As by a client's request files.
TEST(Smoke, StopsTheCellsWhileARackIsStarted)
{
    Tester tester(engine::linkedApi());
    tester.settings.Interlock_Smoke_detect = records::wordTrue;
    simulator::SimulatedBoard &board = tester.addBoard();
    board.with([](Board &each) { each.hasAlarmInputs = true; });
    tester.switchOn();
    tester.start({charge("1").end("StepTime", " = ", "9:0:0"), endStep()}, {0});
    ASSERT_TRUE(tester.reaches(0, Active));
    std::optional<bool> hasStopped;
    tester.onMainTimer = [&] { // no other tick comes before it has
        board.with([](Board &each) { each.smoke = true; });
        hasStopped = stopsDuring(board, [&](int channel) {
            tester.setState(channel, Selected);
            const records::TStartTestParams params = Tester::dialog();
            tester.engine->StartTestDLL(&params);
        });
        tester.onMainTimer = {};
    };
    ASSERT_TRUE(eventually([&] { return hasStopped.has_value(); }, 100s));
    EXPECT_TRUE(*hasStopped);
}

TEST(StackLight, SoundsForItsBoardsUntilItIsMutedOrAllIsWell)
{
    Tester tester(engine::linkedApi(), {.channels = 24, .auxBoards = 2});
    tester.settings.Special_GUI = 7;
    tester.settings.ChannelNumberOffset = 100;
    for (int board = 0; board < 3; ++board)
        tester.addBoard();
    const std::array lights{&tester.addAuxBoard(0), &tester.addAuxBoard(1)};
    tester.switchOn();
    tester.engine->MainTimerEnabled(0); // the boards would contradict the states that are put here
    const auto show = [&](int first, int second) {
        stackLightTick();
        const auto outputs = [](simulator::AuxBoard &board) { return int(board.groupOutputs[1][0]); };
        return eventually(
            [&] { return lights[0]->with(outputs) == first && lights[1]->with(outputs) == second; });
    };
    EXPECT_TRUE(show(1, 1));
    EXPECT_FALSE(openWindow("DravmotForm"));

    tester.positions[9].Stat = Problem;
    tester.positions[23].Stat = PowerFail;
    EXPECT_TRUE(show(1, 6));
    QWidget &window = *openWindow("DravmotForm");
    EXPECT_EQ(child<QPlainTextEdit>(window, "ProblemMemo").toPlainText(),
              "Channel 110: Problem\nChannel 124: Power fail");
    EXPECT_FALSE(window.close());
    click(window, "MuteBtn");
    EXPECT_TRUE(show(1, 2));
    lookAt(window);

    tester.positions[9].Stat = tester.positions[23].Stat = Available;
    EXPECT_TRUE(show(1, 1));
    click(window, "CloseBtn");
    tester.positions[0].Stat = NoController;
    EXPECT_TRUE(show(6, 1));
    EXPECT_TRUE(openWindow("DravmotForm"));
}

} // namespace
