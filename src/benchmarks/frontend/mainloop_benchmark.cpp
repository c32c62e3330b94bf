/*
 * Measures whether the front end keeps up with its boards while it idles, while the operator is
 * busy and while boards are dead. The idle load is taken from a tester process of its own, through
 * that process's processor clock. The other tests run the program in this process against
 * simulated boards, and compare the polls that a board has heard with those due, or time the
 * answers of the UI thread.
 */
#include "benchmarks/figures.h"
#include "benchmarks/pollgap.h"
#include "frontend/program/testerprogram.h"
#include "frontend/startup/operator/prompt.h"
#include "frontend/status/window/mainstatus.h"
#include "platform/time/clock.h"
#include "platform/uithread.h"
#include "records/position.h"
#include "testing/frontend/laboratory.h"
#include "testing/frontend/testerprocess.h"

#include <QApplication>
#include <QMouseEvent>
#include <QTimer>
#include <QWindow>

#include <ctime>

using namespace frontend;
using namespace std::chrono_literals;

namespace {

constexpr int pollCommand = 255;
constexpr double pollsASecond = 20;

// Gives the processor time of ten seconds as a share of one core: 0.3 s used make 3 %.
double idlePercent(const sample::Laboratory &layout)
{
    constexpr auto window = 10s;
    test::Laboratory lab(layout);
    lab.startBoards();
    const test::TesterProcess tester;
    // Waits for the event and then two seconds more, so that the work of starting up doesn't count
    // as idle load.
    EXPECT_TRUE(test::eventually([&] { return lab.countEvents(1, 41) == 1; }));
    std::this_thread::sleep_for(2s);

    // This clock adds up the time of all threads of the process, so several busy ones could come
    // to more than 100 %.
    clockid_t clock = 0;
    EXPECT_EQ(clock_getcpuclockid(pid_t(tester.processId()), &clock), 0);
    const auto used = [clock] {
        timespec time{};
        clock_gettime(clock, &time);
        return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
    };
    const double before = used();
    std::this_thread::sleep_for(window);
    return (used() - before) / window.count() * 100;
}

TEST(IdleTester, Of32Channels)
{
    bench::report("idle tester of 32 channels", idlePercent({.channels = 32}), 3, "% of a core");
}

TEST(IdleTester, Of512Channels)
{
    bench::report("idle tester of 512 channels", idlePercent({.channels = 512, .temperatures = false}), 25,
                  "% of a core");
}

struct RunningTester : testing::Test {
    void SetUp() override
    {
        dll::detach();
        lab.startBoards();
        ASSERT_TRUE(program.startUp());
        lab.runFor(1s);
    }

    // Listens at the last board while `work` runs. After 4 s, 80 polls are due, so 76 heard make 5
    // % missed; more polls than due count as none missed.
    void reportPolling(const std::string &when, const std::function<void()> &work)
    {
        simulator::SimulatedBoard &board = *lab.boards.back();
        const auto polls = [&] {
            return board.with([](simulator::Device &device) { return device.heard(pollCommand); });
        };
        // The count and the start time are taken first, since longestPollGapMs() carries out the
        // work.
        const int before = polls();
        const quint64 start = platform::tick64();
        const double gap = bench::longestPollGapMs(board, work);
        const double due = double(platform::tick64() - start) / 1000 * pollsASecond;
        bench::report(("polls missed " + when).c_str(), std::max(0.0, 100 - (polls() - before) / due * 100),
                      5, "%");
        bench::report(("longest poll gap " + when).c_str(), gap, 150, "ms");
    }

    // With an event always waiting.
    void runWith(const std::function<void(QPoint)> &disturb)
    {
        // With an interval of 0 the timer fires on each turn of the event loop. The points run
        // down a diagonal from (101, 101) to (399, 399) and then start again at (100, 100).
        QTimer flood;
        flood.callOnTimeout(
            [&, step = 0]() mutable { disturb(QPoint(100, 100) + QPoint(1, 1) * (++step % 300)); });
        flood.start(0);
        lab.runFor(4s);
    }

    // The order matters: the laboratory is built before the program and destroyed after it.
    test::Laboratory lab{{.channels = 512, .temperatures = false}};
    TesterProgram program{{3, 3, 0, 211}};
};

TEST_F(RunningTester, PollsWhateverTheOperatorDoes)
{
    QWidget &window = program.window();
    reportPolling("under a moving mouse", [&] {
        runWith([&](QPoint at) {
            qApp->postEvent(window.windowHandle(),
                            new QMouseEvent(QEvent::MouseMove, at, window.mapToGlobal(at), {}, {}, {}));
        });
    });
    window.showNormal();
    reportPolling("while the window is dragged", [&] {
        runWith([&](QPoint at) {
            window.move(at);
            window.update();
        });
    });
    reportPolling("with a dialog open", [&] {
        // The closing is scheduled first, because the prompt keeps this function waiting until its
        // dialog is gone.
        QTimer::singleShot(4s, [] { QApplication::activeModalWidget()->close(); });
        PromptOperator("Anything?", InputKind::Anything);
    });
}

TEST_F(RunningTester, AnswersWith16DeadBoards)
{
    constexpr int dead = 16;
    // Silences boards 0, 4 and so on up to 60, so that dead boards lie between living ones.
    for (int board = 0; board < dead; ++board)
        lab.boards[4 * board]->setFaults({.silent = true});
    // Eight channels on each dead board make 128. More than that would mean that a living board
    // counts as down too, and the wait would go on.
    const auto countAsDown = [] {
        return std::ranges::count(state().positions, ChannelState::NoController,
                                  &records::VBPositionData::Stat)
               == 8 * dead;
    };
    ASSERT_TRUE(lab.runUntil(countAsDown, 120s));

    std::atomic<bool> finished = false;
    quint64 longest = 0;
    // Asks the UI thread for an empty call, every 10 ms for 25 s. How long the call takes to
    // return is how long an operator would wait.
    const std::jthread user([&] {
        for (const quint64 end = platform::tick64() + 25'000; platform::tick64() < end;
             platform::sleepMs(10)) {
            const quint64 asked = platform::tick64();
            platform::callOnUi([] {});
            longest = std::max(longest, platform::tick64() - asked);
        }
        // Set after the last write to `longest`, so that the main thread can read it without a
        // lock once it has seen the flag.
        finished = true;
    });
    // The main thread has to go on handling events here, or the calls from the other thread would
    // get no answer.
    lab.runUntil([&] { return finished.load(); }, 10min);
    bench::report("slowest answer of the window, 16 of 64 boards dead", double(longest), 500, "ms");
}

} // namespace
