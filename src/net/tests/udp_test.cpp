#include "net/udp.h"

#include "platform/network/udpsocket.h"
#include "platform/uithread.h"
#include "testing/support.h"

using namespace net;
using namespace std::chrono_literals;
using platform::UdpSocket;
using test::eventually;
using test::must;

namespace {

constexpr quint32 loopback = 0x7F000001;

QByteArray nextAt(UdpSocket &socket)
{
    std::array<char, 100> buffer{};
    return {buffer.data(), must(socket.receive(buffer, 20s)).value().size};
}

struct Udp : testing::Test {
    Udp()
    {
        udp.OnNotify = [this](const QString &text) { events << text; };
        udp.OnDataAvailable = [this](const QByteArray &bytes, const QString &address, const QString &port) {
            if (bytes == "bad")
                throw std::runtime_error("bad datagram");
            events << QString("%1 from %2:%3").arg(bytes, address, port);
        };
    }

    void aimAt(const QString &port)
    {
        must(udp.SetDestinationAddress("127.0.0.1"));
        must(udp.SetDestinationPort(port));
    }

    void peerSends(QByteArrayView bytes) { must(peer.sendTo({loopback, 6000}, bytes)); }
    bool saw(const QStringList &expected)
    {
        return eventually([&] { return events == expected; });
    }

    QStringList events;
    UdpSocket peer = must(UdpSocket::open({loopback, 7000}));
    THxUdp udp;
};

TEST_F(Udp, DeliversEachDatagramAndOutlivesAHandlerThatThrows)
{
    must(udp.SetListeningPort("6000"));
    EXPECT_EQ(udp.GetRcvAddress() + udp.GetRcvPort(), "<unset>");
    for (const char *text : {"one", "", "bad", "two"})
        peerSends(text);
    EXPECT_TRUE(saw({"one from 127.0.0.1:7000", "Exception: bad datagram", "two from 127.0.0.1:7000"}));
}

TEST_F(Udp, SendsOnlyWithADestination)
{
    EXPECT_EQ(udp.SendData("x"), failure("Destination-address not set."));
    must(udp.SetDestinationAddress("000.000.000.000"));
    EXPECT_EQ(udp.Reply("x"), failure("Destination-port not set"));
    must(udp.SetDestinationPort("7000"));
    EXPECT_FALSE(must(udp.SendData("x"))) << "no address is not this machine";
    aimAt("7000");
    EXPECT_TRUE(must(udp.SendAnsiString("hi")));
    EXPECT_EQ(nextAt(peer), QByteArray("hi\0", 3));
}

TEST_F(Udp, AReplyTurnsTheDestinationButNotItsTexts)
{
    aimAt("9");
    must(udp.SetListeningPort("6000"));
    peerSends("?");
    ASSERT_TRUE(saw({"? from 127.0.0.1:7000"}));
    must(udp.ReplyStr(u"5 €"_qs));
    must(udp.SendData("more"));
    EXPECT_EQ(nextAt(peer), QByteArray("5 \x80\0", 4));
    EXPECT_EQ(nextAt(peer), "more");
    EXPECT_EQ(udp.GetDestinationPort(), "9");
}

TEST_F(Udp, APortInUseIsANoticeAndSendingGoesOn)
{
    EXPECT_EQ(udp.SetListeningPort(""), failure("UDP Server-port not set"));
    std::optional rival = must(UdpSocket::open({0, 6000}));
    must(udp.SetListeningPort("6000"));
    EXPECT_EQ(events, QStringList{"Address already in use"});
    aimAt("7000");
    must(udp.SendData("x"));
    EXPECT_EQ(nextAt(peer), "x");

    rival.reset();
    must(udp.Listen());
    EXPECT_TRUE(udp.Listening());
}

TEST_F(Udp, TakesItsOwnPortAgainUnderTraffic)
{
    std::atomic<int> count = 0;
    udp.Synchronized = false;
    udp.OnDataAvailable = [&](const auto &...) { count += !platform::isUiThread(); };
    for (int round = 0; round < 100; ++round) {
        must(udp.SetListeningPort("6000"));
        peerSends("x");
        ASSERT_TRUE(eventually([&] { return count > round; }));
    }
    EXPECT_THAT(events, testing::IsEmpty());
}

} // namespace
