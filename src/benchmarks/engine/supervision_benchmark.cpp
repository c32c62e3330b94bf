/*
 * Times the engine's supervision of 512 channels against fixed goals. Two tests prepare a bench
 * and hand it to measure(), which puts the channels into one state and reports the median time of
 * UpdateStat. The third runs real steps on a quarter of the channels and times how soon the last
 * of them leaves a step once its end formula is true for all. Where boards are simulated, they are
 * added before the tester is initialized or switched on.
 */
#include "benchmarks/figures.h"
#include "engine/api/link.h"
#include "engine/base/recording/datapaths.h"
#include "engine/library/linkedengine.h"
#include "records/channel.h"
#include "records/position.h"
#include "records/positionext.h"
#include "testing/bench/tester.h"

using namespace engine;

namespace {

constexpr int channels = 512;
constexpr double milliseconds = 1e3;

// Sets the state and RF1 of each channel by hand, then takes the median of 101 calls. The last
// position has to be Active still, or the calls would have timed channels that had left the state
// on the way.
void measure(const char *name, test::Bench &tester, quint8 mode)
{
    for (int channel = 0; channel < channels; ++channel) {
        tester.positions[channel].Stat = records::ChannelState::Active;
        tester.status[channel].RF1 = mode;
    }
    bench::report(name, bench::secondsOf(UpdateStat, 101) * milliseconds, 2, "ms");
    EXPECT_EQ(tester.positions.back().Stat, records::ChannelState::Active);
}

TEST(Supervision, OfRunningChannelsOn64Boards)
{
    test::Bench tester(linkedApi(), {.channels = channels});
    for (std::size_t board = 0; board < tester.boards.size(); ++board)
        tester.addBoard();
    InitLAN(tester.adapter, tester.sysPath.toLatin1());
    tester.initialize();
    LoadPosXX();
    // Polls until the last board's flag is nonzero, so that the timing doesn't start before
    // polling has got that far.
    ASSERT_TRUE(test::eventually([&] {
        MainPollTester(0);
        return tester.boards.back().PowerFailFlag != 0;
    }));
    measure("UpdateStat, 512 running channels", tester, 1);
}

// Two on each board, whose commands need a tenth of a second each. A round that commands many boards is
// followed by up to a second without another.
TEST(Supervision, StepsThatEndByFormulaAtTheSameMoment)
{
    test::Tester tester(linkedApi(), {.channels = channels});
    for (std::size_t board = 0; board < tester.boards.size(); ++board)
        tester.addBoard();
    tester.switchOn();
    std::vector<int> running;
    // Every fourth channel: with eight to a board, 0 and 4 are on board 0, 8 and 12 on board 1,
    // which makes 128.
    for (int channel = 0; channel < channels; channel += 4)
        running.push_back(channel);
    const auto allAreInStep = [&](int step, qint64 ticks) {
        return std::ranges::all_of(running, [&](int channel) {
            const records::VBchInfoType &status = tester.status[channel];
            return status.Step == step && status.step_time >= ticks;
        });
    };
    // The time limit of the first step is far beyond the waits of a minute below, so that within
    // the test only the formula can end the step.
    tester.start({test::rest().end("User Def", "", "END_IF(VAR1>0);", "002"),
                  test::rest().end("StepTime", " = ", "1:0:0"), test::endStep()},
                 running);
    ASSERT_TRUE(test::eventually([&] { return allAreInStep(0, 100); }, std::chrono::minutes(1)));

    for (const int channel : running)
        tester.positionExts[channel].VarF[0] = 1;
    // A single run, as the channels leave the step only once.
    const double last = bench::secondsOf(
        [&] { ASSERT_TRUE(test::eventually([&] { return allAreInStep(1, 0); }, std::chrono::minutes(1))); },
        1);
    bench::report("128 ends by formula at once: the last is carried out after", last, 1.5, "s");
}

// The one case that asks for the channels' files.
TEST(Supervision, OfChannelsBetweenTwoStepsOnSystemType1)
{
    test::Bench tester(linkedApi(), {.systemType = 1, .channels = channels});
    tester.initialize();
    LoadPosXX();
    // Each channel gets an empty active data file before the timing starts.
    for (int channel = 0; channel < channels; ++channel)
        test::putFile(base::ActiveDataFilePath("Cell." + base::FormatChannelNumber(channel)), {});
    measure("UpdateStat, 512 idle channels of system type 1", tester, 0);
}

} // namespace
