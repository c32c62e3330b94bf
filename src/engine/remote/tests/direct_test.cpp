#include "engine/base/neighbours/exec.h"
#include "engine/base/stores/procstore.h"
#include "engine/exec/supervision/procdata.h"
#include "engine/link/polling/longwork.h"
#include "engine/remote/direct/procedure.h"
#include "engine/start/preparation/channeltarget.h"
#include "platform/time/clock.h"
#include "records/remote/commands.h"
#include "simulator/common/loader.h"
#include "testing/bench/remotetester.h"

using namespace test;
using enum records::ChannelState;
using testing::HasSubstr;

namespace {

struct Direct : testing::Test, RemoteTester {
    void switchOn(int boardType = 1, double speed = 4)
    {
        boards[0].brdType = quint8(boardType);
        addBoard(Transport::Udp, speed);
        RemoteTester::switchOn();
    }

    int result(const Packet &request) { return client.ask(request).result(); }

    // As a client does that is told that it came too soon.
    bool takes(const Packet &request)
    {
        return eventually([&] { return result(request) == 0; });
    }

    void driveWithFullCurrentAndThen(float current)
    {
        const auto follows = [this](double flowing) { // its client is heard meanwhile
            return eventually([&] {
                client.ask(Packet(4, 1, 0, 1));
                return std::abs(amperes(0) - flowing) < 0.01;
            });
        };
        ASSERT_EQ(result(startDirect(0, 5).put(37, 4.2f)), 0);
        ASSERT_TRUE(follows(5) && takes(setOutput(0, current).put(12, 4.2f)) && follows(current));
    }
    // In amperes, within the time in which the set point may be restored.
    double mostAfterResuming()
    {
        EXPECT_TRUE(reaches(0, Suspended));
        const qint64 begin = status[0].test_time;
        client.ask(Packet(6, 4, 0));
        double most = 0;
        EXPECT_TRUE(eventually([&] {
            client.ask(Packet(4, 1, 0, 1));
            most = std::max(most, amperes(0));
            return status[0].test_time > begin + 100;
        }));
        return most;
    }

    RemoteClient client;
};

TEST_F(Direct, TheCellFollowsTheSetPoints)
{
    switchOn();
    EXPECT_EQ(result(setOutput(2, 1)), 4);
    EXPECT_EQ(client.ask(startDirect(2, 1)).payload(), QByteArray(2, '\0'));
    // It doesn't run yet, or on a busy machine only just.
    EXPECT_THAT(result(setOutput(2, 1)), testing::AnyOf(2, 3, 5));
    ASSERT_TRUE(flows(2, 1));
    struct Case {
        float current;
        char mode;
        quint8 range;
        double flowing;
    };
    for (const Case &c : {Case{2, 'C', 4, 2}, Case{0.5, 'D', 4, -0.5}, Case{0.1f, 'C', 3, 0.1},
                          Case{1, 'D', 3, -0.15}, Case{1, 'R', 4, 0}, Case{1.5, 'C', 7, 1.5}}) {
        ASSERT_TRUE(takes(setOutput(2, c.current, c.mode, c.range)));
        EXPECT_TRUE(flows(2, c.flowing)) << c.current << c.mode << " " << amperes(2);
    }
    EXPECT_EQ(result(setOutput(2, NAN)), 6);
    EXPECT_EQ(result(setOutput(2, INFINITY)), 6);
    EXPECT_TRUE(eventually([&] { return result(setOutput(2, -2, 'D').put(12, 2.5f)) == 6; }));
    EXPECT_TRUE(flows(2, 0) && takes(setOutput(2, 1.5)) && flows(2, 1.5));
    EXPECT_EQ(countEvents(1, 538), 0);

    engine->ChForceStepDLL(2);
    EXPECT_TRUE(eventually([&] { return countEvents(1, 538) == 1; }) && flows(2, 1.5));
}

TEST_F(Direct, TheCellFollowsASetPointAlsoInWhatTheStartLeftFree)
{
    switchOn();
    ASSERT_EQ(result(startDirect(2, 5).put(37, 4.2f)), 0); // the channel's full current
    ASSERT_TRUE(flows(2, 5) && takes(setOutput(2, 0.5).put(12, 4.2f)));
    EXPECT_TRUE(flows(2, 0.5)) << amperes(2);
    EXPECT_TRUE(takes(setOutput(2, -1).put(12, 4.2f)) && flows(2, 5)) << amperes(2);

    ASSERT_EQ(result(startDirect(3, 1)), 0);
    ASSERT_TRUE(flows(3, 1) && takes(setOutput(3, 1).put(12, 2.0f))); // the cell has more
    EXPECT_TRUE(eventually([&] { return amperes(3) < 0.01; })) << amperes(3);
}

// 2 W at more than 3 V.
TEST_F(Direct, APowerNeedsNoCurrent)
{
    switchOn();
    ASSERT_EQ(result(startDirect(0, -1, 'D').put(41, 2.0f)), 0);
    EXPECT_TRUE(eventually([&] { return amperes(0) < -0.4; }) && amperes(0) > -0.7) << amperes(0);
    EXPECT_TRUE(takes(setOutput(0, -1, 'D').put(16, 1.0f)));
    EXPECT_TRUE(eventually([&] { return amperes(0) > -0.35; }) && amperes(0) < -0.2) << amperes(0);
}

TEST_F(Direct, AResumedChannelGoesOnWithItsLastSetPoint)
{
    switchOn(1, 1);
    driveWithFullCurrentAndThen(2);
    client.ask(Packet(6, 3, 0));
    EXPECT_NEAR(mostAfterResuming(), 2, 0.01);
}

// A late reply may pass for the answer to a write that got lost.
TEST_F(Direct, AResumedChannelGetsItsSetPointAgainWhereItsBoardHasMissedIt)
{
    static simulator::SimulatedBoard *board;
    switchOn(1, 1);
    driveWithFullCurrentAndThen(2);
    client.ask(Packet(6, 3, 0));
    ASSERT_TRUE(reaches(0, Suspended));
    board = simulatedBoards.front().get();
    engine::neighbours::exec().noteChannelReloaded = [](int channel) {
        engine::exec::noteChannelReloaded(channel);
        board->setFaults({.lostBlocks = 1});
    };
    client.ask(Packet(6, 4, 0));
    ASSERT_TRUE(eventually([&] { return amperes(0) > 0; }));
    EXPECT_TRUE(flows(0, 2)) << amperes(0);
}

TEST_F(Direct, AResumedChannelGoesOnWithItsLastSetPointAlsoWhenItsClientWasSilent)
{
    putFile(sysPath + "\\System.ini", "[Misc_Options]\r\nTvkNetDirectModeWD=5\r\n");
    switchOn(1, 1);
    driveWithFullCurrentAndThen(2);
    EXPECT_NEAR(mostAfterResuming(), 2, 0.01);
    EXPECT_TRUE(takes(setOutput(0, 0).put(12, 4.2f)) && flows(0, 0));
}

// Its step ends after 25 days, the longest time that a board counts.
TEST_F(Direct, ARestGoesOnBehindTheEndOfItsStep)
{
    const auto rests = [this](qint64 begin) {
        return eventually([&] { return status[0].Step == 9 && status[0].test_time > begin; });
    };
    switchOn();
    ASSERT_EQ(result(startDirect(0, 1, 'R')), 0);
    ASSERT_TRUE(rests(0));
    records::dlERParam end{};
    ASSERT_EQ(engine::base::GetCompiledEndCond(0, 9, 0, end), 0);
    const qint64 begin = status[0].test_time;
    engine->ChForceStepFromToDLL(0, 10, end.SGoto, 129, 0);
    EXPECT_TRUE(rests(begin + 50));
    EXPECT_TRUE(takes(setOutput(0, 1)) && flows(0, 1));
}

TEST_F(Direct, SetPointsInQuickSuccessionAreRefused)
{
    switchOn(1, 1);
    ASSERT_EQ(result(startDirect(0, 1)), 0);
    ASSERT_TRUE(flows(0, 1));
    EXPECT_TRUE(
        eventually([&] { return result(setOutput(0, float(status[0].test_time % 100) / 100)) == 3; }));
}

// Some clients don't look at the answer.
TEST_F(Direct, ARefusedSetPointCountsAsSoonAsItMay)
{
    const auto point = [](float current, char mode = 'C') {
        return setOutput(0, current, mode).put(12, mode == 'C' ? 4.2f : 2.5f);
    };
    switchOn(1, 1);
    ASSERT_EQ(result(startDirect(0, 5).put(37, 4.2f)), 0); // the channel's full current
    result(point(1));                                      // it doesn't run yet
    EXPECT_TRUE(flows(0, 1)) << amperes(0);
    ASSERT_TRUE(takes(point(2)));
    result(point(0.5)); // too soon
    EXPECT_TRUE(flows(0, 0.5)) << amperes(0);
    RemoteClient tcp(RemoteClient::Tcp); // whose first request got no reply in time
    tcp.send(point(2).put(6, quint16(18)).bytes + point(1).put(6, quint16(18)).bytes);
    EXPECT_TRUE(flows(0, 1)) << amperes(0);

    for (const auto &[current, mode] : {std::pair(0.25f, 'C'), {0.5f, 'D'}}) {
        client.ask(Packet(6, 3, 0));
        ASSERT_TRUE(reaches(0, Suspended));
        EXPECT_EQ(result(point(current, mode)), 2);
        EXPECT_LT(mostAfterResuming(), 0.26);
        EXPECT_TRUE(flows(0, mode == 'C' ? current : -current)) << amperes(0);
    }
    EXPECT_TRUE(eventually([&] { return result(point(-0.01f)) == 6; }) && flows(0, 0)) << amperes(0);
}

// It reads as active until its board tells of the stop.
TEST_F(Direct, AStoppedChannelThatGetsASetPointAtOnceIsResumedWithNoOther)
{
    switchOn(1, 1);
    driveWithFullCurrentAndThen(1);
    client.ask(Packet(6, 3, 0));
    result(setOutput(0, 0, 'R'));
    EXPECT_LT(mostAfterResuming(), 0.01);
}

TEST_F(Direct, ASetPointThatTheBoardDoesNotTakeIsNoSuccess)
{
    switchOn();
    ASSERT_EQ(result(startDirect(0, 1)), 0);
    ASSERT_TRUE(flows(0, 1));
    const qint64 begin = status[0].test_time; // a set point that follows at once is refused as too soon
    ASSERT_TRUE(eventually([&] { return status[0].test_time > begin + 20; }));
    engine->MainTimerEnabled(0);
    simulatedBoards.clear();
    EXPECT_EQ(result(setOutput(0, 2)), 2);
}

TEST_F(Direct, ARangeThatTheBoardLacksGivesTheSameCurrent)
{
    switchOn(6);
    ASSERT_EQ(result(startDirect(0, 0.1f, 'C', 3)), 0);
    EXPECT_TRUE(flows(0, 0.1)) << amperes(0);
}

TEST_F(Direct, ASilentClientsChannelIsStoppedAlsoAfterASecondStart)
{
    putFile(sysPath + "\\System.ini", "[Misc_Options]\r\nTvkNetDirectModeWD=5\r\n");
    switchOn();
    ASSERT_EQ(result(startDirect(0, 1)), 0);
    ASSERT_TRUE(eventually([&] { return client.ask(Packet(4, 9, 0, 1)).at<float>(8) > 12; }));
    EXPECT_TRUE(stateOf(0) == Active);
    EXPECT_EQ(result(startDirect(0, 2)), 2);
    EXPECT_TRUE(reaches(0, Suspended) && flows(0, 0));
    EXPECT_EQ(countEvents(7, 2), 1);

    engine->ResumePosDLL(0, 0); // by an operator, while the client is still silent
    EXPECT_TRUE(eventually([&] { return countEvents(7, 2) == 2; }) && reaches(0, Suspended) && flows(0, 0));
}

TEST_F(Direct, AClientIsNotSilentWhileTheTesterIsDeaf)
{
    putFile(sysPath + "\\System.ini", "[Misc_Options]\r\nTvkNetDirectModeWD=5\r\n");
    switchOn();
    const auto askForBoth = [this] {
        for (const quint16 channel : {0, 1})
            client.send(Packet(4, 1, channel, 1).bytes);
    };
    ASSERT_EQ(result(startDirect(0, 1)), 0);
    ASSERT_EQ(result(startDirect(1, 1)), 0);
    ASSERT_TRUE(eventually([&] {
        askForBoth();
        return stateOf(0) == Active && stateOf(1) == Active;
    }));
    engine::link::whilePolling([&] { // as for a large file
        for (int halfSeconds = 0; halfSeconds < 12; ++halfSeconds) {
            askForBoth();
            platform::sleepMs(500);
        }
        return 0;
    });
    processEventsFor(std::chrono::seconds(2));
    EXPECT_EQ(countEvents(7, 2), 0);
}

TEST_F(Direct, TheNextTestOfTheChannelGetsNoSetPoint)
{
    switchOn();
    ASSERT_EQ(result(startDirect(0, 1)), 0);
    ASSERT_TRUE(flows(0, 1));
    client.ask(Packet(6, 5, 0));
    start({rest().end("StepTime", " = ", "1:0:0"), charge("2").end("StepTime", " = ", "1:0:0", "003"),
           endStep()},
          {0});
    // Until the board tells of it, the channel shows the test before.
    ASSERT_TRUE(eventually([&] { return status[0].Step == 0 && status[0].test_time > 300; }));
    EXPECT_EQ(result(setOutput(0, 1)), 4);
    EXPECT_EQ(+status[0].Step, 0);
}

TEST_F(Direct, ItsProcedureControlsAndLimitsWhatTheSetPointMakesUsable)
{
    chParms[0].dis.Imax = 4;
    switchOn();
    const auto target = engine::start::compileTarget(0);
    using Case = std::pair<engine::remote::SetPoint, const char *>;
    for (const auto &[point, letters] :
         {Case{{1, 3, 2, 9, 4, 'D'}, "RIVP"}, Case{{1, 3, 2, 0, 4, 'D'}, "PIV"},
          Case{{1, 3, -1, 0, 4, 'C'}, "IV"}, Case{{4.5, 3, 30, 0, 4, 'D'}, "V"},
          Case{{1, 3, -1, 0, 3, 'C'}, "V"}, Case{{9, 6, -1, 0, 4, 'C'}, "I"}})
        EXPECT_EQ(engine::remote::DirectModeLimits(target, point), letters);

    const engine::remote::SetPoint point{1, 3, 2, 10, 4, 'D'};
    const records::dlAlgParam codes = engine::remote::withSetPoint({}, target, point, "RIVP");
    EXPECT_EQ(std::tuple(+codes.ILim, +codes.VLim, +codes.PLim, +codes.RLim),
              std::tuple(16384, 39321, 429496730u, 8192u));
    auto hyperSwitching = target; // no discharge of its board ends at a voltage
    hyperSwitching.board.SpecialRange = engine::start::SpecialRange::HyperSwitching;
    EXPECT_EQ(+engine::remote::withSetPoint({}, hyperSwitching, point, "I").VLim, 0);

    EXPECT_EQ(must(engine::remote::BuildDirectModeProcedure(0, target, point, {1.5, 0.01f, 9})),
              "DO NOT MODIFY TvkNet 0001.000");
    const QString text =
        QString(contentOf(procedureFile("DO NOT MODIFY TvkNet 0001.000"))).remove("\r\n").remove("  ");
    EXPECT_THAT(
        text.section("<TestStep>", 6, 6).toStdString(),
        HasSubstr(
            "<StepValue>1.000E+1</StepValue><Limits><Current>0.000000</Current><Voltage>3.00000</Voltage>"
            "<Power>2.000E+0</Power></Limits>"));
    EXPECT_THAT(
        text.section("<TestStep>", 2, 2).toStdString(),
        HasSubstr("<Value>0:0:1.500</Value></ReportEntry><ReportEntry><ReportType>Voltage </ReportType>"
                  "<Value>0.01</Value></ReportEntry></Reports><Range>4</Range>"));
    ASSERT_EQ(result(startDirect(0, 1, 'D').put(37, 2.0f).put(45, 10.0f).put(41, 10.0f)), 0);
    EXPECT_TRUE(eventually([&] { return amperes(0) < -0.2 && amperes(0) > -0.5; })) << amperes(0);
}

TEST(DirectMode, TakesAVoltageOnSystemType6Too)
{
    RemoteTester tester({.systemType = 6});
    putFile(RemoteTester::rootPath + "\\v5_R950.bin", simulator::firmwareImage(46000));
    tester.addBoard(RemoteTester::Transport::Udp, 4).waitForTester();
    tester.switchOn();
    RemoteClient client;
    ASSERT_EQ(client.ask(tester.startDirect(0, 1).put(37, 4.2f)).result(), 0);
    EXPECT_TRUE(tester.flows(0, 1)) << tester.user.seen().join(" | ").toStdString();
}

TEST(DirectMode, IsRefusedOnOtherSystems)
{
    RemoteTester tester({.systemType = 3});
    tester.openRemoteControl();
    RemoteClient client;
    EXPECT_EQ(client.ask(tester.startDirect(0, 1)).result(), 1);
    EXPECT_EQ(client.ask(tester.setOutput(0, 1)).result(), 1);
}

} // namespace
