#include "formats/rootconfig.h"
#include "platform/bytes.h"
#include "platform/network/udpsocket.h"
#include "platform/processes/instancelock.h"
#include "simulator/addresses/addressseeker.h"
#include "testing/windows/windows.h"
#include "utilities/dhcp/windows/dhcpform.h"

#include <QPlainTextEdit>
#include <QProcess>

#include <future>

using namespace dhcp;
using records::IpRequest;

namespace {

using namespace std::chrono_literals;

constexpr MacAddress mux{'T', 'R', 'V', 'K', 0, 5};

void putSettings(QByteArrayView settings)
{
    test::must(formats::writeRootConfig({"C:\\Lab", "F1"}));
    test::putFile("C:\\Lab\\System\\F1\\System.ini", settings);
}

class Server
{
public:
    Server()
    {
        m_process.setProcessChannelMode(QProcess::ForwardedChannels);
        m_process.start(QCoreApplication::applicationDirPath() + "/TvkIP", {});
        if (!test::eventually([this] { return ask(IpRequest::Count, 0).TransactionID > 0; }))
            throw std::runtime_error("TvkIP doesn't answer");
    }
    ~Server() { stop(); }

    TClient ask(IpRequest request, qint64 argument)
    {
        platform::askProgram(records::ipRequestName, int(request), argument, 5s);
        return platform::valueAt<TClient>({m_answer.bytes().data(), qsizetype(sizeof(TClient))});
    }
    bool stop()
    {
        ask(IpRequest::Stop, records::ipStopConfirmation);
        return m_process.state() == QProcess::NotRunning || m_process.waitForFinished(20'000);
    }

private:
    const platform::SharedMemory m_answer =
        test::must(platform::SharedMemory::open(records::ipClientBlockName, sizeof(TClient)));
    QProcess m_process;
};

TEST(AddressServer, GivesDevicesTheirAddressAndTellsTheEngine)
{
    putSettings("[System_Settings]\nNet_Adapter_Name=lo\n[KostrelControl]\nPLC_IP=127.0.0.10");
    {
        Server server;
        EXPECT_EQ(test::must(simulator::seekAddress(mux)), 0x7F00000Bu);
        EXPECT_EQ(server.ask(IpRequest::Count, 0).TransactionID, 3u);
        EXPECT_EQ(server.ask(IpRequest::ByIndex, 1).ClientType, ClientKind::Plc);
        EXPECT_EQ(server.ask(IpRequest::ByIndex, -1).ClientIPAddr, TIPAddr{});
        putSettings("[System_Settings]\nNet_Adapter_Name=lo");
        server.ask(IpRequest::ReloadFixedAddresses, 1);
        EXPECT_EQ(server.ask(IpRequest::Count, 0).TransactionID, 2u);
        EXPECT_TRUE(server.stop());
    }
    Server server;
    const TClient known = server.ask(IpRequest::ByBoardAddress, 0x10005);
    EXPECT_EQ(IPAddrToStr(known.ClientIPAddr), "127.0.0.11");
    EXPECT_EQ(known.ClientType, ClientKind::Mux8);
}

TEST(AddressServer, ShowsWhoGotAnAddress)
{
    putSettings("[System_Settings]\nNet_Adapter_Name=lo");
    TTrevikDHCPForm window;
    window.start();
    EXPECT_TRUE(test::eventually([&] { return !window.isVisible(); }));
    auto strangers = test::must(platform::UdpSocket::open({}));
    for (int each = 0; each < 40; ++each) // who would take the seconds in which the device waits
        test::must(strangers.sendTo({0x7F000001, 67}, QByteArray(300, '\1')));
    auto answer = std::async(std::launch::async, [] { return simulator::seekAddress(mux); });
    EXPECT_TRUE(test::eventually([&] { return window.isVisible(); }));
    EXPECT_EQ(test::must(answer.get()), 0x7F00000Au);
    EXPECT_EQ(test::child<QPlainTextEdit>(window, "Memo").toPlainText(),
              "New DHCP assigment:\nIP address:  127.0.0.10\nMAC address: 54-52-56-4B-00-05\n"
              "Device type: Arduiono MUX controller");
    test::lookAt(window);
}

TEST(AddressServer, SaysWhyItCantServe)
{
    const auto taken = test::must(platform::UdpSocket::open({.port = 67}));
    const auto seenWith = [](const char *adapter) {
        putSettings(QByteArray("[System_Settings]\nNet_Adapter_Name=") + adapter);
        test::Operator person;
        TTrevikDHCPForm window;
        bool isClosed = false;
        window.closed = [&] { isClosed = true; };
        window.start();
        EXPECT_TRUE(test::eventually([&] { return isClosed; }));
        return person.seen().join(u'|');
    };
    EXPECT_EQ(seenWith(""), "Invalid LAN Adapter name!|TvkIP initialization failed!");
    EXPECT_EQ(seenWith("tester0"), "TvkIP initialization failed!\n\n"
                                   "The network adapter \"tester0\" needs a fixed address.");
    EXPECT_TRUE(seenWith("lo").startsWith("TvkIP initialization failed!\n\nPort 67 can't be had: "));
}

} // namespace
