/*
 * Tests how the engine is bound to the arrays of its front end, and the clocks that it builds on.
 * Each test that needs an engine sets up a bench, changes its settings or links, and only then
 * initializes it, since the binding takes place there.
 */
#include "engine/base/neighbours/exec.h"
#include "engine/base/neighbours/link.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/library/linkedengine.h"
#include "records/channel.h"
#include "testing/bench/bench.h"

using namespace engine::base;

namespace {

TEST(Binding, WorksOnTheFrontEndsArraysInPlace)
{
    test::Bench bench(engine::linkedApi(), {.channels = 12});
    bench.initialize();

    EXPECT_EQ(shared().paths.ProcPath, "C:\\Trevik\\Procedur");
    EXPECT_EQ(shared().chamberAddress, "192.168.127.251");
    // Equal addresses show that the engine works on the bench's own arrays and not on copies.
    // Twelve channels take two boards, so number 2 is absent.
    EXPECT_EQ(&shared().status[11], &bench.status[11]);
    EXPECT_EQ(&shared().boards[1], &bench.boards[1]);
    EXPECT_FALSE(shared().boards.has(2));
    EXPECT_EQ(arrays().safety.count(), 12);
    EXPECT_EQ(bench.countEvents(0, 102), 0);
}

TEST(Binding, ReportsAFailureAndSkipsTheRest)
{
    // Static, so that the lambda below can count without a capture.
    static int laterSteps;
    // The first round fails for want of an array, the second because a link reports an error. In
    // both, the later step must not run and the last event must tell of the failure.
    for (const bool arrayMissing : {true, false}) {
        test::Bench bench(engine::linkedApi());
        engine::neighbours::exec().InitProcDataArray = [] { ++laterSteps; };
        if (arrayMissing)
            bench.status = decltype(bench.status)();
        else
            engine::neighbours::link().StartEngineServices = []() -> Result<void> {
                return failure("No link.");
            };
        bench.initialize();

        EXPECT_EQ(laterSteps, 0);
        const auto event = bench.events().back();
        EXPECT_EQ(std::tuple(event.type, event.code, event.p1), std::tuple(0, 102, 10));
    }
}

TEST(Binding, AveragesOverNoMoreSnapshotsThanTheBufferHolds)
{
    test::Bench bench(engine::linkedApi());
    // Forty snapshots are asked for, but the buffer holds twenty.
    bench.settings.AiThermoFilter = 40;
    bench.initialize();
    EXPECT_EQ(auxFilterLength(), 20);
}

TEST(Clocks, TickDifferences)
{
    EXPECT_EQ(GetTickDiff(10, 1000), 990u);
    EXPECT_EQ(GetTickDiff(4'294'967'290, 5), 10u);
    // In milliseconds a year is 31 536 000 000, which 32 bits cannot hold.
    constexpr quint64 year = 365 * 86400;
    EXPECT_EQ(PerfCounterDiffMs(7, 7 + year * platform::counterFrequency), year * 1000);
}

TEST(Clocks, HistoryHoldsTheLastTenSamplesOldestFirst)
{
    test::Bench bench(engine::linkedApi());
    UpdatePerfBuffer(); // too early: there are no counters yet
    bench.initialize();
    // Eleven samples go into ten places, so the first drops out: the oldest left is 2, and the
    // newest has 100 + 11 = 111 in its third counter.
    for (quint32 sample = 1; sample <= 11; ++sample) {
        bench.commCounters = {{sample, 0, 100 + sample}};
        UpdatePerfBuffer();
    }
    EXPECT_EQ(PerfCounterHistory().front().Counts[0], 2u);
    EXPECT_EQ(PerfCounterHistory().back().Counts[2], 111u);
}

} // namespace
