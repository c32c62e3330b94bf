/*
 * Measures what it costs to read the engine's clocks and to set a profile bracket, each against a
 * goal of 100 ns. Single calls are too short to time, so they are timed in batches.
 */
#include "benchmarks/figures.h"
#include "engine/base/timing/clocks.h"
#include "engine/library/linkedengine.h"
#include "testing/bench/bench.h"

using namespace engine::base;

namespace {

constexpr double goalNs = 100;

template<typename Call>
double nanosecondsOf(Call call)
{
    // A batch of 200,000 calls that takes 0.02 s comes to 100 ns a call, which is just the goal.
    constexpr int calls = 200'000;
    const auto work = [&] {
        for (int i = 0; i < calls; ++i)
            call();
    };
    return bench::secondsOf(work, 15) * 1e9 / calls;
}

} // namespace

TEST(Clocks, AreCheapToRead)
{
    bench::report("GetTickCount64ms", nanosecondsOf([] { bench::keep(GetTickCount64ms()); }), goalNs, "ns");
    bench::report("GetTickCountCurrency", nanosecondsOf([] { bench::keep(GetTickCountCurrency()); }), goalNs,
                  "ns");
    bench::report("PerfCounterUs", nanosecondsOf([] { bench::keep(PerfCounterUs()); }), goalNs, "ns");
}

TEST(Profiling, BracketsCanStayInThePollPath)
{
    const test::Bench tester(engine::linkedApi());
    const auto bracket = [] {
        StartProfileMon(52);
        EndProfileMon(52);
    };
    bench::report("profile bracket, start and end", nanosecondsOf(bracket), goalNs, "ns");
    // Counted after the timed runs, so that whatever the first brackets might allocate isn't
    // charged to this one.
    const auto before = bench::allocations();
    bracket();
    bench::report("profile bracket, allocations", double(bench::allocations() - before), 0, "");
}
