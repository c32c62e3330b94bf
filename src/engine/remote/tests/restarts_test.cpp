#include "engine/base/stores/runningsteps.h"
#include "engine/devices/can/canlink.h"
#include "records/position.h"
#include "records/positionext.h"
#include "simulator/can/gateway.h"
#include "testing/bench/remotetester.h"
#include "testing/bench/waveform.h"

// The program ends without a shutdown and runs again. Its boards go on meanwhile.
using namespace test;
using namespace std::chrono_literals;
using enum records::ChannelState;
using simulator::CanGateway;

namespace {

constexpr quint16 channel = 2;

struct LiveValues : testing::Test, RemoteTester {
    void SetUp() override
    {
        addBoard();
        switchOn();
    }

    void playWaveform()
    {
        putWaveform("Drive", levels("C|I|2|||0.1||||T|1|4", 2000));
        start({rest().end("StepTime", " = ", "0:0:1"), Step("ZodeZaro", "", "Drive"), endStep()}, {channel});
        ASSERT_TRUE(flows(channel, 2));
    }

    // Of the waveform that the channel plays.
    static bool limitCurrent(float amperes)
    {
        const std::array limits{amperes, -1.f, -1.f, -1.f, -1.f, -1.f, 0.1f};
        return eventually([&] {
            return RemoteClient().ask(Packet(6, 15, channel).put(8, platform::bytesOf(limits))).result() == 0;
        });
    }
};

TEST_F(LiveValues, AVariableIsStoredAtOnce)
{
    start({Step("Chg Func", "Current ", "0.5|VAR1").end("StepTime", " = ", "9:0:0"), endStep()}, {channel});
    ASSERT_TRUE(reaches(channel, Active));
    RemoteClient().ask(Packet(6, 9, channel).put(8, "\x01").put(9, 1.0f));
    restart();
    EXPECT_EQ(positionExts[channel].VarF[0], 1);
    EXPECT_TRUE(flows(channel, 1));
}

TEST_F(LiveValues, ATestKeepsTheLettersOfItsName)
{
    putProcedure(procedureFile("Long.000"), "2 " + QString("容量").repeated(50),
                 {rest().end("StepTime", " = ", "9:0:0"), endStep()});
    EXPECT_EQ(RemoteClient().ask(startWithNames(2, channel, "电池-01", "Long")).result(), 0);
    ASSERT_TRUE(reaches(channel, Active));
    restart();
    EXPECT_TRUE(RemoteClient().ask(Packet(4, 6, channel)).payload().startsWith("电池-01 "));
    const QByteArray names = RemoteClient().ask(Packet(4, 11, channel)).payload();
    EXPECT_TRUE(names.endsWith("2 " + QByteArray("容量").repeated(42))) << "the longest that fits";
}

TEST_F(LiveValues, AWaveformsLimitHoldsAfterItsSuspension)
{
    playWaveform();
    ASSERT_TRUE(limitCurrent(1) && flows(channel, 1));
    engine->ChStopDLL(channel, records::wordTrue, 0);
    ASSERT_TRUE(reaches(channel, Suspended));
    restart();
    ASSERT_TRUE(eventually([&] { return status[channel].test_time > 0; }));
    engine->ResumePosDLL(channel, 0);
    ASSERT_TRUE(eventually([&] { return amperes(channel) > 0; }));
    EXPECT_NEAR(amperes(channel), 1, 0.01);
}

TEST_F(LiveValues, ADirectModesSetPointHoldsAfterItsSuspension)
{
    RemoteClient client;
    ASSERT_EQ(client.ask(startDirect(channel, 5).put(37, 4.2f)).result(), 0);
    ASSERT_TRUE(flows(channel, 5));
    ASSERT_TRUE(eventually([&] { return client.ask(setOutput(channel, 2).put(12, 4.2f)).result() == 0; })
                && flows(channel, 2));
    client.ask(Packet(6, 3, channel));
    ASSERT_TRUE(reaches(channel, Suspended));
    engine->ManageDataFiles();
    restart();
    ASSERT_TRUE(eventually([&] { return status[channel].test_time > 0; }));
    client.ask(Packet(6, 4, channel));
    ASSERT_TRUE(eventually([&] { return amperes(channel) > 0; }));
    EXPECT_NEAR(amperes(channel), 2, 0.01);
}

TEST_F(LiveValues, ADirectModesChannelFollowsItsClientAgainOnceItIsResumed)
{
    const auto watts = [&](float power) { return setOutput(channel, -1, 'D').put(16, power); };
    const auto draws = [&](double least, double most) {
        return eventually([&] { return -amperes(channel) > least && -amperes(channel) < most; });
    };
    RemoteClient client;
    ASSERT_EQ(client.ask(startDirect(channel, -1, 'D').put(41, 2.0f)).result(), 0);
    ASSERT_TRUE(draws(0.4, 0.7));
    client.ask(Packet(6, 3, channel));
    ASSERT_TRUE(reaches(channel, Suspended));
    engine->ManageDataFiles();
    restart();
    ASSERT_TRUE(eventually([&] { return status[channel].test_time > 0; }));
    EXPECT_EQ(client.ask(watts(1)).result(), 4);
    client.ask(Packet(6, 4, channel));
    ASSERT_TRUE(draws(0.2, 0.35));
    EXPECT_TRUE(eventually([&] { return client.ask(watts(2)).result() == 0; }) && draws(0.4, 0.7));
}

// A version of the program that doesn't know RunningStep.dat has started the test, and left the file alone.
TEST_F(LiveValues, ADirectModesSetPointReachesNoOtherTest)
{
    const QString file = sysPath + "\\RunningStep.dat";
    RemoteClient client;
    ASSERT_EQ(client.ask(startDirect(channel, 2)).result(), 0);
    ASSERT_TRUE(flows(channel, 2));
    engine->ManageDataFiles();
    const QByteArray left = contentOf(file);
    engine->ResetChan(channel);
    start({rest().end("StepTime", " = ", "0:0:1", "002"), charge("1").end("StepTime", " = ", "9:0:0"),
           endStep()},
          {channel});
    ASSERT_TRUE(flows(channel, 1));
    engine->ChStopDLL(channel, records::wordTrue, 0);
    ASSERT_TRUE(reaches(channel, Suspended));
    engine->MainTimerEnabled(0);
    putFile(file, left);
    restart();
    ASSERT_TRUE(eventually([&] { return status[channel].test_time > 0; }));
    engine->ResumePosDLL(channel, 0);
    ASSERT_TRUE(eventually([&] { return amperes(channel) > 0; }));
    EXPECT_NEAR(amperes(channel), 1, 0.01);
}

// Only the last run knew the levels that the board plays, and the limit has to go into them.
TEST_F(LiveValues, AWaveformsNewLimitSuspendsItUntilSomebodyBringsItsLevels)
{
    playWaveform();
    restart();
    ASSERT_TRUE(limitCurrent(1) && reaches(channel, Suspended));
    engine->ResumePosDLL(channel, 0);
    EXPECT_TRUE(flows(channel, 1));
}

// A pack on a CAN bus, where its charger is heard too. It is charged until it tells that it is full.
TEST(PackAfterARestart, IsNotChargedOnWithoutItsSignal)
{
    const auto hurry = [] {
        engine::devices::canTiming() = {
            .startDelay = 0ms, .tick = 20ms, .keepAlive = 100ms, .silence = 1500ms};
    };
    const CanGateway::Frame charger{512, "\x01"};
    RemoteTester tester;
    tester.settings.CAN_Channels = 1;
    tester.settings.CAN_Port = 6768;
    putFile(tester.sysPath + "\\System.ini", "[CAN_001]\nType=1\nCAN_Baud_Rate_K=250\n");
    putFile(tester.rootPath + "\\CAN\\Pack.CAN",
            "[Common]\nDataReqs=1\n[Data00]\nID=256\nName=Signal\nBits=8\nSign=UNSIGNED\n");
    const auto gateway = must(simulator::SimulatedCanGateway::start(0xC0A87FF0, CanGateway::Type::Udp));
    gateway->with([&](CanGateway &own) { own.bus = {charger, {256, "\x0A"}}; });
    tester.addBoard();
    hurry();
    tester.switchOn();

    Step untilFull = charge("1").end("Signal", ">= ", "90");
    untilFull.Ends[0].aiId = "CAN";
    putProcedure(tester.procedureFile("Road.000"), "", {untilFull, endStep()});
    records::TStartTestParams params = tester.dialog();
    params.CANpos = 0;
    platform::setField(params.CANprof, u"Pack.CAN");
    tester.positions[channel].Stat = Selected;
    tester.submit(params);
    ASSERT_TRUE(
        eventually([] { return engine::base::runningStep(channel).procedure.signals[0].identifier == 256; }));
    tester.engine->ManageDataFiles();

    tester.engine->CloseCAN();
    gateway->with([&](CanGateway &own) { own.bus = {charger}; });
    tester.restart();
    hurry();
    EXPECT_TRUE(tester.reaches(channel, Problem));
    EXPECT_EQ(tester.countEvents(1, 544), 1);
}

} // namespace
