#include "platform/bytes.h"
#include "platform/files/files.h"
#include "testing/support.h"
#include "utilities/dhcp/core/requests.h"

using namespace dhcp;

namespace {

constexpr char folder[] = "C:\\Lab\\System\\F1", stored[] = "C:\\Lab\\System\\F1\\DHCP.dat";
constexpr MacAddress gpib{0x00, 0x21, 0x69, 0x12, 0x34, 0x56}, mux{0x54, 0x52, 0x56, 0x4B, 0x03, 0x05},
    stranger{0x00, 0x11, 0x22, 0x33, 0x44, 0x55};

void putSettings(QByteArrayView system, const QString &file = "System.ini")
{
    test::putFile(QString(folder) + u'\\' + file, system);
}

class Clients : public testing::Test
{
protected:
    Clients()
    {
        putSettings("");
        load();
    }

    void load()
    {
        table.emplace(folder, TIPAddr{192, 168, 127, 1});
        test::must(table->load());
    }

    // The last answer, or nothing.
    QByteArray ask(const MacAddress &mac, char message, char option = 53)
    {
        QByteArray datagram(244, 0);
        datagram[0] = 1;
        datagram.replace(4, 4, "\x11\x22\x33\x44");
        datagram.replace(28, 6, platform::bytesOf(mac).toByteArray());
        datagram[240] = option;
        datagram[241] = 1;
        datagram[242] = message;
        QByteArray reply;
        handled = ManageDHCPRequest(*table, {{192, 168, 127, 1}, {255, 255, 255, 0}},
                                    platform::valueAt<TDHCP>(datagram),
                                    [&](QByteArrayView bytes) { reply = bytes.toByteArray(); });
        return reply;
    }
    static QString addressIn(const QByteArray &reply)
    {
        return IPAddrToStr(platform::valueAt<TIPAddr>(reply, 16));
    }

    // From the entry after this computer's: type, address and board address of each.
    QString entries() const
    {
        QStringList texts;
        for (const TClient &client : std::span(table->ClientList).subspan(1)) {
            texts << QString("%1 %2").arg(int(client.ClientType)).arg(IPAddrToStr(client.ClientIPAddr));
            if (client.ClientRAWAddr != noBoard)
                texts.back() += QString(" #%1").arg(+client.ClientRAWAddr);
        }
        return texts.join(", ");
    }

    std::optional<ClientTable> table;
    Handled handled;
};

TEST_F(Clients, KeepTheirAddress)
{
    const QByteArray offer = ask(gpib, 1);
    EXPECT_EQ(offer.size(), 262);
    EXPECT_EQ(offer.first(8).toHex(), "0200000011223344");
    EXPECT_EQ(offer.sliced(12, 16).toHex(), "00000000c0a87f0ac0a87f0100000000");
    EXPECT_EQ(offer.sliced(240).toHex(), "3501023604c0a87f013304000151800104ffffff00ff");
    EXPECT_FALSE(handled.assigned);
    EXPECT_EQ(addressIn(ask(mux, 1)), "192.168.127.11");

    EXPECT_EQ(ask(gpib, 3).at(242), 5);
    EXPECT_TRUE(handled.assigned);
    EXPECT_EQ(handled.problem, "");
    EXPECT_EQ(test::contentOf(stored), "192.168.127.10\t00-21-69-12-34-56\t70\r\n"
                                       "192.168.127.11\t54-52-56-4B-03-05\t45\r\n");
    load();
    EXPECT_EQ(addressIn(ask(mux, 3)), "192.168.127.11");
    EXPECT_EQ(table->GetClientNumFromRAWAddr(5), 2);
}

TEST_F(Clients, AreTheLaboratorysOwn)
{
    EXPECT_EQ(ask(stranger, 1), "");
    EXPECT_EQ(ask(gpib, 3), "") << "it has no address yet";
    EXPECT_EQ(ask(gpib, 1, 12), "");
    EXPECT_EQ(ask(gpib, 7), "");
    EXPECT_EQ(entries(), "");
    putSettings("00-11-22-33-44\r\n 00-11-22-33-44-55 \r\n", "ApprovedMACs.dat");
    load();
    EXPECT_EQ(addressIn(ask(stranger, 1)), "192.168.127.10");
    EXPECT_EQ(entries(), "2000 192.168.127.10 #0");
}

TEST_F(Clients, GetNoAddressWhenAllAreTaken)
{
    for (int last = 10; last <= 254; ++last)
        table->ClientList.push_back({.ClientIPAddr = {10, 0, 0, quint8(last)}});
    EXPECT_EQ(ask(gpib, 1), "");
    EXPECT_THAT(handled.problem.toStdString(), testing::HasSubstr("00-21-69-12-34-56"));
}

TEST_F(Clients, AreReservedInTheSettings)
{
    const struct {
        QByteArray system;
        const char *entries;
    } cases[] = {
        {"[System_Settings]\nEnvironmental_Chamber=7\nEnvironmental_Chamber_Use_IP=1\n"
         "Environmental_Chamber_IP=10.0.0.20",
         "60 10.0.0.20"},
        {"[System_Settings]\nEnvironmental_Chamber=23\nEnvironmental_Chamber_IP=10.0.0.254\n"
         "Environmental_Chamber_Max=3",
         "60 10.0.0.254, 60 10.0.0.255, 60 10.0.0.0"},
        {"[System_Settings]\nEnvironmental_Chamber=62", "60 10.0.0.7"},
        {"[System_Settings]\nEnvironmental_Chamber=1000", "60 10.0.0.9"},
        {"[FRA_Settings]\nMaxFRA=3\n[FRA_000]\nFRA_Type=2\nIP_Addr=1.2.3.4.5\n[FRA_001]\nFRA_Type=6\n"
         "IP_Address=1.2.300.4\nFRA_IP_Address=1.2.3.6\n[CAN]\nChannels=2\n[CAN_002]\nIP=1.2.3.7\n"
         "[KostrelControl]\nPLC_IP=1.2.3.8\n[SET-TWO-EXT-PS]\nTDK_IP=1.2.3.9\nAgilentIP=1.2.3.10",
         "40 1.2.3.4, 40 1.2.0.4, 40 1.2.3.6, 80 1.2.3.7, 90 1.2.3.8, 101 1.2.3.10, 100 1.2.3.9"},
        {"[FRA_Settings]\nUse_DHCP=0\nMaxFRA=3\n[FRA_000]\n[FRA_001]\nMux_First_Address=5\nMUX_Chans=20",
         "42 192.168.127.2 #2, 42 192.168.127.5 #5, 42 192.168.127.6 #6, 42 192.168.127.7 #7"},
        {"[FRA_Settings]\nUse_DHCP=0\nMaxFRA=1\nMux_Type=1\n[FRA_000]\nMux_First_Address=254\n"
         "MUX_Chans=2000000000",
         "42 192.168.127.254 #254"},
        {"[System_Settings]\nCellBalanceBoards=2", "200 10.1.0.3, 200 0.0.0.0"},
    };
    putSettings("[General_Settings]\nMaxChambers=2\n[Chamber_002]\nIP_Address=10.0.0.7", "EVType62.ini");
    putSettings("[Chamber_001]\nIP_Address=10.0.0.8\n[Chamber_002]\nUse_IP=1\nIP_Address=10.0.0.9",
                "ChamberMaster.ini");
    putSettings("[General_Settings]\nIP_address=10.1.0.9\n[Balancer_000]\nAddress=3", "CellBalance.ini");
    for (const auto &[system, expected] : cases) {
        putSettings(system);
        test::must(table->LoadFixedAddresses());
        EXPECT_EQ(entries(), expected) << system.constData();
    }

    test::must(platform::makeFolders(QString(folder) + "\\EVType63.ini")); // nobody can read it
    putSettings("[System_Settings]\nEnvironmental_Chamber=63");
    EXPECT_FALSE(table->LoadFixedAddresses());
    EXPECT_EQ(entries(), std::end(cases)[-1].entries);
}

TEST_F(Clients, MoveToTheirReservation)
{
    ask(mux, 1);
    ask(mux, 3);
    ask(gpib, 1);
    EXPECT_EQ(entries(), "45 192.168.127.10 #5, 70 192.168.127.11 #0");
    putSettings("[System_Settings]\nSystemType=3\n[FRA_Settings]\nUse_DHCP=0\nMaxFRA=1\n[FRA_000]\n"
                "Mux_First_Address=5");
    for (int reload = 0; reload < 2; ++reload) {
        test::must(table->LoadFixedAddresses());
        EXPECT_EQ(entries(), "70 192.168.127.11 #0, 45 192.168.127.5 #5");
        EXPECT_EQ(addressIn(ask(mux, 1)), "192.168.127.5");
        EXPECT_EQ(addressIn(ask(mux, 3)), "192.168.127.5");
    }
}

TEST_F(Clients, OfADamagedFileAreNotGuessed)
{
    for (const char *line : {"rubbish", "192.168.127.12\t54-52-56-4B-00-07", "1.2.3.4\t54\t65536",
                             "192.168.127,12\t54-52-56-4B-00-07\t42"}) {
        test::putFile(stored, QByteArray("\r\n192.168.127.12\t54-52-56-4B-00-07\t42\r\n") + line);
        const auto loaded = ClientTable(folder, {192, 168, 127, 1}).load();
        ASSERT_FALSE(loaded) << line;
        EXPECT_TRUE(loaded.error().startsWith("Line 3 of C:\\Lab\\System\\F1\\DHCP.dat"))
            << loaded.error().toStdString();
    }
}

} // namespace
