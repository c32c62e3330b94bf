#include "frontend/startup/engine/mainloop.h"
#include "frontend/startup/operator/prompt.h"
#include "platform/time/clock.h"
#include "testing/frontend/laboratory.h"
#include "testing/windows/windows.h"

namespace {

using namespace frontend;

struct Branches : MainWindowPort {
    void UpdateTimerVB() override { run('u'); }
    void CommTimer() override { run('c'); }
    void HeartbeatTimer() override { run('h'); }

    void run(char branch)
    {
        log += branch;
        if (const auto work = std::exchange(once, {}))
            work();
    }

    std::string log;
    std::function<void()> once;
};

struct MainLoop : testing::Test {
    MainLoop()
    {
        lab.bind();
        setMainWindow(&branches);
    }

    test::Laboratory lab;
    Branches branches;
    int polls = 0;
    test::StandIn<decltype(MainPollTester)> poll{dll::MainPollTester,
                                                 [this](int) { ++polls, platform::sleepMs(1); }};
};

TEST_F(MainLoop, ALateBranchRunsOnceAndNeverInsideAnother)
{
    qint64 now = 0;
    const test::StandIn clock(dll::GetTickCountCurrency, [&] { return now; });
    enterMainLoop();
    for (const auto &[time, run] :
         {std::pair{100, ""}, {101, "u"}, {201, ""}, {3500, "uc"}, {3601, "u"}, {10'001, "uch"}}) {
        now = time;
        RunMainTimer();
        EXPECT_EQ(std::exchange(branches.log, {}), run) << time;
    }

    now += 101;
    branches.once = [&] {
        now += 101;
        RunMainTimer();
        throw std::runtime_error("A branch fails.");
    };
    RunMainTimer();
    EXPECT_EQ(branches.log, "u");
    RunMainTimer();
    EXPECT_EQ(branches.log, "uu");
}

TEST_F(MainLoop, PollsUnderEndlessEventsAndWhileABranchAsks)
{
    enterMainLoop();
    QTimer flood;
    flood.start(0);
    EXPECT_TRUE(lab.runUntil([&] { return polls > 50; }));
    flood.stop();

    QTimer answer;
    branches.once = [&] {
        polls = 0;
        answer.start(5);
        PromptOperator("Anything?", InputKind::Anything);
        endProgram();
    };
    answer.callOnTimeout([&] {
        if (QWidget *form = test::openWindow("InputForm"); form && polls > 50)
            form->close();
    });
    lab.runUntil([] { return false; });
    EXPECT_TRUE(mainLoop().ended);
}

TEST_F(MainLoop, ALongCommandPollsByTheClockAndNotForEachChannel)
{
    qint64 now = 0;
    const test::StandIn clock(dll::GetTickCountCurrency, [&] { return now; });
    enterMainLoop();
    for (; now < 512; ++now)
        pollMeanwhile();
    EXPECT_EQ(polls, 25);

    polls = 0;
    const test::StandIn slow(dll::MainPollTester, [&](int source) {
        constexpr int amidCommand = 5; // the engine polls too, and knows whether this one can wait
        EXPECT_EQ(source, amidCommand);
        ++polls;
        now += 1000;
    });
    for (int work = 0; work < 3000; ++work, ++now)
        pollMeanwhile();
    EXPECT_EQ(polls, 3);
}

TEST_F(MainLoop, GoesOnAfterAPollThatFails)
{
    const test::StandIn failing(dll::MainPollTester, [&](int) {
        if (++polls == 1)
            (void)stateOf(8);
    });
    enterMainLoop();
    EXPECT_TRUE(lab.runUntil([&] { return polls > 3; }));
    EXPECT_EQ(lab.countEvents(0, 100), 1);
}

} // namespace
