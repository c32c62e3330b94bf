#include "engine/base/events/sysevents.h"
#include "engine/base/neighbours/dialogs.h"
#include "engine/base/neighbours/exec.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/link/commands/memory.h"
#include "engine/link/commands/pendingstops.h"
#include "engine/link/polling/polling.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/supervision/channelstate.h"
#include "engine/link/tests/linkbench.h"
#include "engine/link/wire/requests.h"
#include "platform/time/clock.h"
#include "records/channel.h"
#include "records/channelstate.h"
#include "records/devices/chambermode.h"
#include "records/position.h"

#include <QElapsedTimer>

using namespace engine;
using namespace engine::link;
using namespace test;
using namespace std::chrono_literals;
using records::ChannelState;

namespace {

constexpr quint16 patience = 20'000; // ms, for a reply that is sure to come

struct SimulatedLink : testing::TestWithParam<Bench::Transport> {
    SimulatedLink() { bench.open(); }

    Outcome poll(quint16 timeOutMs = patience)
    {
        MsgType request;
        BuildPollMessage(0, request);
        return SendBoardMessage(request, {.TimeOutMS = timeOutMs, .AllowBrdIgnore = true});
    }

    // Each poll brings one data point.
    void pollTwice()
    {
        MsgType request;
        BuildPollMessage(0, request);
        for (int count = 0; count < 2; ++count)
            EXPECT_EQ(CheckMsg(&request, &patience, 0), 1);
    }

    // A charge with a report every 10 ticks.
    void startCharge(int channel, quint16 ticks)
    {
        bench.giveDataFile(channel);
        const Charge charge{ticks};
        must(SendChannelDataSegments(channel, charge.steps(), Charge::stepsAddress));
        must(SendChannelDataSegments(channel, charge.conditions(), Charge::conditionsAddress));
        ChStartDLL(channel);
    }

    bool runsUntil(const std::function<bool()> &condition)
    {
        return eventually(
            [&] {
                MainPollTester(0);
                UpdateStat();
                return condition();
            },
            60s);
    }

    bool reaches(int channel, ChannelState state)
    {
        return runsUntil([&] { return bench.positions[channel].Stat == state; });
    }

    QByteArray readBack(int channel, quint16 address, quint16 count)
    {
        MsgType request = channelRequest(channel, ChannelCommand::ReadSegment);
        putBytes(request, 17, words({address, count, quint16(16384 + 2048 * channel)}));
        for (int index = 0; index < 7; ++index)
            put<char>(request, 23 + index, char(~platform::bytesOf(request)[16 + index]));
        // A segment that was repeated has left an acknowledgement behind.
        EXPECT_TRUE(eventually(
            [&] { return SendBoardMessage(request, {.TimeOutMS = patience}) == Outcome::Information; }));
        return transport().lastReply().toByteArray().mid(12, count);
    }

    LinkBench bench;
    simulator::SimulatedBoard &board = bench.addBoard(GetParam());
};

INSTANTIATE_TEST_SUITE_P(Over, SimulatedLink,
                         testing::Values(Bench::Transport::Udp, Bench::Transport::Ethernet),
                         [](const auto &each) { return each.index == 0 ? "Udp" : "Ethernet"; });

TEST_P(SimulatedLink, RecordsEveryPointOfATestAndSeesItComplete)
{
    startCharge(2, 100);
    startCharge(5, 60000);
    ASSERT_TRUE(reaches(5, ChannelState::Active));
    ASSERT_TRUE(reaches(2, ChannelState::Completed));
    UpdateStat();

    EXPECT_EQ(bench.recordNumbers(2), upTo(12));
    EXPECT_EQ(bench.storedRecords(2).last()[1], 31);
    EXPECT_EQ(bench.countEvents(7, 4), 1);
    EXPECT_EQ(bench.countEvents(0, 102), 0);
    EXPECT_EQ(bench.stat(0), 0);
    EXPECT_THAT(bench.redrawnChannels, testing::Contains(2));
}

TEST_P(SimulatedLink, StopsResumesAndTerminatesAChannel)
{
    startCharge(1, 60000);
    ASSERT_TRUE(reaches(1, ChannelState::Active));
    ChStopDLL(1, -1, 0);
    ASSERT_TRUE(reaches(1, ChannelState::Suspended));
    ChStartDLL(1);
    ASSERT_TRUE(reaches(1, ChannelState::Active));
    SafetyChStopDLL(1, 256);
    ASSERT_TRUE(reaches(1, ChannelState::Problem));
    UpdateStat();
    EXPECT_EQ(bench.countEvents(1, 138), 1);
    EXPECT_EQ(bench.countEvents(1, 253 + 195), 1);

    ChTerminateDLL(1, -1, 0);
    EXPECT_EQ(bench.stat(1), 0);
    EXPECT_TRUE(runsUntil([&] { return bench.status[1].RF1 == 0 && bench.stat(1) == 0; }));
}

TEST_P(SimulatedLink, StopsAChannelWhoseFileIsTooLargeAndWarnsBefore)
{
    bench.settings.MaxFileSize = 12 * 264;
    startCharge(0, 60000);
    ASSERT_TRUE(reaches(0, ChannelState::Problem));
    const auto events = bench.events();
    const auto stop = std::ranges::find(events, 138, &Bench::Event::code);
    EXPECT_TRUE(stop != events.end() && stop->p1 == 0x800);
    EXPECT_EQ(std::count_if(events.begin(), stop, [](const auto &e) { return e.code == 573; }), 1);
    EXPECT_EQ(bench.recordNumbers(0), upTo(board.status(0).Rec_Number));
}

TEST_P(SimulatedLink, WritesMemoryInSegmentsAndReadsItBack)
{
    QByteArray data;
    for (quint16 number = 1; data.size() < 2500; ++number)
        data.append(platform::bytesOf(number));
    must(SendChannelDataSegments(3, data, 3072));
    EXPECT_EQ(readBack(3, 3072 + 800, 500), data.mid(800, 500));
    EXPECT_EQ(board.memory(3, 3072, 2501), data + '\0');

    // The padding of a short frame must not reach the bytes behind the block, nor behind its last segment.
    for (const QByteArray &block : {QByteArray("new"), QByteArray(1003, 'x')}) {
        must(SendChannelDataSegments(3, block, 3072));
        EXPECT_TRUE(eventually([&] {
            return board.memory(3, 3072, 1060) == block + data.sliced(block.size(), 1060 - block.size());
        }));
    }
}

TEST_P(SimulatedLink, ShowsALostOrCorruptedBlockOnlyWhenItIsReadBack)
{
    for (const simulator::Faults &faults : {simulator::Faults{.corruptedBlocks = 9}, {.lostBlocks = 9}}) {
        board.setFaults(faults);
        must(SendChannelDataSegments(0, "procedure", 1024));
        EXPECT_NE(readBack(0, 1024, 9), "procedure");
    }
    board.setFaults({.silent = true});
    EXPECT_TRUE(eventually([] { return !SendChannelDataSegments(0, QByteArray(2500, 1), 1024); }));
}

TEST_P(SimulatedLink, RepeatsARequestUntilItsOwnBoardAnswers)
{
    base::debugSettings().LogReTx = true;
    const auto eventsBefore = bench.events().size();
    base::SysEventCounter() = 0;
    board.setFaults({.lostRequests = 1, .lostReplies = 1, .foreignReplies = 1});
    EXPECT_EQ(poll(1000), Outcome::Status);
    EXPECT_EQ(heard(board, pollCommand), 3);
    EXPECT_EQ(BoardLinkState(0), 10);
    EXPECT_EQ(GetBoardLinkStates()[0], 2);
    EXPECT_EQ(GetBoardLinkStates()[1], 255);
    const Bench::Event event = bench.events().back();
    EXPECT_EQ(std::tuple(event.code, event.p1, event.p2, event.p3, event.channel),
              std::tuple(492, 31, 3, 0, 7));
    EXPECT_LT(base::SysEventCounter(), bench.events().size() - eventsBefore)
        << "it is no fault of the tester";
}

TEST_P(SimulatedLink, GivesUpASilentBoardAndTakesItBack)
{
    startCharge(4, 60000);
    ASSERT_TRUE(reaches(4, ChannelState::Active));
    bench.positions[6].Stat = ChannelState::PowerFail;
    board.setFaults({.silent = true});
    ASSERT_TRUE(reaches(4, ChannelState::NoController));
    EXPECT_THAT(bench.statusTexts, testing::Contains("Time out board#: 1; Timeout count: 6"));
    EXPECT_EQ(BoardStatusFailed(0), 1);
    EXPECT_EQ(poll(), Outcome::BoardDown);

    board.setFaults({});
    ASSERT_TRUE(reaches(4, ChannelState::Active));
    EXPECT_EQ(BoardStatusFailed(0), 0);
    EXPECT_EQ(std::tuple(bench.stat(0), bench.stat(6)), std::tuple(0, 9));
    EXPECT_EQ(std::tuple(bench.countEvents(1, 31), bench.countEvents(1, 32)), std::tuple(1, 1));
    const std::vector<int> numbers = bench.recordNumbers(4);
    EXPECT_EQ(numbers, upTo(int(numbers.size())));
}

TEST_P(SimulatedLink, LosesNoPointThatComesLateOrInABurst)
{
    startCharge(0, 200);
    ASSERT_TRUE(eventually([&] { return board.status(0).RF1 == 31; }));
    board.setFaults({.lateReplies = 2, .delay = 200ms, .bursts = 6});
    EXPECT_TRUE(runsUntil([&] { return bench.recordNumbers(0).size() >= 22; }));
    EXPECT_EQ(bench.recordNumbers(0), upTo(22));
}

TEST_P(SimulatedLink, RecordsADataPointWhoeverPolledForIt)
{
    startCharge(0, 50);
    ASSERT_TRUE(eventually([&] { return board.status(0).RF1 == 31; }));
    pollTwice();
    ASSERT_TRUE(reaches(0, ChannelState::Completed));
    EXPECT_EQ(bench.recordNumbers(0), upTo(7));
}

TEST_P(SimulatedLink, RecordsWhatItWasSentBeforeItCloses)
{
    startCharge(0, 50);
    ASSERT_TRUE(eventually([&] { return board.status(0).RF1 == 31; }));
    pollTwice();
    CloseLAN();
    EXPECT_GE(bench.recordNumbers(0).size(), 2);
}

TEST_P(SimulatedLink, RecordsWhatIsUnderWayWhenItCloses)
{
    startCharge(0, 50);
    ASSERT_TRUE(eventually([&] { return board.status(0).RF1 == 31; }));
    base::debugSettings().ReTxCountSysTyp0 = 0;
    board.setFaults({.lateReplies = 1, .delay = 400ms});
    PollTester(0, 0, 0);
    ASSERT_TRUE(bench.recordNumbers(0).empty());
    CloseLAN();
    EXPECT_FALSE(bench.recordNumbers(0).empty());
}

TEST_P(SimulatedLink, RepeatsAStopUntilTheChannelHasStopped)
{
    struct Case {
        void (*stop)(int channel);
        int mode;
    };
    const Case cases[] = {{[](int channel) { ChStopDLL(channel, -1, 0); }, 30},
                          {[](int channel) { SafetyChStopDLL(channel, 1); }, 29},
                          {[](int channel) { ChTerminateDLL(channel, 0, 0); }, 0}};
    constexpr int restarted = 3;
    static int suspendEvents;
    suspendEvents = 0;
    neighbours::exec().TestSuspendEvent = [](int, int, qint64, int) { ++suspendEvents; };
    for (int channel = 0; channel <= restarted; ++channel) {
        startCharge(channel, 60000);
        ASSERT_TRUE(reaches(channel, ChannelState::Active));
    }

    board.setFaults({.silent = true});
    for (int channel = 0; channel < restarted; ++channel)
        cases[channel].stop(channel);
    ChStopDLL(restarted, 0, 0);
    board.setFaults({});
    ChStartDLL(restarted);

    ASSERT_TRUE(runsUntil([] { return !isStopPending(0) && !isStopPending(1) && !isStopPending(2); }));
    for (int channel = 0; channel < restarted; ++channel)
        EXPECT_EQ(board.status(channel).RF1, cases[channel].mode);
    EXPECT_EQ(board.status(restarted).RF1, 1);
    EXPECT_EQ(std::tuple(suspendEvents, bench.countEvents(1, 138)), std::tuple(2, 1));
}

TEST_P(SimulatedLink, RepeatsAStopThatIsOrderedAgainAndAgain)
{
    base::debugSettings().ReTxCountSysTyp0 = 0;
    board.setFaults({.lostReplies = 1});
    ChStopDLL(0, 0, 0);
    ASSERT_FALSE(hasAnsweredStop(0));
    EXPECT_TRUE(runsUntil([] {
        ChStopDLL(0, 0, 0);
        return hasAnsweredStop(0);
    }));
}

// They would pass for the answers to what follows.
TEST_P(SimulatedLink, LetsTheAnswersToBareStopsPass)
{
    constexpr qint64 longestGapMs = 20;
    Outcome outcome;
    QElapsedTimer time;
    do { // again where the machine was held up, so that the answers missed their time
        board.setFaults({});
        ASSERT_TRUE(eventually([this] { return poll() == Outcome::Status; }));
        board.setFaults({.lateReplies = std::numeric_limits<int>::max(), .delay = 3ms});
        time.start();
        for (const int channel : {0, 1, 2}) {
            cancelPendingStop(channel);
            sendBareStop(channel);
        }
        outcome = poll();
    } while (outcome != Outcome::Status && time.hasExpired(longestGapMs));
    EXPECT_EQ(outcome, Outcome::Status);
}

TEST_P(SimulatedLink, AStopMayEndBeforeItsMessageIsDealtWith)
{
    startCharge(0, 60000);
    ASSERT_TRUE(reaches(0, ChannelState::Active));
    neighbours::dialogs().AddCommStatsMessage = [](const records::MsgType &, bool, quint16) {
        if (!isPolling())
            pollsUntil([] { return !isStopPending(0); });
    };
    ChStopDLL(0, 0, 0);
    EXPECT_FALSE(isStopPending(0));
}

TEST_P(SimulatedLink, AStatusFromBeforeAStartDoesNotEndAStopWhoseMessageIsUnderWay)
{
    neighbours::dialogs().AddCommStatsMessage = [](const records::MsgType &, bool, quint16) {
        checkPendingStop(0, {}, Outcome::Status);
    };
    // On a busy machine the message may take so long that the status counts.
    EXPECT_TRUE(eventually([] {
        ChStopDLL(0, 0, 0);
        return isStopPending(0);
    }));
}

TEST_P(SimulatedLink, RepeatsAStopInTheMiddleOfLongSteps)
{
    static bool stopsMeanwhile;
    stopsMeanwhile = false;
    startCharge(0, 60000);
    ASSERT_TRUE(reaches(0, ChannelState::Active));
    board.setFaults({.silent = true});
    ChStopDLL(0, 0, 0);
    board.setFaults({});
    neighbours::exec().ExecuteAll = [] {
        stopsMeanwhile = stopsMeanwhile || eventually([] {
                             restBoard(1, 0.01);
                             waitForTurn(1, Request::Command);
                             return !isStopPending(0);
                         });
    };
    PollTester(-1, 0, 1);
    EXPECT_TRUE(stopsMeanwhile);
}

TEST_P(SimulatedLink, ALoadConcludesNoStopThatSomebodyWishedMeanwhile)
{
    for (const qint32 isWished : {0, -1}) {
        ChStopDLL(0, isWished, 0);
        concludePendingStop(0);
        EXPECT_EQ(isStopPending(0), isWished != 0);
    }
}

TEST_P(SimulatedLink, RepeatsAStopThatALateStatusSeemedToAnswer)
{
    bench.positions[0].HdrPtr = 1; // it has a test
    Charge{.ticksPerReport = 60000}.startOn(board, 0);
    ASSERT_TRUE(reaches(0, ChannelState::Active));
    const int polls = heard(board, pollCommand);
    board.setFaults({.lateReplies = 1, .delay = 200ms});
    poll(0);
    ASSERT_TRUE(eventually([&] { return heard(board, pollCommand) > polls; }));
    board.setFaults({.lostRequests = 1});

    ChStopDLL(0, 0, 0);
    EXPECT_TRUE(reaches(0, ChannelState::Suspended));
}

TEST_P(SimulatedLink, DoesNotTakeAShortReplyForAStatus)
{
    bench.status[0].Rec_Number = 77;
    board.setFaults({.shortReplies = 2});
    PollTester(0, 0, 7);
    PollTester(0, 0, 7);
    EXPECT_EQ(+bench.status[0].Rec_Number, 77);
    EXPECT_EQ(bench.countEvents(0, 102), 1);
    EXPECT_TRUE(runsUntil([&] { return bench.status[0].Rec_Number == 0; }));
}

TEST(SystemTypes, AllRunAndStopTheirLastChannel)
{
    struct Case {
        int systemType, channels, stopCommand;
        double speed = 1; // two ticks take 20 ms, or a busy machine falls behind with the points
    };
    constexpr int startPlace = 470, stopPlace = 480; // which report an answer that a busy machine delays
    for (const Case &c : {Case{0, 16, 39},
                          {1, 260, 32, 30},
                          {2, 260, 32, 30},
                          {3, 40, 32, 3},
                          {4, 16, 39},
                          {5, 16, 39},
                          {6, 16, 39},
                          {7, 16, 39}}) {
        SCOPED_TRACE(c.systemType);
        LinkBench bench({c.systemType, c.channels});
        bench.settings.MaxPingRate = 0;
        bench.addBoard(Bench::Transport::Ethernet);
        simulator::SimulatedBoard &board = bench.addBoard(Bench::Transport::Ethernet, c.speed);
        bench.open();
        const int channel = c.channels - 1;
        bench.giveDataFile(channel);

        const Charge charge{.ticksPerReport = 2};
        const bool holdsOneStep = c.systemType == 1 || c.systemType == 2;
        const quint16 stepsAddress = holdsOneStep ? Charge::singleStepAddress : Charge::stepsAddress;
        ASSERT_TRUE(eventually([&] {
            return SendChannelDataSegments(channel, charge.steps(), stepsAddress)
                   && SendChannelDataSegments(channel, charge.conditions(), Charge::conditionsAddress);
        }));
        ChStartDLL(channel);
        ASSERT_TRUE(pollsUntil([&] { return bench.status[channel].Rec_Number > 3; }));
        ChStopDLL(channel, 0, 0);
        ASSERT_TRUE(pollsUntil([&] { return !isStopPending(channel); }));

        EXPECT_EQ(bench.recordNumbers(channel),
                  upTo(board.status(bench.extParams[channel].BrdPos).Rec_Number));
        EXPECT_EQ(lastRequest(board, c.stopCommand)[35], c.systemType == 6);
        for (const auto &event : bench.events()) {
            if (std::pair(event.type, event.code) == std::pair(0, 102)) {
                EXPECT_TRUE(event.p1 == startPlace || event.p1 == stopPlace) << event.p1;
            }
        }
    }
}

// A pass over all of them takes longer than what is done between two.
struct ManyBoards : testing::Test {
    static constexpr int boards = 16;
    LinkBench bench{{.channels = 8 * boards}};

    ManyBoards()
    {
        bench.settings.MaxPingRate = 0; // all are always due
        for (int board = 0; board < boards; ++board)
            bench.addBoard();
        answerAfter(1ms);
        bench.open();
    }

    void answerAfter(std::chrono::milliseconds delay)
    {
        for (const auto &board : bench.simulatedBoards)
            board->setFaults({.lateReplies = 10'000, .delay = delay});
    }

    int polls()
    {
        int count = 0;
        for (const auto &board : bench.simulatedBoards)
            count += heard(*board, pollCommand);
        return count;
    }
};

TEST_F(ManyBoards, AreNotAllPolledForEachAnswerOfOne)
{
    int answers = 0;
    EXPECT_TRUE(pollUntil(0, 4, [&](Mode) { return ++answers == 64; }));
    EXPECT_LT(polls(), boards * answers / 2);
}

// As when the program has been started anew.
TEST_F(ManyBoards, AreHeardWhileOneHasMuchInStore)
{
    simulator::SimulatedBoard &full = *bench.simulatedBoards.front();
    bench.giveDataFile(0);
    Charge{.ticksPerReport = 1}.startOn(full, 0);
    ASSERT_TRUE(eventually([&] { return full.status(0).Rec_Number > 200; }));
    answerAfter(10ms);
    const int before = heard(full, pollCommand);
    PollTester(-1, 0, 4);
    EXPECT_LT(heard(full, pollCommand) - before, 20) << "of the points, in one pass";
}

// What it tells before is older than the stop.
TEST_F(ManyBoards, HearAStopOnceAlsoIfOneHasMuchInStore)
{
    simulator::SimulatedBoard &full = *bench.simulatedBoards.front();
    bench.giveDataFile(0);
    Charge{.ticksPerReport = 1}.startOn(full, 0);
    full.with([](simulator::Board &inside) {
        // For over a second here. Where they take ten, the board counts as one that records faster than it is
        // asked.
        for (int ticks = 0; ticks < 600; ++ticks)
            inside.tick();
    });
    answerAfter(2ms);
    const quint8 stop = 32;
    ChStopDLL(0, records::wordTrue, 0);
    EXPECT_TRUE(pollsUntil([] { return !isStopPending(0); }));
    EXPECT_EQ(heard(full, stop), 1);
    EXPECT_EQ(bench.recordNumbers(0), upTo(full.status(0).Rec_Number));
}

TEST_F(ManyBoards, AreNotAllPolledBehindEachStep)
{
    constexpr int steps = 40;
    neighbours::exec().ExecuteAll = [] {
        for (int step = 0; step < steps; ++step) {
            platform::sleepMs(12);
            pollDuringLongSteps();
        }
    };
    answerAfter(40ms);
    PollTester(0, 0, 4);
    EXPECT_LT(polls(), boards * steps / 2);
}

TEST_F(ManyBoards, AreNotAllPolledInEachShortRest)
{
    constexpr int rests = 50;
    answerAfter(10ms);
    for (int rest = 0; rest < rests; ++rest)
        WaitPolling(0.004);
    EXPECT_LT(polls(), boards * rests / 2);
}

TEST_F(ManyBoards, AreNotAllPolledInEachTickThatComesAmidLongWork)
{
    constexpr int ticks = 25, amidCommand = 5;
    SetDoEventsCallBack([] {
        MainPollTester(0);
        platform::sleepMs(4);
    });
    for (int tick = 0; tick < ticks; ++tick) {
        WaitWithDoEvents(0.004);
        MainPollTester(amidCommand);
    }
    SetDoEventsCallBack([] {});
    const int before = polls();
    EXPECT_LT(before, boards * ticks);
    EXPECT_TRUE(eventually([&] {
        MainPollTester(amidCommand);
        return polls() > before;
    }));
}

TEST_F(ManyBoards, DoNotWaitAsLongAgainBehindAPassThatWasHeldUp)
{
    bench.settings.Environmental_Chamber = records::AnalogChambers;
    SetHandleType18CallBack([](qint32) { platform::sleepMs(1500); });
    PollTester(-1, 0, 4);
    SetHandleType18CallBack([](qint32) {});
    const int before = polls();
    WaitPolling(1);
    EXPECT_GT(polls(), before);
}

} // namespace
