/*
 * Measures the cost of reading the engine's clocks and of one profile bracket, each in nanoseconds
 * a call.
 */
#include "benchmarks/figures.h"
#include "engine/base/clocks.h"
#include "engine/base/profiling.h"
#include "engine/library/linkedengine.h"
#include "testing/bench/bench.h"

using namespace engine::base;

namespace {

double nanosecondsOf(const auto &call)
{
    constexpr int calls = 10'000;
    const auto callMany = [&] {
        for (int i = 0; i < calls; ++i)
            call();
    };
    // One call is too short to time, so 10,000 are timed together: 1 ms for them means 100 ns
    // each.
    return bench::secondsOf(callMany, 51) / calls * 1e9;
}

TEST(Clocks, CostNextToNothing)
{
    const test::Bench tester(engine::linkedApi());
    bench::report("GetTickCount64ms", nanosecondsOf([] { bench::keep(GetTickCount64ms()); }), 100, "ns");
    bench::report("PerfCounterUs", nanosecondsOf([] { bench::keep(PerfCounterUs()); }), 100, "ns");
    bench::report("profile bracket", nanosecondsOf([] { const ProfileBracket bracket(52); }), 100, "ns");
}

} // namespace
