/*
 * Drives the engine against simulated tester boards and a simulated analyzer board, and checks how
 * frequency sweeps are queued, measured, held, resumed and given up. Most tests share a fixture
 * that writes a sweep set-up, adds the analyzer and switches the tester on before the body runs.
 * The number of points that the analyzer may deliver serves as a brake: at zero a sweep stays at
 * its start while a test gives its commands, and lifting the limit lets it finish. Outcomes are
 * read from both sides, from the engine's states, events and data files and from what the analyzer
 * has selected or heard.
 */
#include "engine/base/neighbours/dialogs.h"
#include "engine/base/neighbours/instruments.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/devices/eda/segments.h"
#include "platform/files/files.h"
#include "records/channel.h"
#include "records/position.h"
#include "testing/bench/fratester.h"
#include "testing/bench/remoteclient.h"

namespace {

using namespace test;
using enum records::ChannelState;
using simulator::EdaBoard;

struct Sweeps : testing::Test {
    // The limits are appended as further lines of the analyzer's settings, which is why the text
    // before them ends with a line break. The analyzer board is added by a member initializer, so
    // it exists before the body switches the tester on.
    explicit Sweeps(const QByteArray &limits = {}) : tester({"FRA_Type=1\nMuxSettlingTime=10\n" + limits})
    {
        putSweep("Sweep.EDA", 1000);
        tester.switchOn();
    }

    // Sweeps go down to 1 with one step per decade: 1000 gives the points 1000, 100, 10 and 1,
    // while 10 gives just 10 and 1. It is static so that tests without this fixture can use it
    // too.
    static void putSweep(const QString &name, float firstFrequency)
    {
        formats::EdaFile file;
        file.EDA_Cmd.Amplitude = 0.01f;
        file.EDA_Cmd.InitFreq = firstFrequency;
        file.EDA_Cmd.FinalFreq = 1;
        file.EDA_Cmd.StepSize = 1;
        FraTester::putSweep(name, file);
    }

    // Zero holds a sweep before its first point, and SIZE_MAX in effect takes the limit away.
    void allowPoints(std::size_t count)
    {
        eda.with([&](EdaBoard &board) { board.pointsAllowed = count; });
    }
    // The channel whose cell is at the analyzer, or nothing once the analyzer has let go.
    std::optional<int> selected()
    {
        return eda.with([](EdaBoard &board) { return board.selected; });
    }
    int heard(quint8 command)
    {
        return eda.with([&](EdaBoard &board) { return board.heard(command); });
    }

    // The channel's sweep has begun, and stays before its first point.
    void startAndDwell(const std::vector<int> &channels)
    {
        // This has to come before the start, or the sweep could run on before the test gives its
        // commands.
        allowPoints(0);
        tester.startAround({fraStep()}, channels);
        // One start is expected however many channels are given, since the analyzer takes one cell
        // at a time and the others stay queued.
        ASSERT_TRUE(eventually([&] { return heard(startCommand) == 1; }));
        ASSERT_EQ(selected(), channels.front());
    }

    // Waits for the whole test to complete, so a limit on the points must be lifted before the
    // call. The index counts the spectra in the channel's data file, and it is checked first so
    // that a missing spectrum fails instead of being read past the end.
    void expectSpectrum(int channel, std::size_t index = 0, std::vector<double> hertz = {1000, 100, 10, 1})
    {
        ASSERT_TRUE(tester.reaches(channel, Completed));
        const auto spectra = tester.spectraOf(channel);
        ASSERT_GT(spectra.size(), index);
        expectSpectrumOf(eda.with([&](EdaBoard &board) { return board.cells[channel]; }), hertz,
                         spectra[index]);
    }

    static constexpr quint8 startCommand = 8;
    FraTester tester;
    simulator::SimulatedEdaBoard &eda = tester.addEdaBoard();
};

TEST_F(Sweeps, EachChannelGetsTheSpectrumOfItsOwnCellBetweenChargeAndDischarge)
{
    // Three channels compete for one analyzer, so their sweeps must follow one another, and each
    // result is compared with the cell of its own channel.
    tester.startAround({fraStep().report("StepTime", "00:00:01")}, {1, 4, 6});
    ASSERT_TRUE(tester.entryReaches(1, FraRunning)) << tester.user.seen().join(" ").toStdString();
    for (const int channel : {1, 4, 6}) {
        expectSpectrum(channel);
        EXPECT_EQ(tester.spectraOf(channel).size(), 1u);
        EXPECT_EQ(std::ranges::count(tester.pointsOf(channel), 3, &formats::TTimeData::StepNum), 2);
    }
    // After the last sweep no cell may stay connected.
    EXPECT_EQ(selected(), std::nullopt);
}

TEST_F(Sweeps, TwoStepsInARowAreBothMeasured)
{
    // The second set-up has another range, so the two spectra can't be mistaken for each other:
    // four points at index 0, two at index 1.
    putSweep("Short.EDA", 10);
    tester.startAround({fraStep(), fraStep("Short")}, {2});
    expectSpectrum(2);
    expectSpectrum(2, 1, {10, 1});
}

// One line ends with the step that the next begins with.
TEST_F(Sweeps, AreMeasuredInEachLineOfARegime)
{
    // The procedure holds nothing but a sweep, so at the change of lines one sweep directly
    // follows another.
    putProcedure(tester.procedureFile("Road.000"), "", {fraStep(), endStep()});
    putFile(tester.procedureFile("RegimeFiles\\Life.QRF"), "Road.000\r\nRoad.000\r\n");
    records::TStartTestParams params = tester.dialog();
    platform::setField(params.RegimeName, u"Life.QRF");
    tester.positions[0].Stat = Selected;
    tester.submit(params);
    ASSERT_TRUE(eventually(
        [&] { return tester.positions[0].Stat == Completed && tester.positions[0].RegimePos == 0; }));
    // Two lines with one sweep each make two starts.
    EXPECT_EQ(heard(startCommand), 2);
}

TEST_F(Sweeps, AreMeasuredAsTheyWereWhenTheTestWasStarted)
{
    startAndDwell({0, 1});
    // Channel 1 is still queued when its file changes. It must nevertheless give the four points
    // from 1000 on, and not the two that the new file asks for.
    putSweep("Sweep.EDA", 10);
    allowPoints(SIZE_MAX);
    expectSpectrum(1);
}

TEST_F(Sweeps, ASetUpThatWasDamagedAtTheStartCanBeCorrected)
{
    putFile(tester.rootPath + "\\FRA\\Sweep.EDA", "damaged");
    tester.startAround({fraStep()}, {0});
    ASSERT_TRUE(tester.entryReaches(0, FraWaiting));
    // Nothing usable could be taken over at the start, so here the file is read again on resuming,
    // and the spectrum has the two points of the corrected set-up.
    putSweep("Sweep.EDA", 10);
    tester.engine->ResumePosDLL(0, 0);
    expectSpectrum(0, 0, {10, 1});
}

// For more than the minute after which a silent analyzer is named.
TEST_F(Sweeps, WaitWhileTheAnalyzerGetsItsPrograms)
{
    // The reset leaves the analyzer without its programs. Their files are put in place only after
    // the wait, and until then the entry has to stay queued instead of turning into a problem.
    eda.with([](EdaBoard &board) { board.reset(); });
    tester.startAround({fraStep()}, {0});
    ASSERT_TRUE(tester.entryReaches(0, FraQueued));
    processEventsFor(std::chrono::seconds(2));
    putFile(engine::devices::eda::bootProgramPath(), simulator::firmwareImage(45000));
    putFile(tester.rootPath + "\\V5_EDAS.bin", QByteArray("7\r\n").repeated(8 * 8001 + 20));
    expectSpectrum(0);
    EXPECT_EQ(tester.countEvents(1, 1002), 0);
}

TEST_F(Sweeps, ASuspendedChannelMakesRoomAndIsMeasuredWhenResumed)
{
    startAndDwell({0, 1});
    tester.engine->SuspendFRAStep(0);
    // Channel 0 has no point yet, so channel 1 can get the analyzer only because the suspension
    // has freed it.
    ASSERT_TRUE(tester.entryReaches(1, FraRunning));
    allowPoints(SIZE_MAX);
    expectSpectrum(1);
    // The analyzer is free again by now, yet the suspended sweep must not begin by itself.
    EXPECT_EQ(tester.engine->FRATestChanStat(0), FraSuspended);
    tester.engine->ResumePosDLL(0, 0);
    expectSpectrum(0);
}

TEST_F(Sweeps, AreSuspendedAndResumedByARemoteClientToo)
{
    startAndDwell({0});
    RemoteClient client;
    client.ask(Packet(6, 3, 0));
    // The first packet must make the analyzer let go of the cell. The second one, sent with the
    // limit lifted, must lead to a whole spectrum.
    ASSERT_TRUE(eventually([&] { return !selected(); }));
    allowPoints(SIZE_MAX);
    client.ask(Packet(6, 4, 0));
    expectSpectrum(0);
}

TEST_F(Sweeps, AreResumedAlsoAfterAHoldForASmartBattery)
{
    startAndDwell({0});
    tester.engine->SuspendFRAStep(0);
    // The position no longer shows EDA, so resuming has to find the suspended sweep by its entry
    // at the analyzer.
    tester.positions[0].Stat = Suspended; // as the hold leaves it
    allowPoints(SIZE_MAX);
    tester.engine->ResumePosDLL(0, 0);
    expectSpectrum(0);
}

TEST_F(Sweeps, AreStoppedAlsoWhileTheBoardIsOutOfReachAndNoneBeginsThen)
{
    startAndDwell({0, 1});
    // Only the tester's board falls silent. The analyzer can still be reached, so it must release
    // the cell of channel 0 on the stop.
    tester.simulatedBoards[0]->setFaults({.silent = true});
    ASSERT_TRUE(tester.reaches(0, NoController) && tester.reaches(1, NoController));
    tester.engine->ChStopDLL(0, records::wordTrue, 0);
    EXPECT_TRUE(eventually([&] { return !selected(); }));
    // Channel 1 is next in the queue and the analyzer is free, so this second would show a sweep
    // that begins without the board.
    processEventsFor(std::chrono::seconds(1));
    EXPECT_EQ(selected(), std::nullopt);

    tester.simulatedBoards[0]->setFaults({});
    allowPoints(SIZE_MAX);
    expectSpectrum(1);
    // Channel 1 went on by itself once the board was back, but channel 0 was stopped and needs a
    // resume.
    ASSERT_TRUE(tester.reaches(0, Suspended));
    tester.engine->ResumePosDLL(0, 0);
    expectSpectrum(0);
}

// Or else the channel and the analyzer would both be on the cell.
TEST_F(Sweeps, BeginOnlyWhenTheBoardHasOpenedTheChannelsRelay)
{
    engine::base::debugSettings().ReTxCountSysTyp0 = 0;
    tester.chParms[0].chg.Imax = 20; // others have none
    // The callback captures nothing, so what it uses must be static. The values are set on each
    // run, because statics outlive a run of the test.
    static FraTester *present;
    static int missed, opened;
    present = &tester, missed = opened = 0;
    engine::neighbours::dialogs().AddCommStatsMessage = [](const records::MsgType &sent, bool,
                                                           quint16 outcome) {
        constexpr int relayOfFirst = 152, valueAt = 15, opens = 1, timeOut = 2;
        if (sent.NormMsg.ProgBrd.CMD != relayOfFirst || present->positions[0].Stat != EDA)
            return;
        if (sent.NormMsg.Msg[valueAt] == opens)
            ++(outcome == timeOut ? missed : opened);
        // The board is silent from the first counted message until one opening has timed out. That
        // sets missed to 1 and ends the silence, so the next attempt gets through and is counted
        // as opened.
        present->simulatedBoards[0]->setFaults({.silent = missed == 0});
    };
    tester.startAround({fraStep()}, {0});
    expectSpectrum(0);
    EXPECT_EQ(std::pair(missed, opened), std::pair(1, 1));
}

TEST_F(Sweeps, AForcedStepWaitsUntilTheAnalyzerHasLetGo)
{
    startAndDwell({3});
    tester.engine->LeaveFRAStep(3);
    tester.engine->UpdateStat();
    // The board must still be at the step before, because the analyzer has not yet let go of the
    // cell.
    EXPECT_EQ(tester.simulatedBoards[0]->status(3).Step, 1);
    ASSERT_TRUE(tester.reaches(3, Completed));
    EXPECT_EQ(selected(), std::nullopt);
    EXPECT_TRUE(tester.spectraOf(3).empty());
}

TEST_F(Sweeps, ASuspendedOneCanBeLeftForTheNextStep)
{
    startAndDwell({3});
    tester.engine->SuspendFRAStep(3);
    tester.engine->UpdateStat();
    // A suspended sweep is not a finished step, so the position keeps its state until the step is
    // left.
    EXPECT_EQ(tester.positions[3].Stat, EDA);
    tester.engine->LeaveFRAStep(3);
    ASSERT_TRUE(tester.reaches(3, Completed));
}

TEST_F(Sweeps, AStartAfterAResetWaitsUntilTheAnalyzerHasLetGo)
{
    startAndDwell({3});
    engine::base::setPace(1);
    tester.engine->ResetChan(3);
    ASSERT_TRUE(tester.reaches(3, Available));
    records::TStartTestParams next = tester.dialog();
    platform::setField(next.TName, u"Next");
    tester.positions[3].Stat = Selected;
    tester.submit(next);
    // Leaving Start decides it: a position that is Selected again was refused, and what the user
    // was told is then printed. In any other state the start went through, and the analyzer must
    // have let go by then.
    ASSERT_TRUE(eventually([&] { return tester.positions[3].Stat != Start; }));
    ASSERT_NE(tester.positions[3].Stat, Selected) << tester.user.seen().join('|').toStdString();
    EXPECT_EQ(selected(), std::nullopt);
}

TEST_F(Sweeps, AProblemOfTheChannelEndsItsSweep)
{
    startAndDwell({3});
    // The fault arises at the tester's board and not at the analyzer, so the sweep is dropped and
    // its entry doesn't wait for a resume.
    tester.simulatedBoards[0]->with(
        [](simulator::Board &board) { board.channel(3).stop(simulator::Problem, simulator::SafetyStop); });
    EXPECT_TRUE(tester.entryReaches(3, FraIdle));
    EXPECT_TRUE(eventually([&] { return !selected(); }));
}

TEST_F(Sweeps, AProblemOfTheAnalyzerHoldsTheUnitUntilItIsResumed)
{
    startAndDwell({0, 1});
    eda.with([](EdaBoard &board) { board.testStatus = 52; });
    ASSERT_TRUE(tester.entryReaches(0, FraWaiting));
    EXPECT_STREQ(tester.engine->FRATestChanProblemTxt(0), "Current range too low");
    EXPECT_EQ(tester.countEvents(1, 1006), 1);
    // The next channel must not be tried while the unit is held by the problem of the first.
    EXPECT_EQ(tester.engine->FRATestChanStat(1), FraQueued);

    allowPoints(SIZE_MAX);
    tester.engine->ResumePosDLL(0, 0);
    // The resumed sweep has gone behind channel 1, which is why that one is awaited first and
    // channel 0 must not be complete yet.
    expectSpectrum(1);
    EXPECT_NE(tester.positions[0].Stat, Completed) << "it has gone to the end of the queue";
    expectSpectrum(0);
}

TEST_F(Sweeps, AMissingProfileIsToldOnceAndAWrongOneWaits)
{
    tester.startAround({fraStep("Later")}, {5});
    ASSERT_TRUE(eventually([&] { return tester.engine->FRATestChanProblem(5) == 14; }));
    // Gives the engine time to look for the file again, which must not log the event a second
    // time.
    processEventsFor(std::chrono::milliseconds(100));
    EXPECT_EQ(tester.engine->FRATestChanStat(5), FraQueued);
    EXPECT_EQ(tester.countEvents(1, 1014), 1);

    // The file is picked up without a resume. Its sweep would begin at 0.5, below its final
    // frequency of 1, so it is turned down before a start is sent.
    putSweep("Later.EDA", 0.5);
    ASSERT_TRUE(tester.entryReaches(5, FraWaiting));
    EXPECT_EQ(tester.engine->FRATestChanProblem(5), 13);
    EXPECT_EQ(tester.countEvents(1, 1009), 1);
    EXPECT_EQ(heard(startCommand), 0);
}

TEST_F(Sweeps, AfterARestartOfTheProgramTheMeasurementIsSuspended)
{
    startAndDwell({2});
    // Setting up the analyzers and channel states afresh stands in for a restart within the same
    // process, while the simulated devices keep running.
    engine::neighbours::instruments().InitFRA();
    tester.positions[2].Stat = Active;
    tester.engine->InitChanStatDLL();
    ASSERT_TRUE(tester.reaches(2, EDA));
    EXPECT_EQ(tester.engine->FRATestChanStat(2), FraSuspended);
    allowPoints(SIZE_MAX);
    tester.engine->ResumePosDLL(2, 0);
    expectSpectrum(2);
}

struct LowLimit : Sweeps {
    LowLimit() : Sweeps("High_V=2,5") {}
};

TEST_F(LowLimit, ACellOutsideTheLimitsIsNotConnected)
{
    tester.startAround({fraStep()}, {0});
    ASSERT_TRUE(tester.entryReaches(0, FraWaiting));
    EXPECT_EQ(tester.engine->FRATestChanProblem(0), 12);
    EXPECT_EQ(tester.countEvents(1, 1012), 1);
    // The entry waits with a problem, and the cell must not be at the analyzer then.
    EXPECT_EQ(selected(), std::nullopt);
}

// Its board is reset, and the others' tests go on by themselves.
TEST(SuspendedSweep, GoesOnOnlyWhenItIsResumed)
{
    // With eight channels to a board, this is the first one of the board added below. The reset
    // therefore hits this channel and its neighbour 9.
    constexpr int channel = 8;
    FraTester tester({"FRA_Type=1\nMuxSettlingTime=10\nMUX_Chans=16\n"}, {.channels = 16});
    simulator::SimulatedBoard &board = tester.addBoard(Bench::Transport::Ethernet);
    simulator::SimulatedEdaBoard &eda = tester.addEdaBoard();
    eda.with([](EdaBoard &each) { each.pointsAllowed = 0; });
    tester.settings.AutoResumeAfterBoardReset = 1;
    for (const char *name : {"\\v5_cntl8.bin", "\\v5_cntl8_nice32.bin"})
        putFile(tester.rootPath + name, simulator::firmwareImage(46000));
    // This has to be written before the start, as the fixture that does it elsewhere isn't used
    // here.
    Sweeps::putSweep("Sweep.EDA", 10);
    tester.switchOn();
    tester.startAround({fraStep()}, {channel, channel + 1});
    ASSERT_TRUE(tester.entryReaches(channel, FraRunning));
    tester.engine->SuspendFRAStep(channel);
    ASSERT_TRUE(tester.entryReaches(channel, FraSuspended));
    board.with([](simulator::Board &each) { each.reset(); });
    ASSERT_TRUE(eventually([&] { return tester.countEvents(1, 490) == 1; }));
    processEventsFor(std::chrono::seconds(2)); // one test is resumed each second
    // Only the neighbour's test may have been resumed automatically. A second event would mean
    // that the suspended sweep had gone on too.
    EXPECT_EQ(tester.countEvents(1, 490), 1);
    EXPECT_EQ(tester.positions[channel].Stat, Problem);
    tester.engine->ResumePosDLL(channel, 0);
    EXPECT_TRUE(tester.entryReaches(channel, FraRunning));
}

TEST(Units, AStartIsRefusedWhereTheUnitHasNoDriver)
{
    FraTester tester({"FRA_Type=0\nMUX_Chans=2", "FRA_Type=0\nMUX_Chans=2"});
    tester.switchOn();
    // With two channels to a unit, unit 0 has channels 0 and 1 and unit 1 has 2 and 3, so the
    // refusal must name unit 1.
    tester.startAround({fraStep()}, {3});
    EXPECT_TRUE(eventually([&] { return !tester.user.seen().filter("FRA unit 1").isEmpty(); }));
    EXPECT_FALSE(platform::fileExists(tester.dataFile(3)));

    const char *name = "Road.000";
    tester.positions[0].Stat = tester.positions[6].Stat = Selected;
    // Two units of two channels cover 0 to 3. Of the two selected channels, 0 has a unit and 6 has
    // none, so 6 is the answer.
    EXPECT_EQ(tester.engine->HasUnassignedFRA(&name), 6);
}

} // namespace
