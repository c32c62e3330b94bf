#include "engine/start/waveform/transfer.h"

#include "engine/api/link.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/neighbours/exec.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/library/linkedengine.h"
#include "engine/link/polling/markers.h"
#include "engine/link/wire/frame.h"
#include "engine/start/board/verification.h"
#include "engine/start/waveform/counters.h"
#include "engine/start/waveform/livelimits.h"
#include "engine/start/waveform/markers.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"
#include "records/channelstate.h"
#include "records/position.h"
#include "records/positionflags.h"
#include "testing/bench/waveform.h"

namespace engine::start {
namespace {

using namespace test;
using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;

// The parameter is the number of channels on the board; one with a single channel is of the first generation.
class WaveformTransfer : public testing::TestWithParam<int>
{
protected:
    WaveformTransfer() : bench(linkedApi(), {.channels = 16})
    {
        bench.boards[0].activeChan = quint8(GetParam() - 1);
        bench.boards[0].minorTic = quint16(10000 / GetParam());
        board = &bench.addBoard();
        bench.addBoard();
        InitLAN(Bench::adapter, Bench::sysPath.toLatin1());
        bench.initialize();
        base::debugSettings().LogAllEvents = true;
        putWaveform("Drive", staircase(200));
    }

    ~WaveformTransfer() override { CloseLAN(); }

    bool isSecondGeneration() const { return GetParam() > 1; }

    bool send(quint32 number)
    {
        block = compileChannelBlock(0, "Drive", 0, {.number = number, .offset = block.nextOffset});
        return sendBlock(0, block);
    }

    // The next block is due at once.
    void play()
    {
        records::VBPositionData &position = bench.positions[0];
        platform::setField(position.ProcName, u"Drive");
        position.Flags = records::waveformRunsFlag;
        position.Stat = records::ChannelState::Active;
        board->with([](simulator::Board &inside) { inside.channel(0).start(); });
        for (base::TBoardComms &each : base::arrays().boardComms)
            each.NextPingIncr = 0;
    }

    int gotoOf(int position) const
    {
        return quint8(board->memory(0, 3072 + 160 * (position - 1) + 10, 1).at(0));
    }

    void expectOnBoard() const
    {
        const int first = block.number % 2 ? 0 : 60;
        for (int level = 0; level < 60; ++level) {
            ASSERT_EQ(board->memory(0, 1024 + 16 * (first + level), 16),
                      platform::bytesOf(block.levels[level].step).toByteArray());
            ASSERT_EQ(board->memory(0, 3072 + 160 * (first + level), 16),
                      platform::bytesOf(block.records[level]).first(16).toByteArray());
        }
    }

    std::vector<int> events() const
    {
        std::vector<int> codes;
        for (const Bench::Event &event : bench.events()) {
            if (event.type != 0) // as those have that only tell of a busy machine
                codes.push_back(event.code);
        }
        return codes;
    }

    Bench bench;
    simulator::SimulatedBoard *board;
    WaveformBlock block;
};

TEST_P(WaveformTransfer, RepeatsWhatABoardDropsOrCorrupts)
{
    ASSERT_TRUE(send(1));
    expectOnBoard();
    EXPECT_THAT(events(), testing::Not(Contains(555)));

    base::debugSettings().DumpDLCheck = true;
    base::SysEventCounter() = 0;
    board->setFaults({.corruptedBlocks = 1});
    ASSERT_TRUE(send(2));
    expectOnBoard();
    EXPECT_THAT(events(), IsSupersetOf({156, 555, 554}));
    const std::vector<Bench::Event> all = bench.events();
    EXPECT_LE(base::SysEventCounter(), std::ranges::count(all, 0, &Bench::Event::type));
    EXPECT_THAT(platform::findFiles(Bench::sysPath + "\\Dump", "?L ALG 156_60_0_*.001"), testing::SizeIs(2));

    board->setFaults({.lostBlocks = 1000});
    base::SysEventCounter() = 0;
    EXPECT_FALSE(send(3));
    EXPECT_EQ(events().back(), 551);
    EXPECT_GT(base::SysEventCounter(), 0);
}

TEST_P(WaveformTransfer, LeavesABlockDueThatNobodyAnswers)
{
    ASSERT_TRUE(send(1));
    base::debugSettings().ReTxCountSysTyp0 = 0;
    board->setFaults({.silent = true});
    EXPECT_FALSE(send(2));
    EXPECT_EQ(waveFormData(0).BlockNum, 1u);
}

// The waiting board had nearly the same before, but for the counters' zero point.
TEST_P(WaveformTransfer, RepeatsAStartingPointThatWasLost)
{
    records::chInfoType point = board->status(0);
    setCounters(point, withZeroPoint(countersOf(point)));
    board->setFaults({.lostBlocks = 1});
    ASSERT_TRUE(downloadStatusPoint(0, point).finish());
    EXPECT_TRUE(hasZeroPoint(countersOf(board->status(0))));
}

TEST_P(WaveformTransfer, KeepsTheOtherBoardsPolled)
{
    ASSERT_TRUE(send(1));
    play();
    // So that a block takes half a second.
    board->setFaults({.lateReplies = 1000, .delay = std::chrono::milliseconds(12)});

    const auto pollsOfOther = [&] {
        return bench.simulatedBoards[1]->with(
            [](simulator::Board &other) { return other.heard(link::pollCommand); });
    };
    int before = 0;
    ASSERT_TRUE(eventually([&] {
        before = pollsOfOther();
        PollTester(-1, 0, 7);
        return waveFormData(0).BlockNum == 2;
    }));
    EXPECT_GT(pollsOfOther() - before, 2); // a pass alone polls it once
}

// A block that is due waits while another channel's is under way, also until the steps run.
TEST_P(WaveformTransfer, KeepsLevelsThatArriveWhileALimitIsSent)
{
    ASSERT_TRUE(send(1));
    waveFormData(0).CANandTvkNetWFLimit = {.TvkNetInUse = true, .IChg = 0, .IChgVal = 5};
    play();
    bench.positions[0].Flags = 0; // no block until then
    neighbours::exec().ExecuteAll = [] {
        if (base::shared().status[0].RF1 == 0) // not heard yet
            return;
        neighbours::exec().ExecuteAll = [] {};
        base::shared().positions[0].Flags = records::waveformRunsFlag;
        link::noteWaveformSteps(0, base::shared().status[0]);
        EXPECT_TRUE(SendStepSafetyLimits(0));
    };
    ASSERT_TRUE(eventually([] {
        PollTester(-1, 0, 7);
        return waveFormData(0).BlockNum == 2;
    }));
    block = compileChannelBlock(0, "Drive", 0, {.number = 2, .offset = block.nextOffset});
    expectOnBoard();
}

TEST_P(WaveformTransfer, NoticesEndRecordsOfAnEarlierBlock)
{
    ASSERT_TRUE(send(1));
    // The same steps again: only the stamps of the end records, or their own bytes, can tell.
    block.number = 3;
    block.records[0][0].Value = 77;
    board->setFaults({.lostBlocks = 13}); // the first download and the start of the second
    ASSERT_TRUE(sendBlock(0, block));
    expectOnBoard();
    EXPECT_THAT(events(), Contains(isSecondGeneration() ? 559 : 146));
    EXPECT_THAT(events(), testing::Not(Contains(554)));
}

TEST_P(WaveformTransfer, OutlastsLostAndLateReplies)
{
    board->setFaults({.lostRequests = 1, .lostReplies = 1, .lateReplies = 2});
    ASSERT_TRUE(PrepareWaveformMarkers(0));
    board->setFaults({.lostRequests = 2, .lateReplies = 1});
    ASSERT_TRUE(send(1));
    expectOnBoard();
}

TEST_P(WaveformTransfer, ChecksTheMarkerSteps)
{
    board->setFaults({.corruptedBlocks = 2});
    ASSERT_TRUE(PrepareWaveformMarkers(0));
    EXPECT_THAT(events(), ElementsAre(145, 146));
    EXPECT_EQ(board->memory(0, 3024, 48),
              QByteArray::fromHex("04c0 0000 0000 00000000 00000000 0069").repeated(3));
    EXPECT_EQ(board->memory(0, 29952, 11), QByteArray::fromHex("01 01 ffffff7fff7f0000 01"));
    board->setFaults({.corruptedBlocks = 1000});
    EXPECT_FALSE(PrepareWaveformMarkers(0));
}

TEST_P(WaveformTransfer, JoinsTheHalvesOnlyWhileThereIsTime)
{
    for (const int method : {1, 2, 4, 5, 6}) {
        base::debugSettings().BlockJumpMethod = method;
        block = {};
        ASSERT_TRUE(send(1) && send(2));
        SendWaveformRefill(0, 40, 2);
        waveFormData(0).LastStep = 40;
        SendWaveformRefill(0, 39, 2);
        SendWaveformRefill(0, 99, 3);
        ASSERT_TRUE(eventually([&] { return gotoOf(120) == 1; })) << method;
        EXPECT_EQ(gotoOf(60), isSecondGeneration() ? 126 : 61) << method;
        waveFormData(0).LastStep = 119; // not yet heard of in this half
        SendWaveformRefill(0, 39, 2);
        ASSERT_TRUE(eventually([&] { return gotoOf(60) == 61; })) << method;
    }
}

INSTANTIATE_TEST_SUITE_P(, WaveformTransfer, testing::Values(1, 8), testing::PrintToStringParamName());

} // namespace
} // namespace engine::start
