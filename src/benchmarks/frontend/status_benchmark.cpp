/*
 * Measures how quickly the main window follows 512 channels. One test sends bursts of cell updates
 * and sets the grid's repaints against the frames that went by. The other lets 64 channels run and
 * goes through the tabs, while a window derived from the real one times each call of its timer
 * function.
 */
#include "benchmarks/figures.h"
#include "frontend/status/window/mainstatus.h"
#include "records/position.h"
#include "testing/frontend/laboratory.h"
#include "testing/windows/windows.h"

#include <QElapsedTimer>

namespace {

using namespace frontend;
using namespace std::chrono_literals;

constexpr int channels = 512;

class PaintCounter final : public QObject
{
public:
    // Returning false lets the events go on to the grid; with true the paints would be counted but
    // not carried out.
    bool eventFilter(QObject *, QEvent *event) override
    {
        paints += event->type() == QEvent::Paint;
        return false;
    }

    int paints = 0;
};

class TimedWindow final : public MainStatus
{
public:
    // Just one run, since the default of secondsOf() would carry out each update five times.
    void UpdateTimerVB() override
    {
        milliseconds.push_back(1000 * bench::secondsOf([this] { MainStatus::UpdateTimerVB(); }, 1));
    }

    std::vector<double> milliseconds;
};

// Every update changes its cell, which is the worst case.
TEST(MainStatus, TakesCellUpdates)
{
    // 3840 updates in 240 bursts make 16 a burst, and the bursts are spread over one second.
    constexpr int updates = 3840, bursts = 240, frameMs = 16;
    test::Laboratory lab({.channels = channels, .temperatures = false});
    lab.bind();
    MainStatus window;
    window.show();
    test::processEventsFor(100ms);
    PaintCounter counter;
    // A table view paints on its viewport, so a filter on the view itself would miss the repaints.
    test::child<QTableView>(window, "msgrd").viewport()->installEventFilter(&counter);

    int done = 0;
    const auto update = [&] {
        // Goes round the channels and changes the state with each round: updates 0 to 511 set
        // Waiting, 512 to 1023 Active. `done` runs on from burst to burst.
        for (const int end = done + updates / bursts; done < end; ++done) {
            state().positions[done % channels].Stat =
                done / channels % 2 ? ChannelState::Active : ChannelState::Waiting;
            UpdateMsGrd(done % channels);
        }
    };
    std::vector<double> seconds;
    QElapsedTimer clock;
    clock.start();
    for (int burst = 1; burst <= bursts; ++burst) {
        seconds.push_back(bench::secondsOf(update, 1));
        // Handles events at least once, then until the burst's time is up: 4 ms for the first,
        // 1000 ms for the last. The times count from the start, so delays don't add up.
        do
            QApplication::processEvents();
        while (clock.elapsed() < burst * 1000 / bursts);
    }
    bench::report("a cell update", 1e6 * std::reduce(seconds.begin(), seconds.end()) / updates, 2, "us");
    // Without a single paint the next figure would be 0 and hold for the wrong reason.
    EXPECT_GT(counter.paints, 0);
    bench::report("repaints of the grid in a frame", counter.paints / (double(clock.elapsed()) / frameMs), 1,
                  "");
}

TEST(MainStatus, KeepsTheFastBranchShortInEveryTab)
{
    test::Laboratory lab({.channels = channels, .temperatures = false});
    lab.switchOn();
    std::vector<int> lastOfEachBoard;
    for (int channel = 7; channel < channels; channel += 8)
        lastOfEachBoard.push_back(channel);
    lab.startTest(lastOfEachBoard, "Capacity");
    ASSERT_TRUE(lab.runUntil(
        [] { return stateOf(channels - 1) == ChannelState::Active && !state().StartMsgPending; }, 3min))
        << lab.user->seen().join(u'|').toStdString();
    TimedWindow window;
    window.resize(1920, 1080);
    window.show();
    test::child<QLineEdit>(window, "ChannelEdit").setText(QString::number(channels));

    // The names have to stand in the order of the Tab values, since `tab` counts up alongside
    // them.
    for (int tab = 0; const char *name : {"Detailed", "Intermediate", "Normal", "Chart", "Quick"}) {
        window.selectTab(MainStatus::Tab(tab++));
        // Drops the times of the tab before, so that each is judged by its own.
        window.milliseconds.clear();
        ASSERT_TRUE(lab.runUntil([&] { return window.milliseconds.size() >= 100; }));
        std::ranges::sort(window.milliseconds);
        // Of 100 sorted times this takes index 99 * 99 / 100 = 98, the second longest, so a single
        // outlier doesn't count.
        bench::report(
            qPrintable(QString("the 100 ms branch, 64 of 512 running, %1, 99th percentile").arg(name)),
            window.milliseconds[(window.milliseconds.size() - 1) * 99 / 100], 20, "ms");
    }
}

} // namespace
