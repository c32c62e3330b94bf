#include "chamber/share/chambershare.h"
#include "engine/base/state/arrays.h"
#include "engine/base/stores/configstores.h"
#include "engine/devices/chambers/exchange.h"
#include "engine/library/linkedengine.h"
#include "engine/link/supervision/chambers.h"
#include "engine/start/request/chamber.h"
#include "platform/files/files.h"
#include "platform/processes/instancelock.h"
#include "platform/time/datetime.h"
#include "records/devices/chambermode.h"
#include "records/position.h"
#include "records/procedures/stepkind.h"
#include "records/vocabulary.h"
#include "simulator/chamber/modbuschamber.h"
#include "testing/bench/tester.h"
#include "testing/leftovers.h"

using namespace engine;
using namespace engine::devices;
using namespace records;
using namespace test;

namespace {

// The test plays the controller.
struct Chambers : testing::Test {
    void switchOn(int mode)
    {
        bench.settings.Environmental_Chamber = qint16(mode);
        bench.settings.Environmental_Chamber_Ping_Rate_ms = 20'000;
        putFile(bench.sysPath + "\\System.ini",
                "[System_Settings]\nEnvironmental_Chamber=" + QByteArray::number(mode));
        bench.initialize();
        chamber.SetTemp = 25;
        chamber.SetHum = -1;
    }

    void read(float celsius, float humidity = -1)
    {
        share.record(2).ActTempK = celsius + 273.15f;
        share.record(2).ActHum = humidity;
        share.flags(2) |= 0x02;
    }

    int exchange()
    {
        ExchangeEVChamber(2);
        return chamber.ChamberState;
    }

    std::optional<platform::InstanceLock> controller =
        must(platform::InstanceLock::tryAcquire(evControllerLock));
    chamber::ChamberShare share = must(chamber::ChamberShare::open());
    Bench bench{linkedApi()};
    TEVChamberStatus &chamber = bench.chambers[2];
};

TEST_F(Chambers, ReachTheirSetPointOnlyByAFreshReading)
{
    switchOn(5);
    chamber.SetTemp = 0;
    chamber.DigOut = 5;
    read(0); // left by the last test
    EXPECT_EQ(exchange(), 1);
    EXPECT_EQ(share.flags(2), 0x0Cu);
    EXPECT_FLOAT_EQ(share.record(2).SetTempK, 273.15f);
    EXPECT_EQ(share.extension(2).DigOut, 5);
    EXPECT_EQ(exchange(), 1);

    struct Case {
        float setTemp, setHum, temp, hum;
        int state;
    };
    for (const Case &c : {Case{25, 50, 26.9f, 54.9f, 2}, Case{25, 50, 27.01f, 50, 1}, Case{25, 50, 25, 55, 1},
                          Case{25, -1, 24, 90, 2}, Case{-500, 50, 80, 48, 2}, Case{-500, -1, 0, 0, 1}}) {
        chamber = {.ChamberState = 1, .SetTemp = c.setTemp, .SetHum = c.setHum};
        read(c.temp, c.hum);
        EXPECT_EQ(exchange(), c.state) << c.temp << ' ' << c.hum;
        EXPECT_FALSE(share.flags(2) & 0x02);
    }
}

TEST_F(Chambers, GetOldSetPointsAgainButNoneDuringAPowerFailure)
{
    switchOn(4);
    const auto isSentAfter = [&](double seconds, int state, void (*call)(int)) {
        share.flags(2) = 0;
        chamber.ChamberState = quint8(state);
        chamber.ChamberSetTime = platform::now() - seconds / 86400;
        call(2);
        EXPECT_EQ(chamber.ChamberState, state);
        return (share.flags(2) & 0x08) != 0;
    };
    EXPECT_FALSE(isSentAfter(15, 1, ExchangeEVChamber));
    EXPECT_TRUE(isSentAfter(21, 1, ExchangeEVChamber));
    EXPECT_FALSE(isSentAfter(50, 3, RefreshEVChamber));
    EXPECT_TRUE(isSentAfter(61, 3, RefreshEVChamber));

    putFile(bench.sysPath + "\\EVType44.ini", "[General_Settings]\nMaxChambers=2");
    bench.settings.Environmental_Chamber = 44;
    InitEVChambers();
    chamber.SetTemp = 80;
    SetChmbrPfTemp();
    EXPECT_FLOAT_EQ(share.record(2).SetTempK, 298.15f);
    EXPECT_EQ(share.flags(3), 0u);
    EXPECT_FALSE(isSentAfter(21, 1, ExchangeEVChamber));
}

TEST_F(Chambers, StandAtThePowerFailTemperatureUntilATestGoesOn)
{
    switchOn(records::ChambersWithPowerFailTemperature);
    const auto degrees = [&] { return share.record(2).SetTempK - 273.15f; };
    const auto passes = [&](ChannelState state) {
        bench.positions[0].Stat = state;
        chamber.ChamberSetTime = std::min(+chamber.ChamberSetTime, platform::now() - 1);
        for (int pass = 0; pass < 3; ++pass)
            bench.engine->ProcessEVChamber();
        return degrees();
    };
    bench.positions[0].EVchamber = 2;
    chamber.SetTemp = 60;
    exchange();
    chamber.ChamberSetTime = platform::now() - 1;
    base::StoreEVStatus();

    SetChmbrPfTemp();
    setPowerFailActive(false);
    EXPECT_FLOAT_EQ(passes(ChannelState::PowerFail), 25);
    SetChmbrPfTemp(); // the next failure comes before the first test goes on
    setPowerFailActive(false);
    EXPECT_FLOAT_EQ(passes(ChannelState::Active), 60);

    // The next run of the program
    bench.positions[0].Stat = ChannelState::PowerFail;
    InitEVChambers();
    must(base::LoadEVStatus());
    EXPECT_FLOAT_EQ(passes(ChannelState::PowerFail), 25);
    EXPECT_FLOAT_EQ(passes(ChannelState::Active), 60);
}

TEST_F(Chambers, GetNoSetPointOfTheTestBefore)
{
    switchOn(4);
    chamber.SetTemp = 80;
    chamber.SetHum = 90;
    chamber.ChamberSetTime = platform::now() - 1;
    base::StoreEVStatus();
    start::assignChamber(0, 2);
    RefreshEVChamber(2);
    EXPECT_FALSE(share.flags(2) & 0x08);

    // As after a restart of the program
    InitEVChambers();
    must(base::LoadEVStatus());
    chamber.ChamberState = 1;
    exchange();
    EXPECT_FALSE(share.flags(2) & 0x08);

    EXPECT_EQ(link::SetChannelChamberValue(0, 40), 0);
    EXPECT_TRUE(share.flags(2) & 0x08);
    EXPECT_FLOAT_EQ(share.record(2).SetTempK, 313.15f);
    EXPECT_LT(share.record(2).SetHum, 0);
    bench.engine->ProcessEVChamber();
    must(base::LoadEVStatus());
    EXPECT_EQ(+chamber.SetTemp, 40);
}

TEST_F(Chambers, WithAnAnalogOutputGetTheTemperatureOfAFormula)
{
    switchOn(records::AnalogChambers);
    bench.positions[0].EVchamber = 2;
    bench.positions[0].Stat = ChannelState::Active;
    static Chambers *self;
    static std::vector<float> sent;
    self = this;
    bench.engine->SetSetEvChmbrVBCallBack([](qint32) {
        if (self->chamber.ChamberState == 0)
            sent.push_back(self->chamber.SetTemp);
    });
    for (const float celsius : {25, 25, 40}) {
        EXPECT_EQ(link::SetChannelChamberValue(0, celsius), 0);
        bench.engine->ProcessEVChamber();
    }
    EXPECT_THAT(sent, testing::ElementsAre(25, 40));
}

TEST_F(Chambers, WaitForAllTheirChannelsAndStopWithTheLast)
{
    switchOn(24);
    bench.positions[0].EVchamber = bench.positions[1].EVchamber = 2;
    bench.positions[0].Stat = ChannelState::Waiting;
    bench.positions[1].Stat = ChannelState::Suspended;
    exchange();
    ReleaseEVChamber(1);
    EXPECT_EQ(share.flags(2), 0x04u);
    bench.positions[1].EVchamber = 0;
    ReleaseEVChamber(0);
    EXPECT_EQ(share.flags(2), 0x14u);
}

TEST_F(Chambers, AStopOutlivesTheTesterUntilANewerSetPointComes)
{
    share.flags(2) = 0x1E;
    share.flags(3) = 0x5E; // to be shut down, too
    switchOn(5);
    EXPECT_EQ(share.flags(2), 0x10u);
    chamber.SetTemp = -500; // a step that leaves the chamber as it is
    exchange();
    EXPECT_EQ(share.flags(2), 0x1Cu);
    chamber.SetTemp = 40;
    chamber.ChamberState = 0;
    exchange();
    EXPECT_EQ(share.flags(2), 0x0Cu);
    EXPECT_EQ(share.flags(3), 0x50u);

    bench.positions[0].EVchamber = 2;
    ASSERT_TRUE(eventually([] { return leftovers().isEmpty(); }))
        << "it would take the lock that is freed now";
    controller.reset();
    ReleaseEVChamber(0);
    EXPECT_EQ(share.flags(2), 0x14u);
    EXPECT_EQ(chamber.ChamberState, 0) << "the controller was started";
}

TEST_F(Chambers, AMissingControllerIsStartedAndGetsNoSetPointThatNoStepAskedFor)
{
    controller.reset();
    must(platform::removeFile("C:\\DuvEzav.cfg")); // without which the hub can't do anything
    switchOn(1000);
    chamber.ChamberState = 1; // only shown for its reading
    exchange();
    EXPECT_FALSE(share.flags(2) & 0x08);
    bench.chambers[7].ChamberState = 2;
    exchange();
    EXPECT_EQ(bench.chambers[7].ChamberState, 0);
    EXPECT_TRUE(eventually([] { return leftovers() == QByteArrayList{"EVHub"}; }));
}

TEST_F(Chambers, OnCanKeepTheirLastFrameAndTheirOwnRow)
{
    switchOn(62);
    putFile(bench.sysPath + "\\EVType62.ini", "[Read-only_from_CAN_Profile]\nChill_Base_ID=500");
    start::assignChamber(1, 1);
    start::nameCANChamberProfile(1);
    start::assignChamber(4, 1);
    EXPECT_EQ(base::arrays().canPositions[1].IDlist, std::vector{501u});
    EXPECT_EQ(share.extension(2).InUseChamber, 2);

    for (const quint16 bytes : {0x0907, 0x0003}) {
        share.extension(2).DigOut = bytes;
        exchange();
        EXPECT_EQ(GetCANShareData(1), (formats::CanData{7, 9}));
    }
    ReleaseEVChamber(1);
    EXPECT_EQ(GetCANShareData(1), formats::CanData{});
}

TEST_F(Chambers, OnCanAResumeSendsOnlyTheSetPointOfItsOwnTest)
{
    switchOn(62);
    const auto isSentByResume = [&] {
        share.flags(2) = 0;
        start::restartCANChamber(1);
        return (share.flags(2) & 0x08) != 0;
    };
    start::assignChamber(1, 1);
    EXPECT_FALSE(isSentByResume());
    exchange();
    EXPECT_TRUE(isSentByResume());
    bench.positions[1].EVchamber = 0; // the next test was started without a chamber
    EXPECT_FALSE(isSentByResume());
}

// The test plays the controller of a single type, which the hub refuses to join. Another hub would start
// further controllers for its chambers, or come every few seconds with the same message.
TEST_F(Chambers, NoOtherHubIsStartedWhileOneTellsWhyItStartsNoController)
{
    putFile(bench.sysPath + "\\ChamberMaster.ini",
            "[General_Settings]\nChamberCount=2\n[Chamber_001]\nType=51\n");
    bench.positions[0].EVchamber = 2;
    bench.positions[0].Stat = ChannelState::Active;
    switchOn(SeveralChamberTypes);
    EXPECT_FALSE(eventually([] { return leftovers().size() > 1; }, std::chrono::seconds(9)));
    endLeftovers(); // somebody has answered
    EXPECT_TRUE(eventually([] { return leftovers() == QByteArrayList{"EVHub"}; }));
}

// Of this type only the first one's fault counts. The test plays the controller.
TEST(ChamberFault, TakesTheCurrentFromTheCellsOfItsChamberAlone)
{
    const auto controller = must(platform::InstanceLock::tryAcquire(evControllerLock));
    const chamber::ChamberShare share = must(chamber::ChamberShare::open());
    Tester tester(linkedApi());
    tester.settings.Environmental_Chamber = 61;
    auto &board = tester.addBoard();
    tester.switchOn();
    tester.start({charge("1").end("StepTime", " = ", "9:0:0"), endStep()}, {0, 1, 2});
    const auto areDriven = [&](const std::vector<int> &channels) {
        std::vector<int> driven;
        for (const int channel : {0, 1, 2}) {
            if (board.with([&](simulator::Board &each) { return each.channel(channel).amperes() > 0; }))
                driven.push_back(channel);
        }
        return driven == channels;
    };
    ASSERT_TRUE(eventually([&] { return areDriven({0, 1, 2}); }));
    tester.positions[0].EVchamber = 1;
    tester.positions[1].EVchamber = 2;
    share.flags(1) |= EVFlag::Fault;
    share.flags(2) |= EVFlag::Fault;
    EXPECT_TRUE(eventually([&] { return areDriven({1, 2}); }));
    processEventsFor(std::chrono::seconds(1));
    EXPECT_TRUE(areDriven({1, 2}));
}

// The real controller with simulated chambers.
struct ChamberRoad : testing::Test {
    explicit ChamberRoad(int type = 51)
    {
        putFile(tester.sysPath + "\\System.ini",
                "[System_Settings]\nEnvironmental_Chamber=" + QByteArray::number(type)
                    + "\nEnvironmental_Chamber_IP=192.168.127.101\n"
                      "Multi_Chamber=55,0,51\nMulti_IP=192.168.127.109,0,192.168.127.103\n");
        putFile(tester.sysPath + "\\EVType51.ini",
                "[General_Settings]\nMaxChambers=3\n[Chamber_003]\nPort=5020\n");
        tester.settings.Environmental_Chamber = qint16(type);
        tester.settings.Environmental_Chamber_Ping_Rate_ms = 20'000;
        tester.addBoard();
        tester.switchOn();
        passes.callOnTimeout(tester.engine->ProcessEVChamber);
        passes.start(100);
    }

    void start(std::initializer_list<int> channels)
    {
        putProcedure(tester.procedureFile("Road.000"), {},
                     {Step("EnvChmbr").end("DegreesC", " = ", "45"), endStep()});
        for (const int channel : channels)
            tester.positions[channel].Stat = ChannelState::Selected;
        TStartTestParams params = tester.dialog();
        params.ChamberNum = 3;
        tester.submit(params);
        for (const int channel : channels)
            ASSERT_TRUE(tester.reaches(channel, ChannelState::Waiting));
    }
    bool isChamberOn() const
    {
        return chamber->with([](auto &peer) { return peer.unit.climate.isRunning(); });
    }

    void expectTestToOutliveACrash()
    {
        const auto isControlled = [] { return leftovers().join(' ').contains("TvkEVcontroller"); };
        must(chamber->vanish());
        start({0});
        ASSERT_TRUE(eventually(isControlled));
        endLeftovers("TvkEVcontroller");
        EXPECT_TRUE(eventually(isControlled));
        EXPECT_EQ(tester.positions[0].Stat, ChannelState::Waiting);
        must(chamber->reappear());
        EXPECT_TRUE(tester.reaches(0, ChannelState::Completed));
        EXPECT_TRUE(eventually([&] { return !isChamberOn(); }));
    }

    void expectStopAfterACrash()
    {
        start({0});
        ASSERT_TRUE(eventually([&] { return isChamberOn(); }));
        must(chamber->vanish());
        tester.positions[0].Stat = ChannelState::Suspended;
        ReleaseEVChamber(0);
        tester.positions[0].EVchamber = 0;
        endLeftovers("TvkEVcontroller");
        must(chamber->reappear());
        EXPECT_TRUE(eventually([&] { return !isChamberOn(); }));
    }

    std::unique_ptr<simulator::LaboratoryChamber> chamber = must(simulator::startLaboratoryChamber(3, 10));
    Tester tester{linkedApi()};
    QTimer passes;
};

TEST_F(ChamberRoad, TwoChannelsWaitUntilTheirChamberIsWarmAndTheEndOfTheLastStopsIt)
{
    start({0, 5});
    EXPECT_TRUE(eventually([&] { return isChamberOn(); }));
    EXPECT_TRUE(tester.reaches(0, ChannelState::Completed) && tester.reaches(5, ChannelState::Completed));
    EXPECT_NEAR(tester.chambers[3].ActTemp, 45, 2);
    EXPECT_TRUE(eventually([&] { return !isChamberOn(); }));
}

// Reset by mistake: that has stopped the chamber.
TEST_F(ChamberRoad, ATestFromTheArchiveGoesOnAtTheTemperatureOfItsStep)
{
    putProcedure(tester.procedureFile("Road.000"), {},
                 {Step("EnvChmbr").end("DegreesC", " = ", "45", "002"),
                  charge("1").end("StepTime", " = ", "9:0:0", "003"), endStep()});
    const auto run = [&](const TAdvancedStartData &advanced, QStringView name) {
        tester.advancedStart = advanced;
        tester.positions[0].Stat = ChannelState::Selected;
        TStartTestParams params = tester.dialog();
        platform::setField(params.TName, name);
        params.ChamberNum = 3;
        tester.submit(params);
        EXPECT_TRUE(eventually([&] { return tester.status[0].Step == 1; }, std::chrono::seconds(60)));
    };
    run({}, u"Cell");
    EXPECT_TRUE(isChamberOn());
    tester.engine->ResetChan(0);
    ASSERT_TRUE(eventually([&] { return !isChamberOn(); }));

    run({.AdvStart = wordTrue, .AppendToArchive = wordTrue, .Step = 2, .Range = 4, .StepTypeIndex = 1},
        u"Cell.001");
    EXPECT_TRUE(eventually([&] { return isChamberOn(); }));
}

// What it has called and what has called it count, too. The test plays the controller and the analog output.
TEST(ChamberOfATestFromTheArchive, IsSetAsTheLastStepHadItOnEachTypeOfChamber)
{
    constexpr int channel = 2;
    const Step warm = Step("EnvChmbr").end("DegreesC", " = ", "45", "002").end("EVProced", "", "", "002");
    const Step endless = rest().end("StepTime", " = ", "99:0:0", "003");
    const Step call = Step("SubRout ", "", "Inner").end("StepTime", " = ", "99:0:0", "003");
    struct Case {
        int type;
        std::vector<Step> inner, outer;
        QStringView takenUp;
        int step;
    };
    for (const Case &c :
         {Case{AnalogChambers, {warm, endStep()}, {call, endless, endStep()}, u"Road.000", 2},
          Case{ChambersWaitingForAll, {endless, endStep()}, {warm, call, endStep()}, u"Inner.000", 1},
          Case{CanChamberPerChannel, {endless, endStep()}, {warm, call, endStep()}, u"Inner.000", 1}}) {
        const auto controller = must(platform::InstanceLock::tryAcquire(evControllerLock));
        const chamber::ChamberShare share = must(chamber::ChamberShare::open());
        Tester tester(linkedApi());
        static Tester *self;
        self = &tester;
        tester.settings.Environmental_Chamber = qint16(c.type);
        tester.settings.Environmental_Chamber_Ping_Rate_ms = 1000;
        tester.addBoard();
        tester.switchOn();
        tester.engine->SetSetEvChmbrVBCallBack([](qint32 number) {
            if (std::exchange(self->chambers[number].ChamberState, 1) == 0)
                must(chamber::ChamberShare::open()).record(number).SetTempK =
                    self->chambers[number].SetTemp + 273.15f;
        });
        QTimer passes;
        passes.callOnTimeout(tester.engine->ProcessEVChamber);
        passes.start(100);
        putProcedure(tester.procedureFile("Inner.000"), {}, c.inner);
        putProcedure(tester.procedureFile("Road.000"), {}, c.outer);
        const QString name = QString("Cell%1").arg(c.type);
        const auto restsAt45Degrees = [&](QStringView procedure, const QString &test) {
            share.record(3).SetTempK = 0;
            TStartTestParams params = tester.dialog();
            params.ChamberNum = 3;
            platform::setField(params.PName, procedure);
            platform::setField(params.TName, test);
            tester.positions[channel].Stat = ChannelState::Selected;
            tester.submit(params);
            return eventually(
                [&] {
                    return Mode(tester.status[channel].RF1) == Mode::Rest
                           && share.record(3).SetTempK == 318.15f && !(share.flags(3) & EVFlag::StopRequest);
                },
                std::chrono::seconds(60));
        };
        EXPECT_TRUE(restsAt45Degrees(u"Road.000", name)) << c.type;
        tester.engine->ResetChan(channel);
        tester.advancedStart = {.AdvStart = wordTrue,
                                .AdvChannel = channel,
                                .AppendToArchive = wordTrue,
                                .Step = i16(c.step),
                                .Range = 4,
                                .StepTypeIndex = StepKind::Rest};
        EXPECT_TRUE(restsAt45Degrees(c.takenUp, name + ".003")) << c.type;
        tester.engine->ResetChan(channel);
    }
}

struct ChamberRoadOfSeveralTypes : ChamberRoad {
    ChamberRoadOfSeveralTypes() : ChamberRoad(SeveralChamberTypes) {}
};

TEST_F(ChamberRoad, ATestOutlivesAnUnpluggedChamberAndACrashOfTheController)
{
    expectTestToOutliveACrash();
}

TEST_F(ChamberRoadOfSeveralTypes, ATestOutlivesAnUnpluggedChamberAndACrashOfTheController)
{
    expectTestToOutliveACrash();
}

// Nobody tests in it any more, and its controller is gone.
TEST_F(ChamberRoad, AStopReachesAChamberThatWasAwayWhenItsTestEnded)
{
    expectStopAfterACrash();
}

TEST_F(ChamberRoadOfSeveralTypes, AStopReachesAChamberThatWasAwayWhenItsTestEnded)
{
    expectStopAfterACrash();
}

} // namespace
