#include "platform/network/ethernet.h"
#include "platform/network/udpsocket.h"
#include "platform/time/clock.h"
#include "simulator/board/simulatedboard.h"
#include "simulator/tests/requests.h"
#include "testing/support.h"

using namespace std::chrono_literals;
using test::must;

namespace {

// The tester's end of the wire; the parameter says whether it is raw Ethernet.
class BoardOnTheWire : public testing::TestWithParam<bool>
{
protected:
    void send(const QByteArray &frame)
    {
        must(GetParam() ? port.send(frame)
                        : socket.sendTo({*platform::parseAddress(u"192.168.126.102"), 57540},
                                        requests::words({quint16(frame.size())}) + frame));
    }

    QByteArray receive(std::chrono::milliseconds wait = 10s)
    {
        if (GetParam())
            return must(port.receive(wait)).toByteArray();
        std::array<char, 1472> buffer;
        const auto datagram = must(socket.receive(buffer, wait));
        if (!datagram)
            return {};
        EXPECT_EQ(datagram->size, platform::valueAt<quint16>(buffer) + 2);
        return {buffer.data() + 2, datagram->size - 2};
    }

    QByteArray ask(const QByteArray &frame, std::chrono::milliseconds wait = 10s)
    {
        send(frame);
        return receive(wait);
    }

    QByteArray readBack(quint16 address, quint16 count)
    {
        return ask(requests::read(5, address, count)).mid(26, count);
    }

    platform::UdpSocket socket = must(platform::UdpSocket::open({0, 57541}));
    platform::EthernetPort port = must(platform::EthernetPort::open("tester0"));
    std::unique_ptr<simulator::SimulatedBoard> board =
        must(simulator::SimulatedBoard::start({.number = 2, .adapter = GetParam() ? "boards0" : ""}));
};

TEST_P(BoardOnTheWire, AnswersPollsWithEachChannelInTurn)
{
    for (int turn = 0; turn < 9; ++turn) {
        const QByteArray reply = ask(requests::poll());
        ASSERT_EQ(reply.size(), 14 + 256);
        EXPECT_EQ(reply.left(12), "RETSAMB00020");
        EXPECT_EQ(reply[14], 16 + turn % 8);
        EXPECT_EQ(quint8(reply[15]), 0xC0);
    }
    EXPECT_EQ(ask(requests::poll().replace("B00020", "B00030"), 100ms), "");
}

TEST_P(BoardOnTheWire, KeepsWhatIsWrittenToAChannel)
{
    const QByteArray block = QByteArray("0123456789").repeated(100);
    EXPECT_EQ(ask(requests::write(5, 3072, block))[13], 4);
    ask(requests::write(5, 3075, "short"));

    const QByteArray reply = ask(requests::read(5, 3072, 506));
    EXPECT_EQ(reply[13], 9);
    EXPECT_EQ(reply.mid(16, 2), requests::words({6}));
    EXPECT_EQ(reply.mid(20, 6), requests::words({16384 + 5 * 2048, 3072, 506}));
    EXPECT_EQ(reply.mid(26), "012short" + block.mid(8, 498));
    EXPECT_EQ(board->memory(4, 3072, 8), QByteArray(8, 0));
}

TEST_P(BoardOnTheWire, FailsInEveryWayThatItIsToldTo)
{
    for (const simulator::Faults mute :
         {simulator::Faults{.silent = true}, {.lostRequests = 1}, {.lostReplies = 1}}) {
        board->setFaults(mute);
        EXPECT_EQ(ask(requests::write(5, 2000, "x"), 300ms), "");
        const auto isStored = [&] { return board->memory(5, 2000, 1) == "x"; };
        EXPECT_TRUE(mute.lostReplies ? test::eventually(isStored) : !isStored());
    }

    board->setFaults({.lateReplies = 1, .delay = 200ms});
    const quint64 asked = platform::tick64();
    EXPECT_NE(ask(requests::poll()), "");
    EXPECT_GE(platform::tick64() - asked, 199u);

    board->setFaults({.bursts = 1});
    const char first = ask(requests::poll()).at(14);
    EXPECT_EQ(receive().at(14), first + 1);

    board->setFaults({.shortReplies = 1});
    EXPECT_EQ(ask(requests::poll()).size(), 20);

    board->setFaults({.foreignReplies = 1});
    EXPECT_EQ(ask(requests::poll()).left(12), "RETSAMB00030");

    board->setFaults({.corruptedBlocks = 1, .lostBlocks = 1});
    for (const QByteArray &stored : {QByteArray(3, 0), QByteArray("qbc"), QByteArray("abc")}) {
        ask(requests::write(5, 1024, "abc"));
        EXPECT_EQ(readBack(1024, 3), stored);
    }
}

INSTANTIATE_TEST_SUITE_P(, BoardOnTheWire, testing::Bool(),
                         [](const auto &raw) { return raw.param ? "Ethernet" : "Udp"; });

} // namespace
