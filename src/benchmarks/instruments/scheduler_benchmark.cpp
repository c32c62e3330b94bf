/*
 * Measures what the FRA scheduler costs the rest of the engine. One test brings 64 channels to an
 * FRA step at about the same time, beside an analyzer that doesn't answer, and looks for late
 * polls. The other times the scheduler's start and a single tick with ten units of 64 entries.
 */
#include "benchmarks/figures.h"
#include "benchmarks/pollgap.h"
#include "engine/instruments/drivers/drivers.h"
#include "engine/instruments/scheduler/scheduler.h"
#include "records/channel.h"
#include "testing/bench/fratester.h"

#include <numeric>

namespace {

using namespace engine::instruments;
using namespace std::chrono_literals;
using test::FraTester;

TEST(FraScheduler, SixtyFourChannelsReachTheirStepBesideASilentAnalyzer)
{
    constexpr int channelCount = 64;
    constexpr double mainTickMs = 25;
    FraTester tester({"FRA_Type=1\nMUX_Chans=64"}, {.channels = channelCount});
    engine::base::setPace(1);
    // One simulated board for each that is configured.
    while (tester.simulatedBoards.size() < tester.boards.size())
        tester.addBoard(FraTester::Transport::Udp, 20);
    tester.addEdaBoard().setFaults({.silent = true});
    tester.settings.MaxPingRate = 100; // a poll on every tick
    tester.switchOn();

    std::vector<int> channels(channelCount);
    std::iota(channels.begin(), channels.end(), 0);
    // The long rest holds the channels until forceNextStep() sends them on together.
    tester.start({test::rest().end("StepTime", " = ", "01:00:00"), test::fraStep(), test::endStep()},
                 channels);
    ASSERT_TRUE(tester.reaches(channelCount - 1, records::ChannelState::Active));
    const double gap = bench::longestPollGapMs(*tester.simulatedBoards.back(), [&] {
        // Eight channels to a board: channel 13 is number 5 on board 1.
        for (const int channel : channels) {
            tester.simulatedBoards[channel / 8]->with(
                [&](simulator::Board &board) { board.channel(channel % 8).forceNextStep(); });
        }
        for (const int channel : channels)
            ASSERT_TRUE(tester.entryReaches(channel, test::FraQueued));
        // Measures for three seconds more, so that the work on the queued entries falls into the
        // gap's time too.
        test::processEventsFor(3s);
    });
    // One tick lies between two polls anyway, so only what goes beyond its 25 ms counts as late.
    bench::report("64 channels reach an FRA step: the latest poll", gap - mainTickMs, 25, "ms");
}

TEST(FraScheduler, StartsAndTicksWithTenFullUnits)
{
    FraTester tester(QByteArrayList(10, "FRA_Type=0\nMUX_Chans=64"), {.channels = 512});
    tester.initialize();
    // Init runs five times here, so it has to cope with a scheduler that has been started before.
    bench::report("FRA scheduler: start with 512 assigned channels",
                  bench::secondsOf([] { scheduler().Init(DriverFactory()); }), 2, "s");
    bench::report("FRA scheduler: a tick over 10 units of 64 entries",
                  1000 * bench::secondsOf([] { scheduler().TimerTimer(); }), 1, "ms");
}

} // namespace
