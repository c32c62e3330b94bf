/*
 * Times the watchdogs on a tester with 512 active channels: a full pass over the safeties, the
 * single ticks of the audit, and the stops at a power failure. The fixture first brings the boards
 * to answer by polling and then writes channel states and readings straight into the shared tables
 * that the watchdogs look at.
 */
#include "benchmarks/figures.h"
#include "engine/api/link.h"
#include "engine/library/linkedengine.h"
#include "engine/watchdogs/audit/audit.h"
#include "engine/watchdogs/audit/safeties.h"
#include "engine/watchdogs/powerfail/powerfail.h"
#include "records/channel.h"
#include "records/channelstate.h"
#include "records/position.h"
#include "testing/bench/bench.h"

using namespace engine::watchdogs;
using records::ChannelState;

namespace {

constexpr int channels = 512;
constexpr double milliseconds = 1e3;

// 64 boards that answer, and a data file for every channel.
struct Watchdogs : testing::Test {
    Watchdogs()
    {
        tester.settings.BrickPowerSafetyActive = tester.settings.LogNormalEvents = records::wordTrue;
        for (std::size_t board = 0; board < tester.boards.size(); ++board)
            tester.addBoard();
        InitLAN(tester.adapter, tester.sysPath.toLatin1());
        tester.initialize();
        LoadPosXX();
        // Each try polls once and then looks at the last board; the comma operator makes that look
        // the result. Without polls the flag wouldn't change.
        test::eventually([&] { return MainPollTester(0), tester.boards.back().PowerFailFlag != 0; });
        for (int channel = 0; channel < channels; ++channel) {
            // File names count channels from 1: channel 0 gets Cell.001 and channel 511 gets
            // Cell.512.
            test::putFile(tester.sysPath + QString::asprintf("\\active\\Cell.%03d", channel + 1), "x");
            tester.positions[channel].Stat = ChannelState::Active;
            tester.status[channel] = {.RF1 = 1, .current = 20'000, .voltage = 48'000, .step_time = 1000};
            tester.chParms[channel].chg.Vps = 8;
            tester.chParms[channel].chg.PmaxBr = 40;
        }
    }

    test::Bench tester{engine::linkedApi(), {.channels = channels}};
};

TEST_F(Watchdogs, LookAtEveryChannel)
{
    const auto pass = [] { EXPECT_FALSE(ProcessSafeties(-1)); };
    bench::report("ProcessSafeties, 512 channels", bench::secondsOf(pass, 101) * milliseconds, 0.2, "ms");

    std::array<std::vector<double>, 10> turns;
    // Ticks are sorted by their place in a round of ten: ticks 0, 10, 20 and so on share turns[0].
    // Ninety ticks give nine times for each place.
    for (std::size_t tick = 0; tick < 90; ++tick)
        turns[tick % turns.size()].push_back(bench::secondsOf(auditTick, 1));
    double slowest = 0;
    for (std::vector<double> &times : turns) {
        std::ranges::sort(times);
        // The middle one of nine sorted times, index 4, keeps a single hiccup from deciding. The
        // slowest place counts, since an average over all ten would hide it.
        slowest = std::max(slowest, times[times.size() / 2]);
    }
    bench::report("slowest audit tick of ten, 512 channels", slowest * milliseconds, 5, "ms");
}

TEST_F(Watchdogs, StopEveryChannelWhenThePowerFails)
{
    bench::report("512 stops at a power failure",
                  bench::secondsOf([] { CheckPowerFailFlag(0); }, 1) * milliseconds, 250, "ms");
    // One event for each channel shows that the time above covers all 512 stops.
    EXPECT_EQ(tester.countEvents(7, 2), channels);
}

} // namespace
