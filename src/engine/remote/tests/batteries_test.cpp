#include "records/position.h"
#include "testing/bench/remotetester.h"
#include "testing/bench/smb4tester.h"

using namespace test;

namespace {

// The same conversation with either kind of module, on channel 2.
struct Conversation {
    static constexpr quint16 channel = 2;

    Packet ask(quint16 number, const QByteArray &payload = {})
    {
        return client.ask(Packet(7, number, channel, quint16(payload.size())).put(8, payload));
    }

    bool reads(char reg, const QByteArray &word)
    {
        return eventually([&] { return ask(4, QByteArray(1, reg)).payload() == reg + word; });
    }

    // Registers 9 and 13, which hold "ab" and "cd".
    void setUpAList()
    {
        ask(22, "x");
        for (const char index : {0, 1}) {
            const Packet entry = Packet(0, 0)
                                     .put(8, index)
                                     .put(9, char(9 + 4 * index))
                                     .put(10, "\x02\x02")
                                     .put(14, "Name")
                                     .put(41, "\x16");
            EXPECT_EQ(ask(21, entry.payload()).payload(), entry.payload());
        }
        EXPECT_EQ(ask(21, "\x40").payload(), QByteArray(3, '\0'));
        EXPECT_EQ(ask(23, "x").payload(), "x");
        ASSERT_TRUE(reads(13, "cd"));
        EXPECT_EQ(ask(4, "\x16\x09").payload(), "\x16\x09"
                                                "ab");
        EXPECT_EQ(ask(4, "\x16\x0A").payload(), QByteArray(4, '\0'));
        EXPECT_EQ(ask(20, "\x01").bytes.mid(14, 4), "Name");
        EXPECT_EQ(ask(20, "\x02").length(), 3);

        const QByteArray list = ask(5, "x").payload();
        ASSERT_EQ(list.size(), 9);
        EXPECT_EQ(list.mid(5, 2) + ask(6).payload().mid(list[7], list[8]), "\x16\x0D"
                                                                           "cd");
        EXPECT_EQ(ask(5).payload().mid(4), list.mid(6));
    }

    void changeTheSetup(records::VBPositionData &position)
    {
        const auto setup = [](float volts) {
            return Packet(0, 0)
                .put(8, "\x01\x16")
                .put(10, quint16(300))
                .put(12, volts)
                .put(16, quint16(7))
                .payload();
        };
        EXPECT_EQ(client.ask(Packet(7, 15, channel, 60'000).put(8, setup(3.3f))).bytes.size(), 3848);
        EXPECT_EQ(ask(15, setup(NAN)).length(), 0);
        position.Stat = records::ChannelState::Selected;
        EXPECT_EQ(ask(15, setup(5)).length(), 0);
        EXPECT_EQ(ask(22, "x").payload(), QByteArray(3, '\0'));
        position.Stat = records::ChannelState::Available;
        const Packet stored = ask(14);
        EXPECT_EQ(std::tuple(stored.at<quint8>(9), stored.at<quint16>(10), stored.at<quint16>(16)),
                  std::tuple(0x16, 300, 7));
        EXPECT_NEAR(stored.at<float>(12), 3.3, 0.002);
    }

    void writeAndReadARegister()
    {
        ask(10, QByteArray("\x16\x09\x09\x02\x01\x00", 6) + "xy");
        ASSERT_TRUE(reads(9, "xy"));
        ask(11, QByteArray("\x16\x09\x09\x02\x01\x00", 6));
        EXPECT_TRUE(eventually([&] { return ask(12).bytes.mid(11, 8).contains("xy"); }));
    }

    RemoteClient client;
};

TEST(Batteries, OnAnSmb4Module)
{
    Smb4Tester tester;
    tester.switchOn();
    tester.withBattery(2, [](auto &battery) { battery.registers = {{9, "ab"}, {13, "cd"}}; });
    Conversation talk;
    talk.setUpAList();
    EXPECT_EQ(talk.ask(1).bytes.mid(8, 3).toHex(), "000204");
    talk.changeTheSetup(tester.positions[2]);
    talk.writeAndReadARegister();
    EXPECT_EQ(talk.ask(12, "\x01").bytes.mid(25, 259), talk.ask(12).bytes.mid(8, 259));
    talk.ask(9, "\x0D\x02zz");
    EXPECT_TRUE(talk.reads(13, "zz"));

    EXPECT_EQ(talk.ask(2).payload(), "\x01");
    EXPECT_TRUE(
        eventually([&] { return tester.withBattery(2, [](auto &battery) { return !battery.isScanning; }); }));
}

TEST(Batteries, OnAnOlderBoard)
{
    RemoteTester tester;
    tester.settings.SMB3_Boards = 1;
    tester.settings.SMBPingDelay = 50;
    tester.addBoard();
    auto &board = tester.addSmartBatteryBoard();
    board.with([](simulator::SmartBatteryBoard &own) {
        own.positions[5].registers = {{9, "ab"}, {13, "cd"}};
    });
    tester.switchOn();
    Conversation talk;
    EXPECT_EQ(talk.ask(1).bytes.size(), 8);
    tester.positions[2].SMBbrd = 1;
    tester.positions[2].SMBpos = 5;
    talk.setUpAList();
    EXPECT_EQ(talk.ask(1).bytes.mid(8, 7).toHex(), "00050301000200");
    talk.changeTheSetup(tester.positions[2]);
    talk.writeAndReadARegister();

    const auto scans = [&] {
        return board.with(
            [](simulator::SmartBatteryBoard &own) { return own.positions[5].scanList.size() == 2; });
    };
    EXPECT_EQ(talk.ask(2).payload(), "\x01");
    EXPECT_TRUE(eventually(std::not_fn(scans)));
    talk.ask(3);
    EXPECT_TRUE(eventually(scans));
}

} // namespace
