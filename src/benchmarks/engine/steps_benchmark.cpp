/*
 * Measures whether the engine keeps up with 512 channels whose step has sixteen formula ends. Ten
 * seconds of polls are replayed as fast as possible: in each poll every channel first reports a
 * new status and is then supervised, and both passes are timed one by one. The results are the
 * slowest percent of each kind and the load for each second of testing.
 */
#include "benchmarks/figures.h"
#include "platform/time/clock.h"
#include "records/positionext.h"
#include "testing/bench/stepbench.h"

namespace {

constexpr int channels = 64 * 8;
constexpr int pollsPerSecond = 20;
// A tick is 10 ms, so 20 polls a second are 5 ticks apart.
constexpr int ticksPerPoll = 100 / pollsPerSecond;
constexpr int seconds = 10;

double percentile99(std::vector<double> &values)
{
    // Of 102,400 values this is index 101,376. nth_element puts the right value there but reorders
    // the others, and the vector must not be empty.
    const auto place = values.begin() + std::ssize(values) * 99 / 100;
    std::ranges::nth_element(values, place);
    return *place;
}

double microsecondsOf(auto &&work)
{
    const qint64 start = platform::counter();
    work();
    return double(platform::counter() - start) * 1e6 / platform::counterFrequency;
}

// None of its ends is ever met, so every pass evaluates all sixteen.
test::Step stepWithFormulas()
{
    test::Step step = test::charge("1").report(" SetVar ", "atMAX: VAR1=V*I");
    for (int end = 0; end < 16; ++end)
        step.end("User Def", "",
                 qPrintable(QString("END_IF(V>4.%1+VAR1/100 & (I<0.05*CRATE | STIME>36000));").arg(end)));
    return step;
}

TEST(Supervision, SixteenFormulaEndsOnEveryChannelOf64Boards)
{
    test::StepBench tester({.channels = channels});
    tester.initialize();
    LoadPosXX();
    tester.run({stepWithFormulas()}, channels);

    std::vector<double> afterStatus, supervising;
    for (int poll = 0; poll < seconds * pollsPerSecond; ++poll) {
        for (int channel = 0; channel < channels; ++channel) {
            // Rises from 3.5 V to 3.699 V in 200 polls and so stays below the 4 V that every end
            // asks for.
            tester.setVolts(3.5 + poll * 1e-3, channel);
            tester.status[channel].current = quint16(13000 + poll);
            tester.status[channel].step_time += ticksPerPoll;
            afterStatus.push_back(microsecondsOf([&] { tester.report(ticksPerPoll, channel); }));
        }
        for (int channel = 0; channel < channels; ++channel)
            supervising.push_back(microsecondsOf([&] { engine::exec::superviseChan(channel); }));
    }
    // Shows that the formula for VAR1 was evaluated, up to the last channel.
    ASSERT_GT(tester.positionExts[channels - 1].VarF[0], 3);
    ASSERT_EQ(tester.problems(channels - 1), 0u);

    const double total = std::accumulate(afterStatus.begin(), afterStatus.end(), 0.0)
                         + std::accumulate(supervising.begin(), supervising.end(), 0.0);
    bench::report("status pass, 99 %", percentile99(afterStatus), 100, "us");
    bench::report("supervision pass with 16 formula ends, 99 %", percentile99(supervising), 100, "us");
    // The total is in microseconds: 2,000,000 over 10 s gives 200 ms a second. 20 polls of 512
    // channels are the 10,240 passes.
    bench::report("10,240 passes of each kind", total / seconds / 1000, 500, "ms a second");
}

} // namespace
