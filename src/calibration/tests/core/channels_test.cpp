#include "boards/setup/settings.h"
#include "calibration/core/channels/manualrun.h"
#include "calibration/core/channels/saving.h"
#include "calibration/core/typedlist.h"
#include "calibration/tests/core/bench.h"
#include "calibration/tests/core/states.h"
#include "platform/files/inichange.h"
#include "records/channel.h"
#include "records/combination.h"

using namespace calibration;
using namespace test;
using records::ChannelState;

namespace {

Specifications typicalSpecs()
{
    Specifications specs{.minV = 0, .maxV = 5};
    specs.chg = {.Imax = 10, .Ilim = 10, .Plim = 50, .Vsafe = 4.9, .rangeMaxima = {0, 0.001, 0.1, 1}};
    specs.dis = {.Imax = 10, .Ilim = 10, .Plim = 50, .Vsafe = 0.1, .rangeMaxima = {0, 0.002, 0.2, 2}};
    return specs;
}

TEST(Specifications, GiveTheRatiosOfTheRangesThatAreShown)
{
    struct Case {
        int brdType, specialRange;
        bool onlyDischarges;
        std::array<double, 4> ratios; // charge 1 to 3, discharge 1
        int Ratio_Int1;
    };
    for (const Case &c : {Case{1, NormalRanges, false, {10000, 100, 10, 10000}, 1000},
                          {1, NormalRanges, true, {5000, 50, 5, 5000}, 1000},
                          {1, DualRange, false, {10000, 7, 8, 10000}, 1250},
                          {1, HyperSwitch, false, {10000, 7, 8, 10000}, 1250},
                          {7, NormalRanges, false, {10000, 7, 8, 5000}, 1250},
                          {0, NormalRanges, false, {1, 1, 1, 1}, 3}}) {
        records::ChParm channel{};
        channel.chg = {.Ratio_Int1 = 3, .Ratio1 = 6, .Ratio2 = 7, .Ratio3 = 8, .Ratio4 = 1};
        channel.dis = channel.chg;
        records::ExtParam ext{};
        Specifications specs = typicalSpecs();
        if (c.onlyDischarges)
            specs.chg = {};
        enterSpecifications(specs, 0, {.brdType = quint8(c.brdType), .SpecialRange = quint8(c.specialRange)},
                            channel, ext);
        const double ratios[] = {channel.chg.Ratio1, channel.chg.Ratio2, channel.chg.Ratio3,
                                 channel.dis.Ratio1};
        EXPECT_THAT(ratios, testing::Pointwise(testing::DoubleNear(1e-6), c.ratios))
            << c.brdType << ' ' << c.specialRange << ' ' << c.onlyDischarges;
        EXPECT_EQ(+channel.chg.Ratio_Int1, c.Ratio_Int1) << c.brdType << ' ' << c.specialRange;
        EXPECT_EQ(+channel.dis.Ratio_Int1, c.Ratio_Int1);
    }
}

TEST(Specifications, AreAskedForWhereTheyHaveRangesToEnter)
{
    for (const int systemType : {0, 4, 6, 7}) {
        for (const int brdType : {0, 1, 3, 4, 6, 7}) {
            const QString toDo = boards::rangesToSetUp(systemType, brdType, NormalRanges, {.Ratio1 = 1});
            EXPECT_EQ(!toDo.isEmpty(), shownRanges(systemType, {.brdType = quint8(brdType)})[1])
                << systemType << ' ' << brdType;
        }
    }
}

TEST(Specifications, GiveANewDirectionTheRatiosOfTheOther)
{
    Specifications specs;
    specs.chg = {.Imax = 10, .rangeMaxima = {0, 0.001, 0.1, 1}};
    typeCurrent(specs, false, 5);
    EXPECT_NEAR(specs.dis.rangeMaxima[2], 0.05, 1e-9);
}

TEST(Specifications, OfVoltagesTakeTheSafeOnesAlong)
{
    Specifications specs;
    typeMinVoltage(specs, 2.5);
    EXPECT_EQ(typeMaxVoltage(specs, 4.5).size(), 2);
    EXPECT_NEAR(specs.chg.Vsafe, 4.48, 1e-9);
    EXPECT_NEAR(specs.dis.Vsafe, 2.52, 1e-9);
}

TEST(Set, ChangesTheChosenChannelsInTheFilesAndTheirBoards)
{
    CalibrationBench bench;
    Tester &tester = bench.session->tester;
    const float before = tester.ChParms[1].maxV;
    Specifications specs = specificationsOf(tester, 0);
    specs.maxV = 4;
    const std::vector<int> channels = must(channelsIn(tester, "1,3-4"));
    EXPECT_THAT(channels, testing::ElementsAre(0, 2, 3));
    must(checkSet(tester, channels));
    must(storeSpecifications(tester, channels, specs));
    std::optional<Result<void>> outcome;
    downloadCalConstants(tester, bench.session->commands, channels,
                         [&](const auto &sent) { outcome = sent; });
    EXPECT_TRUE(eventually([&] { return outcome.has_value(); }));
    EXPECT_TRUE(outcome->has_value());
    for (const int position : {0, 2, 3})
        EXPECT_EQ(bench.heard(quint8(int(boards::ChannelCommand::Calibration) + position)), 1);
    EXPECT_EQ(contentOf(sample::sysPath + "\\ChanBin.dat").size(), 4 * 128);

    bench.load();
    EXPECT_EQ(bench.session->tester.ChParms[2].maxV, 4.f);
    EXPECT_EQ(bench.session->tester.ChParms[1].maxV, before);

    setState(bench, 2, ChannelState::Suspended);
    EXPECT_FALSE(checkSet(bench.session->tester, channels, {.isPrivileged = true}));
    EXPECT_FALSE(checkSet(bench.session->tester, {0}, {.hasController = false}));
}

// A single channel's full scale would give it several times the current that it shows.
TEST(Set, GivesACombinedChannelOnlyTheValuesOfOneThatIsCombinedAlike)
{
    CalibrationBench bench;
    Tester &tester = bench.session->tester;
    for (const int first : {0, 4})
        must(tester.CombChans.change(first, [](records::StoredCombChan &each) { each.NumBlocked = 1; }));
    must(checkSet(tester, {0, 4}));
    must(checkSet(tester, {8, 9}, {.shown = 10}));
    EXPECT_FALSE(checkSet(tester, {0, 8}));
    EXPECT_FALSE(checkSet(tester, {0, 8}, {.isPrivileged = true}));
    EXPECT_FALSE(checkSet(tester, {0}, {.shown = 8}));
}

TEST(Set, TellsWhoseFullScaleChanges)
{
    CalibrationBench bench({.channels = 16});
    Tester &tester = bench.session->tester;
    Specifications specs = specificationsOf(tester, 0);
    specs.chg.Vsafe = 4.25;
    const auto rescaled = [&] { return rescaledBy(specs, tester, must(channelsIn(tester, "all"))); };
    EXPECT_EQ(rescaled(), "");
    must(tester.ChParms.change(1, [](records::ChParm &each) { each.chg.Imax = 10; }));
    must(tester.ChParms.change(2, [](records::ChParm &each) { each.maxV = 20; }));
    must(tester.ChParms.change(8, [](records::ChParm &each) { each.chg.Ratio1 = 500; }));
    EXPECT_EQ(rescaled(), "channels 2, 3 and 9");
    must(tester.BrdTypes.change(1, [](records::BrdTypeStruct &each) { each.brdType = 0; }));
    EXPECT_EQ(rescaled(), "channels 2 and 3") << "since the others have no lower ranges";
    specs.chg.Imax = 3;
    EXPECT_EQ(rescaled(), "channels 1 to 16");
}

TEST(Set, LeavesOtherChannelsTheirTemperatureSensors)
{
    CalibrationBench bench({.channels = 16});
    Tester &tester = bench.session->tester;
    const auto attach = [&](int channel, int input, int tenths) {
        must(tester.ChParms.change(channel, [=](records::ChParm &each) {
            each.chg.TempMaxChanTemp = records::i16(input);
            each.dis.TempMaxChanTemp = records::i16(tenths);
        }));
    };
    const auto attached = [&](int channel) {
        const records::ChParm &each = tester.ChParms[channel];
        return std::pair<int, int>(each.chg.TempMaxChanTemp, each.dis.TempMaxChanTemp);
    };
    attach(1, 2, 600);
    Specifications specs = specificationsOf(tester, 0);
    specs.temperature = {5, 45};
    must(storeSpecifications(tester, {0, 1, 2}, specs));
    EXPECT_EQ(attached(0), std::pair(5, 450));
    EXPECT_EQ(attached(1), std::pair(2, 450));
    EXPECT_EQ(attached(2), std::pair(5, 450));

    specs.temperature = {0, 0};
    must(storeSpecifications(tester, {0, 1}, specs));
    EXPECT_EQ(attached(0), std::pair(0, 0));
    EXPECT_EQ(attached(1), std::pair(2, 450)) << "its cell is still watched";
}

TEST(ChannelNumbers, AreTypedAsTheMainWindowShowsThem)
{
    CalibrationBench bench;
    must(platform::changeIni(sample::sysPath + "\\System.ini", [](platform::IniFile &ini) {
        ini.writeInt(u"System_Settings", u"ChannelNumberOffset", 100);
    }));
    bench.load();
    EXPECT_THAT(must(channelsIn(bench.session->tester, "3,103-104")), testing::ElementsAre(2, 3));
    setState(bench, 2, ChannelState::Suspended);
    EXPECT_TRUE(checkSet(bench.session->tester, {2}).error().startsWith("Channel 103 holds a test"));
}

TEST(TypedNumbers, WithoutACommaBetweenThemNameNoOtherChannel)
{
    for (const char *list : {"1 3", "1;3", "1.3", "1–3", "2, 1 3"})
        EXPECT_FALSE(listedIn(list, 1, 16)) << list;
    EXPECT_THAT(must(listedIn(" 1 - 3, 5 ", 1, 16)), testing::ElementsAre(0, 1, 2, 4));
    EXPECT_EQ(must(listedIn("all", 1, 16)).size(), 16);
}

TEST(AValueByHand, BecomesTheBoardsWord)
{
    CalibrationBench bench;
    Tester &tester = bench.session->tester;
    must(tester.ExtParams.change(0, [](records::ExtParam &ext) { ext.ECCminV = 1, ext.ECCmaxV = 5; }));
    using enum ControlType;
    struct Case {
        ControlType control;
        bool charges;
        double value;
        std::optional<quint32> word; // none: refused
        bool ignoresSafeties = false;
    };
    // 5 A and 0 to 5 V
    for (const Case &c : {Case{ConstantCurrent, true, 2.5, 32768},
                          {ConstantCurrent, true, -2.5, 32768},
                          {ConstantCurrent, true, 6, {}},
                          {ConstantCurrent, true, -6, {}},
                          {ConstantCurrent, true, 6, 65535, true},
                          {Voltage, true, 5, 65535},
                          {Voltage, true, 5.1, {}},
                          {Power, true, 1000, 65535u << 16},
                          {Resistance, false, 0.25, 4u << 16},
                          {Resistance, false, 2, 32767},
                          {Resistance, false, 0, {}},
                          {ECC, true, 3, 32768},
                          {ECC, true, 0.5, {}}}) {
        const auto output = outputFor(tester, {.charges = c.charges,
                                               .control = c.control,
                                               .value = c.value,
                                               .ignoresSafeties = c.ignoresSafeties});
        EXPECT_EQ(output ? std::optional(output->value) : std::nullopt, c.word)
            << int(c.control) << ' ' << c.value;
    }
}

struct RunByHand : testing::Test {
    CalibrationBench bench;
    ManualRun::Readings readings;
    QStringList statuses;
    std::vector<Result<void>> outcomes;
    ManualRun run{bench.session->tester,
                  bench.session->commands,
                  {.read = [this](const auto &read) { readings = read.value_or(ManualRun::Readings()); },
                   .changed = [this](const QString &status) { statuses << status; },
                   .ended = [this](const Result<void> &outcome) { outcomes.push_back(outcome); }}};
};

TEST_F(RunByHand, ShowsTheCurrentAndEndsAtThePowerLimitOfItsDirection)
{
    must(bench.session->tester.ChParms.change(2, [](records::ChParm &each) {
        each.chg.Plim = 20;
        each.dis.Plim = 0;
    }));
    run.setReading(true);
    must(run.start({.channel = 2, .control = ControlType::ConstantCurrent, .value = 2}));
    EXPECT_TRUE(eventually([&] { return std::abs(readings.amperes - 2) < 0.1; }));
    EXPECT_TRUE(run.isRunning());

    must(bench.session->tester.ChParms.change(2, [](records::ChParm &each) { each.chg.Plim = 1; }));
    EXPECT_TRUE(eventually([&] { return !outcomes.empty(); }));
    EXPECT_TRUE(outcomes.front());
    EXPECT_FALSE(run.isRunning());
    EXPECT_EQ(bench.board->status(2).RF1 & records::modeCodeMask, simulator::Idle);
}

// There the range carries the direction, whichever was chosen.
TEST_F(RunByHand, GivesAHyperSwitchBoardTheRangeOfItsDirection)
{
    constexpr quint8 maintenance = 40, constantCurrent = 2;
    constexpr int modeAt = 15, rangeAt = 46;
    must(bench.session->tester.BrdTypes.change(0, [](records::BrdTypeStruct &board) {
        board.brdType = 1;
        board.SpecialRange = HyperSwitch;
    }));
    struct Case {
        bool charges;
        int range;
        char rangeCode;
    };
    for (int orders = 0; const Case &c : {Case{true, 4, 0x33}, {false, 4, 0}, {false, 1, 0}}) {
        must(run.start(
            {.charges = c.charges, .control = ControlType::ConstantCurrent, .range = c.range, .value = 1}));
        ++orders;
        ASSERT_TRUE(eventually([&] { return bench.heard(maintenance) == orders; }));
        const QByteArray order =
            bench.board->with([](simulator::Board &each) { return each.lastRequest(maintenance); });
        EXPECT_EQ(order[modeAt], constantCurrent);
        EXPECT_EQ(order[rangeAt], c.rangeCode) << c.charges << ' ' << c.range;
    }
}

TEST_F(RunByHand, IsWatchedAlsoAfterACalibrationWasStopped)
{
    run.setReading(true);
    EXPECT_TRUE(eventually([&] { return !bench.session->link.isIdle(); }));
    bench.session->link.clear();
    must(run.start({.channel = 2, .control = ControlType::ConstantCurrent, .value = 2}));
    EXPECT_TRUE(eventually([&] { return std::abs(readings.amperes - 2) < 0.1; }));
}

TEST_F(RunByHand, IsToldToStopUntilItsBoardAnswers)
{
    const auto isOn = [this] {
        return bench.board->with([](simulator::Board &each) { return each.channel(2).isMaintained(); });
    };
    run.setReading(true);
    must(run.start({.channel = 2, .control = ControlType::ConstantCurrent, .value = 2}));
    EXPECT_TRUE(eventually(isOn));
    bench.board->setFaults({.silent = true});
    run.stop();
    EXPECT_EQ(run.status(), "Status: Stopping");
    EXPECT_TRUE(eventually([&] { return !outcomes.empty(); }));
    EXPECT_TRUE(outcomes.front().error().startsWith("CHANNEL 3 MAY STILL BE ON."));

    run.show({.channel = 5});
    bench.board->setFaults({});
    EXPECT_TRUE(eventually([&] { return !isOn(); }));
    run.show({.channel = 2});
    EXPECT_TRUE(eventually([&] { return run.status() == u"Status: Idle"; }));
}

// Its board gets its constants before the order to drive it.
TEST_F(RunByHand, IsNotSwitchedOnBehindItsStop)
{
    must(run.start({.value = 1}));
    run.stop();
    EXPECT_TRUE(eventually([&] { return !outcomes.empty() && bench.session->link.isIdle(); }));
    EXPECT_FALSE(bench.board->with([](simulator::Board &each) { return each.channel(0).isMaintained(); }));
}

TEST_F(RunByHand, GoesOnWhenAnEarlierStartFails)
{
    bench.board->setFaults({.lostRequests = 2}); // the first one, and its repeat
    must(run.start({.value = 1}));
    run.stop();
    must(run.start({.value = 1}));
    EXPECT_TRUE(eventually([&] {
        return bench.board->with([](simulator::Board &each) { return each.channel(0).amperes() != 0; });
    }));
    EXPECT_TRUE(run.isRunning());
}

TEST_F(RunByHand, NamesASilentBoardAndLeavesTheStatesAsTheyAre)
{
    setState(bench, 5, ChannelState::Completed);
    bench.board->setFaults({.silent = true});
    run.setReading(true);
    must(run.start({.value = 1}));
    EXPECT_TRUE(eventually([&] { return !outcomes.empty(); }));
    EXPECT_FALSE(outcomes.front());
    EXPECT_TRUE(eventually([&] { return !run.hasController(); }));
    EXPECT_TRUE(statuses.contains("Status: Controller Not Responding"));

    bench.board->setFaults({});
    EXPECT_TRUE(eventually([&] { return run.hasController(); }));
    EXPECT_EQ(bench.session->tester.stateOf(5), ChannelState::Completed);
}

} // namespace
