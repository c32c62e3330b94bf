/*
 * Runs the analyzers of all types against simulated devices, first through tests that are the same
 * for each type, then through cases peculiar to the Eda board or to other makers' analyzers. The
 * typical test halts a sweep after two points, disturbs it, lifts the limit and compares the
 * stored spectrum with the frequencies expected. The interruptions are a table of actions with
 * their expected sequels, which is combined with every type. The helpers that interrupt work on
 * the one constant channel, so a test that uses them must have started that one.
 */
#include "engine/base/neighbours/instruments.h"
#include "engine/instruments/drivers/outside/outsidedriver.h"
#include "engine/instruments/tests/drivers/analyzerstand.h"
#include "platform/files/files.h"

#include <semaphore>

namespace {

using namespace test;
using enum records::ChannelState;

const auto everyType = testing::Values(FraType::Eda, FraType::InHouse, FraType::ParStat,
                                       FraType::Solartron1260, FraType::Solartron1470, FraType::ModuLab);

std::string nameOf(FraType type)
{
    // GoogleTest allows just letters, digits and underscores in the name of a parameter, so the
    // number serves: Eda is "Type1".
    return "Type" + std::to_string(int(type));
}

struct EveryAnalyzer : testing::TestWithParam<FraType> {
};

TEST_P(EveryAnalyzer, GivesEachChannelTheSpectrumOfItsOwnCellBetweenChargeAndDischarge)
{
    AnalyzerStand stand(GetParam());
    // The three channels share one analyzer and have to take turns at it.
    stand.start({1, 4, 6});
    for (const int channel : {1, 4, 6}) {
        stand.expectSpectrum(channel);
        const auto points = stand.tester.pointsOf(channel);
        // Steps 1 and 3 lie on either side of the FRA step. Two points in each show that the
        // measurement has neither dropped nor repeated any of theirs.
        for (const int step : {1, 3})
            EXPECT_EQ(std::ranges::count(points, step, &formats::TTimeData::StepNum), 2);
    }
    EXPECT_TRUE(stand.hasLetGo());
}

TEST_P(EveryAnalyzer, StopsAsSoonAsItIsHeardAgain)
{
    AnalyzerStand stand(GetParam());
    const auto setSilent = [&](bool silent) {
        // The Eda stand has no rig, so the loop gets an empty list and the board is silenced
        // below.
        for (simulator::PeerHost *each :
             stand.rig ? stand.rig->devices() : std::vector<simulator::PeerHost *>())
            each->setFaults({.silent = silent});
        if (stand.eda)
            stand.eda->setFaults({.silent = silent});
    };
    // The sweep must be halted and not finished, so that the analyzer surely has the cell when it
    // falls silent.
    ASSERT_NO_FATAL_FAILURE(stand.startAndDwell({2}));
    setSilent(true);
    stand.tester.engine->SuspendFRAStep(2);
    // The program gives the cell up although the silent device can't confirm it, and the next
    // check shows that the device in fact still has it.
    ASSERT_TRUE(eventually([] { return !engine::neighbours::instruments().analyzerHasCell(2); },
                           std::chrono::seconds(60)));
    EXPECT_FALSE(stand.hasLetGo());
    setSilent(false);
    // No further call is made: the stop has to reach the device by itself once it answers again,
    // and the channel stays suspended.
    EXPECT_TRUE(eventually([&] { return stand.hasLetGo(); }, std::chrono::seconds(60)));
    EXPECT_EQ(stand.tester.engine->FRATestChanStat(2), FraSuspended);
}

INSTANTIATE_TEST_SUITE_P(, EveryAnalyzer, everyType, [](const auto &each) { return nameOf(each.param); });

constexpr int channel = 2;

void raiseSmokeAlarm(FraTester &tester)
{
    const auto setSmoke = [&](bool smoke) {
        tester.simulatedBoards[0]->with([&](simulator::Board &board) { board.smoke = smoke; });
    };
    setSmoke(true);
    // The status is refreshed in each round, since the alarm is to be noticed through UpdateStat.
    EXPECT_TRUE(eventually([&] {
        tester.engine->UpdateStat();
        return tester.engine->FRATestChanStat(channel) == FraSuspended;
    }));
    setSmoke(false);
    EXPECT_TRUE(eventually([&] { return tester.status[0].cycle >> 24 == 3; }));
}

void jumpToDischarge(FraTester &tester)
{
    putFile(FraTester::sysPath + "\\Active\\TestPro\\JumpStart.9999",
            must(platform::readFile(FraTester::procedureFile("Road.000"))));
    // Step 3 is the discharge behind the FRA step, so the jump takes the channel out of its
    // measurement.
    tester.advancedStart = {.AdvStart = -1, .AdvChannel = channel, .Step = 3, .JumpStart = -1};
    tester.submit(tester.dialog());
}

void restartProgram(FraTester &tester)
{
    // Init closes the running scheduler before it builds a new one, so calling it again stands for
    // a restart of the program.
    engine::neighbours::instruments().InitFRA();
    // Puts the channel back to a plain running state, from which InitChanStatDLL has to find out
    // that it stands at an FRA step.
    tester.setState(channel, Active);
    tester.engine->InitChanStatDLL();
    EXPECT_TRUE(tester.reaches(channel, EDA));
}

// Its files go to the archive, where they would bar another test of that name.
void reset(FraTester &tester)
{
    tester.engine->ResetChan(channel);
    EXPECT_TRUE(tester.reaches(channel, Available));
    for (const QString &folder :
         QStringList{FraTester::sysPath + "\\Archive", FraTester::sysPath + "\\Archive\\TestPro"}) {
        for (const QString &name : platform::findFiles(folder, "Cell*"))
            must(platform::removeFile(folder + u'\\' + name));
    }
}

struct Interruption {
    // WaitsForResume expects a suspended entry and a new sweep after the resume, GoesOn a finished
    // test with the two points it had, and Ends no spectrum at all.
    enum Sequel { WaitsForResume, GoesOn, Ends };

    const char *name;
    // A plain function pointer, which can be compared: the test recognises the smoke alarm by it.
    void (*happen)(FraTester &);
    Sequel sequel;
};

const Interruption interruptions[] = {
    {"Suspend", [](FraTester &tester) { tester.engine->SuspendFRAStep(channel); },
     Interruption::WaitsForResume},
    {"SmokeAlarm", raiseSmokeAlarm, Interruption::WaitsForResume},
    {"Restart", restartProgram, Interruption::WaitsForResume},
    {"ForceStep", [](FraTester &tester) { tester.engine->LeaveFRAStep(channel); }, Interruption::GoesOn},
    {"Jump", jumpToDischarge, Interruption::GoesOn},
    {"Reset", reset, Interruption::Ends},
};

struct InMidSweep : testing::TestWithParam<std::tuple<FraType, Interruption>> {
};

TEST_P(InMidSweep, TheAnalyzerLetsGoAndServesTheNextCell)
{
    constexpr int next = 5;
    const auto &[type, interruption] = GetParam();
    AnalyzerStand stand(type);
    FraTester &tester = stand.tester;
    // The interlock and the alarm inputs are set before the first start, and just for the smoke
    // alarm, so that the other interruptions run without them.
    tester.settings.Interlock_Smoke_detect = records::wordBool(interruption.happen == raiseSmokeAlarm);
    tester.simulatedBoards[0]->with(
        [&](simulator::Board &board) { board.hasAlarmInputs = tester.settings.Interlock_Smoke_detect; });
    ASSERT_NO_FATAL_FAILURE(stand.startAndDwell({channel}));

    interruption.happen(tester);
    ASSERT_TRUE(eventually([&] {
        // The board's step is read before the analyzer's state. The other way round, a release and
        // a move between the two readings would look like a channel that moved on too early.
        const bool hasMovedOn = tester.simulatedBoards[0]->status(channel).Step > 1,
                   hasLetGo = stand.hasLetGo();
        EXPECT_TRUE(hasLetGo || !hasMovedOn) << "the channel works on a cell that the analyzer still has";
        return hasLetGo;
    }));
    // The limit is lifted for the next cell while the first channel may still be suspended, which
    // shows that a suspended channel doesn't occupy the analyzer.
    stand.allowPoints(SIZE_MAX);
    stand.start({next});
    stand.expectSpectrum(next);

    if (interruption.sequel == Interruption::WaitsForResume) {
        EXPECT_EQ(tester.engine->FRATestChanStat(channel), FraSuspended);
        tester.engine->ResumePosDLL(channel, 0);
        // The resumed sweep starts anew behind the two stored points: 1000 and 100, then 1000,
        // 100, 10 and 1.
        stand.expectSpectrum(channel, {1000, 100, 1000, 100, 10, 1});
    } else if (interruption.sequel == Interruption::GoesOn) {
        stand.expectSpectrum(channel, {1000, 100});
    }
    EXPECT_EQ(tester.engine->FRATestChanStat(channel), FraIdle);
}

INSTANTIATE_TEST_SUITE_P(, InMidSweep, testing::Combine(everyType, testing::ValuesIn(interruptions)),
                         [](const auto &each) {
                             return nameOf(std::get<0>(each.param)) + std::get<1>(each.param).name;
                         });

// Two channels are measured in each round, so that the loss of one command can't be hidden by a
// board that is used just once.
TEST(InHouseBoard, MeasuresEachCellAlsoWhenAStartOrAResetGetsLost)
{
    enum { Measure = 8, StartAnew = 101 };
    for (const auto &[lost, channels] : {std::pair(Measure, std::vector{1, 4}), {StartAnew, {2, 5}}}) {
        SCOPED_TRACE(lost);
        AnalyzerStand stand(FraType::Eda);
        stand.eda->with([&](simulator::EdaBoard &board) { board.lostCommands = {lost}; });
        stand.start(channels);
        for (const int each : channels)
            stand.expectSpectrum(each);
        // An empty list proves that the board did drop the command, and so that the loss was
        // really put to the test.
        EXPECT_TRUE(stand.eda->with([](simulator::EdaBoard &board) { return board.lostCommands.empty(); }));
    }
}

TEST(InHouseBoard, MayTakeLongForAPointAndMeanwhileTellOfTheLastOne)
{
    AnalyzerStand stand(FraType::Eda);
    // While a point takes its time, the board goes on reporting the previous one, which must be
    // taken neither for a new point nor for a failure.
    stand.eda->with([](simulator::EdaBoard &board) { board.tellsOfLastPoint = true; });
    stand.startAndDwell({channel});
    processEventsFor(std::chrono::seconds(2)); // which are 100 seconds for the program
    stand.allowPoints(SIZE_MAX);
    stand.expectSpectrum(channel);
    EXPECT_EQ(stand.tester.countEvents(1, 1010), 0);

    enum { Measure = 8 };
    // The board still tells of the last cell's point when the start for the next cell gets lost.
    // That old point must not end up in the new spectrum.
    stand.eda->with([](simulator::EdaBoard &board) { board.lostCommands = {Measure}; });
    stand.start({channel + 1});
    stand.expectSpectrum(channel + 1);
}

TEST(InHouseBoard, KeepsTheFirstFrequencyWhenTheStepsOwnRecordDiedWithTheProgram)
{
    constexpr int recordSize = 264;
    AnalyzerStand stand(FraType::Eda);
    FraTester &tester = stand.tester;
    // Without a single point, the step's own record is the last one in the data file.
    stand.allowPoints(0);
    stand.start({channel});
    ASSERT_TRUE(tester.entryReaches(channel, FraRunning));
    // The record has to be on disk before it can be cut off.
    tester.engine->FlushCloseDataFile(channel, 2);
    const QString path = tester.dataFile(channel);
    // Takes exactly one record off the end, as if the program had died before writing it.
    putFile(path, contentOf(path).chopped(recordSize));
    restartProgram(tester);
    stand.allowPoints(SIZE_MAX);
    tester.engine->ResumePosDLL(channel, 0);
    // The whole sweep is expected, its first frequency included, although the file no longer tells
    // of the step's beginning.
    stand.expectSpectrum(channel);
}

TEST(InHouseBoard, ATestWhoseBoardIsResetRightAfterAForcedStepCanBeResumed)
{
    AnalyzerStand stand(FraType::Eda);
    FraTester &tester = stand.tester;
    simulator::SimulatedBoard &board = *tester.simulatedBoards[0];
    putFile(FraTester::rootPath + "\\v5_cntl8_nice32.bin", simulator::firmwareImage(46000));
    ASSERT_NO_FATAL_FAILURE(stand.startAndDwell({channel}));
    tester.engine->LeaveFRAStep(channel);
    // The board is reset as soon as it has left the FRA step, when little of the new step can have
    // been stored.
    ASSERT_TRUE(eventually([&] { return board.status(channel).Step >= 2; }));
    board.with([](simulator::Board &device) { device.reset(); });
    // When the test gets suspended isn't fixed, and it may happen more than once, so each round
    // resumes it if need be until it is completed.
    EXPECT_TRUE(eventually([&] {
        if (tester.stateOf(channel) == Suspended)
            tester.engine->ResumePosDLL(channel, 0);
        return tester.stateOf(channel) == Completed;
    }));
}

TEST(OtherMakersAnalyzers, GiveUpACellThatAProgramLeftConnectedWhenItDied)
{
    AnalyzerStand stand(FraType::Solartron1260);
    stand.startAndDwell({channel});
    // An orderly close lets go of the cell. The relay and the polarisation are therefore set by
    // hand afterwards, as a program that died would leave them: channel 2 is the bit 1 << 2 = 4.
    engine::neighbours::instruments().CloseFRA();
    stand.rig->muxControllers[0]->with([](simulator::MuxController &each) { each.relays = 1 << channel; });
    stand.rig->converter->with([](simulator::GpibConverter &gpib) { gpib.isPolarising = true; });
    restartProgram(stand.tester);
    EXPECT_TRUE(eventually([&] { return stand.rig->relays() == 0; }));

    stand.start({channel + 1});
    ASSERT_TRUE(eventually([&] { return stand.rig->relays() != 0; }));
    // The relay has just closed on the next cell. If the polarisation had been left on, it would
    // show here as a measurement.
    EXPECT_FALSE(stand.rig->isMeasuring());
}

TEST(OtherMakersAnalyzers, ReachTheirCellsThroughAControllerOf32Channels)
{
    using simulator::MuxController;
    for (const FraType type : {FraType::ParStat, FraType::Solartron1260, FraType::ModuLab}) {
        AnalyzerStand stand(type);
        // The number of the type serves as the channel, so each round uses another cell.
        const int cell = int(type);
        const quint32 address = stand.rig->muxControllers[0]->with(&MuxController::address);
        // The old controller must be gone before another one starts at the same address.
        stand.rig->muxControllers.clear();
        stand.rig->muxControllers.push_back(
            must(simulator::SimulatedMuxController::start(address, MuxController::Kind::ThirtyTwo)));
        std::vector<records::TClient> clients = stand.rig->clients();
        // The address server has to announce the new kind as well, under the unchanged address.
        clients[0] = simulator::ipClient(records::ClientKind::Mux32, quint8(address), address);
        // An assignment alone would start the new server while the old one still ran, because its
        // right side is evaluated first.
        stand.addresses.reset();
        stand.addresses = must(simulator::serveAddresses(clients));
        const QString ini = FraTester::sysPath + "\\System.ini";
        // Put in front of MaxFRA, the key lands in the general section, where the type of
        // multiplexer is read.
        putFile(ini, must(platform::readFile(ini)).replace("MaxFRA", "MUX_Type=1\nMaxFRA"));

        stand.start({cell});
        stand.expectSpectrum(cell);
        EXPECT_TRUE(stand.hasLetGo()) << nameOf(type);
    }
}

TEST(OtherMakersAnalyzers, ACallThatNeverReturnsHoldsUpNeitherTheStopNorTheShutdownAndFailsItsMeasurement)
{
    using namespace engine::instruments;
    // An analyzer whose sweep blocks until the test releases it. Its StopIT does nothing, so the
    // driver can't get the call to return by stopping it.
    struct Hanging : Analyzer {
        using Analyzer::Analyzer;
        std::optional<SweepOutcome> open() override { return std::nullopt; }
        SweepOutcome sweep() override { return returns.acquire(), SweepOutcome(); }
        void StopIT() override {}

        std::binary_semaphore returns{0};
    };
    AnalyzerStand stand(FraType::ModuLab);
    stand.tester.switchOn();
    FraSettings settings = must(loadFraSettings());
    for (const bool isStopped : {true, false}) {
        // The driver takes ownership but leaves a hanging analyzer behind when it goes. The test
        // therefore keeps the bare pointer, and releases, joins and deletes the analyzer itself.
        auto *analyzer = new Hanging({settings, 0, std::make_shared<InstrumentDisplay>(WindowLook())});
        {
            // The inner scope destroys the driver while the call still hangs, which must not
            // block. The 100 ms keep the wait for the failed measurement short.
            OutsideDriver driver(std::unique_ptr<Analyzer>(analyzer),
                                 Multiplexer(settings, 0, TMuxType::CH08MUX), std::chrono::milliseconds(100));
            ASSERT_TRUE(eventually([&] { return driver.isReady(); }));
            driver.SetMux({.FRANum = 0, .MuxChan = channel, .TestChan = channel});
            ASSERT_TRUE(eventually([&] { return driver.pollMux() == true; }));
            EXPECT_FALSE(driver.measure());
            // The first round stops the hanging measurement. The second lets it run until measure
            // gives an outcome of its own accord.
            if (isStopped)
                driver.StopIT();
            else
                EXPECT_TRUE(eventually([&] { return driver.measure().has_value(); }));
            EXPECT_TRUE(eventually([&] { return !driver.isBusy() && stand.hasLetGo(); }));
            // The cell is free, but the driver can't take another one while its analyzer hangs.
            EXPECT_FALSE(driver.isReady());
            driver.CloseIt();
        }
        analyzer->returns.release();
        analyzer->thread.join();
        delete analyzer;
    }
    // One event for each round, whether the measurement was stopped or failed.
    EXPECT_EQ(stand.tester.countEvents(0, 102), 2);
}

TEST(OtherMakersAnalyzers, TheirWindowShowsOnlyTheUnitThatIsSelected)
{
    // The unit in the middle has no type and is not added to the window, so the list there has a
    // gap in its numbers: 0 and 2.
    FraTester tester({"FRA_Type=5", "FRA_Type=0", "FRA_Type=5"});
    tester.initialize();
    engine::instruments::InstrumentDisplay display({.name = "Analyzers"});
    display.addUnit(0);
    display.addUnit(2);
    display.Show();
    const auto showPointOf = [&](int unit, double amperes) {
        display.ShowDataPoint({.FRANum = unit, .MuxChan = 0, .TestChan = 6}, {.amperes = amperes});
    };
    showPointOf(0, -0.004);
    showPointOf(2, 1);
    // Unit 0 is selected, so the later point of unit 2 doesn't show. Channels are counted from 1
    // here: 6 appears as 7.
    AnalyzerStand::expectShown("Analyzers", {{"CurrentEdit", "-4.0000 mA"}, {"TestChanEdit", "7"}});

    QWidget &window = *openWindow("Analyzers");
    child(window, "FRANumCombo").setFocus();
    press(window, Qt::Key_Down);
    // The selection moves on to unit 2 and the fields are emptied. The point that came for it
    // before isn't brought back.
    AnalyzerStand::expectShown("Analyzers", {{"TestChanEdit", ""}});
    showPointOf(2, 0.005);
    // 0.005 is already shown in amperes, while the -0.004 above was still in milliamperes.
    AnalyzerStand::expectShown("Analyzers", {{"CurrentEdit", "0.0050 A"}});
}

// They are read again, although the test has a copy of the wrong ones.
TEST(OtherMakersAnalyzers, RefuseSweepValuesThatMakeNoSenseUntilTheyAreCorrected)
{
    for (const FraType type :
         {FraType::ParStat, FraType::Solartron1260, FraType::Solartron1470, FraType::ModuLab}) {
        AnalyzerStand stand(type);
        formats::FraSetupText text = stand.setupText();
        formats::ModuLabExperiment experiment = stand.experiment();
        // Both ways of being wrong are covered: "low" is no number and is read as 0, and "0" is a
        // number but not above 0. The value goes into both forms, of which the type uses one.
        text.EndFreq = experiment.EndFrequency = type == FraType::ParStat ? "low" : "0";
        stand.putSweep(type == FraType::ModuLab ? formats::FraFile(experiment) : text);
        stand.start({int(type)});
        ASSERT_TRUE(stand.tester.entryReaches(int(type), FraWaiting));
        EXPECT_EQ(stand.tester.engine->FRATestChanProblem(int(type)), 3) << nameOf(type);
        stand.putSweep(stand.usualSweep());
        stand.tester.engine->ResumePosDLL(int(type), 0);
        // The refused attempt stored no point, so the spectrum holds just the four of the
        // corrected sweep.
        stand.expectSpectrum(int(type));
    }
}

} // namespace
