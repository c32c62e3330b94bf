#include "engine/base/events/sysevents.h"
#include "engine/base/neighbours/exec.h"
#include "engine/base/state/arrays.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/base/stores/disksync.h"
#include "engine/link/polling/storedreadings.h"
#include "engine/link/supervision/channelstate.h"
#include "engine/link/tests/linkbench.h"
#include "engine/link/wire/adapters.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "platform/files/inifile.h"
#include "platform/texts/text.h"
#include "platform/time/clock.h"
#include "platform/uithread.h"
#include "records/channel.h"
#include "records/position.h"
#include "records/positionext.h"
#include "testing/mutation.h"

using namespace engine;
using namespace engine::link;
using namespace test;
using records::ChannelState;
using testing::ElementsAre;

namespace {

constexpr int status = 0xC0; // in RF1

struct Polling : testing::Test {
    Polling()
    {
        for (auto &board : bench.boards)
            board.activeChan = 0; // first generation: one reply to each poll
        bench.open();
        bench.giveDataFile(0);
        bench.giveDataFile(8);
    }

    quint16 poll(qint16 board) { return PollTester(board, 0, 7); }

    LinkBench bench{{.channels = 16}};
    Cable cable;
};

TEST_F(Polling, StoresAStatusButRecordsOnlyDataPoints)
{
    bench.status[8].aux_data.AsWords[0] = 0x1234;
    cable.send(1, {.key = 8, .RF1 = status | 0x20 | 1, .voltage = 100});
    EXPECT_EQ(poll(1), 65535);
    EXPECT_EQ(std::tuple(+bench.status[8].RF1, +bench.status[8].voltage), std::tuple(0x21, 100));
    EXPECT_THAT(bench.recordNumbers(8), ElementsAre());

    cable.send(1, {.key = 8, .RF1 = 2, .recordNumber = 5});
    EXPECT_EQ(poll(1), 1);
    EXPECT_EQ(bench.status[8].RF1, 0x22); // the power failure is still on
    ASSERT_THAT(bench.recordNumbers(8), ElementsAre(5));
    EXPECT_EQ(bench.storedRecords(8)[0].mid(69, 2), "\x34\x12");
    EXPECT_EQ(bench.storedRecords(8)[0][255], '4');
    EXPECT_THAT(bench.commCounters.Counts, ElementsAre(1, 1, 0));
}

// Another power failure would find them on no board any more. Only system type 0 holds its files open.
TEST_F(Polling, SyncsWhatABoardHadStoredOnceItHasToldAll)
{
    for (const int type : {0, 4}) {
        bench.settings.SystemType = records::u16(type);
        noteSetUp(0);
        cable.send(0, {.RF1 = 1, .recordNumber = 1});
        poll(0);
        cable.send(0, {.RF1 = status | 1});
        poll(0);
        ASSERT_TRUE(eventually([] { return !base::takeFinishedSyncs().empty(); })) << type;
    }
}

TEST_F(Polling, PutsTheRepliesOfABurstInOrderAndAsksForNoMoreMeanwhile)
{
    cable.send(0, {.RF1 = 1, .recordNumber = 2});
    cable.send(0, {.RF1 = 1, .recordNumber = 1});
    poll(0);
    poll(0);
    EXPECT_THAT(bench.recordNumbers(0), ElementsAre(1, 2));
    EXPECT_EQ(cable.requests().size(), 1);
}

TEST_F(Polling, KeepsDataPointsThatArriveDuringOtherTransactions)
{
    cable.send(0, {.RF1 = 1, .recordNumber = 1});
    cable.send(0, {.RF1 = status | 1, .voltage = 999});
    cable.send(1, {.key = 8, .RF1 = status});
    poll(1);
    cable.send(0, {.RF1 = 1, .recordNumber = 2});
    cable.send(0, {.RF1 = 1, .recordNumber = 3});
    SendBoardMessage(channelRequest(1, ChannelCommand::Stop), {.TimeOutMS = 1});

    for (int count = 0; count < 3; ++count)
        poll(0);
    EXPECT_THAT(bench.recordNumbers(0), ElementsAre(1, 2, 3));
    EXPECT_EQ(+bench.status[0].voltage, 0);
}

TEST_F(Polling, RepeatsALostCommandWhateverElseIsOnTheWire)
{
    const auto expectLost = [&](const char *when) {
        EXPECT_EQ(SendBoardMessage(channelRequest(0, ChannelCommand::Stop), {.TimeOutMS = 100}),
                  Outcome::TimeOut)
            << when;
        EXPECT_EQ(cable.requests().size(), 4) << when;
    };
    const auto hearFromBoard = [&](int replies) {
        for (int count = 0; count < replies; ++count)
            cable.send(0, {.RF1 = status});
        poll(0);
        cable.requests();
    };

    hearFromBoard(2);
    expectLost("after a burst");

    hearFromBoard(1);
    cable.acknowledge(0);
    expectLost("after a late acknowledgement");

    hearFromBoard(1);
    const QByteArray foreign = replyFrame(1, 4, QByteArray(50, 0));
    std::jthread boards = Cable::answerNextRequest({foreign, foreign});
    expectLost("with two foreign frames");

    boards = Cable::answerNextRequest({replyFrame(0, 1, Block{.RF1 = 1, .recordNumber = 1}.bytes())});
    expectLost("with a late data point");
    boards.join();
    poll(0);
    poll(0);
    EXPECT_THAT(bench.recordNumbers(0), ElementsAre(1));
}

TEST_F(Polling, TellsOfAStartOrStopThatGotNoAnswer)
{
    base::debugSettings().ReTxCountSysTyp0 = 0;
    ChStopDLL(0, 0, 0);
    EXPECT_EQ(bench.countEvents(0, 102), 0); // it wasn't running

    bench.status[0].RF1 = bench.status[2].RF1 = 1;
    ChStopDLL(0, 0, 0);
    SafetyChStopDLL(0, 1);
    ChStopDLL(2, 0, 0);
    ChStartDLL(1);
    EXPECT_EQ(bench.countEvents(0, 102), 2); // once for all stops
    ASSERT_TRUE(eventually([&] { return !bench.user.seen().isEmpty(); }));
    EXPECT_TRUE(bench.user.seen()[0].startsWith("Board 1 (address 0) did not answer the stop of channel 1."));
}

TEST_F(Polling, LetsNoBoardKeepTheOthersWaiting)
{
    base::debugSettings().MaxDataPointsPerBoard = 3;
    for (auto &board : base::arrays().boardComms)
        board.NextPingIncr = 0;
    for (int number = 1; number <= 5; ++number)
        cable.send(0, {.RF1 = 1, .recordNumber = number});
    poll(-1);
    EXPECT_THAT(bench.recordNumbers(0), ElementsAre(1, 2, 3));
    EXPECT_EQ(BoardLinkState(1), 6); // polled and three times repeated
    EXPECT_THAT(bench.statusTexts, ElementsAre("Time out board#: 2; Timeout count: 6"));
}

TEST(PollingOfManyBoards, WaitsLongOnlyForTheFirstThatIsSilentAndTakesNoOtherForDown)
{
    LinkBench bench{{.channels = 64}};
    const Cable cable;
    bench.open();
    for (auto &board : base::arrays().boardComms)
        board.NextPingIncr = 0;
    PollTester(-1, 0, 7);
    EXPECT_THAT((std::array{BoardLinkState(0), BoardLinkState(1), BoardLinkState(7)}), ElementsAre(6, 9, 9));

    MsgType request;
    BuildPollMessage(7, request);
    for (int count = 0; count < 12; ++count)
        SendBoardMessage(request, {.TimeOutMS = 1, .inHaste = true});
    EXPECT_EQ(BoardLinkState(7), 1);
}

TEST(PollingOfManyBoards, ProbesEachThatIsDownInItsTurn)
{
    LinkBench bench{{.channels = 8, .auxBoards = 2}};
    const Cable cable;
    bench.open();
    auto &boards = base::arrays().boardComms;
    for (int board = 0; board < 3; ++board) {
        while (BoardLinkState(board) > 0)
            SendBoardMessage(boardRequest(board, 0), {.TimeOutMS = 1});
        boards[board].NextPingIncr = 0;
    }
    for (int pass = 0; pass < 2; ++pass)
        PollTester(-1, 0, 7);
    EXPECT_GT(boards[2].ReplyCount, 0);
}

TEST(StopsOfManyBoards, GoOutAtOnceThoughNoneAnswers)
{
    LinkBench bench{{.channels = 64}};
    Cable cable;
    bench.open();
    for (auto &board : base::arrays().boardComms)
        board.NextPingIncr = 0;
    PollTester(-1, 0, 7);
    cable.requests();

    const quint64 start = platform::tick64();
    for (int channel = 0; channel < 64; ++channel)
        ChStopDLL(channel, records::wordTrue, 0);
    EXPECT_LT(platform::tick64() - start, 5000u);
    EXPECT_EQ(std::ranges::count_if(
                  cable.requests(),
                  [](const QByteArray &request) { return (request[16] & ~7) == int(ChannelCommand::Stop); }),
              64);
}

TEST_F(Polling, ProbesABoardThatIsDownOnlyNowAndThen)
{
    MsgType request;
    BuildPollMessage(0, request);
    while (SendBoardMessage(request, {.TimeOutMS = 1}) == Outcome::TimeOut) {
    }
    EXPECT_EQ(cable.requests().size(), 11);

    const quint64 start = platform::tick64();
    for (int count = 0; count < 50; ++count)
        poll(0);
    EXPECT_LE(quint64(cable.requests().size()), 1 + (platform::tick64() - start) / 500);
}

TEST_F(Polling, IgnoresACallFromInsideItself)
{
    static std::optional<quint16> inner;
    SetInsertQuickViewDataCallBack([](qint32) { inner = PollTester(1, 0, 7); });
    cable.send(0, {.RF1 = status});
    poll(0);
    EXPECT_EQ(inner, 0);
    EXPECT_EQ(cable.requests().size(), 1);
}

// A timer's work there would hold up every board.
TEST_F(Polling, LetsNoEventRunMeanwhileAlsoWhenNoBoardAnswers)
{
    bool hasRun = false;
    platform::postToUi([&] { hasRun = true; });
    poll(0);
    EXPECT_FALSE(hasRun);
    EXPECT_TRUE(eventually([&] { return hasRun; }));
}

// Many such events shut the tester down.
TEST_F(Polling, SlowStepsAreItsOwnFaultUnlessLibrariesTookTheTime)
{
    static std::chrono::nanoseconds inLibraries;
    static bool isOfLibraries;
    static const auto takeTime = [](int milliseconds) {
        const qint64 start = platform::counter();
        platform::sleepMs(milliseconds);
        inLibraries += std::chrono::nanoseconds(isOfLibraries ? platform::counter() - start : 0);
    };
    neighbours::exec().timeInLibraries = [] { return inLibraries; };
    neighbours::exec().ExecuteAll = [] { takeTime(600); };
    neighbours::exec().ExecuteChan = [](int, bool) {
        takeTime(20);
        return neighbours::StepPass();
    };
    base::SysEventCounter() = 0;
    for (const int number : {1, 2}) {
        isOfLibraries = number == 1;
        cable.send(0, {.RF1 = 1, .recordNumber = number});
        poll(0);
        EXPECT_EQ(base::SysEventCounter(), isOfLibraries ? 0 : 2);
    }
}

TEST_F(Polling, AppendsTheUserVariablesOnceAfterTheyChanged)
{
    engine::neighbours::exec().variableFlags = [](int) { return 0x01020304u; };
    bench.positions[0].Flags = 16;
    bench.positionExts[0].VarF[0] = 1;
    for (int number : {1, 2}) {
        cable.send(0, {.RF1 = 1, .recordNumber = number});
        poll(0);
    }
    const QList<QByteArray> stored = bench.storedRecords(0);
    ASSERT_EQ(stored.size(), 3);
    EXPECT_EQ(stored[1].mid(8, 72), QByteArray::fromHex("03003c00 0000803f") + QByteArray(56, 0)
                                        + QByteArray::fromHex("05000400 04030201"));
}

TEST_F(Polling, NotesTheFirmwareVersionAndTellsOnceOfABoardInItsLoader)
{
    cable.send(replyFrame(1, 9, QByteArray("..\2\0...R123", 11).leftJustified(50, 0)));
    poll(1);
    EXPECT_EQ(platform::fieldText(bench.boards[1].BrdVersion), "R123");

    for (int count = 0; count < 2; ++count) {
        cable.send(replyFrame(1, 0, QByteArray(50, 0)));
        PollTester(1, -1, 7);
    }
    UpdateStat();
    EXPECT_EQ(std::tuple(bench.stat(0), bench.stat(8)), std::tuple(0, 10));
    EXPECT_EQ(bench.countEvents(0, 102), 1);
    ASSERT_TRUE(eventually([&] { return !bench.user.seen().isEmpty(); }));
    EXPECT_TRUE(bench.user.seen()[0].startsWith("Board 2 needs its firmware, but"));
}

TEST_F(Polling, SurvivesDamagedReplies)
{
    base::debugSettings().ReTxCountSysTyp0 = 0;
    base::arrays().boardComms[0].PingTimeOut = 1;
    forEachMutation(replyFrame(0, 1, Block{.RF1 = 19}.bytes()), [&](const QByteArray &frame) {
        cable.send(frame.leftJustified(14, 0).left(1500));
        poll(0);
        UpdateStat();
    });
    EXPECT_TRUE(eventually([&] {
        cable.send(0, {.key = 1, .RF1 = status | 4, .voltage = 4711});
        poll(0);
        return bench.status[1].voltage == 4711;
    }));
}

TEST_F(Polling, MakesTheStateFollowTheMode)
{
    bench.positions[0].HdrPtr = 1; // it has a test
    struct Case {
        int before, mode, after;
    };
    for (const Case &c : {Case{0, 1, 2},
                          {2, 0, 0},
                          {7, 0, 0},
                          {14, 0, 14},
                          {2, 29, 5},
                          {2, 30, 3},
                          {12, 30, 12},
                          {9, 30, 9},
                          {8, 1, 8},
                          {1, 31, 1},
                          {13, 1, 13},
                          {2, 31, 4},
                          {4, 31, 4},
                          {3, 4, 2},
                          {14, 22, 14}}) {
        bench.positions[0].Stat = ChannelState(c.before);
        bench.redrawnChannels.clear();
        UpdateChannelState(c.mode, 0, 0);
        EXPECT_EQ(bench.stat(0), c.after) << c.before << " in mode " << c.mode;
        EXPECT_EQ(bench.redrawnChannels.size(), c.before == c.after ? 0u : 1u);
    }

    // A completed channel whose board comes back has not completed again.
    bench.positions[0].Stat = ChannelState::Available;
    UpdateChannelState(31, 0, 0);
    EXPECT_EQ(std::tuple(bench.stat(0), bench.countEvents(7, 4)), std::tuple(4, 1));
}

TEST_F(Polling, FetchesTheSecondReplyOfASecondGenerationBoard)
{
    bench.boards[0].activeChan = 7;
    base::debugSettings().ReTxCountSysTyp0 = 0;
    cable.send(0, {.RF1 = 1, .recordNumber = 1});
    cable.send(0, {.RF1 = 1, .recordNumber = 2});
    poll(0);
    EXPECT_THAT(bench.recordNumbers(0), ElementsAre(1, 2));
    EXPECT_EQ(cable.requests().size(), 1);

    // When it stays away the board is asked again, and only that request counts against it.
    cable.send(0, {.RF1 = 1, .recordNumber = 3});
    poll(0);
    EXPECT_EQ(cable.requests().size(), 2);
    EXPECT_EQ(BoardLinkState(0), 9);
}

TEST(ChannelKey, TakesItsHighByteFromTheBlockOrTheBoard)
{
    struct Case {
        int systemType, board, kind, highByte, channel;
    };
    quint16 voltage = 0;
    for (const Case &c :
         {Case{3, 8, 2, 1, 261}, {3, 0, 2, 0x20, 5}, {3, 0, 1, 1, 5}, {0, 32, 1, 0, 261}, {0, 0, 2, 1, -1}}) {
        LinkBench bench({.systemType = c.systemType, .channels = 288});
        Cable cable;
        bench.open();
        QByteArray block = Block{.key = 5, .RF1 = status, .voltage = ++voltage}.bytes();
        block[235] = char(c.highByte);
        cable.send(replyFrame(c.board, c.kind, block));
        PollTester(qint16(c.board), 0, 7);
        for (int channel = 0; channel < std::ssize(bench.status); ++channel)
            EXPECT_EQ(bench.status[channel].voltage == voltage, channel == c.channel) << channel;
    }
}

TEST(ChannelKey, ThatLooksLikeTheEmptyMarkLosesNoSecondReply)
{
    LinkBench bench({.channels = 512});
    Cable cable;
    bench.open();
    for (const int channel : {255, 511}) {
        bench.giveDataFile(channel);
        for (const int number : {1, 2})
            cable.send(channel / 8, {.key = 255, .RF1 = 1, .recordNumber = number});
        PollTester(qint16(channel / 8), 0, 7);
        EXPECT_THAT(bench.recordNumbers(channel), ElementsAre(1, 2));
    }

    // No channel of another board has that key.
    cable.send(0, {.RF1 = 1});
    cable.send(0, {.key = 255, .RF1 = 1, .recordNumber = 3});
    PollTester(0, 0, 7);
    EXPECT_THAT(bench.recordNumbers(255), ElementsAre(1, 2));
}

TEST(Adapters, AreListedByNameAndDescribedWithTabs)
{
    LinkBench bench;
    char text[1024];
    GetDriverNames(text);
    EXPECT_THAT(QString(text).split(u','), testing::UnorderedElementsAre("tester0", "boards0", ""));
    GetAdapterDescVB("eth9", text);
    EXPECT_STREQ(text, "No description");
    EXPECT_EQ(GetAdapterDescription("tester0", true), "tester0\ttester0\t-\t-\t ");
    EXPECT_EQ(GetAdapterDescription("lo", true), "lo\tlo\t127.0.0.1\t255.0.0.0\t255.0.0.0");
}

TEST(Adapters, TellOnceWhyTheyDidNotOpenWhenABoardNeedsThem)
{
    LinkBench bench;
    EXPECT_EQ(InitLAN("eth9", Bench::sysPath.toLatin1()), 0);
    bench.initialize();
    PollTester(0, 0, 7);
    PollTester(0, 0, 7);
    EXPECT_THAT(bench.statusTexts, testing::Contains("Transmit to board#: 1 failed.").Times(testing::Ge(2)));
    ASSERT_TRUE(eventually([&] { return !bench.user.seen().isEmpty(); }));
    EXPECT_THAT(bench.user.seen(),
                ElementsAre("Cannot open the network adapter \"eth9\": there is no adapter of this name. The "
                            "boards on raw Ethernet cannot be reached."));
}

TEST(Udp, HearsABoardOnlyFromItsOwnAddress)
{
    LinkBench bench;
    putFile(Bench::sysPath + "\\IPBrd.cfg", "[Enabled]\r\nBrd_00=1\r\n");
    bench.open();
    MsgType request;
    BuildPollMessage(0, request);
    SendBoardMessage(request, {.TimeOutMS = 0});

    const QByteArray frame = replyFrame(0, 1, Block{.RF1 = status}.bytes());
    for (const auto &[address, outcome] :
         {std::pair(0xC0A87E05, Outcome::TimeOut), {0xC0A87E64, Outcome::Status}}) {
        auto sender = must(platform::UdpSocket::open({address, 57540}));
        must(sender.sendTo({0xC0A87E01, 57541},
                           platform::bytesOf(quint16(frame.size())).toByteArray() + frame));
        EXPECT_EQ(SendBoardMessage(request, {.NoPing = true}), outcome);
    }
}

TEST(BoardTable, FollowsTheSettingsAndCompletesItsFile)
{
    LinkBench bench({.channels = 10, .auxBoards = 1});
    bench.boards[0].activeChan = 0;
    bench.settings.MaxPingRate = 500;
    const QString path =
        putFile(Bench::sysPath + "\\IPBrd.cfg", "[General]\r\nDefPort=0\r\n[Enabled]\r\nBrd_02=1\r\n");
    bench.initialize();

    const auto &boards = base::arrays().boardComms;
    ASSERT_EQ(boards.count(), 3);
    EXPECT_EQ(boards[1].CommType, 0);
    EXPECT_EQ(boards[1].NextPingIncr, platform::counterFrequency / 350);
    EXPECT_EQ(platform::endpointText(boards[2].ControllerSockAddr), "192.168.126.102:10040");
    EXPECT_EQ(std::tuple(boards[2].BoardType, boards[2].PingTimeOut), std::tuple(1, 200));
    const auto ini = must(platform::IniFile::load(path));
    EXPECT_EQ(ini.keys(u"Enabled").size(), 3);
    EXPECT_EQ(ini.readString(u"General", u"DefAddrRange"), "1");
}

TEST(BoardTable, RefusesMoreThan64Boards)
{
    LinkBench bench({.channels = 512, .auxBoards = 1});
    bench.initialize();
    EXPECT_EQ(checkBoardCount().error(),
              "The configuration has 65 boards, but a tester can have at most 64.");
    EXPECT_EQ(bench.countEvents(0, 102), 1);
}

} // namespace
