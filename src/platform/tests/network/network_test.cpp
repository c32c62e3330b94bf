#include "platform/network/ethernet.h"
#include "platform/network/hosts.h"
#include "platform/network/udpsocket.h"
#include "testing/support.h"

#include <QFile>

#include <unistd.h>

using namespace platform;
using namespace std::chrono_literals;
using test::must;

#include <QProcess>

namespace {

void setKernelOption(const QString &name, const QByteArray &value)
{
    QFile option("/proc/sys/net/ipv4/" + name);
    if (!option.open(QIODevice::WriteOnly | QIODevice::Unbuffered) || option.write(value) != value.size())
        GTEST_SKIP() << "This machine doesn't let a private network change its options.";
}

TEST(Addresses, AreFourDecimalNumbers)
{
    EXPECT_EQ(parseAddress(u"192.168.010.008"), 0xC0A80A08);
    EXPECT_EQ(addressText(0xC0A80A08), "192.168.10.8");
    for (const QString text : {"", "1.2.3", "1.2.3.4.5", "1.2.3.256", "1..3.4", "1.2.3.+4", "a.b.c.d"})
        EXPECT_FALSE(parseAddress(text)) << qPrintable(text);
}

TEST(UdpSocket, TellsTheSenderAndCutsToTheBuffer)
{
    const Endpoint address{0xC0A87E64, 5000};
    UdpSocket board = must(UdpSocket::open(address));
    UdpSocket tester = must(UdpSocket::open());
    EXPECT_EQ(UdpSocket::open(address).error(),
              "Cannot open the UDP port \"192.168.126.100:5000\": Address already in use.");

    std::array<char, 4> buffer{};
    EXPECT_FALSE(must(board.receive(buffer, 1ms)));
    must(tester.sendTo(address, "too long"));
    const auto datagram = must(board.receive(buffer, 20s)).value();
    EXPECT_EQ(datagram.size, 4);
    EXPECT_EQ(datagram.from.port, tester.localEndpoint().port);
}

TEST(Ethernet, CarriesFramesOneWayWithoutAnEcho)
{
    EXPECT_EQ(std::ranges::count(must(listAdapters()), "tester0", &Adapter::name), 1);
    EXPECT_FALSE(EthernetPort::open(""));

    EthernetPort tester = must(EthernetPort::open("tester0"));
    EthernetPort bystander = must(EthernetPort::open("tester0"));
    EthernetPort board = must(EthernetPort::open("boards0"));
    const QByteArray frame = QByteArray("BOARD1MASTER").leftJustified(1514, '\x07');
    for (int i = 0; i < 100; ++i)
        must(tester.send(frame));
    for (int i = 0; i < 100; ++i)
        ASSERT_TRUE(must(board.receive(20s)) == frame) << i;
    EXPECT_TRUE(must(bystander.receive(10ms)).isEmpty());
}

TEST(Ethernet, GoesOnWithAnAdapterThatWasPluggedInAgain)
{
    const auto ip = [](const QString &command) {
        ASSERT_EQ(QProcess::execute("ip", ("link " + command).split(u' ')), 0);
    };
    const auto plugIn = [&] {
        ip("add unplugged0 type veth peer name peer0");
        for (const QString each : {"unplugged0", "peer0"}) {
            ip("set " + each + " addrgenmode none");
            ip("set " + each + " up");
        }
    };
    plugIn();
    EthernetPort port = must(EthernetPort::open("unplugged0"));
    ip("del unplugged0");
    EXPECT_FALSE(port.send("frame"));

    plugIn();
    EthernetPort peer = must(EthernetPort::open("peer0"));
    const QByteArray frame(60, 'f');
    must(port.send(frame));
    EXPECT_EQ(must(peer.receive(20s)), frame);
    must(peer.send(frame));
    EXPECT_EQ(must(port.receive(20s)), frame);
    ip("del unplugged0");
}

TEST(Ethernet, IsNotHandedOnToAStartedProgram)
{
    const auto inherited = [] {
        QProcess child;
        child.start("ls", {"/proc/self/fd"});
        EXPECT_TRUE(child.waitForFinished());
        return child.readAllStandardOutput().count('\n');
    };
    const qsizetype before = inherited();
    const EthernetPort tester = must(EthernetPort::open("tester0"));
    EXPECT_EQ(inherited(), before);
}

TEST(Echo, TakesOnlyAReplyForAnAnswerWithEitherKindOfSocket)
{
    constexpr quint32 board = 0xC0A87E64;
    const QByteArray ownGroup = QByteArray::number(::getgid());
    for (const bool raw : {true, false}) {
        if (!raw)
            setKernelOption("ping_group_range", ownGroup + ' ' + ownGroup);
        setKernelOption("icmp_echo_ignore_all", "0");
        if (IsSkipped())
            return;
        EXPECT_TRUE(must(echo(board, 20s))) << raw;
        setKernelOption("icmp_echo_ignore_all", "1");
        EXPECT_FALSE(must(echo(board, 10ms))) << raw;
    }
}

} // namespace
