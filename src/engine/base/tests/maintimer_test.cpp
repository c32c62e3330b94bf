#include "engine/base/timing/maintimer.h"

#include "engine/api/exports.h"
#include "engine/library/linkedengine.h"
#include "platform/time/clock.h"
#include "testing/bench/bench.h"
#include "testing/support.h"

using namespace std::chrono_literals;
using namespace engine;
using test::eventually;

namespace {

struct MainTimer : testing::Test {
    MainTimer()
    {
        bench.onMainTimer = [this] { ++ticks; };
    }

    // No more than this many can have fallen due since the test began.
    int due() const { return int(platform::tick64() - start - 100) / 25 + 1; }

    test::Bench bench{engine::linkedApi()};
    int ticks = 0;
    quint64 start = platform::tick64();
};

TEST_F(MainTimer, MakesUpForABlockedSecondAndStopsWhenDisabled)
{
    MainTimerEnabled(-1);
    MainTimerEnabled(1);
    platform::sleepMs(1100);
    // Merged ticks would stay 40 behind for good.
    EXPECT_TRUE(eventually([&] { return ticks > due() - 10; }));
    EXPECT_LE(ticks, due());

    platform::sleepMs(100);
    MainTimerEnabled(0);
    ticks = 0;
    test::processEventsFor(100ms);
    EXPECT_EQ(ticks, 0);
}

TEST_F(MainTimer, DropsTicksWhileHeldOrRunning)
{
    int depth = 0;
    bench.onMainTimer = [&] {
        EXPECT_EQ(++depth, 1);
        if (++ticks == 1)
            test::processEventsFor(300ms);
        --depth;
    };
    MainTimerEnabled(-1);
    {
        const base::HeldMainTimer hold;
        test::processEventsFor(300ms);
        EXPECT_EQ(ticks, 0);
    }
    ASSERT_TRUE(eventually([&] { return ticks >= 3; }));
    EXPECT_LT(ticks, due());
}

TEST_F(MainTimer, GoesOnAfterATickThatThrew)
{
    bench.onMainTimer = [this] {
        if (++ticks == 1)
            throw std::runtime_error("Index out of range.");
    };
    MainTimerEnabled(-1);
    EXPECT_TRUE(eventually([&] { return ticks >= 2; }));
    EXPECT_EQ(bench.user.seen(), QStringList{"Index out of range."});
}

} // namespace
