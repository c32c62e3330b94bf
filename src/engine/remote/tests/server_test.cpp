#include "engine/api/remote.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/neighbours/dialogs.h"
#include "engine/remote/server/log.h"
#include "engine/remote/server/server.h"
#include "engine/remote/server/settings.h"
#include "engine/remote/server/turns.h"
#include "engine/start/channel/underway.h"
#include "platform/files/files.h"
#include "records/position.h"
#include "testing/bench/remotetester.h"
#include "testing/eventlog.h"
#include "testing/mutation.h"

using namespace std::chrono_literals;
using namespace test;
using enum records::ChannelState;
using testing::HasSubstr;

namespace {

struct Server : testing::Test, RemoteTester {
    const QString systemIni = sysPath + "\\System.ini";
    const Packet echo{0, 0};
};

TEST_F(Server, FindsItsPortsAndWritesThemBack)
{
    struct Case {
        QByteArray keys;
        std::array<int, 3> ports;
    };
    switchOn();
    for (const Case &c :
         {Case{"", {57550, 57560, 57570}}, Case{"TvkNet_Port=6000\nTvkNet_UDP_Port=1", {6000, 57560, 57570}},
          Case{"TvkNet_UDP_Port=7000\nTvkNet_TCP_Port=7000\nTvkNet_JSON_Port=7000", {7000, 7010, 7000}}}) {
        putFile(systemIni, "[Misc_Options]\n" + c.keys);
        const engine::remote::Ports ports = engine::remote::ReadPortSettings();
        EXPECT_EQ((std::array{ports.udp, ports.tcp, ports.json}), c.ports);
        const auto ini = must(platform::IniFile::load(systemIni));
        const auto stored = [&](const QString &key) {
            return ini.readInt(u"Misc_Options", "TvkNet_" + key, 0);
        };
        EXPECT_EQ((std::array{stored("UDP_Port"), stored("TCP_Port"), stored("JSON_Port")}), c.ports);
        EXPECT_EQ(stored("Port"), 0);
    }
}

TEST_F(Server, APortInUseIsLoggedAndOpenedWhenItIsFree)
{
    auto squatter = platform::Socket::open(platform::Socket::Kind::Udp);
    ASSERT_TRUE(squatter->bind({0, RemoteClient::Udp}));
    switchOn();
    EXPECT_EQ(countEvents(0, 102), 1);
    EXPECT_EQ(RemoteClient(RemoteClient::Tcp).ask(echo).bytes.size(), 512);

    squatter = platform::Socket(-1);
    const auto isServed = [] {
        return !platform::Socket::open(platform::Socket::Kind::Udp)->bind({0, RemoteClient::Udp});
    };
    EXPECT_TRUE(eventually(isServed));
    EXPECT_EQ(RemoteClient(RemoteClient::Udp).ask(echo).bytes.size(), 512);
    EXPECT_EQ(countEvents(0, 102), 1);
}

TEST_F(Server, EchoesWhatItDoesNotKnowUntilItIsClosed)
{
    switchOn();
    for (const auto port : {RemoteClient::Udp, RemoteClient::Tcp}) {
        engine::remote::ResetRxMsgCheck();
        EXPECT_FALSE(engine::remote::RxMsgCheck());
        const Packet unknown = Packet(2, 9, 3, 4).put(8, "text");
        EXPECT_EQ(RemoteClient(port).ask(unknown).bytes, unknown.bytes.leftJustified(512, '\0'));
        EXPECT_TRUE(engine::remote::RxMsgCheck());
    }
    CloseTvkNet();
    EXPECT_TRUE(platform::Socket::open(platform::Socket::Kind::Udp)->bind({0, RemoteClient::Udp}));
}

TEST_F(Server, ACommandThatEndsBeforeItsChannelIsIgnored)
{
    addBoard();
    switchOn();
    positions[0].Stat = Selected;
    RemoteClient client;
    client.send(QByteArray("\x06\x00\x05", 3));
    EXPECT_EQ(client.ask(echo).at<quint16>(0), 0);
    EXPECT_TRUE(positions[0].Stat == Selected);
}

TEST_F(Server, ServesOneRequestAtATime)
{
    addBoard();
    switchOn();
    putProcedure(procedureFile("Long.000"), "", {rest().end("StepTime", " = ", "1:0:0"), endStep()});
    positions[7].Stat = Selected;
    RemoteClient first, second(RemoteClient::Tcp);
    static std::function<void()> inTheMiddle; // at each message to the board
    inTheMiddle = [&, isSent = false]() mutable {
        if (positions[0].Stat == Starting && !std::exchange(isSent, true)) {
            second.send(Packet(4, 1, 7, 1).bytes);
            processEventsFor(std::chrono::milliseconds(200)); // as a laboratory's own library may
        }
    };
    engine::neighbours::dialogs().AddCommStatsMessage = [](const records::MsgType &, bool, quint16) {
        inTheMiddle();
    };
    EXPECT_EQ(first.ask(startWithNames(2, 0, "A", "Long")).result(), 0);
    // In the middle of the start it would have found the selection set aside.
    EXPECT_EQ(Packet(second.receive()).at<quint16>(10), 1);
}

TEST_F(Server, AResetWaitsForTheOperatorsAndHoldsUpNoOtherClient)
{
    addBoard();
    switchOn();
    positions[0].Stat = Selected;
    RemoteClient resetter, reader;
    {
        const engine::start::UnderWay operatorsStart;
        resetter.send(Packet(6, 5, 0).bytes);
        resetter.send(echo.bytes);
        EXPECT_EQ(reader.ask(Packet(4, 1, 0, 1)).at<quint16>(10), 1);
        EXPECT_FALSE(resetter.hasReply());
    }
    EXPECT_EQ(resetter.receive().size(), 8);
    EXPECT_EQ(resetter.receive().size(), 512);
    EXPECT_TRUE(positions[0].Stat == Available);
}

TEST_F(Server, AStopGoesAheadOfWhatWaitsForTheOperator)
{
    addBoard();
    switchOn();
    putProcedure(procedureFile("Long.000"), "", {rest().end("StepTime", " = ", "1:0:0"), endStep()});
    RemoteClient client;
    for (const quint16 channel : {1, 2})
        ASSERT_EQ(client.ask(startWithNames(2, channel, "Running", "Long")).result(), 0);
    ASSERT_TRUE(reaches(1, Active) && reaches(2, Active));
    positions[5].Stat = Selected;
    {
        const engine::start::UnderWay operatorsStart;
        for (const Packet &request : {Packet(6, 5, 3), startWithNames(2, 4, "Late", "Long"),
                                      startWithNames(2, 0xFFFF, "Late", "Long"), Packet(6, 4, 1),
                                      Packet(6, 4, 2), Packet(6, 3, 1), Packet(6, 3, 4)})
            client.send(request.bytes);
        ASSERT_TRUE(reaches(1, Suspended));
        for (const int channel : {1, 4})
            EXPECT_EQ(Packet(client.receive()).at<quint16>(4), channel);
        EXPECT_FALSE(client.hasReply());
    }
    EXPECT_EQ(Packet(client.receive()).at<quint16>(2), 5);
    for (int start = 0; start < 2; ++start)
        EXPECT_EQ(Packet(client.receive()).result(), 24);
    for (const int resumed : {1, 2})
        EXPECT_EQ(Packet(client.receive()).at<quint16>(4), resumed);
    EXPECT_TRUE(positions[1].Stat == Suspended && positions[4].Stat == Available
                && positions[5].Stat == Selected);
}

// A script has given up waiting for its start, connected anew, and stops the channel.
TEST_F(Server, AStopCallsOffTheEarlierStartsOfOtherClients)
{
    using enum engine::remote::Request;
    switchOn();
    positions[2].Stat = Selected;
    positions[3].Stat = Blocked; // joined with channel 2
    for (const auto &[isAdmitted, stopped] : {std::pair(true, 2), {true, 3}, {false, 2}}) {
        const QString stop = "stop" + QString::number(stopped);
        engine::base::remoteUsers().UseAuthentication = !isAdmitted;
        QStringList served;
        engine::remote::Turns turns;
        const auto send = [&](const QString &client, engine::remote::Request request, int channel) {
            const auto serve = [&, client, channel](engine::remote::Treatment treatment) {
                const bool isRefused = treatment == engine::remote::Treatment::Refuse;
                served << client + QString::number(channel) + (isRefused ? " refused" : "");
            };
            turns.add({{engine::remote::Client::Udp, "", client}, serve, {request, channel}});
        };
        {
            const engine::start::UnderWay operatorsStart;
            send("a", StartTest, 2);
            send("b", StartTest, 3);
            send("c", StartTest, records::remote::allChannels);
            send("d", Reset, 5);
            send("d", Resume, 2);
            send("stop", Suspend, stopped);
            turns.serveWhatMay();
            EXPECT_TRUE(eventually([&] { return served.contains(stop); }));
        }
        EXPECT_TRUE(eventually([&] { return served.size() == 6; }));
        served.sort();
        EXPECT_EQ(served.join(", "), (isAdmitted ? "a2 refused, b3, c65535 refused, d2 refused, d5, "
                                                 : "a2, b3, c65535, d2, d5, ")
                                         + stop);
    }
}

TEST_F(Server, SeveralRequestsWithoutPayloadMayArriveAsOne)
{
    addBoard();
    switchOn();
    for (int channel = 0; channel < 8; ++channel)
        positions[channel].Stat = Completed;
    RemoteClient client(RemoteClient::Tcp);
    QByteArray sent;
    for (quint16 channel = 0; channel < 8; ++channel)
        sent += Packet(6, 6, channel).bytes;
    client.send(sent);
    EXPECT_TRUE(eventually([&] {
        return std::ranges::all_of(positions, [](const auto &each) { return each.Stat == Available; });
    }));
    for (qsizetype received = 0; received < sent.size();)
        received += client.receive().size();
    // A client may pad its request, and what it doesn't use may hold anything.
    EXPECT_EQ(client.ask(Packet(4, 2, 0, 2).put(8, QByteArray(8, '\0'))).bytes.size(), 16);
    EXPECT_FALSE(client.hasReply());
}

TEST_F(Server, AStartThatHasWaitedForTooLongIsRefused)
{
    using engine::remote::Treatment;
    switchOn();
    const engine::start::UnderWay operatorsStart;
    engine::remote::Turns turns;
    std::vector<Treatment> served;
    for (const quint64 waitedMs : {31'000, 1'000})
        turns.add({{engine::remote::Client::Udp, "", QString::number(waitedMs)},
                   [&](Treatment treatment) { served.push_back(treatment); },
                   {engine::remote::Request::StartTest, 1},
                   engine::base::GetTickCount64ms() - waitedMs});
    turns.serveWhatMay();
    processEventsFor(50ms);
    EXPECT_EQ(served, std::vector{Treatment::Refuse});
}

TEST_F(Server, NoStopIsTooMuchUnlessItRepeatsOne)
{
    using engine::remote::Request;
    switchOn();
    engine::remote::Turns turns;
    while (!turns.isFullFor({}, {}))
        turns.add({});
    for (const int channel : {1, 2}) {
        EXPECT_FALSE(turns.isFullFor({}, {Request::Suspend, channel}));
        turns.add({.order = {Request::Suspend, channel}});
    }
    EXPECT_TRUE(turns.isFullFor({}, {Request::Suspend, 1}));
    positions[3].Stat = Blocked; // joined with channel 2
    EXPECT_TRUE(turns.isFullFor({}, {Request::Suspend, 3}));
    turns.add({.order = {Request::Resume, 1}});
    EXPECT_FALSE(turns.isFullFor({}, {Request::Suspend, 1}));
}

TEST_F(Server, AFloodThatWaitsDropsNobodyElsesRequest)
{
    addBoard();
    switchOn();
    RemoteClient flooder, other;
    const engine::start::UnderWay operatorsStart;
    flooder.send(Packet(6, 5, 0).bytes);
    for (int round = 0; round < 30; ++round) {
        for (int number = 0; number < 10; ++number)
            flooder.send(echo.bytes);
        ASSERT_EQ(other.ask(echo).bytes.size(), 512);
    }
}

// Two scripts that select and start would else start each other's cells.
TEST_F(Server, RequestsAreServedInTheOrderOfTheirArrivalWithoutPauses)
{
    openRemoteControl();
    const std::string sent = std::string(100, 'a') + "bab";
    std::string served;
    engine::remote::Turns turns;
    for (const char name : sent)
        turns.add({{engine::remote::Client::Udp, "", QString(name)}, [&, name](auto) { served += name; }});
    turns.serveWhatMay();
    size_t rounds = 0;
    EXPECT_TRUE(eventually([&] { return ++rounds && served.size() == sent.size(); }));
    EXPECT_EQ(served, sent);
    EXPECT_LE(rounds, 2 * sent.size());
}

TEST_F(Server, AStopWaitsForNoStartsOfOtherChannelsByAnotherClient)
{
    using enum engine::remote::Request;
    openRemoteControl();
    QStringList served;
    engine::remote::Turns turns;
    const auto send = [&](const QString &client, engine::remote::Request request, int channel) {
        const QString name = client + QString::number(channel);
        turns.add({{engine::remote::Client::Udp, "", client},
                   [&, name](auto) { served << name; },
                   {request, channel}});
    };
    for (const int channel : {1, 2, 3, 4})
        send("starts", StartTest, channel);
    positions[6].Stat = Blocked; // joined with channel 5
    send("resumes", Resume, 6);
    for (const int channel : {2, 7, 5})
        send("stops", Suspend, channel);
    turns.serveWhatMay();
    EXPECT_TRUE(eventually([&] { return served.size() == 8; }));
    EXPECT_EQ(served.join(' '), "starts1 starts2 stops2 stops7 starts3 starts4 resumes6 stops5");
}

TEST_F(Server, LogsRequestsAndRepliesWithoutThePassword)
{
    switchOn();
    status[1].voltage = 0xFFFF;
    RemoteClient client;
    client.ask(echo);
    engine::remote::setLogging(true);
    client.ask(Packet(4, 2, 0, 2));
    client.ask(setOutput(1, 0.5));
    client.logIn("anna", "secret");
    const QString path = sysPath + "\\TvkNetLog.txt";
    ASSERT_TRUE(eventually([&] { return platform::fileExists(path) && contentOf(path).count('\n') == 13; }));
    const QStringList lines = must(platform::readLines(path));
    const QString indent(10, u'\t');
    EXPECT_TRUE(lines[0].startsWith("Time Stamp\tTime ms\tSource IP\t"));
    EXPECT_EQ(lines[1].section(u'\t', 2, 7), QString("127.0.0.1\t\t%1\t\tUDP\t8").arg(client.ownPort()));
    EXPECT_EQ(lines[2], indent + "RxType=4\tSubType=2\tChan=0\tLen=2\t");
    EXPECT_EQ(lines[3].section(u'\t', 2, 7), "\t127.0.0.1\t\t57550\tUDP\t16");
    EXPECT_EQ(lines[3].section(u'\t', 10), "  04 00 02 00 00 00 02 00   00 00 00 00 00 00 A0 40 ");
    EXPECT_EQ(lines[4], indent + "TxType=4\tSubType=2\tChan=0\tLen=2\tVoltages\t0.000\t5.000\t");
    EXPECT_THAT(lines[6].toStdString(), HasSubstr("Set direct mode output\tCurrent=0.500\tVoltage=-1.000\t"));
    EXPECT_TRUE(lines[9].endsWith("04 61 6E 6E 61 06 ** **   ** ** ** ** "));
}

TEST_F(Server, RequestsThatAreServedLateDoNotCountAsFailuresOfTheTester)
{
    constexpr int receptionDelayed = 534;
    addBoard();
    switchOn();
    engine::remote::setLogging(true);
    RemoteClient client;
    EXPECT_TRUE(eventually([&] { // a busy machine has events of its own
        const int before = countEvents(1, receptionDelayed);
        engine::base::SysEventCounter() = 0;
        {
            const engine::start::UnderWay operatorsStart;
            client.send(Packet(6, 5, 0).bytes);
            processEventsFor(1500ms); // each code counts once in a second
        }
        EXPECT_EQ(client.receive().size(), 8);
        return countEvents(1, receptionDelayed) > before && engine::base::SysEventCounter() == 0;
    }));
}

TEST_F(Server, SurvivesDamagedRequestsOfEveryKind)
{
    settings.SMB3_Boards = 1;
    addBoard();
    addSmartBatteryBoard();
    switchOn();
    positions[1].SMBbrd = 1;
    putProcedure(procedureFile("Proc.000"), "", {rest().end("StepTime", " = ", "1:0:0"), endStep()});
    engine::remote::setLogging(true);
    std::vector<Packet> samples{
        Packet(1, 3, 0, 4).put(8, "Proc"),
        Packet(1, 5, 0, 2).put(8, "\x03\x01"),
        Packet(1, 6, 0, 9).put(8, "\x03\x02\x05").put(12, "A.000"),
        Packet(1, 6, 0, 9).put(8, "\x03\x03").put(12, "bytes"),
        Packet(1, 7, 0, 12).put(8, "\x03\x01\x08").put(12, "Proc.000"),
        startWithNames(2, 2, "A", "Proc"),
        startWithNames(11, 3, "B", "Proc"),
        startDirect(4, 1),
        setOutput(4, 2),
        Packet(6, 13, 5).put(8, "\x03").put(185, "\x01").putNames(207, {"C", "Proc", "", ""}),
        Packet(6, 14, 6).put(60, "\x01\x01"
                                 "DE"),
        Packet(8, 1).putNames(8, {"anna", "secret"})};
    for (const quint16 group : {1, 3, 4, 5, 6, 7}) {
        for (quint16 number = 1; number <= (group == 7 ? 24 : 15); ++number)
            samples.push_back(Packet(group, number, 1, 2).put(8, QByteArray(40, 1)));
    }
    // There are a hundred of them, so each gets only a share of the usual time.
    const int usualMs = qEnvironmentVariable("TREVIK_MUTATION_MS", "300").toInt();
    qputenv("TREVIK_MUTATION_MS", QByteArray::number(std::max(usualMs / 40, 30)));
    RemoteClient client;
    const Packet marker = Packet(9, 9).put(8, "the end");
    for (const Packet &sample : samples) {
        forEachMutation(sample.bytes, [&](const QByteArray &bytes) {
            client.send(bytes);
            for (QByteArray reply = client.exchange(marker.bytes); !reply.startsWith(marker.bytes);
                 reply = client.receive())
                ASSERT_TRUE(reply.size() >= 8 && reply.size() <= 3848) << bytes.toHex().data();
        });
    }
    // A start that fails may call off others, which is told as an event of its own.
    const auto isFailure = [](const Event &event) { return event.code == 102 && event.p1 != 692; };
    EXPECT_EQ(std::ranges::count_if(eventsIn(sysPath), isFailure), 0);
}

} // namespace
