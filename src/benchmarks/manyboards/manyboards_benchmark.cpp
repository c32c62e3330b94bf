/*
 * Times how 256 simulated channels are loaded, stopped, resumed and reset while their boards
 * answer late, and how long the window goes without events meanwhile. The fixture switches the
 * tester on and gives the main timer a tick that polls the engine, so the engine gets on with its
 * work while a wait processes events. startAll and callAtOnce bring the channels into the state to
 * be measured; slowDown comes before the loading where that is part of the figure, otherwise after
 * it. The waits then look at the boards or at the engine's positions until the wanted state is
 * reached.
 */
#include "benchmarks/figures.h"
#include "engine/base/neighbours/devices.h"
#include "engine/library/linkedengine.h"
#include "records/channel.h"
#include "records/position.h"
#include "testing/bench/tester.h"

#include <QTimer>

#include <future>

using namespace test;
using namespace std::chrono_literals;
using enum records::ChannelState;
using std::chrono::steady_clock;

namespace {

constexpr int channels = 256;

double secondsSince(steady_clock::time_point moment)
{
    return std::chrono::duration<double>(steady_clock::now() - moment).count();
}

// 32 boards that take as long to answer as real ones.
class ManyBoards : public testing::Test, protected Tester
{
protected:
    ManyBoards() : Tester(engine::linkedApi(), {.channels = channels}) {}

    void SetUp() override
    {
        settings.Interlock_Smoke_detect = records::wordTrue;
        for (std::size_t board = 0; board < boards.size(); ++board)
            addBoard();
        // The smoke tests raise smoke on the first board alone, so this is the one that needs
        // alarm inputs.
        simulatedBoards.front()->with([](simulator::Board &board) { board.hasAlarmInputs = true; });
        switchOn();
        onMainTimer = [this] { tick(); };
    }

    // Starts all channels on one procedure with a single call and returns once the boards
    // themselves show each channel running, so a caller may slow or stop them straight away.
    void startAll(const std::vector<Step> &steps)
    {
        putProcedure(procedureFile("Road.000"), "", steps);
        for (int channel = 0; channel < channels; ++channel)
            setState(channel, Selected);
        const records::TStartTestParams params = dialog();
        engine->StartTestDLL(&params);
        secondsUntil([this] { return areAll(&simulator::Channel::isRunning); });
    }

    void slowDown()
    {
        // The count of late replies is the largest int, so that it does not run out while a test
        // lasts.
        for (auto &board : simulatedBoards)
            board->setFaults({.lateReplies = std::numeric_limits<int>::max(), .delay = 3ms});
    }

    // A subroutine that charges, from a rest.
    void callAtOnce()
    {
        // Saved before the start, since the second step of the calling procedure names it.
        putProcedure(procedureFile("Called.000"), "", longCharge);
        startAll({rest().end("StepTime", " = ", "9:0:0"),
                  Step("SubRout ", "", "Called").end("StepTime", " = ", "0:0:1", "003"), endStep()});
        slowDown();
        // The rest would last nine hours, so each channel is pushed on into the calling step.
        // Nothing here waits for the calls, which are still under way when this returns.
        for (auto &each : simulatedBoards) {
            each->with([](simulator::Board &board) {
                for (int position = 0; position < board.channelCount(); ++position)
                    board.channel(position).forceNextStep();
            });
        }
    }

    // Asks the boards one after another, so the answer is no snapshot of a single moment. The
    // first channel that says no ends the search. The question may be a member function of the
    // channel or a lambda, as std::invoke takes both.
    template<typename Question>
    bool areAll(Question question)
    {
        return std::ranges::all_of(simulatedBoards, [&](auto &each) {
            return each->with([&](simulator::Board &board) {
                for (int position = 0; position < board.channelCount(); ++position) {
                    if (!std::invoke(question, board.channel(position)))
                        return false;
                }
                return true;
            });
        });
    }

    // The condition is checked before any event is processed, so one that already holds costs next
    // to nothing. After ten minutes the wait throws, which fails the test instead of hanging it.
    static double secondsUntil(const std::function<bool()> &condition)
    {
        const auto start = steady_clock::now();
        while (!condition()) {
            if (steady_clock::now() - start > 10min)
                throw std::runtime_error("It never came about.");
            processEventsFor(5ms);
        }
        return secondsSince(start);
    }

    // A second thread watches the currents each millisecond while this one keeps the events going.
    // The watcher reads the clock itself, so the result does not grow when this thread notices
    // late. Channels that carry no current yet count as standing too, so they have to be charging
    // beforehand.
    double secondsUntilAllStand()
    {
        const auto start = steady_clock::now();
        // Not between events, since all are stopped within one.
        const std::shared_future<double> seconds = std::async(std::launch::async, [this, start] {
            while (!areAll([](const simulator::Channel &channel) { return channel.amperes() == 0; }))
                std::this_thread::sleep_for(1ms);
            return secondsSince(start);
        });
        secondsUntil([&] { return seconds.wait_for(0s) == std::future_status::ready; });
        return seconds.get();
    }

    // The longest time for which the window got no event while `work` ran.
    static double longestStandstill(const std::function<void()> &work)
    {
        double longest = 0;
        auto last = steady_clock::now();
        // Called at each timeout and once more at the end, so that the stretch after the last
        // timeout counts. With looks at 10, 20 and 500 ms the result is 0.48 s; work that
        // processes no events at all counts in full.
        const auto look = [&] {
            longest = std::max(longest, secondsSince(last));
            last = steady_clock::now();
        };
        QTimer timer;
        timer.callOnTimeout(look);
        timer.start(10ms);
        work();
        look();
        return longest;
    }

    // Nine hours, so that no charge ends by itself during a measurement.
    const std::vector<Step> longCharge{charge("1").end("StepTime", " = ", "9:0:0"), endStep()};

private:
    // By the clock, as the tester program does, since each pass over slow boards makes the ticks late.
    void tick()
    {
        engine->MainPollTester(0);
        if (steady_clock::now() < m_nextUpdate)
            return;
        // Counted from now and not from the missed moment, so a late tick is not followed by a
        // burst of updates to catch up.
        m_nextUpdate = steady_clock::now() + 100ms;
        // The first update makes the count 1 and is passed over, the second makes it 2: the
        // statistics follow at half the pace, about every 200 ms at best.
        if (++m_updates % 2 == 0)
            engine->UpdateStat();
        if (startPending)
            engine->NewSentStartMsg();
    }

    steady_clock::time_point m_nextUpdate;
    int m_updates = 0;
};

TEST_F(ManyBoards, AreStoppedBySmoke)
{
    startAll(longCharge);
    slowDown();
    simulatedBoards.front()->with([](simulator::Board &board) { board.smoke = true; });
    bench::report("smoke: the last of 256 cells stands after", secondsUntilAllStand(), 3, "s");
}

TEST_F(ManyBoards, AreStoppedByAChamberFault)
{
    startAll(longCharge);
    slowDown();
    constexpr qint16 typeThatTellsItsFault = 61;
    settings.Environmental_Chamber = typeThatTellsItsFault;
    // With each position in chamber 1, a single fault concerns all 256 channels.
    for (auto &position : positions)
        position.EVchamber = 1;
    engine::neighbours::devices().chamberReportsFault = [](int) { return true; };
    bench::report("a chamber's fault: the same", secondsUntilAllStand(), 3, "s");
}

TEST_F(ManyBoards, AreLoadedResumedAndReset)
{
    // The clock covers the command as well as the wait. startAll already waits for the channels
    // itself, so behind it the second wait ends at once; behind the resume orders it does the real
    // waiting.
    const auto secondsUntilAllRunBehind = [this](const std::function<void()> &command) {
        const auto start = steady_clock::now();
        command();
        secondsUntil([this] { return areAll(&simulator::Channel::isRunning); });
        return secondsSince(start);
    };
    const auto waitUntilAllAre = [this](records::ChannelState state) {
        secondsUntil([&] {
            return std::ranges::all_of(positions,
                                       [&](const auto &position) { return position.Stat == state; });
        });
    };
    slowDown();
    const double loaded = secondsUntilAllRunBehind([this] { startAll(longCharge); });
    bench::report("256 tests are loaded, and all run after", loaded, 84, "s");

    for (int channel = 0; channel < channels; ++channel)
        engine->ChStopDLL(channel, records::wordTrue, 0);
    // Without this wait, channels not yet stopped would pass for resumed ones and the next figure
    // would come out too short.
    waitUntilAllAre(Suspended);
    const double resumed = secondsUntilAllRunBehind([this] {
        for (int channel = 0; channel < channels; ++channel)
            engine->ResumePosDLL(channel, records::wordTrue);
    });
    bench::report("they are resumed together, and all run again after", resumed, 56, "s");

    const auto start = steady_clock::now();
    for (int channel = 0; channel < channels; ++channel)
        engine->ResetChan(channel);
    waitUntilAllAre(Available);
    bench::report("they are reset, and all channels are free after", secondsSince(start), 24, "s");
}

TEST_F(ManyBoards, AreStartedWhileTheWindowLives)
{
    slowDown();
    bench::report("256 starts: the window stands still for",
                  longestStandstill([this] { startAll(longCharge); }), 4, "s");
}

TEST_F(ManyBoards, CallASubroutineWhileTheWindowLives)
{
    // The calls are set off before the measurement, which then lasts until current flows in each
    // channel.
    callAtOnce();
    const auto callAll = [this] {
        secondsUntil([this] {
            return areAll([](const simulator::Channel &channel) { return channel.amperes() != 0; });
        });
    };
    bench::report("256 calls of a subroutine at once: the same", longestStandstill(callAll), 0.5, "s");
}

TEST_F(ManyBoards, AreStoppedBySmokeWhileTheyCall)
{
    callAtOnce();
    // The cells carry no current while they rest, which would pass for stopped, so the calls get
    // time to begin charging before the smoke comes.
    processEventsFor(20s);
    simulatedBoards.front()->with([](simulator::Board &board) { board.smoke = true; });
    bench::report("smoke while they call: the last cell stands after", secondsUntilAllStand(), 5, "s");
}

} // namespace
