#include "engine/base/stores/remoteusers.h"
#include "engine/remote/requests/commands/startdata.h"
#include "records/channel.h"
#include "records/position.h"
#include "testing/bench/remotetester.h"

using namespace test;
using enum records::ChannelState;

namespace {

// Anna has channel 0 and may read 1; Bert has 1 and 2.
struct Access : testing::Test, RemoteTester {
    Access()
    {
        addUser("Anna", "0", "1");
        addUser("Bert", "1, 2");
        addBoard();
        switchOn();
        putProcedure(procedureFile("Long.000"), "", {rest().end("StepTime", " = ", "1:0:0"), endStep()});
    }

    static RemoteClient loggedIn(const QByteArray &user, RemoteClient::Port port = RemoteClient::Udp)
    {
        RemoteClient client(port);
        EXPECT_TRUE(client.logIn(user, "secret"));
        return client;
    }

    static bool hasSession(RemoteClient &client) { return client.ask(Packet(1, 1)).at<quint16>(0) == 1; }
};

struct Row {
    quint16 group;
    std::vector<quint16> numbers;
    enum { Nothing, Read, Full } needs;
};

const Row rights[] = {
    {1, {1, 2, 3, 4, 5, 6, 7}, Row::Nothing},
    {3, {1, 2}, Row::Read},
    {4, {1}, Row::Nothing},
    {4, {2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 30}, Row::Read},
    {5, {1}, Row::Nothing},
    {6, {11, 12}, Row::Read},
    {6, {1, 3, 4, 5, 6, 7, 8, 9, 10, 13, 14, 15}, Row::Full},
    {7, {1, 4, 5, 6, 7, 8, 11, 12, 13, 14, 20}, Row::Read},
    {7, {2, 3, 9, 10, 15, 21, 22, 23, 24}, Row::Full},
};

TEST_F(Access, EveryRequestNeedsItsRightOnBothBinaryPorts)
{
    for (const auto port : {RemoteClient::Udp, RemoteClient::Tcp}) {
        RemoteClient stranger(port), anna = loggedIn("ANNA", port);
        for (const Row &row : rights) {
            for (const quint16 number : row.numbers) {
                SCOPED_TRACE(testing::Message() << port << ": " << row.group << "/" << number);
                const auto request = [&](quint16 channel) {
                    const char operation = row.group != 1 ? 1 : number == 6 ? 3 : 1;
                    return Packet(row.group, number, channel, 1).put(8, QByteArray("\x01") + operation);
                };
                const auto isCarriedOut = [&](quint16 channel) {
                    const auto before = positions[channel].Stat;
                    const bool isEcho =
                        anna.ask(request(channel)).bytes == request(channel).bytes.leftJustified(512, '\0');
                    return std::exchange(positions[channel].Stat, before) != before || !isEcho;
                };
                const bool alwaysEchoes = row.group == 5 || (row.group == 7 && number == 13);
                EXPECT_EQ(stranger.ask(request(0)).bytes, Packet(0, 0xFFFF, 0, 1).put(8, "\x01").bytes);
                EXPECT_EQ(isCarriedOut(0), !alwaysEchoes);
                EXPECT_EQ(isCarriedOut(1), !alwaysEchoes && row.needs != Row::Full);
                anna.send(request(2).bytes);
                stranger.ask(request(0)); // by now Anna's has been served
                EXPECT_EQ(
                    anna.receive(std::chrono::milliseconds(row.needs == Row::Nothing ? 5000 : 0)).isEmpty(),
                    row.needs != Row::Nothing);
            }
        }
    }
}

TEST_F(Access, ARangeLeavesOutTheChannelsOfOthers)
{
    RemoteClient anna = loggedIn("anna");
    for (const auto &[number, size] : {std::pair(2, 4), {3, 4}, {9, 4}, {12, 3}, {13, 80}}) {
        const QByteArray payload =
            anna.ask(Packet(4, quint16(number), 0, 3).put(8, QByteArray(240, '?'))).payload();
        EXPECT_EQ(payload.indexOf("???"), 2 * size) << number;
        EXPECT_EQ(payload.count('?'), size) << number;
    }
}

TEST_F(Access, StoppingOrResumingJoinedChannelsNeedsTheRightForTheFirst)
{
    positions[1].Stat = positions[2].Stat = Blocked; // joined with channel 0
    RemoteClient anna = loggedIn("anna"), bert = loggedIn("bert");
    bert.ask(Packet(6, 3, 2));
    EXPECT_EQ(+positions[0].PendingFlags, 0);
    anna.ask(Packet(6, 3, 0));
    const int stopped = positions[0].PendingFlags;
    EXPECT_NE(stopped, 0);
    bert.ask(Packet(6, 4, 2));
    EXPECT_EQ(+positions[0].PendingFlags, stopped);
    anna.ask(Packet(6, 4, 0));
    EXPECT_NE(+positions[0].PendingFlags, stopped);
}

TEST_F(Access, OnesOwnReadingsDoNotKeepTheChannelOfALostClientRunning)
{
    putFile(sysPath + "\\System.ini", "[Misc_Options]\r\nTvkNetDirectModeWD=2\r\n");
    restart();
    RemoteClient anna = loggedIn("anna"), bert = loggedIn("bert");
    ASSERT_EQ(bert.ask(startDirect(2, 1)).result(), 0);
    ASSERT_TRUE(reaches(2, Active));
    EXPECT_TRUE(eventually([&] {
        for (const quint16 number : {1, 13})
            EXPECT_EQ(anna.ask(Packet(4, number, 1, 2)).at<quint16>(6), 2);
        return positions[2].Stat == Suspended;
    }));
}

TEST_F(Access, ASessionIsBoundToItsClient)
{
    EXPECT_FALSE(RemoteClient().logIn("anna", "Secret"));
    std::optional<RemoteClient> connection = loggedIn("anna", RemoteClient::Tcp);
    RemoteClient samePort(RemoteClient::Udp, connection->ownPort());
    EXPECT_FALSE(hasSession(samePort));
    EXPECT_TRUE(hasSession(*connection));
    connection.reset();
    EXPECT_TRUE(eventually([] { return !engine::base::remoteUsers().users[0].session; }));

    RemoteClient first = loggedIn("anna"), second = loggedIn("anna");
    EXPECT_FALSE(hasSession(first));
    ASSERT_TRUE(second.logIn("bert", "secret"));
    EXPECT_EQ(second.ask(Packet(8, 2)).payload(), "\x01");
    EXPECT_FALSE(hasSession(second));
}

TEST_F(Access, ASessionEndsAfterItsTimeOut)
{
    RemoteClient anna = loggedIn("anna");
    for (const auto &[idleSeconds, isValid] : {std::pair(290, true), {290, true}, {301, false}}) {
        engine::base::remoteUsers().users[0].LastActivity -= idleSeconds * 1000;
        EXPECT_EQ(hasSession(anna), isValid);
    }
}

TEST_F(Access, NoFormOfStartReachesAChannelThatIsOnlyRead)
{
    RemoteClient anna = loggedIn("anna");
    for (const char form : {1, 2, 3, 4}) {
        for (const auto &[channel, state] : {std::pair(1, Available), {1, Selected}, {0xFFFF, Selected}}) {
            positions[1].Stat = state;
            anna.ask(form == 3 ? startWithNames(2, quint16(channel), "A", "Long")
                               : Packet(6, 2, quint16(channel)).put(8, form).put(10, "A").put(35, "Long"));
            EXPECT_TRUE(positions[1].Stat == state) << +form << " " << channel;
        }
    }
    positions[0].Stat = Selected;
    anna.ask(Packet(6, 2, 0xFFFF).put(8, "\x04").put(10, "A").put(35, "Long").put(149, 2.5f));
    EXPECT_TRUE(reaches(0, Active) && positions[1].Stat == Selected);
    EXPECT_EQ(+positions[0].Mass, 2.5);
    EXPECT_TRUE(user.seen().isEmpty());
}

TEST_F(Access, RequestsForAllChannelsChangeOnlyOnesOwn)
{
    RemoteClient anna = loggedIn("anna"), bert = loggedIn("bert");
    positions[2].Stat = Selected;
    EXPECT_EQ(bert.ask(Packet(6, 14, 2).put(60, "\x01").put(62, "B")).result(), 0);
    anna.ask(Packet(6, 14, 0xFFFF));
    EXPECT_FALSE(engine::remote::startDataFor({2}).empty());

    anna.ask(Packet(6, 10, 0xFFFF).put(8, platform::bytesOf(std::array{4.2f, 1.f, 1.f, 1.f, 1.f, 1.f})));
    EXPECT_EQ(std::pair(+chParms[0].chg.Vsafe, +chParms[1].chg.Vsafe), std::pair(4.2f, 5.f));
    anna.ask(Packet(6, 1, 0xFFFF).put(8, "\x02"));
    EXPECT_TRUE(positions[1].Stat == Available && positions[2].Stat == Selected);
    EXPECT_EQ(anna.ask(startDirect(0, 1)).result(), 0);
    EXPECT_TRUE(positions[2].Stat == Selected);
    EXPECT_EQ(bert.ask(startWithNames(2, 0xFFFF, "All", "Long")).result(), 0);
    EXPECT_EQ(platform::trimmedText(positions[2].DataFileName), "B.003");
}

} // namespace
