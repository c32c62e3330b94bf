#include "engine/base/neighbours/exec.h"
#include "engine/base/state/arrays.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/link/firmware/download.h"
#include "engine/link/polling/multilevelpulse.h"
#include "engine/link/polling/polling.h"
#include "engine/link/polling/schedule.h"
#include "engine/link/tests/linkbench.h"
#include "engine/link/wire/requests.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"
#include "platform/time/clock.h"
#include "platform/time/datetime.h"
#include "platform/uithread.h"
#include "records/channel.h"

using namespace engine;
using namespace engine::link;
using namespace test;

namespace {

// Nobody answers, and nobody waits for long.
struct Schedule : testing::Test {
    void open()
    {
        bench.open();
        base::debugSettings().ReTxCountSysTyp0 = 0;
        for (auto &board : base::arrays().boardComms) {
            board.PingTimeOut = 1;
            board.NextPingIncr = 0;
        }
    }

    // The digits of the boards that one call asks.
    QByteArray polled(qint16 board = -1)
    {
        PollTester(board, 0, 7);
        QByteArray digits;
        for (const QByteArray &request : cable.requests())
            digits += request[6];
        return digits;
    }

    LinkBench bench{{.channels = 16, .auxBoards = 1}};
    Cable cable;
};

TEST_F(Schedule, ATesterThatNeverRestsLetsTheMainLoopHaveItsEvents)
{
    open();
    static int passes;
    passes = 0;
    neighbours::exec().ExecuteAll = [] {
        ++passes;
        platform::postToUi([] {});
    };
    MainPollTester(1);
    EXPECT_EQ(passes, 1);
}

TEST_F(Schedule, BoardsWithoutAnIntervalRestBetweenTheirPolls)
{
    open();
    bench.settings.MinTxTime_us = 10'000;
    static int passes;
    passes = 0;
    neighbours::exec().ExecuteAll = [] { ++passes; };
    MainPollTester(0);
    EXPECT_GE(passes, 1);
    EXPECT_LE(passes, 3) << "in 20 ms";
}

TEST_F(Schedule, PollsTheBoardsThatAreDueOrTheOneThatIsNamed)
{
    bench.settings.Environmental_Chamber = 18;
    open();
    static int chamberCalls;
    SetHandleType18CallBack([](qint32) { ++chamberCalls; });
    base::TBoardComms &slow = base::arrays().boardComms[1];
    slow.NextPing = 0;
    slow.NextPingIncr = 3600 * platform::counterFrequency;

    // Behind others, a busy machine would poll the last one in haste and tell nothing.
    for (const qint16 board : {1, 2})
        polled(board);
    EXPECT_THAT(bench.statusTexts, testing::ElementsAre("Time out board#: 3; Timeout count: 9"));
    EXPECT_EQ(polled(), "012");
    EXPECT_EQ(polled(), "02");
    EXPECT_EQ(polled(1), "1");
    EXPECT_EQ(chamberCalls, 5);
}

// It may keep those behind it waiting for most of a second.
TEST_F(Schedule, ABoardThatHasMissedAReplyComesLast)
{
    open();
    polled(0);
    EXPECT_EQ(polled(), "120");
}

TEST_F(Schedule, ABoardThatTakesAForcedStepHoldsUpOnlyTheNextCommandForIt)
{
    open();
    ChForceStepDLL(0);
    EXPECT_TRUE(isOutOfDate(0));
    EXPECT_EQ(polled(), "012") << "the command, and two polls";
    ChForceStepDLL(1);
    ChForceStepDLL(2);
    // On a busy machine the first step may be over by now, and each wait may end with a poll of the board.
    const QByteArray digits = polled(2);
    EXPECT_THAT(digits.toStdString(), testing::MatchesRegex("[12]*0[12]+(0[12]+)*02"));
}

TEST_F(Schedule, LeavesABoardAloneDuringAMultiLevelPulse)
{
    bench.boards[1].brdType = 3;
    open();
    MultiLevelPulse &pulse = multiLevelPulseOf(8) = {MultiLevelPulse::Waiting, ~0ull, ~0ull};
    EXPECT_EQ(polled(), "012");
    pulse.StopPingTime = 0;
    EXPECT_EQ(polled(), "02");
    ChStopDLL(8, 0, 0);
    EXPECT_EQ(polled(1), "");
    pulse.ResumePingTime = 0;
    EXPECT_EQ(polled(), "012");
    EXPECT_EQ(pulse.Status, MultiLevelPulse::Over);
}

TEST_F(Schedule, LeavesAnOldBoardAloneForASecondOfAnImpedanceMeasurement)
{
    bench.settings.SystemType = 2;
    open();
    bench.boards[0].ACimpInProgress = platform::tick32();
    EXPECT_EQ(polled(0), "");
    bench.boards[0].ACimpInProgress = platform::tick32() - 1001;
    EXPECT_EQ(polled(0), "0");
    EXPECT_EQ(+bench.boards[0].ACimpInProgress, 0u);
}

TEST_F(Schedule, PollsOnlyChannelBoardsWhileOneMeasuresAResistance)
{
    open();
    base::arrays().boardComms[0].PingTimeOut = 20'000;
    base::debugSettings().MaxDataPointsPerBoard = 1;
    cable.send(replyFrame(0, 9, QByteArray::fromHex("0000 0100 0000 01")));
    EXPECT_EQ(polled(), "01");

    base::arrays().boardComms[0].PingTimeOut = 1;
    EXPECT_TRUE(eventually([&] { return polled().endsWith('2'); }));
}

TEST_F(Schedule, ReachesTheEdaBoardAtItsOwnAddressUnderNumber63)
{
    bench.settings.EDA_Boards = 1;
    bench.analyzerHeartbeat = platform::now() - 121.0 / 86400;
    putFile(Bench::sysPath + "\\IPBrd.cfg", "[Enabled]\r\nBrd_03=1\r\n");
    simulator::SimulatedAuxBoard eda(std::make_unique<simulator::AuxBoard>(63),
                                     must(simulator::openBoardWire(3, {})));
    open();
    base::arrays().boardComms[3].PingTimeOut = 20'000;

    const quint64 start = platform::tick64();
    for (int count = 0; count < 10; ++count)
        PollTester(-1, 0, 7);
    EXPECT_LE(quint64(heard(eda, pollCommand)), 1 + (platform::tick64() - start) / 100);
    EXPECT_EQ(std::pair(+GetBoardLinkStates()[3], +GetBoardLinkStates()[63]), std::pair(255, 2));
    EXPECT_EQ(bench.analyzerHeartbeat, 0);

    bench.analyzerHeartbeat = platform::now() + 3600.0 / 86400;
    EXPECT_FALSE(isAnalyzerBusy());
}

TEST(FirmwareRequest, IsAnsweredAfterTheDownloadDelay)
{
    LinkBench bench({.auxBoards = 1});
    bench.settings.DownloadDelay = 3;
    auto &board = bench.addAuxBoard();
    putFile(Bench::rootPath + "\\v5_ai.bin", simulator::firmwareImage(platform::now()));
    bench.open();
    board.with([](simulator::Device &inside) { inside.reset(); });

    std::vector<int> results;
    for (const qint16 allowDownload : {0, -1, -1, -1, -1})
        results.push_back(PollTester(1, allowDownload, 7));
    EXPECT_THAT(results, testing::ElementsAre(65535, 65535, 65535, 65535, 2));
    EXPECT_THAT(bench.statusTexts, testing::Contains("Download board: 2"));
    finishSetUp(1);
    EXPECT_FALSE(board.with([](simulator::Device &inside) { return inside.loader.isActive(); }));
}

} // namespace
