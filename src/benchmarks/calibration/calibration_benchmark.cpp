#include "benchmarks/figures.h"
#include "benchmarks/pollgap.h"
#include "engine/calibration/tests/workshop.h"

#include <numeric>

namespace {

using namespace test;

constexpr int channels = 512;

// All but the first few run a test. The pauses last as long as they do at a real tester.
struct BusyTester : testing::Test {
    void leaveFree(int count)
    {
        shop.open();
        engine::devices::fra::setPace(1);
        std::vector<int> others(channels - count);
        std::iota(others.begin(), others.end(), count);
        shop.start({charge("0.1").end("StepTime", " = ", "1:0:0").report("StepTime", "0:0:10"), endStep()},
                   others);
        for (const int channel : others)
            ASSERT_TRUE(shop.reaches(channel, ChannelState::Active));
    }

    double longestGap(const std::function<void()> &work)
    {
        return bench::longestPollGapMs(*shop.simulatedBoards.back(), work);
    }

    Workshop shop{{.channels = channels}};
};

TEST_F(BusyTester, IsPolledWhileACalibrationWaitsForItsMeter)
{
    leaveFree(1);
    QWidget &form = shop.openCalibration();
    click(form, "KeysightRB");
    const auto fallSilent = [&] {
        ASSERT_TRUE(eventually([&] { return shop.trueAmperes() > 0; }));
        shop.meter->setFaults({.silent = true});
    };
    const double gap = longestGap([&] { EXPECT_TRUE(shop.run(form, fallSilent).contains("five times")); });
    bench::report("Longest poll gap, calibration with a silent meter beside 511 tests", gap, 50, "ms");
}

TEST_F(BusyTester, IsPolledWhileEightChannelsAreUncombined)
{
    leaveFree(8);
    const auto choose = [&](const char *item) {
        const qsizetype told = shop.user.seen().size();
        shop.choose(shop.check(), "CombinedComboBox", item);
        EXPECT_TRUE(eventually([&] { return shop.user.seen().size() > told; }, std::chrono::seconds(60)));
        EXPECT_TRUE(shop.user.seen().last().startsWith("Remember"));
    };
    choose("This channel + 7");
    bench::report("Longest poll gap, uncombining 8 channels beside 504 tests",
                  longestGap([&] { choose("This channel only"); }), 50, "ms");
}

} // namespace
