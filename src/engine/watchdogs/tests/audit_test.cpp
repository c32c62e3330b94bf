#include "engine/base/events/sysevents.h"
#include "engine/base/state/arrays.h"
#include "engine/library/linkedengine.h"
#include "engine/watchdogs/audit/audit.h"
#include "engine/watchdogs/audit/safeties.h"
#include "formats/rootconfig.h"
#include "metrology/auxiliary/inputs.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/devices/auxiliary.h"
#include "records/devices/thermistor.h"
#include "testing/bench/fratester.h"
#include "testing/bench/stepbench.h"

using namespace test;
using namespace engine::watchdogs;
using enum records::ChannelState;
using records::TVBChParm;
using simulator::Board;

namespace {

constexpr int stopCommand = 32;

void tick(int times)
{
    while (times-- > 0)
        auditTick();
}

// The cells have 3.6 V and carry 2 A.
TEST(Safeties, EveryLimitStopsItsChannelWithItsOwnReason)
{
    struct Case {
        bool charges;
        void (*tighten)(TVBChParm &);
        quint64 reason;
    };
    const Case cases[] = {
        {true, [](TVBChParm &p) { p.chg.Vsafe = 3.5; }, 0x1},
        {false, [](TVBChParm &p) { p.dis.Vsafe = 3.7f; }, 0x2},
        {true, [](TVBChParm &p) { p.chg.Ilim = 1.9f; }, 0x4},
        {false, [](TVBChParm &p) { p.dis.Ilim = 1.9f; }, 0x8},
        {true, [](TVBChParm &p) { p.chg.Plim = 7; }, 0x10},
        {false, [](TVBChParm &p) { p.dis.Plim = -6; }, 0x20},
        {true, [](TVBChParm &p) { p.chg.Vps = 8, p.chg.PmaxBr = 8; }, 0x40},
        {false, [](TVBChParm &p) { p.dis.Vps = 2, p.dis.PmaxBr = 10; }, 0x80},
        {true, [](TVBChParm &p) { p.chg.TempMaxChanTemp = 1, p.dis.TempMaxChanTemp = -10; }, 0x100},
        {true, [](TVBChParm &p) { p.chg.TempMaxChanTemp = 129; }, 0x20000}, // on a board that isn't there
        {true, [](TVBChParm &p) { p.dis.Ilim = 1, p.chg.Plim = 8, p.chg.Vps = 8, p.chg.PmaxBr = 9; }, 0},
    };
    const int count = int(std::size(cases));
    Tester tester(engine::linkedApi(), {.systemType = 7, .channels = 16, .auxBoards = 1});
    tester.settings.BrickPowerSafetyActive = records::wordTrue;
    tester.addBoard(Bench::Transport::Udp, 5);
    tester.addBoard(Bench::Transport::Udp, 5);
    tester.addAuxBoard();
    tester.switchOn();
    for (const bool charges : {true, false}) {
        std::vector<int> channels;
        for (int channel = 0; channel < count; ++channel) {
            if (cases[channel].charges == charges)
                channels.push_back(channel);
        }
        tester.start({(charges ? charge("2") : discharge("2")).end("StepTime", " = ", "1:0:0"), endStep()},
                     channels);
    }
    ASSERT_TRUE(eventually([&] {
        return std::all_of(&tester.status[0], &tester.status[count],
                           [](auto &status) { return status.step_time > 100; });
    }));
    EXPECT_FALSE(ProcessSafeties(-1));

    for (int channel = 0; channel < count; ++channel)
        cases[channel].tighten(tester.chParms[channel]);
    EXPECT_TRUE(ProcessSafeties(-1));
    for (int channel = 0; channel < count; ++channel) {
        EXPECT_EQ(engine::base::arrays().safety[channel].ProblemBM, cases[channel].reason) << channel;
        EXPECT_TRUE(tester.reaches(channel, cases[channel].reason ? Problem : Active)) << channel;
    }
}

// 2.5 A of 5 A read back as 2.50004 A, and in a power step the current follows the rising voltage.
TEST(Safeties, AStepMayHaveExactlyTheSafeCurrentOrPower)
{
    constexpr int byCurrent = 1, byPower = 2, ticks = 300;
    Tester tester(engine::linkedApi());
    tester.addBoard();
    tester.switchOn();
    tester.chParms[byCurrent].chg.Ilim = 2.5f;
    tester.chParms[byPower].chg.Plim = 7.4f;
    for (const auto &[channel, step] :
         {std::pair(byCurrent, charge("2.5")), {byPower, Step(" Charge ", " Power  ", "7.4")}})
        tester.start({Step(step).end("StepTime", " = ", "9:0:0"), endStep()}, {channel});
    for (const int channel : {byCurrent, byPower}) {
        EXPECT_TRUE(eventually([&] { return tester.status[channel].step_time > ticks; }))
            << channel << " is in state " << int(tester.positions[channel].Stat);
    }
}

using SafeVoltage = testing::TestWithParam<int>;

// 3.7 V of 5 V read back as 3.70003 V, and 3.3 V as 3.29999 V.
TEST_P(SafeVoltage, MayBeThatOfAStep)
{
    constexpr int charged = 1, discharged = 2;
    Tester tester(engine::linkedApi(), {.systemType = GetParam()});
    tester.boards[0].minorTic = 1953;
    tester.addBoard(Bench::Transport::Udp, 30);
    tester.switchOn();
    tester.chParms[charged].chg.Vsafe = 3.7f;
    tester.chParms[discharged].dis.Vsafe = 3.3f;
    for (const auto &[channel, type, volts] :
         {std::tuple(charged, " Charge ", "3.7"), {discharged, "Dischrge", "3.3"}}) {
        tester.start({Step(type, "Voltage ", volts).end("StepTime", " = ", "0:1:0"), endStep()}, {channel});
        EXPECT_TRUE(eventually([&] { return tester.positions[channel].Stat == Completed; }))
            << channel << " is in state " << int(tester.positions[channel].Stat);
    }
}

INSTANTIATE_TEST_SUITE_P(, SafeVoltage, testing::Values(1, 3, 7));

// The boards of system type 1 look at the voltage twice a second: the record that ends the step lies below
// it.
TEST(Safeties, AStepMayEndAtTheSafeVoltage)
{
    StepBench bench({.systemType = 1});
    bench.initialize();
    bench.boards[0].minorTic = 1953;
    bench.chParms[0].dis.Vsafe = 3.5f;
    bench.run({discharge("1").end("Voltage ", "<= ", "3.5"), endStep()});
    bench.setVolts(3.49);
    records::VBchInfoType &status = bench.status[0];
    status.RF1 = quint8(records::Mode::Discharge);
    status.step_time = 100'000;
    status.GOTO_byte1 = 2;
    for (int look = 0; look < 2; ++look)
        EXPECT_FALSE(ProcessSafeties(0));
    status.test_time += 50;
    status.step_time += 50;
    EXPECT_TRUE(ProcessSafeties(0)) << "a cell that is still discharged";
}

TEST(Safeties, ALooseSensorOfAWatchedCellIsToldOfOnce)
{
    Tester tester(engine::linkedApi(), {.auxBoards = 1});
    tester.addBoard();
    tester.addAuxBoard();
    tester.switchOn();
    tester.auxBoards[0].Panel[0].Input[0].Cal.slope = 0.01f;
    tester.chParms[0].chg.TempMaxChanTemp = 1;
    tester.chParms[0].dis.TempMaxChanTemp = 600;
    tester.start({charge("1").end("StepTime", " = ", "1:0:0"), endStep()}, {0});
    ASSERT_TRUE(tester.reaches(0, Active));
    EXPECT_FALSE(ProcessSafeties(-1));
    EXPECT_THAT(tester.user.seen(), testing::IsEmpty());
    tester.auxBoards[0].Panel[0].Input[0].Cal.slope = NAN;
    ASSERT_TRUE(eventually([&] {
        ProcessSafeties(-1);
        return !tester.user.seen().isEmpty();
    }));
    EXPECT_FALSE(ProcessSafeties(-1));
    EXPECT_EQ(tester.countEvents(0, 102), 1);
}

// Only the resistor beside it is measured: that reads -273.15 °C.
TEST(Safeties, AThermistorThatIsNotConnectedIsToldOfToo)
{
    Tester tester(engine::linkedApi(), {.auxBoards = 1});
    tester.addBoard();
    tester.addAuxBoard();
    tester.switchOn();
    tester.chParms[0].chg.TempMaxChanTemp = 1;
    tester.chParms[0].dis.TempMaxChanTemp = 600;
    records::VBAiPanelParam &panel = tester.auxBoards[0].Panel[0];
    panel.Kind = records::PanelKind::Thermistor;
    panel.SubType = metrology::LastWithParallelResistor;
    panel.Linearisation = metrology::BetaEquation;
    panel.Constants[metrology::ParallelR] = panel.Constants[metrology::R0] = 10'000;
    panel.Constants[metrology::Beta] = 3435;
    panel.Constants[metrology::T0] = 298.15f;
    panel.Input[0].Cal = {.slope = 0, .offset = 10'000};
    tester.start({charge("1").end("StepTime", " = ", "1:0:0"), endStep()}, {0});
    ASSERT_TRUE(tester.reaches(0, Active));
    EXPECT_TRUE(eventually([&] {
        ProcessSafeties(-1);
        return !tester.user.seen().isEmpty();
    }));
    EXPECT_EQ(tester.positions[0].Stat, Active);
}

// Both read 0 °C however hot the cell is. The first is a typing error or a new installation, the second a
// short circuit.
TEST(Safeties, AnInputThatReadsTheSameWhateverTheHeatIsToldOf)
{
    enum { NotSetUp, Shorted, Sound };
    Tester tester(engine::linkedApi(), {.auxBoards = 1});
    tester.addBoard();
    tester.addAuxBoard().with([](simulator::AuxBoard &board) {
        board.inputs[0] = board.inputs[17] = 20'000;
        board.inputs[16] = 0;
    });
    tester.switchOn();
    records::VBAiPanelParam &thermistors = tester.auxBoards[0].Panel[1];
    thermistors.Kind = records::PanelKind::Thermistor;
    for (records::VBAiParam &input : thermistors.Input)
        input = {.ConstB = 34'350'000, .ConstC = 231};
    for (const auto &[channel, input] : {std::pair(NotSetUp, 1), {Shorted, 17}, {Sound, 18}}) {
        tester.chParms[channel].chg.TempMaxChanTemp = qint16(input);
        tester.chParms[channel].dis.TempMaxChanTemp = 2000;
    }
    tester.start({rest().end("StepTime", " = ", "1:0:0"), endStep()}, {NotSetUp, Shorted, Sound});
    const auto told = [&](int channel) {
        return tester.user.seen().filter(QString("temperature of channel %1:").arg(channel + 1)).size();
    };
    EXPECT_TRUE(eventually([&] {
        ProcessSafeties(-1);
        return told(NotSetUp) && told(Shorted);
    }));
    EXPECT_TRUE(tester.reaches(Sound, Active));
    EXPECT_EQ(told(Sound), 0);
}

// Elsewhere these inputs read from 0 to 105 °C, and 0 without a sensor.
TEST(Safeties, AHighPowerThermistorIsWatchedByWhatItMeasures)
{
    enum { Loose, WithoutConstants, Cool, Hot };
    records::TThermoConfig constants;
    std::ranges::fill(platform::writableBytesOf(constants), char(records::noThermistor));
    constants.Sensors[0] = {.Model = 0, .Beta = 3500};
    for (const int input : {Loose, Cool, Hot})
        constants.AuxInputs[input] = 0;
    putFile(formats::rootConfigPath, "\"C:\\Trevik\"\r\n\"Lab1\"\r\n");
    putFile(Bench::sysPath + "\\R950AuxTherm.cfg", platform::bytesOf(constants));

    Tester tester(engine::linkedApi(), {.auxBoards = 1});
    tester.addBoard();
    tester.addAuxBoard().with([](simulator::AuxBoard &board) {
        board.inputs[WithoutConstants] = board.inputs[Cool] = 32767;
        board.inputs[Hot] = 63500; // 149 °C
    });
    tester.switchOn();
    tester.auxBoards[0].Panel[0].Kind = records::PanelKind::R950Thermistor;
    const std::vector<int> channels{Loose, WithoutConstants, Cool, Hot};
    for (const int channel : channels) {
        tester.chParms[channel].chg.TempMaxChanTemp = qint16(channel + 1);
        tester.chParms[channel].dis.TempMaxChanTemp = 1100;
    }
    tester.start({rest().end("StepTime", " = ", "1:0:0"), endStep()}, channels);
    const auto told = [&](int channel) {
        return tester.user.seen().filter(QString("temperature of channel %1:").arg(channel + 1)).size();
    };
    EXPECT_TRUE(eventually([&] {
        ProcessSafeties(-1);
        return told(Loose) && told(WithoutConstants) && tester.stateOf(Hot) == Problem;
    }));
    for (const int channel : {Loose, WithoutConstants, Cool})
        EXPECT_TRUE(tester.reaches(channel, Active)) << channel;
    EXPECT_EQ(told(Cool) + told(Hot), 0);
}

TEST(Safeties, ATemperatureIsWatchedAlsoWhenOnlyItIsKnown)
{
    constexpr int measured = 0, outOfReach = 8;
    FraTester tester({"FRA_Type=1\nMuxSettlingTime=10\nMUX_Chans=16\n"}, {.channels = 16, .auxBoards = 1});
    simulator::SimulatedBoard &silent = tester.addBoard();
    tester.addAuxBoard();
    simulator::SimulatedEdaBoard &analyzer = tester.addEdaBoard();
    formats::EdaFile sweep;
    sweep.EDA_Cmd = {.Amplitude = 0.01f, .InitFreq = 10, .FinalFreq = 1, .StepSize = 1};
    FraTester::putSweep("Sweep.EDA", sweep);
    tester.switchOn();
    analyzer.with([](simulator::EdaBoard &each) { each.pointsAllowed = 0; });
    tester.startAround({fraStep()}, {measured});
    tester.start({charge("1").end("StepTime", " = ", "1:0:0"), endStep()}, {outOfReach});
    ASSERT_TRUE(tester.entryReaches(measured, FraRunning) && tester.reaches(outOfReach, Active));
    silent.setFaults({.silent = true});
    ASSERT_TRUE(tester.reaches(outOfReach, NoController));
    EXPECT_FALSE(ProcessSafeties(-1));

    for (const int channel : {measured, outOfReach}) {
        tester.chParms[channel].chg.TempMaxChanTemp = 1;
        tester.chParms[channel].dis.TempMaxChanTemp = -10;
    }
    EXPECT_TRUE(ProcessSafeties(-1));
    EXPECT_FALSE(ProcessSafeties(-1)) << "one stop is enough";
    silent.setFaults({});
    for (const int channel : {measured, outOfReach}) {
        EXPECT_EQ(engine::base::arrays().safety[channel].ProblemBM, 0x100u);
        EXPECT_TRUE(tester.reaches(channel, Problem)) << int(tester.positions[channel].Stat);
    }
}

// Two channels run where a problem suspends all, until the second one's stage loses control.
struct ExcessCurrent : Tester {
    ExcessCurrent() : Tester(engine::linkedApi()) {}

    void begin()
    {
        settings.ProblemSuspendsAll = records::wordTrue;
        chParms[7].chg.Ilim = 3;
        simulator::SimulatedBoard &board = addBoard(Bench::Transport::Udp, 5);
        switchOn();
        start({charge("2").end("StepTime", " = ", "1:0:0"), endStep()}, {1, 7});
        ASSERT_TRUE(reaches(7, Active));
        board.with([](Board &each) { each.channel(7).excessAmperes = 1.5; });
        ASSERT_TRUE(reaches(7, Problem) && reaches(1, Suspended));
        board.with([](Board &each) { each.channel(7).excessAmperes = 0; });
    }
};

TEST(Safeties, ExcessCurrentIsStoppedByThePollAndThenSuspendsAllOthers)
{
    ExcessCurrent tester;
    tester.begin();
    EXPECT_EQ(engine::base::arrays().safety[7].ProblemBM, 4u);
    const auto events = tester.events();
    const auto cause = std::ranges::find(events, 520, &Bench::Event::code);
    EXPECT_TRUE(cause != events.end() && cause->channel == 7);
}

// It has no test, and its partner program would not hear of the stop.
TEST(Safeties, AProblemLeavesAChannelInRemoteMaintenanceAlone)
{
    constexpr int remote = 3;
    ExcessCurrent tester;
    tester.begin();
    const auto isDriven = [&] {
        return tester.simulatedBoards[0]->with(
            [](Board &each) { return each.channel(remote).amperes() != 0; });
    };
    tester.positions[remote].Stat = RemoteMaintenance;
    tester.engine->ChMaint_GO(remote, 4, -1, 0, 13107);
    ASSERT_TRUE(eventually([&] { return isDriven() && tester.status[remote].RF1 != 0; }));
    tester.onPolled = auditTick;
    tester.engine->ResumePosDLL(1, records::wordTrue);
    ASSERT_TRUE(eventually([&] { return tester.countEvents(1, 520) == 2; })) << "the cause still stands";
    ASSERT_TRUE(tester.reaches(1, Suspended));
    EXPECT_TRUE(isDriven());
}

TEST(Safeties, ABoardWithoutTestsSuspendsNobodyByFallingSilent)
{
    Tester tester(engine::linkedApi(), {.channels = 16});
    tester.settings.ProblemSuspendsAll = records::wordTrue;
    tester.addBoard(Bench::Transport::Udp, 5);
    simulator::SimulatedBoard &other = tester.addBoard(Bench::Transport::Udp, 5);
    tester.switchOn();
    tester.start({charge("2").end("StepTime", " = ", "1:0:0"), endStep()}, {1});
    ASSERT_TRUE(tester.reaches(1, Active));
    other.setFaults({.silent = true});
    ASSERT_TRUE(tester.reaches(8, NoController));
    tick(1);
    EXPECT_EQ(tester.countEvents(1, 520), 0);
    other.setFaults({});
    ASSERT_TRUE(tester.reaches(8, Available));

    tester.start({charge("2").end("StepTime", " = ", "1:0:0"), endStep()}, {8});
    ASSERT_TRUE(tester.reaches(8, Active));
    other.setFaults({.silent = true});
    EXPECT_TRUE(tester.reaches(1, Suspended));
}

TEST(Safeties, WhatAProblemHasSuspendedGoesOnTogetherWithItsCause)
{
    ExcessCurrent tester;
    tester.begin();
    tester.onPolled = auditTick; // also while they are being loaded
    tester.engine->ResumePosDLL(1, records::wordTrue);
    ASSERT_TRUE(eventually([&] { return tester.countEvents(1, 520) == 2; })) << "the cause still stands";
    ASSERT_TRUE(tester.reaches(1, Suspended));

    for (const int channel : {1, 7})
        tester.engine->ResumePosDLL(channel, records::wordTrue);
    EXPECT_TRUE(tester.reaches(1, Active) && tester.reaches(7, Active));
}

TEST(Audit, TooManyEventsAskForTheShutdownOnce)
{
    Bench bench(engine::linkedApi());
    bench.settings.EventsRateFilter = 1;
    bench.settings.EventsRateThreshold = 1000;
    bench.initialize();
    bench.engineRequests = records::PositionsStored;
    auditTick();
    engine::base::SysEventCounter() = 50;
    ASSERT_TRUE(eventually([&] { return bench.countEvents(0, 226) == 1; }));
    EXPECT_EQ(bench.engineRequests, records::PositionsStored | records::ShutDownAfterTooManyEvents);
}

TEST(Audit, StopsFreeChannelsAgainUnlessTheyHaveAFile)
{
    Tester tester(engine::linkedApi());
    simulator::SimulatedBoard &board = tester.addBoard();
    tester.switchOn();
    putFile(Tester::dataFile(1), "x");
    const auto stops = [&](int position) {
        return board.with([&](Board &each) { return each.heard(stopCommand + position); });
    };
    tick(90);
    EXPECT_EQ(stops(0), 0);
    tick(10);
    EXPECT_EQ(std::tuple(stops(0), stops(1), stops(7)), std::tuple(1, 0, 1));
}

TEST(Audit, ResetsTheBoardOfAChannelThatShowsAsFreeWithItsFile)
{
    constexpr int resetCommand = 248;
    Tester tester(engine::linkedApi(), {.systemType = 1});
    simulator::SimulatedBoard &board = tester.addBoard();
    tester.switchOn();
    putFile(Tester::sysPath + "\\active\\B000\\Cell.0003", "x");
    platform::setField(tester.positions[2].DataFileName, u"Cell.0003");
    AuditRaiseFalseDataCount(2);
    tick(12);
    EXPECT_EQ(std::tuple(tester.countEvents(6, 1), tester.countEvents(6, 2)), std::tuple(2, 1));
    EXPECT_EQ(board.with([](Board &each) { return each.heard(resetCommand); }), 1);
}

// One file could not be archived, the other is of a completed test that its board has lost.
TEST(Audit, LeavesABoardAloneWhenADataFileIsOfATestThatIsOver)
{
    Tester tester(engine::linkedApi(), {.systemType = 1});
    tester.addBoard();
    tester.switchOn();
    putFile(Tester::sysPath + "\\active\\B000\\Cell.0004", "damaged");
    platform::setField(tester.positions[3].DataFileName, u"Cell.0004");
    tester.positions[3].smtbat = 1;
    putFile(Tester::sysPath + "\\active\\B000\\Cell.0003", "x");
    const QString archive = Tester::sysPath + "\\Archive";
    must(platform::moveFile(archive, archive + " aside"));
    putFile(archive, "in the way");
    engine::linkedApi().ResetChan(2);
    ASSERT_EQ(tester.positions[2].Stat, Available);
    tick(60);
    EXPECT_EQ(tester.countEvents(6, 2), 0);
}

TEST(Audit, ResumesAMeasurementThreeTimesAfterAProblemOfTheAnalyzerButNotOfTheCell)
{
    static constexpr int problems[] = {1, 2, 3, 4, 5, 504, 604, 12};
    static std::array<int, std::size(problems)> resumes;
    Bench bench(engine::linkedApi());
    bench.initialize();
    engine::neighbours::Instruments &instruments = engine::neighbours::instruments();
    instruments.FRATestChanStat = [](int) -> int { return FraWaiting; };
    instruments.FRATestChanProblem = [](int channel) { return problems[channel]; };
    instruments.ResumeFRA = [](int channel) { ++resumes[channel]; };
    for (records::VBPositionData &position : bench.positions)
        position.Stat = EDA;
    tick(50);
    EXPECT_THAT(resumes, testing::ElementsAre(3, 3, 3, 3, 3, 3, 3, 0));
}

TEST(Audit, LeavesAMeasurementsProblemInSightUntilTheAnalyzerAnswersAgain)
{
    FraTester tester({"FRA_Type=1\nMuxSettlingTime=10"});
    simulator::SimulatedEdaBoard &analyzer = tester.addEdaBoard();
    FraTester::putSweep(
        "Sweep.EDA",
        formats::EdaFile{.EDA_Cmd = {.Amplitude = 0.01f, .InitFreq = 10, .FinalFreq = 1, .StepSize = 1}});
    tester.switchOn();
    analyzer.with([](simulator::EdaBoard &each) { each.pointsAllowed = 0; });
    tester.startAround({fraStep()}, {0});
    ASSERT_TRUE(tester.entryReaches(0, FraRunning));
    analyzer.setFaults({.silent = true});
    ASSERT_TRUE(tester.entryReaches(0, FraWaiting));

    engine::neighbours::instruments().FRATestChanProblem = [](int channel) -> int {
        return engine::linkedApi().FRATestChanProblem(channel);
    };
    tick(20);
    EXPECT_EQ(tester.engine->FRATestChanStat(0), FraWaiting);
    analyzer.setFaults({});
    EXPECT_TRUE(eventually([&] {
        tick(1);
        return tester.engine->FRATestChanStat(0) == FraRunning;
    }));
}

TEST(Audit, ResetsABoardWhoseIdlePortsStaySwitched)
{
    Tester tester(engine::linkedApi(), {.systemType = 5, .channels = 1});
    putFile(Bench::rootPath + "\\v5_R950m.bin", simulator::firmwareImage(platform::now()));
    simulator::SimulatedBoard &board = tester.addBoard();
    tester.switchOn();
    engine::base::arrays().auxBlocks[0].AsSettings.PortA = 8; // no relay
    tick(12);
    engine::base::arrays().auxBlocks[0].AsSettings.PortA = 1;
    tick(9);
    EXPECT_EQ(tester.countEvents(6, 6), 0);
    tick(1);
    EXPECT_EQ(std::tuple(tester.countEvents(6, 6), tester.countEvents(6, 5)), std::tuple(1, 1));
    EXPECT_FALSE(board.with([](Board &each) { return each.loader.image().isEmpty(); }));
}

} // namespace
