#include "net/tcpclient.h"
#include "net/tcpserver.h"

#include "platform/time/clock.h"
#include "platform/uithread.h"
#include "testing/support.h"

using namespace net;
using namespace std::chrono_literals;
using platform::Socket;
using test::eventually;
using test::must;

namespace {

constexpr quint32 loopback = 0x7F000001;

Socket peerAt(quint16 port)
{
    Socket socket = Socket::open(Socket::Kind::Tcp).value();
    EXPECT_TRUE(socket.connect({loopback, port}, 20s));
    return socket;
}

struct Tcp : testing::Test {
    Tcp() { startServer(); }

    void startServer()
    {
        server.emplace();
        server->OnNewClient = [this](int descriptor) { events << QString("new %1").arg(descriptor); };
        server->OnClientAborted = [this](int descriptor) { events << QString("aborted %1").arg(descriptor); };
        server->OnDataAvailable = [this](const QByteArray &bytes, int descriptor) {
            received[descriptor] += bytes;
            largestPiece = std::max(largestPiece, bytes.size());
        };
        must(server->SetPort("5000"));
        must(server->Listen());
    }

    void connectClient()
    {
        if (!client)
            client = std::make_unique<THxTcpClient>();
        client->OnConnectionClosed = [this] { ++closes; };
        const qsizetype before = events.filter("new").size();
        must(client->SetAddress("127.0.0.1"));
        must(client->SetPort("5000"));
        ASSERT_TRUE(must(client->Connect()));
        ASSERT_TRUE(eventually([&] { return events.filter("new").size() > before; }));
    }

    bool saw(const QStringList &expected)
    {
        return eventually([&] { return events == expected; });
    }

    QStringList events;
    std::map<int, QByteArray> received;
    qsizetype largestPiece = 0;
    int closes = 0;
    std::optional<THxTcpServer> server;
    std::unique_ptr<THxTcpClient> client;
};

TEST_F(Tcp, CarriesBytesBothWaysWithHandlersOnTheUiThread)
{
    QByteArray answer;
    client = std::make_unique<THxTcpClient>();
    client->OnDataAvailable = [&](const QByteArray &bytes) {
        EXPECT_TRUE(platform::isUiThread());
        answer += bytes;
    };
    connectClient();
    EXPECT_TRUE(client->SendAnsiString("a") && client->SendAnsiStringEV("b", false) && client->SendData("c"));
    EXPECT_TRUE(eventually([&] { return received[0] == QByteArray("a\0bc", 4); }));

    const qint64 before = platform::counter();
    EXPECT_TRUE(must(server->SendAnsiString("ok", 0)));
    EXPECT_TRUE(eventually([&] { return answer == QByteArray("ok\0", 3); }));
    EXPECT_GE(client->GetLastReceiveReceivedCNT(), before);
    EXPECT_EQ(must(server->GetClientAddress(0)), must(client->GetXAddr()));
    EXPECT_EQ(must(client->GetPort()), "5000");
}

TEST_F(Tcp, ABusyUiThreadLosesNothingOfSplitAndMergedMessages)
{
    QByteArray stream;
    for (int i = 0; stream.size() < 8'000'000; ++i)
        stream += QByteArray::number(i) + ',';
    const std::jthread sender([&] {
        Socket peer = peerAt(5000);
        for (qsizetype at = 0, size = 1; at < stream.size(); at += size, size = size * 7 % 50'021)
            EXPECT_TRUE(peer.send(stream.mid(at, size), 60s));
    });
    platform::sleepMs(200);
    EXPECT_TRUE(saw({"new 0", "aborted 0"}));
    EXPECT_TRUE(received[0] == stream);
    EXPECT_LE(largestPiece, 65536);
}

TEST_F(Tcp, ServesAHundredClients)
{
    std::vector<Socket> peers;
    for (int i = 0; i < 100; ++i) {
        peers.push_back(peerAt(5000));
        EXPECT_TRUE(peers.back().send(QByteArray::number(i), 20s));
    }
    ASSERT_TRUE(eventually([&] { return received.size() == 100; }));
    for (const auto &[descriptor, bytes] : received)
        EXPECT_EQ(bytes.toInt(), descriptor);
    peers.clear();
    EXPECT_TRUE(eventually([&] { return events.filter("aborted").size() == 100; }));
}

TEST_F(Tcp, ReusesTheLowestDescriptorAfterItsClose)
{
    std::optional first = peerAt(5000);
    const Socket second = peerAt(5000);
    ASSERT_TRUE(saw({"new 0", "new 1"}));
    first.reset();
    ASSERT_TRUE(saw({"new 0", "new 1", "aborted 0"}));
    EXPECT_EQ(server->SendData("x", 0), failure("Connection is closed for descr: 0"));
    EXPECT_EQ(server->SendData("x", 2), failure("Invalid descriptor (out of bounds)"));
    EXPECT_EQ(server->GetClientPort(-1), failure("Invalid descriptor (out of bounds)"));

    const Socket third = peerAt(5000);
    ASSERT_TRUE(saw({"new 0", "new 1", "aborted 0", "new 0"}));
    EXPECT_EQ(must(server->GetClientPort(0)).toInt(), third.localEndpoint()->port);
}

TEST_F(Tcp, KeepsADescriptorWhileItsCloseIsBeingReported)
{
    std::optional<Socket> dying = peerAt(5000), next;
    ASSERT_TRUE(saw({"new 0"}));
    server->OnClientAborted = [&](int) {
        next = peerAt(5000);
        EXPECT_TRUE(saw({"new 0", "new 1"}));
    };
    // With the server's thread waiting to deliver this, it is our send that finds the peer dead.
    EXPECT_TRUE(dying->send("x", 20s));
    platform::sleepMs(200);
    dying.reset();
    while (server->SendData("x", 0).value_or(false)) {
    }
    if (!next)
        GTEST_SKIP() << "The server's thread was too slow to get in the way.";
    EXPECT_TRUE(received.empty());
}

TEST_F(Tcp, SurvivesAPeerThatDiesInMidSend)
{
    std::optional peer = peerAt(5000);
    ASSERT_TRUE(saw({"new 0"}));
    const std::jthread death([&] {
        peer->canRead(20s);
        peer.reset();
    });
    EXPECT_FALSE(must(server->SendData(QByteArray(50'000'000, 'x'), 0)));
    EXPECT_TRUE(saw({"new 0", "aborted 0"}));
}

TEST_F(Tcp, RefusesToSendToAPeerThatHasStoppedReadingButKeepsIt)
{
    const Socket deaf = peerAt(5000);
    ASSERT_TRUE(saw({"new 0"}));
    while (must(server->SendData(QByteArray(1000, 'x'), 0))) {
    }
    EXPECT_TRUE(server->GetClientPort(0));
}

TEST_F(Tcp, ListensAgainAtOnceOnItsPort)
{
    connectClient();
    startServer();
    EXPECT_TRUE(eventually([&] { return closes == 1; }));
    EXPECT_EQ(must(client->GetAddress()), "<unknown>");
    EXPECT_EQ(client->Connect(), failure("Server-port not set"));
    connectClient();

    THxTcpServer rival;
    EXPECT_EQ(rival.Listen(), failure("Server-port not set"));
    must(rival.SetPort("5000"));
    EXPECT_EQ(rival.Listen(), failure("Address already in use"));

    must(server->SetPort("5001"));
    must(rival.Listen());
    const Socket late = peerAt(5001);
    EXPECT_TRUE(saw({"new 0", "new 0", "new 1"}));
    EXPECT_TRUE(client->GetConnected());
}

TEST_F(Tcp, AFailedAttemptIsFalseAndNoClose)
{
    client = std::make_unique<THxTcpClient>();
    client->OnConnectionClosed = [this] { ++closes; };
    must(client->SetPort("5000"));
    EXPECT_FALSE(must(client->Connect())) << "no address is not this machine";
    must(client->SetAddress("127.0.0.1"));
    must(client->SetPort("5999"));
    EXPECT_FALSE(must(client->Connect()));
    EXPECT_FALSE(client->GetConnected() || client->SendData("x"));
    EXPECT_EQ(must(client->GetPort()), "<unset>");
    EXPECT_EQ(closes, 0);
}

TEST_F(Tcp, SettingThePortClosesOnce)
{
    connectClient();
    must(client->SetPort("5001"));
    must(client->SetConnected(false));
    ASSERT_TRUE(saw({"new 0", "aborted 0"}));
    EXPECT_EQ(closes, 1);
}

TEST_F(Tcp, AClientCanBeFreedWhileItsThreadWaitsForTheUiThread)
{
    client = std::make_unique<THxTcpClient>();
    client->OnDataAvailable = [](const QByteArray &) { ADD_FAILURE() << "delivered to a dying client"; };
    connectClient();
    must(server->SendData("x", 0));
    while (client->GetLastReceiveReceivedCNT() == 0)
        platform::sleepMs(1);
    client.reset();
    EXPECT_TRUE(saw({"new 0", "aborted 0"}));
}

TEST_F(Tcp, BothEndsCanBeFreedInTheirOwnHandlers)
{
    connectClient();
    client->OnConnectionClosed = [this] { client.reset(); };
    server->OnDataAvailable = [this](const QByteArray &, int) { server.reset(); };
    client->SendData("x");
    EXPECT_TRUE(eventually([this] { return !client && !server; }));
    test::processEventsFor(50ms);
}

} // namespace
