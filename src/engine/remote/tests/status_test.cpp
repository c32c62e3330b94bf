#include "engine/base/state/arrays.h"
#include "records/channel.h"
#include "records/devices/auxiliary.h"
#include "testing/bench/remotetester.h"

using namespace test;

namespace {

struct Status : testing::Test, RemoteTester {
    Status() : RemoteTester({.channels = 200, .auxBoards = 1}) { openRemoteControl(); }

    RemoteClient client;
};

TEST(RemoteStartUp, NoRequestIsServedBeforeItsEnd)
{
    RemoteTester tester;
    tester.initialize();
    RemoteClient client;
    client.send(Packet(6, 1).bytes);
    processEventsFor(std::chrono::milliseconds(200));
    EXPECT_EQ(tester.stateOf(0), records::ChannelState::Available);
}

TEST_F(Status, TellsOfTheSystem)
{
    const Packet version = client.ask(Packet(1, 1));
    EXPECT_EQ(std::tuple(version.bytes.size(), version.result(), version.at<quint32>(14)),
              std::tuple(34, 1, 0x030300D3));
    settings.ChannelNumberOffset = 1000;
    const Packet system = client.ask(Packet(1, 2));
    EXPECT_EQ(system.bytes.mid(8, 5), QByteArray("Lab1") + '\0');
    EXPECT_EQ(system.bytes.mid(58).toHex(' '), "00 19 00 c8 00 01 00 80 00 00 00 00 00 e8 03 00 00 00 00");
}

TEST_F(Status, RangesAreCutToWhatExistsAndFits)
{
    struct Case {
        quint16 group, number, channel, length;
        int replyChannel, count, size;
    };
    for (const Case &c :
         {Case{4, 2, 0, 0xFFFF, 0, 1, 12}, Case{4, 3, 194, 20, 194, 6, 32}, Case{4, 1, 200, 1, 0, 0, 8},
          Case{4, 9, 0, 300, 0, 128, 520}, Case{4, 12, 1, 2, 1, 2, 14}, Case{4, 13, 0, 60, 0, 48, 3848},
          Case{3, 1, 0, 12, 0, 10, 848}, Case{3, 2, 0, 12, 0, 10, 808}, Case{3, 1, 2, 0, 2, 1, 92},
          Case{3, 2, 2, 0, 2, 1, 88}, Case{4, 2, 2, 0, 2, 0, 8}, Case{4, 4, 0, 9, 0, 0, 8},
          Case{4, 6, 200, 7, 200, 7, 512}, Case{4, 14, 0, 0, 0, 2, 512}, Case{4, 30, 300, 0, 0, 1, 9}}) {
        const Packet reply = client.ask(Packet(c.group, c.number, c.channel, c.length));
        EXPECT_EQ(std::tuple(reply.at<quint16>(4), reply.length(), reply.bytes.size()),
                  std::tuple(c.replyChannel, c.count, c.size))
            << c.group << "/" << c.number;
    }
}

TEST_F(Status, GivesTheLastChannelsValues)
{
    status[199] = {.RF1 = 1,
                   .RF2 = 7,
                   .current = 0x3333,
                   .voltage = 0xCCCC,
                   .test_time = 250,
                   .loopcount = {1, 2, 3, 4}};
    setState(199, records::ChannelState::Active);
    chParms[199].dis.Imax = 4;
    chParms[199].dis.Vsafe = 2.5;
    client.ask(Packet(5, 1).put(8, 0x80000001u));
    client.ask(Packet(6, 9, 199).put(8, "\x0F").put(9, 1.5f));
    client.ask(Packet(6, 9, 199).put(8, "\x0F").put(9, NAN));

    const Packet bulk = client.ask(Packet(4, 13, 198, 2));
    EXPECT_EQ(bulk.bytes.mid(88, 4).toHex(), "01070200");
    for (const auto &[offset, value] : {std::pair(4, 4.0), {8, 1.0}, {12, 2.5}, {76, 1.5}})
        EXPECT_NEAR(bulk.at<float>(88 + offset), value, 1e-4) << offset;
    EXPECT_EQ(client.ask(Packet(4, 8, 199)).at<quint32>(8), 0x80000001u);
    EXPECT_EQ(client.ask(Packet(4, 14, 199)).bytes.mid(8, 8).toHex(), "0100020003000400");
    const Packet spec = client.ask(Packet(3, 1, 199, 1));
    for (const auto &[field, value] :
         {std::pair(0, 0.01), {4, 2.5}, {6, 0.15}, {9, 4.0}, {10, 0.12}, {15, 25.0}})
        EXPECT_NEAR(spec.at<float>(8 + 4 * field), value, 1e-6) << field;
}

TEST_F(Status, GivesAuxiliaryInputsWithTheirUnits)
{
    engine::base::arrays().auxAssignments[3] = {.NrInput = {1}, .AbsAuxPos = {1}};
    auto &input = auxBoards[0].Panel[0].Input[0];
    platform::setField(input.RGE.engUnit, u"TC");
    input.Cal.slope = 0.5;
    rawAuxReadings[0].Input[1] = status[3].aux_data.AsWords[0] = 50;
    EXPECT_EQ(client.ask(Packet(4, 5, 3)).payload(), "TC  ");
    EXPECT_EQ(client.ask(Packet(4, 4, 3)).at<float>(8), 25);
}

TEST_F(Status, FindsTheLatestCalibrations)
{
    const auto voltage = [](const char *channel, const char *direction, const char *date) {
        return QByteArray("Post Calibration\t") + channel + "\t\t" + direction + "\t\t\t\t\t\t" + date
               + "\r\n";
    };
    putFile(sysPath + "\\Voltage Verify Log.txt",
            voltage("1", "Charge", "12 JAN 2021") + voltage("1", "CHARGE", "5 MAR 2020")
                + voltage("1", "Charge", "31 Feb 2022")
                + voltage("1", "Discharge",
                          "7 d\xE9"
                          "c. 2019")
                + voltage("2", "Charge", "1 Jan 1960")
                + voltage("1", "Charge", "1 Jan 2023").replace("Post", "Pre"));
    putFile(sysPath + "\\Current Verify Log.txt", "Post Calibration\t2\t3\t\tDischarge\t\t\t\t3 Mai 2020\r\n"
                                                  "Post Calibration\t2\t5\t\tCharge\t\t\t\t3 Mai 2020\r\n");
    std::array<qint64, 20> expected{1610409600, 1575676800};
    expected[10 + 5] = 1588464000;
    EXPECT_EQ((client.ask(Packet(3, 2, 0, 2)).at<std::array<qint64, 20>>(8)), expected);
}

} // namespace
