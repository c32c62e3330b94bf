#include "engine/base/events/sysevents.h"
#include "engine/base/neighbours/dialogs.h"
#include "engine/remote/requests/commands/startdata.h"
#include "engine/start/channel/underway.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/time/clock.h"
#include "records/channel.h"
#include "records/position.h"
#include "records/remote/payload.h"
#include "testing/bench/remotetester.h"
#include "testing/bench/waveform.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

using namespace test;
using enum records::ChannelState;
using platform::trimmedText;

namespace {

struct Commands : testing::Test, RemoteTester {
    Commands()
    {
        settings.CAN_Channels = 1;
        settings.Initialization_Screen = 1;
        addBoard(Transport::Udp, 4);
        switchOn();
        putProcedure(procedureFile("Long.000"), "An hour",
                     {charge("0.1").end("StepTime", " = ", "1:0:0"), endStep()});
    }

    static Packet startData(quint16 channel, const QByteArray &name, float rate = 2)
    {
        return Packet(6, 14, channel)
            .put(8, 5u)
            .put(16, rate)
            .put(60, char(name.size()))
            .put(61, "\x03")
            .put(62, name + "Mine");
    }

    // Of the selection, as the library sends it.
    static Packet shortStart(const QByteArray &test, const QByteArray &procedure)
    {
        return Packet(6, 2, 0xFFFF, 137)
            .put(8, "\x01\x01" + test)
            .put(35, procedure)
            .put(140, 1.0f)
            .put(144, '\0');
    }

    int result(const Packet &request) { return client.ask(request).result(); }

    RemoteClient client;
};

TEST_F(Commands, AClientSendsAProcedureRunsItAndFetchesItsData)
{
    putProcedure("C:\\Own.000", "Sent",
                 {charge("1").end("StepTime", " = ", "1:0:0", "003"), endStep(), endStep()});
    const QByteArray procedure = contentOf("C:\\Own.000");
    RemoteClient tcp(RemoteClient::Tcp);
    tcp.ask(Packet(1, 6).put(8, "\x03\x02\x08").put(12, "Sent.000"));
    for (qsizetype at = 0; at <= procedure.size(); at += 500)
        tcp.ask(Packet(1, 6, 0, quint16(4 + procedure.mid(at, 500).size()))
                    .put(8, "\x03\x03")
                    .put(12, procedure.mid(at, 500)));

    positions[1].Stat = positions[2].Stat = Selected;
    EXPECT_EQ(tcp.ask(startWithNames(11, 5, "Cell", "Sent")).result(), 0);
    EXPECT_EQ(tcp.ask(startWithNames(2, 5, "Cell", "Sent")).payload(), QByteArray(2, '\0'));
    ASSERT_TRUE(flows(5, 1) && reaches(5, Active));
    EXPECT_TRUE(positions[1].Stat == Selected && positions[2].Stat == Selected);
    EXPECT_EQ(tcp.ask(Packet(4, 11, 5)).payload(), "\x04"
                                                   "Cell\x07"
                                                   "By wire\x04Sent\x04Sent");
    EXPECT_EQ(tcp.ask(Packet(4, 6, 5)).payload().left(33), "Cell                     By wire ");
    EXPECT_TRUE(eventually([&] { return std::abs(tcp.ask(Packet(4, 7, 5)).at<float>(38) - 1) < 0.01; }));

    tcp.ask(Packet(6, 6, 5));
    tcp.ask(Packet(6, 3, 5));
    ASSERT_TRUE(reaches(5, Suspended));
    EXPECT_EQ(countEvents(7, 2), 1);
    tcp.ask(Packet(6, 4, 5));
    ASSERT_TRUE(reaches(5, Active));
    engine->ChForceStepFromToDLL(5, 1, 3, ByStepTime, 0);
    ASSERT_TRUE(reaches(5, Completed));
    EXPECT_EQ(tcp.ask(Packet(4, 10, 5)).payload().toHex(), "02000200");
    tcp.ask(Packet(6, 6, 5));
    EXPECT_TRUE(positions[5].Stat == Available);

    QByteArray fetched = tcp.ask(Packet(1, 7).put(8, "\x02\x01\x08").put(12, "Cell.006")).bytes.mid(12);
    while (!fetched.isEmpty() && fetched.size() % 500 == 0 && fetched.size() < 1'000'000)
        fetched += tcp.ask(Packet(1, 7).put(8, "\x02\x04")).bytes.mid(12);
    EXPECT_TRUE(fetched == contentOf(sysPath + "\\Archive\\Cell.006"));
    expectNoGaps(pointsIn(putFile("C:\\Cell.006", fetched)));
    EXPECT_EQ(+settings.Initialization_Screen, 1);
}

TEST_F(Commands, ARefusedStartLeavesNoChannelSelectedAndOpensNoBox)
{
    putFile(procedureFile("Half.000"), contentOf(procedureFile("Long.000")).left(500));
    putFile(sysPath + "\\Archive\\Old.001", "");
    const auto restart = [](const QByteArray &name, float rate) {
        return Packet(6, 13, 0).put(8, "\x03").put(140, rate).put(185, "\x01").putNames(207, {name, "Long"});
    };
    const std::pair<Packet, int> cases[] = {
        {startWithNames(2, 0, "Old", "Long"), 19},
        {startWithNames(2, 0, "A", ""), 14},
        {startWithNames(2, 0, "A", "None"), 14},
        {startWithNames(2, 0, "A", "Half"), 14},
        {startWithNames(2, 0, "..\\A", "Long"), 22},
        {startWithNames(2, 0, "A", "..\\Procedur\\Long"), 22},
        {startWithNames(2, 0, "A", "Long.000..\\Regime.QRF"), 22},
        {startWithNames(2, 0, "A", "Long").put(10, INFINITY), 22},
        {startWithNames(2, 8, "A", "Long"), 24}, // the last channel is 7
        {startDirect(0, 1).put(8, "Old   "), 19},
        {startDirect(0, NAN), 3},
        {startDirect(0, -2, 'D').put(37, 2.5f), 3},
        {startDirect(0, -1, 'D').put(37, 2.5f), 3},
        {restart(QByteArray(254, 'n'), 1), 18},
        {restart("A", NAN), 22},
        {restart("A", 1).put(185, "\x09"), 7},
    };
    positions[3].Stat = Selected;
    for (int number = 0; const auto &[request, code] : cases) {
        EXPECT_EQ(result(request), code) << number;
        EXPECT_TRUE(positions[0].Stat == Available && positions[3].Stat == Selected) << number++;
    }
    processEventsFor(std::chrono::milliseconds(300));
    EXPECT_EQ(user.seen(), QStringList());
    EXPECT_FALSE(statusTexts.filter("Old is not a unique filename").isEmpty());
    EXPECT_EQ(result(restart("A", 1)), 0);
    EXPECT_TRUE(flows(0, 0.1) && positions[3].Stat == Available);
}

TEST_F(Commands, TheShortStartTakesTheSelectionAndNoCanPosition)
{
    positions[4].Stat = Selected;
    client.ask(Packet(6, 1, 0xFFFF).put(8, "\x05"));
    client.ask(Packet(6, 1, 2));
    const Packet start = Packet(6, 2, 0xFFFF, 137)
                             .put(8, "\x01\x01"
                                     "A")
                             .put(35, "Long")
                             .put(144, '\0');
    EXPECT_EQ(client.ask(start).bytes.size(), 8);
    EXPECT_TRUE(reaches(0, Active) && positions[2].Stat == Available && positions[4].Stat == Available);
    EXPECT_EQ(+positions[0].CANpos, 0);
}

// An operator has clicked channel 6, and perhaps the client's too, which its own click then takes out.
TEST_F(Commands, AClientThatSelectsStartsNoCellOfAnOperator)
{
    positions[6].Stat = positions[2].Stat = Selected;
    client.ask(Packet(6, 1, 2));
    EXPECT_EQ(result(startWithNames(2, 0xFFFF, "A", "Long")), 24);
    client.ask(Packet(6, 1, 2));
    EXPECT_EQ(result(startWithNames(2, 0xFFFF, "A", "")), 14); // which is no start
    EXPECT_EQ(result(startWithNames(2, 0xFFFF, "A", "Long")), 0);
    EXPECT_TRUE(reaches(2, Active) && positions[6].Stat == Selected);
    EXPECT_FALSE(statusTexts.filter("not selected them: channels 7").isEmpty());

    engine::remote::setTestNames({{3, "B"}}, {}, {});
    EXPECT_EQ(result(startWithNames(2, 0xFFFF, "All", "Long")), 0);
    EXPECT_TRUE(reaches(3, Active) && positions[6].Stat == Selected);

    EXPECT_EQ(result(startWithNames(2, 0xFFFF, "C", "Long")), 0); // on what the operator has selected for it
    EXPECT_TRUE(reaches(6, Active));
}

// The library's start tells no refusal.
TEST_F(Commands, ARefusedStartsCellsAreNotDrivenByTheNextStart)
{
    client.ask(Packet(6, 1, 0));
    client.ask(shortStart("A", "None"));
    client.ask(Packet(6, 1, 2));
    client.ask(shortStart("B", "Long"));
    EXPECT_TRUE(reaches(2, Active) && positions[0].Stat == Available);

    client.ask(Packet(6, 1, 0));
    client.ask(shortStart("C", "None"));
    client.ask(Packet(6, 1, 2)); // which isn't free any more
    client.ask(shortStart("D", "Long"));
    processEventsFor(std::chrono::milliseconds(300));
    EXPECT_EQ(positions[0].Stat, Available);

    RemoteClient tcp(RemoteClient::Tcp); // whose requests got no replies in time, and arrive as one
    tcp.send(Packet(6, 1, 0).bytes + shortStart("E", "Long").bytes);
    ASSERT_TRUE(reaches(0, Selected));
    tcp.send(Packet(6, 1, 4).bytes);
    ASSERT_TRUE(reaches(4, Selected));
    tcp.send(shortStart("F", "Long").bytes);
    EXPECT_TRUE(reaches(4, Active) && positions[0].Stat == Available);
}

TEST_F(Commands, AStartThatIsCalledOffIsARefusedOne)
{
    client.ask(Packet(6, 1, 0));
    {
        const engine::start::UnderWay operatorsStart;
        client.send(shortStart("A", "Long").bytes);
        client.ask(Packet(6, 3, 0));
    }
    client.receive();
    client.ask(Packet(6, 1, 2));
    client.ask(shortStart("B", "Long"));
    EXPECT_TRUE(reaches(2, Active) && positions[0].Stat == Available);
}

TEST_F(Commands, AClientThatSelectsStartsNoCellOfAnother)
{
    putProcedure(procedureFile("Strong.000"), "", {charge("50").end("StepTime", " = ", "1:0:0"), endStep()});
    RemoteClient first(RemoteClient::Tcp), second(RemoteClient::Tcp);
    first.ask(Packet(6, 1, 2));
    second.ask(Packet(6, 1, 1));
    first.ask(shortStart("A", "Strong")); // which is refused only when it is prepared
    ASSERT_TRUE(reaches(2, Available) && positions[1].Stat == Selected);
    positions[0].Stat = Selected; // by an operator
    first.ask(shortStart("A", "Long"));
    processEventsFor(std::chrono::milliseconds(300));
    EXPECT_TRUE(positions[0].Stat == Selected && positions[1].Stat == Selected);

    // Some scripts open a connection for each request. They take nothing of one that is still there.
    RemoteClient(RemoteClient::Tcp).ask(Packet(6, 1, 3));
    RemoteClient(RemoteClient::Tcp).ask(shortStart("C", "Long"));
    EXPECT_TRUE(reaches(3, Active) && positions[1].Stat == Selected);
    // Others select over one connection and start over another, which never takes an operator's cells.
    RemoteClient(RemoteClient::Tcp).ask(shortStart("B", "Long"));
    EXPECT_TRUE(reaches(1, Active) && positions[0].Stat == Selected);
}

TEST_F(Commands, AScriptMayOpenAConnectionForEachRequest)
{
    const auto ask = [](const Packet &request) { RemoteClient(RemoteClient::Tcp).ask(request); };
    positions[7].Stat = Selected; // by an operator
    ask(Packet(6, 1, 0));
    ask(shortStart("A", "None"));
    ask(Packet(6, 1, 2));
    ask(shortStart("B", "Long"));
    ask(shortStart("B", "Long")); // as if no reply had come in time
    EXPECT_TRUE(reaches(2, Active) && positions[0].Stat == Available && positions[7].Stat == Selected);
}

TEST_F(Commands, ARefusedClientMayTryAgainBesideOthers)
{
    RemoteClient other(RemoteClient::Tcp);
    client.ask(Packet(6, 1, 0));
    client.ask(shortStart("A", "None"));
    other.ask(Packet(6, 1, 2));
    other.ask(shortStart("B", "Long"));
    EXPECT_TRUE(reaches(2, Active) && positions[0].Stat == Selected);
    client.ask(shortStart("A", "Long"));
    EXPECT_TRUE(reaches(0, Active));
}

TEST_F(Commands, AClientWhoseCellIsNotFreeStartsNoOtherInItsPlace)
{
    const auto ask = [](const Packet &request) { RemoteClient(RemoteClient::Tcp).ask(request); };
    RemoteClient first(RemoteClient::Tcp), second(RemoteClient::Tcp);
    positions[7].Stat = Selected; // by an operator
    first.ask(Packet(6, 1, 0));
    second.ask(Packet(6, 1, 0)); // releases it
    second.ask(Packet(6, 1, 0));
    second.ask(shortStart("A", "Long"));
    ASSERT_TRUE(reaches(0, Active));
    first.ask(shortStart("B", "Long"));

    second.ask(Packet(6, 1, 4));
    ask(Packet(6, 1, 0)); // which runs
    ask(shortStart("C", "Long"));
    processEventsFor(std::chrono::milliseconds(300));
    EXPECT_TRUE(positions[7].Stat == Selected && positions[4].Stat == Selected);
    second.ask(Packet(6, 1, 4));
    second.ask(Packet(6, 1, 4));
    ask(shortStart("C", "Long")); // of what has been selected since
    EXPECT_TRUE(reaches(4, Active) && positions[7].Stat == Selected);
}

TEST_F(Commands, AStopThatOvertakesItsStartIsNotLost)
{
    engine->MainTimerEnabled(0);
    positions[0].Stat = positions[1].Stat = Selected;
    ASSERT_EQ(result(startWithNames(2, 0xFFFF, "A", "Long")), 0);
    for (const Packet &request : {Packet(6, 3, 0), Packet(6, 3, 1), Packet(6, 4, 1)})
        client.ask(request);
    engine->MainTimerEnabled(records::wordTrue);
    EXPECT_TRUE(reaches(0, Suspended) && flows(1, 0.1));
    EXPECT_EQ(amperes(0), 0);
}

// TvkNetLib waits for a reply for a second, and sends `Len` bytes behind each header.
TEST_F(Commands, AStopMayArriveWithTheRequestThatGotNoReply)
{
    ASSERT_EQ(result(startWithNames(2, 1, "A", "Long")), 0);
    RemoteClient tcp(RemoteClient::Tcp);
    for (const Packet &first : {Packet(4, 2, 0, 8), Packet(6, 8, 0, 18)}) {
        ASSERT_TRUE(reaches(1, Active));
        tcp.send(Packet(first).put(8, QByteArray(first.length(), '\0')).bytes + Packet(6, 3, 1).bytes);
        EXPECT_TRUE(reaches(1, Suspended)) << first.length();
        client.ask(Packet(6, 4, 1));
    }
    ASSERT_TRUE(reaches(1, Active));
    const QByteArray setPoint = Packet(6, 8, 0, 18).put(8, QByteArray(18, '\0')).bytes;
    tcp.send(setPoint + Packet(4, 3, 0).bytes + setPoint + Packet(6, 3, 1).bytes);
    EXPECT_TRUE(reaches(1, Suspended));
}

TEST_F(Commands, AStopThatNamesTheSecondOfTwoJoinedChannelsStopsTheirCell)
{
    combinedChannels[0].NumBlocked = 1;
    positions[1].Stat = Blocked;
    ASSERT_EQ(result(startWithNames(2, 0, "A", "Long")), 0);
    ASSERT_TRUE(reaches(0, Active));
    client.ask(Packet(6, 3, 1));
    EXPECT_TRUE(reaches(0, Suspended));
    EXPECT_EQ(amperes(0), 0);
    client.ask(Packet(6, 4, 1));
    EXPECT_TRUE(reaches(0, Active));

    client.ask(Packet(6, 3, 1));
    EXPECT_EQ(amperes(0), 0);
    client.ask(Packet(6, 4, 1)); // before the board has told of the stop
    EXPECT_TRUE(flows(0, 0.2));
}

TEST_F(Commands, AnArchivedTestGoesOnInAnotherChannel)
{
    ASSERT_EQ(result(startWithNames(2, 0, "Cell", "Long")), 0);
    ASSERT_TRUE(eventually([&] { return client.ask(Packet(4, 7, 0)).at<float>(22) > 2; }));
    client.ask(Packet(6, 3, 0));
    ASSERT_TRUE(reaches(0, Suspended));
    const float testTime = client.ask(Packet(4, 7, 0)).at<float>(22);
    client.ask(Packet(6, 5, 0));
    const std::size_t archived = pointsIn(sysPath + "\\Archive\\Cell.001").size();

    // Appended, with the archived procedure, and at the archived times, step and counts.
    const auto restart = [](const QByteArray &name) {
        Packet request = Packet(6, 13, 2).put(8, "\x03").put(140, 1.0f).put(145, "\x03");
        for (const int offset : {177, 181, 199, 203})
            request.put(offset, -1.0f);
        return request.put(185, QByteArray(14, '\xFF')).putNames(207, {"", "", "Again", name});
    };
    EXPECT_EQ(result(restart("None.001")), 4);
    EXPECT_EQ(result(restart("..\\Archive\\Cell.001")), 5);
    ASSERT_EQ(result(restart("Cell.001")), 0);
    ASSERT_TRUE(flows(2, 0.1) && reaches(2, Active));
    client.ask(Packet(6, 5, 2));
    const auto points = pointsIn(sysPath + "\\Archive\\Cell.003");
    ASSERT_GT(points.size(), archived);
    EXPECT_GE(points[archived].TestTime, testTime - 0.01);
}

// The archive's share hangs until it has seen the boards polled: the archived file is a pipe.
TEST_F(Commands, AnArchivedTestIsReadWhileTheBoardsArePolled)
{
    static std::atomic<int> messages;
    engine::neighbours::dialogs().AddCommStatsMessage = [](const records::MsgType &, bool, quint16) {
        ++messages;
    };
    const QString archived = sysPath + "\\Archive\\Cell.001";
    must(platform::makeFolders(platform::folderOf(archived)));
    const QByteArray pipe = platform::nativePath(archived).toLocal8Bit();
    ASSERT_EQ(::mkfifo(pipe.constData(), 0600), 0);
    bool arePolled = false;
    const std::jthread share([&, enough = messages + 100, end = platform::tick64() + 20'000] {
        int opened = -1;
        while (opened < 0 && platform::tick64() < end) {
            platform::sleepMs(1);
            arePolled = messages >= enough;
            if (arePolled)
                opened = ::open(pipe.constData(), O_WRONLY | O_NONBLOCK);
        }
        ::close(opened < 0 ? ::open(pipe.constData(), O_RDWR) : opened);
    });
    const Packet restart = Packet(6, 13, 2).put(8, "\x03").put(140, 1.0f).put(145, "\x03").put(185, "\x01");
    EXPECT_EQ(result(Packet(restart).putNames(207, {"", "", "", "Cell.001"})), 5);
    EXPECT_TRUE(arePolled);
}

TEST_F(Commands, ARegimeBeginsWithItsFirstProcedure)
{
    for (const char *name : {"Week.QRF", "Life 0.5C.QRF"})
        putFile(procedureFile(QString("RegimeFiles\\") + name), "Long.000\r\n");
    const auto fixed = [](quint16 channel, const char *regime) {
        return Packet(6, 2, channel)
            .put(8, "\x02\x02")
            .put(10, "A" + QByteArray::number(channel))
            .put(35, "Other")
            .put(194, regime);
    };
    for (int channel = 0;
         const Packet &request : {fixed(0, "Week"), startWithNames(2, 1, "B", "Long.000Week.QRF"),
                                  fixed(2, "Week.QRF"), fixed(3, "Life 0.5C")}) {
        EXPECT_EQ(result(request), 0);
        EXPECT_TRUE(reaches(channel, Active));
        EXPECT_EQ(+positions[channel++].RegimePos, 1);
    }
}

TEST_F(Commands, StartDataGoToTheNextStart)
{
    putFile(sysPath + "\\Archive\\Old.001", "");
    EXPECT_EQ(result(startData(0, "Own")), 24);
    positions[0].Stat = positions[1].Stat = Selected;
    for (const auto &[name, code] : {std::pair(QByteArray(251, 'n'), 18), {"", 22}, {"..\\A", 22}}) {
        EXPECT_EQ(result(startData(0, name)), code);
        EXPECT_TRUE(engine::remote::startDataFor({0}).empty());
    }
    EXPECT_EQ(result(startData(0, "Left")), 0);
    client.ask(Packet(6, 1, 0)); // deselects it: what somebody else starts there later is another test
    EXPECT_TRUE(engine::remote::startDataFor({0}).empty());
    client.ask(Packet(6, 1, 0xFFFF).put(8, "\x03"));
    EXPECT_EQ(result(startData(0, "Old")), 19);
    EXPECT_EQ(result(startData(0, "Own")), 0);
    EXPECT_EQ(result(startWithNames(2, 0xFFFF, "All", "Long")), 0);
    ASSERT_TRUE(reaches(0, Active) && reaches(1, Active));
    EXPECT_EQ(trimmedText(positions[0].DataFileName) + trimmedText(positions[0].TestComment)
                  + trimmedText(positions[1].DataFileName),
              "Own.001MinAll.002");
    EXPECT_EQ(std::tuple(+status[0].cycle, +positions[0].EndCycle, +positions[0].CrateVal),
              std::tuple(5, 0, 2));
}

TEST_F(Commands, StartDataAreNotUsedUpByTheStartOfAnotherChannel)
{
    positions[0].Stat = Selected;
    ASSERT_EQ(result(startData(0, "Own", 3)), 0);
    ASSERT_EQ(RemoteClient().ask(startWithNames(2, 5, "Other", "Long")).result(), 0);
    ASSERT_TRUE(reaches(5, Active));
    ASSERT_EQ(result(startWithNames(2, 0xFFFF, "All", "Long")), 0);
    EXPECT_EQ(+positions[0].CrateVal, 3);
}

// A script has left them behind, and somebody starts the channel by hand.
TEST_F(Commands, TheOperatorIsAskedWhetherStartDataAreMeant)
{
    settings.Initialization_Screen = 0;
    records::TStartTestParams byHand = dialog();
    platform::setField(byHand.PName, u"Long.000");
    byHand.Crate = 0.5f;
    for (int channel = 0;
         const auto &[answer, rate] : {std::pair(platform::Button::No, 0.5), {platform::Button::Yes, 3.0}}) {
        positions[channel].Stat = Selected;
        ASSERT_EQ(result(startData(quint16(channel), "Own", 3)), 0);
        user.willAnswer(answer);
        submit(byHand);
        ASSERT_TRUE(reaches(channel, Active));
        EXPECT_EQ(+positions[channel].CrateVal, float(rate));
        EXPECT_THAT(user.seen().join(u'|').toStdString(),
                    testing::HasSubstr("Channel " + std::to_string(++channel) + ": \"Own\", 3 C"));
    }
}

TEST_F(Commands, AListOfNamesSelectsOnlyFreeChannelsAndBringsItsValues)
{
    ASSERT_EQ(result(startWithNames(2, 0, "Running", "Long")), 0);
    ASSERT_TRUE(reaches(0, Active));
    positions[2].Stat = Selected;
    result(startData(2, "Own", 3));
    engine::remote::setTestNames({{0, "A"}, {1, "B"}, {2, "C"}, {8, "D"}},
                                 records::remote::messageFrom(startData(1, "", 0.5).bytes), {});
    EXPECT_TRUE(positions[0].Stat == Active);
    EXPECT_EQ(result(startWithNames(2, 0xFFFF, "All", "Long")), 0);
    for (const auto &[channel, name, rate] :
         {std::tuple(0, "Running.001", 1.0), {1, "B.002", 0.5}, {2, "C.003", 3.0}})
        EXPECT_EQ(std::pair(trimmedText(positions[channel].DataFileName), +positions[channel].CrateVal),
                  std::pair(QString(name), float(rate)));
}

TEST_F(Commands, ACheckTellsWhyAProcedureWouldNotStart)
{
    putProcedure(procedureFile("Strong.000"), "", {charge("50").end("StepTime", " = ", "1:0:0"), endStep()});
    EXPECT_EQ(result(startWithNames(11, 0, "A", "None")), 2);
    EXPECT_EQ(result(startWithNames(11, 0, "A", "Strong")), 7);
    int texts = 0;
    while (client.ask(Packet(6, 12)).length() > 0)
        ASSERT_LT(++texts, 100);
    EXPECT_GT(texts, 0);
}

// Or a client could shut the tester down by asking.
TEST_F(Commands, RefusedQuestionsAndStartsDoNotCountAsFailuresOfTheTester)
{
    putProcedure(procedureFile("Strong.000"), "", {charge("50").end("StepTime", " = ", "1:0:0"), endStep()});
    EXPECT_TRUE(eventually([&] {                   // a busy machine has events of its own
        processEventsFor(std::chrono::seconds(1)); // each code counts once in this time
        engine::base::SysEventCounter() = 0;
        EXPECT_EQ(result(startWithNames(11, 0, "A", "Strong")), 7);
        EXPECT_EQ(result(startWithNames(2, 0, "A", "Strong")), 0);
        EXPECT_TRUE(reaches(0, Available));
        return engine::base::SysEventCounter() == 0;
    }));
}

TEST_F(Commands, SafetyLimitsChangeOnlyOnAFreeChannelAndWithinItsRange)
{
    using Limits = std::array<float, 6>;
    const Limits old{5, 0, 5, 5, 25, 25}, wanted{4.2f, 2.5, 1, 2, 3, 4};
    const auto set = [&](quint16 channel, const Limits &limits) {
        return client.ask(Packet(6, 10, channel).put(8, platform::bytesOf(limits))).at<Limits>(8);
    };
    for (std::size_t field = 0; field < wanted.size(); ++field) {
        for (const float wrong : {NAN, INFINITY, -1.0f, 26.0f}) {
            Limits limits = wanted;
            limits[field] = wrong;
            EXPECT_EQ(set(0, limits), old) << field << " " << wrong;
        }
    }
    positions[7].Stat = Selected;
    EXPECT_EQ(set(0xFFFF, wanted), old);
    EXPECT_EQ(set(0, {}), wanted);
    EXPECT_EQ(platform::valueAt<records::ChParm>(contentOf(sysPath + "\\ChData.cfg")).dis.Plim + 0, 4);
}

TEST_F(Commands, ARunningWaveformTakesNewLimits)
{
    const auto limit = [&](float current, float threshold = 0.5f) {
        return result(Packet(6, 15, 0).put(
            8, platform::bytesOf(std::array{current, -1.f, -1.f, -1.f, -1.f, -1.f, threshold})));
    };
    EXPECT_EQ(limit(1), 1);
    putWaveform("Drive", levels("C|I|2|||10||||T|1|4", 100));
    putProcedure(procedureFile("Wave.000"), "",
                 {rest().end("StepTime", " = ", "0:0:1"),
                  Step("ZodeZaro", "", "Drive").end("StepTime", " = ", "1:0:0", "003"), endStep()});
    ASSERT_EQ(result(startWithNames(2, 0, "A", "Wave")), 0);
    ASSERT_TRUE(flows(0, 2));
    ASSERT_TRUE(eventually([&] { return limit(1) == 0; }));
    EXPECT_TRUE(flows(0, 1));
    EXPECT_EQ(limit(1.4f) + limit(INFINITY), 4);

    EXPECT_EQ(limit(0, 5), 0) << "the pack is full";
    EXPECT_TRUE(flows(0, 0));
    EXPECT_EQ(limit(0, 5), 2);
    EXPECT_EQ(limit(1, 5), 0);
    EXPECT_TRUE(flows(0, 1));
}

} // namespace
