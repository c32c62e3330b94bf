/*
 * Polls two simulated boards whose requests are under way at the same time, and checks what
 * becomes of a reply that has to wait while the other board's reading is dealt with. The fixture
 * notes how many polls the second board has heard before each pass. The engine's callback for a
 * reading compares that number within the pass and so finds the moment to interfere. As the timing
 * isn't fixed, the tests repeat passes until the moment has come. The last test does without the
 * fixture and plays the boards itself on an Ethernet port.
 */
#include "engine/base/stores/debugsettings.h"
#include "engine/link/commands/commands.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/tests/linkbench.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/requests.h"
#include "platform/time/clock.h"
#include "records/channel.h"
#include "records/position.h"

#include <atomic>

using namespace engine;
using namespace engine::link;
using namespace test;
using namespace std::chrono_literals;

namespace {

// Two boards that are asked together. While a reading of the first one's is dealt with, `meanwhile` is called
// if the second one has answered before its turn.
struct AskedTogether : testing::Test {
    AskedTogether()
    {
        // The lambda given to the engine captures nothing and reaches the fixture through this
        // pointer, so it has to be set before the first poll.
        current = this;
        for (std::size_t board = 0; board < bench.boards.size(); ++board)
            bench.addBoard(Bench::Transport::Udp, 10);
        bench.open();
        SetInsertQuickViewDataCallBack([](qint32 channel) { current->read(channel); });
    }

    void start(const Charge &charge)
    {
        for (int channel = 0; channel < 16; ++channel) {
            bench.giveDataFile(channel);
            bench.positions[channel].HdrPtr = 1; // a test, or the engine stops the charge
            // Channel 11, for instance, is channel 3 of the second board.
            charge.startOn(*bench.simulatedBoards[channel / 8], channel % 8);
        }
    }

    void pass()
    {
        // Has to be taken right before the polling: read() takes a higher number to mean that the
        // second board was asked in this same pass.
        pollsBefore = pollsOfSecond();
        PollTester(-1, 0, 7);
    }

    int pollsOfSecond() { return heard(*bench.simulatedBoards[1], 255); }

    void read(int channel)
    {
        if (channel >= 8)
            onReadingOfSecond(channel);
        else if (pollsOfSecond() > pollsBefore)
            meanwhile();
    }

    static inline AskedTogether *current = nullptr;
    LinkBench bench{{.channels = 16}};
    int pollsBefore = 0;
    std::function<void()> meanwhile = [] {};
    std::function<void(int)> onReadingOfSecond = [](int) {};
};

TEST_F(AskedTogether, AStatusFromBeforeAStopIsNotTakenForALaterOne)
{
    start({.ticksPerReport = 60000});
    ASSERT_TRUE(fetchDataPoints(8)); // which may be older
    bool haveStopped = false;
    int runningReadings = 0;
    meanwhile = [&] {
        // The flag is set behind the loop, so the first call stops all eight channels and a later
        // one none.
        for (int channel = 8; channel < 16 && !haveStopped; ++channel)
            ChStopDLL(channel, 0, 0);
        haveStopped = true;
    };
    onReadingOfSecond = [&](int channel) {
        // Adds 1 if the stop is over and the status still shows a running mode, as the one that
        // was waiting during the stop would.
        runningReadings += haveStopped && runs(modeOf(bench.status[channel]));
    };
    ASSERT_TRUE(eventually([&] {
        pass();
        return haveStopped;
    }));
    EXPECT_EQ(runningReadings, 0);
}

// Its board tells of its channels in turn: always the same ones could go unheard.
TEST_F(AskedTogether, AStatusThatHadToWaitForLongIsDealtWith)
{
    int waits = 0, readings = 0;
    meanwhile = [&] {
        // Lets the waiting reply grow old before its turn comes.
        platform::sleepMs(60);
        ++waits;
    };
    onReadingOfSecond = [&](int) { ++readings; };
    ASSERT_TRUE(eventually([&] {
        pass();
        return waits > 0;
    }));
    // A reply dropped for its age would leave the readings one short of the polls.
    EXPECT_EQ(readings, pollsOfSecond());
}

TEST_F(AskedTogether, DataPointsOutliveACommandAndStayInOrder)
{
    start({.ticks = 2000});
    int commands = 0;
    // Goes to the second board while its reply with data points is still waiting.
    meanwhile = [&] { commands += wasAnswered(SendBoardMessage(channelRequest(8, ChannelCommand::Relay))); };
    const auto isOver = [](const records::VBchInfoType &status) {
        return modeOf(status) == Mode::EndOfProcedure;
    };
    ASSERT_TRUE(eventually([&] {
        pass();
        return std::ranges::all_of(bench.status, isOver);
    }));
    // Without a command in between, the comparison below would prove nothing.
    EXPECT_GT(commands, 0);
    for (int channel = 0; channel < 16; ++channel) {
        const int last = bench.simulatedBoards[channel / 8]->status(channel % 8).Rec_Number;
        // The board's own last number says how far the list must go. Comparing the whole list
        // finds a lost, a doubled and a misplaced record alike.
        EXPECT_EQ(bench.recordNumbers(channel), upTo(last)) << channel;
    }
}

// By that a bad cable is found.
TEST_F(AskedTogether, ALostRequestIsReportedWithItsRepetition)
{
    base::debugSettings().LogReTx = true;
    // The request to be lost has to be one of two sent together, so the fault waits until the
    // transport allows that for both boards.
    ASSERT_TRUE(eventually([&] {
        pass();
        return transport().canBeAskedTogether({0}) && transport().canBeAskedTogether({1});
    }));
    bench.simulatedBoards[1]->setFaults({.lostRequests = 1});
    ASSERT_TRUE(eventually([&] {
        pass();
        return bench.countEvents(1, 492) > 0;
    }));
    const Bench::Event event = bench.events().back();
    EXPECT_EQ(std::pair(event.p2, event.p3), std::pair(1, int(Outcome::Status)));
}

// Or their network interfaces would be overrun.
TEST(AskedTogetherByEthernet, RestBehindTheirSecondReplies)
{
    using std::chrono::steady_clock;
    constexpr auto rest = 8ms;
    LinkBench bench{{.channels = 16}};
    bench.settings.MinTxTime_us = std::chrono::microseconds(rest).count();
    bench.settings.MaxPingRate = 0; // all are always due
    bench.open();

    std::atomic<bool> areAskedTogether = false; // a busy machine's are asked alone for a while
    std::atomic<int> rests = 0;                 // in a row that were long enough
    // Declared behind the two atomics, so it is stopped and joined before they are destroyed.
    const std::jthread boards([&](const std::stop_token &stop) {
        auto port = must(platform::EthernetPort::open("boards0"));
        std::map<int, steady_clock::time_point> lastReplies;
        while (!stop.stop_requested()) {
            const QByteArrayView request = must(port.receive(5ms));
            if (request.isEmpty())
                continue;
            const int board = request[4] - '0';
            // One rest that is too short sets the count back to 0.
            if (areAskedTogether)
                rests = steady_clock::now() - lastReplies[board] >= rest ? rests + 1 : 0;
            must(port.send(replyFrame(board, 1, Block{.key = 8 * board}.bytes())));
            // 2 ms between the replies: an engine that counted its 8 ms from the first one would
            // be back 6 ms after the second, and be found out.
            std::this_thread::sleep_for(rest / 4);
            // Noted before the sending. The engine can count from the arrival at the earliest, so
            // a correct rest can't be measured as too short.
            lastReplies[board] = steady_clock::now();
            must(port.send(replyFrame(board, 1, Block{.key = 8 * board, .RF1 = 0xC0}.bytes())));
        }
    });
    EXPECT_TRUE(eventually([&] {
        areAskedTogether = transport().canBeAskedTogether({0}) && transport().canBeAskedTogether({1});
        PollTester(-1, 0, 50);
        return rests >= 10;
    }));
}

} // namespace
