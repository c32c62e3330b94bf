/*
 * Measures the polling of simulated boards: what one poll costs, how evenly up to 64 boards are
 * heard, and whether records survive high speed and failing boards. The tests share Tester, which
 * adds the boards, opens the link and then ticks the engine like a main loop. Gaps and polls are
 * counted at the boards, not in the engine. Lost records show when the numbers in a channel's file
 * are compared with the last one of its board.
 */
#include "benchmarks/figures.h"
#include "benchmarks/pollgap.h"
#include "engine/base/state/arrays.h"
#include "engine/base/stores/procstore.h"
#include "engine/link/tests/linkbench.h"
#include "engine/link/wire/frame.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/position.h"
#include "records/procedures/stepparam.h"

#include <random>
#include <ranges>

using namespace engine;
using namespace std::chrono_literals;
using std::chrono::steady_clock;
using test::Charge;
using test::must;

namespace {

constexpr int pollCommand = 255;
// The value of RF1 that runUntilComplete() waits for.
constexpr int completeMode = 31;

struct Tester : test::LinkBench {
    explicit Tester(int channels) : LinkBench({.channels = channels}) {}

    // Comes before any use of simulatedBoards: it adds one for each configured board, and only
    // then opens the link.
    void switchOn()
    {
        while (simulatedBoards.size() < boards.size())
            addBoard();
        open();
    }

    // Ticks like the front end's main timer, every 25 ms.
    void run(
        steady_clock::duration time, const std::function<void()> &everyTick = [] {})
    {
        const auto end = steady_clock::now() + time;
        for (auto tick = steady_clock::now(); steady_clock::now() < end;
             std::this_thread::sleep_until(tick)) {
            // A tick that comes late makes the next one due at once, but those missed in between
            // are dropped and not made up for in a burst.
            tick = std::max(tick + 25ms, steady_clock::now());
            MainPollTester(0);
            everyTick();
        }
    }

    void runUntilComplete(int channelStep)
    {
        // Looks at every channelStep-th channel: 1 takes them all, 8 the first of each board. The
        // second of polling afterwards leaves time to fetch the last records.
        const auto isComplete = [&] {
            for (std::size_t channel = 0; channel < status.size(); channel += channelStep) {
                if (status[channel].RF1 != completeMode)
                    return false;
            }
            return true;
        };
        ASSERT_TRUE(test::pollsUntil(isComplete));
        run(1s);
    }

    // The longest time for which one of `heard` went without a poll meanwhile.
    double longestGapMs(std::span<std::unique_ptr<simulator::SimulatedBoard>> heard,
                        steady_clock::duration time)
    {
        std::chrono::duration<double, std::milli> longest{0};
        const auto takeGaps = [&] {
            for (auto &board : heard)
                longest = std::max<decltype(longest)>(longest, board->with([](simulator::Device &device) {
                    return device.takeLongestPollGap();
                }));
        };
        // Takes the gaps once and throws them away, so that only those from run() count.
        takeGaps();
        longest = {};
        run(time);
        takeGaps();
        return longest.count();
    }

    // The places at which the channel's file differs from what its board has handed out.
    int wrongRecords(int channel)
    {
        const std::vector<int> stored = recordNumbers(channel);
        const int last =
            simulatedBoards[extParams[channel].BrdNr]->status(extParams[channel].BrdPos).Rec_Number;
        int wrong = 0, before = 0;
        // Each number should be one more than the number before, from 1 on. In 1, 2, 4 the 4 adds
        // |4 - 2 - 1| = 1, and in 1, 2, 2 the second 2 adds 1 as well.
        for (const int number : stored)
            wrong += std::abs(number - std::exchange(before, number) - 1);
        // Adds what is missing at the end: 2 if the board is at 6 and the file ends with 4. With
        // an empty file that is everything the board has recorded.
        return wrong + std::abs(last - before);
    }
};

TEST(Polling, OnePoll)
{
    constexpr int polls = 2000;
    Tester tester(8);
    tester.switchOn();
    auto socket = must(platform::UdpSocket::open());
    records::MsgType request;
    link::BuildPollMessage(0, request);
    std::array<char, 1472> reply;
    // The baseline sends the same request over a socket of its own and waits for the reply,
    // without decoding it.
    const auto bare = [&] {
        must(socket.sendTo({*platform::parseAddress(u"192.168.126.100"), 57540}, link::datagramOf(request)));
        must(socket.receive(reply, 1s));
    };

    // In turns, so that both meet the same machine.
    std::vector<double> ratios;
    // Each side gives the median of 2000 exchanges, and the median of the 21 ratios then evens out
    // rounds that were disturbed.
    for (int round = 0; round < 21; ++round)
        ratios.push_back(bench::secondsOf([] { PollTester(0, 0, 7); }, polls)
                         / bench::secondsOf(bare, polls));
    std::ranges::sort(ratios);
    bench::report("a poll with its decoding, in bare UDP exchanges", ratios[ratios.size() / 2], 1.25, "");
    // 21 rounds of 2000 polls have to come to exactly 42,000. A call that polled nothing would
    // make the median too good.
    EXPECT_EQ(tester.commCounters.Counts[1], ratios.size() * polls);
}

TEST(Polling, SixtyFourBoards)
{
    constexpr int seconds = 5, pollsPerSecond = 20, ticksPerSecond = 40;
    Tester tester(512);
    tester.switchOn();
    const double gap =
        bench::longestPollGapMs(*tester.simulatedBoards.back(), [&] { tester.run(seconds * 1s); });
    int fewest = std::numeric_limits<int>::max();
    // The board that was polled least decides, so that one neglected board can't hide behind the
    // average.
    for (const auto &board : tester.simulatedBoards)
        fewest = std::min(fewest, test::heard(*board, pollCommand));
    bench::report("64 boards: polls that the least polled misses of 100", seconds * pollsPerSecond - fewest,
                  2, "");
    bench::report("64 boards: longest gap between two polls", gap, 75, "ms");

    const double pass = bench::secondsOf(
        [] {
            for (qint16 board = 0; board < 64; ++board)
                PollTester(board, 0, 7);
        },
        101);
    // At 20 polls a second and 40 ticks, a tick carries half a pass: 30 ms for a pass count as 15
    // ms.
    bench::report("64 boards at 20 polls a second: polling in a tick of 25 ms",
                  pass * 1000 * pollsPerSecond / ticksPerSecond, 20, "ms");
}

// As real ones do.
TEST(Polling, BoardsThatAnswerAfterThreeMilliseconds)
{
    constexpr int seconds = 5;
    // The largest int as the number of late replies makes the boards slow for the whole test.
    constexpr simulator::Faults slow{.lateReplies = std::numeric_limits<int>::max(), .delay = 3ms};
    for (const int count : {8, 16, 32, 64}) {
        Tester tester(8 * count);
        tester.switchOn();
        for (auto &board : tester.simulatedBoards)
            board->setFaults(slow);
        const auto report = [=](const char *what, double measured, double goal) {
            bench::report(qPrintable(QString("%1 slow boards: %2").arg(count).arg(what)), measured, goal,
                          "ms");
        };
        const double pass = bench::secondsOf([] {
            // Makes each board due again, or a run right after another would find nothing to poll.
            for (auto &board : base::arrays().boardComms)
                board.NextPing = 0;
            PollTester(-1, 0, 7);
        });
        report("a pass over them", pass * 1000, 50);

        const auto fewestPolls = [&] {
            return std::ranges::min(tester.simulatedBoards | std::views::transform([](auto &board) {
                                        return test::heard(*board, pollCommand);
                                    }));
        };
        // The boards count from their start, so the polls of the earlier passes have to be taken
        // off.
        const int before = fewestPolls();
        const double gap = tester.longestGapMs(tester.simulatedBoards, seconds * 1s);
        // 99 polls in 5 s make 50.5 ms and hold, 98 make 51.02 ms and miss.
        report("each is heard every", seconds * 1000.0 / (fewestPolls() - before), 51);
        report("longest gap between two polls", gap, 75);

        // The silent board is left out of the gaps, which are to show what it does to the others.
        tester.simulatedBoards.front()->setFaults({.silent = true});
        report("the same when another falls silent",
               tester.longestGapMs(std::span(tester.simulatedBoards).subspan(1), seconds * 1s), 1000);
    }
}

TEST(Polling, HighSpeedBlocks)
{
    constexpr int boards = 8, positions = 8;
    constexpr quint16 samples = 10'000;
    Tester tester(boards * positions);
    // Sets the boards up before they are simulated, and keeps nothing of the old values but the
    // first channel.
    for (auto &board : tester.boards)
        board = {.brdType = 3, .minorTic = 1000, .FirstChanOnBrd = board.FirstChanOnBrd};
    tester.switchOn();
    for (int board = 0; board < boards; ++board) {
        tester.giveDataFile(board * positions);
        // Row 1 has to exist before its report type can be set.
        base::procRows(board * positions).legacy.resize(2);
        platform::setField(base::procRows(board * positions).legacy[1].Report[0].SType, u"Max Rate");
        Charge{samples, Charge::maxRate}.startOn(*tester.simulatedBoards[board], 0);
    }
    // 10,000 samples at 1 ms take ten seconds.
    tester.run(samples * 1ms);
    // Only the first channel of each board runs, hence the step of eight.
    tester.runUntilComplete(positions);

    int wrong = 0;
    for (int board = 0; board < boards; ++board) {
        wrong += tester.wrongRecords(board * positions);
        // An empty file beside a board without records would count as nothing lost, so the number
        // of records is checked as well.
        EXPECT_GT(tester.recordNumbers(board * positions).size(), samples);
    }
    bench::report("8 channels at 1 ms for 10 s: records lost", wrong, 0, "");
}

TEST(Polling, AMinuteWithFailingBoards)
{
    constexpr int channels = 512, positions = 8;
    Tester tester(channels);
    tester.switchOn();
    for (int channel = 0; channel < channels; ++channel) {
        tester.giveDataFile(channel);
        tester.positions[channel].HdrPtr = 1; // a test, or the engine stops the charge
    }
    for (int channel = 0; channel < channels; ++channel)
        Charge{.ticks = 6000}.startOn(*tester.simulatedBoards[channel / positions], channel % positions);

    const simulator::Faults faults[] = {{.silent = true},
                                        {.lostRequests = 3},
                                        {.lateReplies = 1, .delay = 800ms},
                                        {.lateReplies = 3, .delay = 200ms},
                                        {.bursts = 20},
                                        {.noSecondReplies = true}};
    // Two boards at a time, of which one has the channel whose key ends in 0xFF.
    std::minstd_rand random;
    for (int round = 0; round < 24; ++round) {
        // The second board changes after each round of the six faults: 63 in rounds 0 to 5, 31 in
        // 6 to 11 and so on, so that both meet each fault twice. The generator has its default
        // seed, so each run of the test picks the same boards.
        const std::array failing{int(random() % 64), round / std::ssize(faults) % 2 ? 31 : 63};
        for (const int board : failing)
            tester.simulatedBoards[board]->setFaults(faults[round % std::size(faults)]);
        // 24 rounds of 2.5 s make up the minute. Supervision runs on every tick, as the charges
        // have to go on beside it.
        tester.run(2500ms, UpdateStat);
        // The boards recover before the next two fail, so that just one kind of fault is at work
        // at a time.
        for (const int board : failing)
            tester.simulatedBoards[board]->setFaults({});
    }
    // Here all the channels run, so each one is waited for.
    tester.runUntilComplete(1);

    int wrong = 0;
    for (int channel = 0; channel < channels; ++channel) {
        wrong += tester.wrongRecords(channel);
        // Catches a charge that was cut short: its file could agree with its board, and
        // wrongRecords() would find nothing.
        EXPECT_EQ(tester.status[channel].Rec_Number, 602) << channel;
    }
    bench::report("512 channels, a minute of failing boards: points lost, doubled or out of order", wrong, 0,
                  "");
}

} // namespace
