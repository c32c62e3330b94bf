#include "engine/base/stores/debugsettings.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/memory.h"
#include "engine/link/tests/linkbench.h"
#include "engine/link/wire/requests.h"
#include "records/channel.h"
#include "testing/mutation.h"

using namespace engine::link;
using namespace test;

namespace {

QByteArray datagram(const QByteArray &frame)
{
    return platform::bytesOf(quint16(frame.size())).toByteArray() + frame;
}

TEST(Reply, GivesTheOutcomeOfItsKindAndClass)
{
    struct Case {
        int kind, byte0, byte1;
        bool listenOnly;
        int outcome;
    };
    for (const Case &c : {Case{1, 0, 0x85, false, 0},
                          {1, 0, 0xC5, false, 0},
                          {1, 0, 0x45, false, 3},
                          {1, 0, 0x05, false, 1},
                          {0, 0, 0x85, false, 4},
                          {4, 0, 0, false, 6},
                          {6, 0, 0, false, 10},
                          {9, 0, 0x85, false, 11},
                          {10, 0, 0, false, 15},
                          {11, 0, 0, false, 16},
                          {12, 0, 0, false, 17},
                          {32, 0, 0, false, 32},
                          {1, 255, 0x85, false, 0},
                          {1, 255, 0x85, true, 127},
                          {3, 255, 0, false, 127}}) {
        const QByteArray frame = replyFrame(12, c.kind, Block{c.byte0, c.byte1}.bytes());
        const Reply reply = decodeEthernetFrame(frame).value();
        EXPECT_EQ(reply.from, Station{12});
        EXPECT_EQ(int(hasEmptyMark(reply, c.listenOnly) ? Outcome::Empty : outcomeOf(reply)), c.outcome)
            << c.kind << ' ' << c.byte1;
    }
}

TEST(Reply, IsToldFromOtherTraffic)
{
    const QByteArray frame = replyFrame(2, 1, Block{}.bytes());
    EXPECT_TRUE(decodeDatagram(datagram(frame)));
    for (const QByteArray &bytes :
         {QByteArray(), datagram(frame).chopped(1), datagram(frame.left(13)),
          datagram("MASTER" + frame.mid(6)), datagram(QByteArray(frame).replace(8, 1, "1"))})
        EXPECT_FALSE(decodeDatagram(bytes)) << bytes.left(16).toHex().toStdString();

    // Its "C" stands where a board has its digit, and is the digit of board 19.
    EXPECT_EQ(decodeEthernetFrame("RETSAMM00FC\3.\1data")->from, (Station{3, true}));
}

TEST(Reply, SurvivesDamage)
{
    const QByteArray frame = replyFrame(0, 1, Block{.RF1 = 1, .recordNumber = 7}.bytes());
    const Reply whole = *decodeEthernetFrame(frame);
    forEachMutation(datagram(frame), [&](const QByteArray &bytes) {
        const QByteArray inner = bytes.mid(2);
        for (const auto &reply : {decodeDatagram(bytes), decodeEthernetFrame(inner)}) {
            if (!reply)
                continue;
            ASSERT_EQ(reply->data.toByteArray(), bytes.mid(16));
            EXPECT_TRUE(wasAnswered(outcomeOf(*reply)));
            EXPECT_FALSE(wasOvertaken(*reply, whole) && wasOvertaken(whole, *reply));
        }
    });
}

TEST(Request, CarriesItsCommandAndParameters)
{
    LinkBench bench({.channels = 24});
    Cable cable;
    bench.boards[2].SWFlags = 1;
    bench.chParms[21].dis.Imax = 15.5;
    for (int board = 0; board < 3; ++board)
        bench.addBoard(Bench::Transport::Ethernet);
    bench.boards[2].activeChan = 0; // one request to each poll
    bench.open();
    engine::base::debugSettings().ReTxCountSysTyp0 = 0;

    const std::pair<void (*)(), Bytes> cases[] = {
        {[] { ChStartDLL(0x70000 + 21); }, {{16, 29}}},
        {[] { ChStopDLL(21, 0, 0); }, {{16, 37}, {35, 1}}},
        {[] { SafetyChStopDLL(21, 1); }, {{16, 37}, {34, 'S'}}},
        {[] { ChMaint_GO(21, 2, 0, 7, 0x1234); }, {{16, 45}, {17, 24}, {18, 0x34}, {19, 0x12}, {48, 0x22}}},
        {[] { SetIsoRelay(21, -1); }, {{16, 157}, {17, 2}}},
        {[] { SendRelayDefault(21); }, {{16, 157}, {18, 2}}},
        {[] { SetActivePulse(21, 6, 1, 0x102, 3); },
         {{16, 157}, {18, 4}, {19, 6}, {20, 2}, {21, 1}, {22, 3}}},
        {[] { SetActivePulse(21, 6, 3, 0x10000, 3); }, {{16, 157}, {18, 3}, {19, 6}, {22, 1}, {24, 3}}},
        {[] { ResetBoard(2); }, {{16, 248}}},
        {[] { PollTester(2, 0, 7); }, {{16, 255}, {17, 255}, {18, 0x80}, {19, 2}, {20, 0xF0}}},
    };
    for (const auto &[send, parameters] : cases) {
        send();
        const QList<QByteArray> requests = cable.requests();
        ASSERT_EQ(requests.size(), 1);
        EXPECT_EQ(requests[0].size(), 66);
        EXPECT_EQ(requests[0].mid(2, 14), QByteArray("B00020MASTER\x40\0", 14));
        EXPECT_EQ(parametersOf(requests[0]), parameters);
    }

    bench.chParms[21].dis.Imax = 15;
    SetIsoRelay(21, -1);
    ChMaint_GO(21, 1, 1, -3, 0);
    EXPECT_EQ(ResetBoard(7), 3);
    const int failuresBefore = bench.countEvents(0, 102);
    ChStartDLL(24);
    EXPECT_THAT(cable.requests(), testing::IsEmpty());
    EXPECT_EQ(bench.countEvents(0, 102), failuresBefore + 1);
}

TEST(Request, NamesThePositionApartOnWideBoards)
{
    LinkBench bench({.systemType = 2});
    Cable cable;
    bench.open();
    ChStartDLL(5);
    EXPECT_FALSE(SendChannelDataSegments(5, "ab", 0x0C01));
    EXPECT_FALSE(SendChannelDataSegments(5, QByteArray(47, 'x'), 0x0C01));

    const QList<QByteArray> requests = cable.requests();
    EXPECT_EQ(parametersOf(requests.value(0)), (Bytes{{16, 24}, {32, 5}}));
    EXPECT_EQ(parametersOf(requests.value(1)), (Bytes{{17, 5}, {18, 1}, {19, 0x0C}, {20, 'a'}, {21, 'b'}}));
    EXPECT_EQ(requests.back().count('x'), 47);
}

TEST(Request, SendsFastSegmentsOnceAndProtectsTheirHeader)
{
    LinkBench bench;
    Cable cable;
    bench.open();
    must(SendChannelDataFast(3, QByteArray(1001, 'x'), 0x0C00, 0, FastFrame::SubCommand16));
    must(SendChannelDataFast(3, QByteArray(130, 'y'), 8, 0, FastFrame::FirstGeneration));

    const QList<QByteArray> requests = cable.requests();
    ASSERT_EQ(requests.size(), 3);
    EXPECT_EQ(requests[0].mid(14),
              QByteArray::fromHex("e803ff000000 ef17fcfcfff3 10e80303000c") + QByteArray(1000, 'x'));
    EXPECT_EQ(requests[1].mid(14),
              QByteArray::fromHex("0100ff000000 effefffc17f0 10010003e80f 78") + QByteArray(33, 0));
    // 147 bytes travel as 148.
    EXPECT_EQ(requests[2].mid(14), QByteArray::fromHex("8200030800") + QByteArray(130, 'y') + '\0');
    EXPECT_EQ(BoardLinkState(0), 10);
}

TEST(Request, ThatIsLongerThanItsBufferIsNotSent)
{
    LinkBench bench;
    bench.open();
    MsgType message = boardRequest(0, resetCommand);
    message.NormMsg.MsgLen = 2049;
    const quint16 timeOut = 10;
    EXPECT_EQ(CheckMsg(&message, &timeOut, 0), 12);
}

} // namespace
