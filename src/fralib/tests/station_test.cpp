/*
 * Runs the station's engine from its configuration files to its data files, with a simulated
 * controller, a simulated operator and a clock that the test moves. A test marks slots as
 * selected, starts them with queue() and calls the heartbeat until a slot reaches some state; then
 * it looks at the files, the requests heard and the messages to the operator. Further tests cover
 * the board tests, which use the link without the engine, and the readout, which needs neither.
 */
#include "fralib/station/boardtest.h"
#include "fralib/station/engine.h"
#include "fralib/station/readouts.h"
#include "fralib/tests/rig.h"
#include "platform/files/files.h"
#include "testing/mutation.h"

namespace {

using namespace fralib;
using namespace test;
using platform::Button;
using platform::valueAt;
using testing::ElementsAre;
using enum SlotState;

const QString systemPath = "C:\\Station\\System\\Lab";
const QString active = systemPath + "\\Active\\";

struct FraStation : FraRig {
    FraStation()
    {
        putFile("C:\\TrevikFRA.cfg", "[System]\r\nPath01=C:\\Station\r\nSysName=lab\r\n");
        putFile(systemPath + "\\System.ini", "[Misc_Options]\r\nNo_Download=1\r\nMaintenanceMode=1\r\n"
                                             "[FRA000]\r\nIPaddress=192.168.127.241\r\nMUXChans=3\r\n");
        putFile("C:\\Station\\FRA\\Sweep.FRA", fraProcedure(600));
        // Time in days: 45000.5 is noon on March 15, 2023, and each tick adds a tenth of a second.
        // No test has to wait for real time to pass.
        engine.now = [this] { return 45000.5 + ticks * 0.1 / 86400; };
        EXPECT_TRUE(engine.LoadSystem());
        must(link.InitUDP());
    }

    void queue(std::initializer_list<int> numbers, const QString &name = " CellA ",
               const QString &procedure = "Sweep.FRA")
    {
        // StartTest takes the slots that are marked as selected, so the marks must be set first.
        for (const int number : numbers)
            engine.FRAWork[0][number].Stat = Selected;
        engine.StartTest(name, procedure, "Note", 0);
    }
    // The number of ticks that it took.
    int beatUntil(const std::function<bool()> &condition)
    {
        // The condition is tested before each beat, so 0 comes back if it already holds. After 500
        // beats, 50 seconds of the engine's time, the test fails instead of hanging.
        const int first = ticks;
        for (; !condition() && ticks < first + 500; ++ticks)
            engine.HeartBeatTimerTimer();
        EXPECT_TRUE(condition());
        return ticks - first;
    }
    int beatUntil(int slot, SlotState state)
    {
        return beatUntil([&] { return engine.FRAWork[0][slot].Stat == state; });
    }
    std::vector<int> positions()
    {
        std::vector<int> all;
        for (const TFRAWork &slot : engine.FRAWork[0])
            all.push_back(int(slot.QueuePos));
        return all;
    }

    Operator user;
    TSystemSettings settings;
    TUDPForm link{settings};
    StationDisplay display;
    // Declared after the settings, the link and the display, since it is built from them and must
    // be gone before they are.
    TFRAEngine engine{settings, link, display};
    int ticks = 0;
};

TEST_F(FraStation, MeasuresItsQueueIntoFilesAndArchivesThem)
{
    with([](FraController &fra) {
        fra.cells[2] = {.series = 2, .transfer = 0};
        fra.completesWithLastPoint = true;
    });
    queue({0, 2});
    // These counts fix the engine's pauses: 1.1 seconds until the first slot runs, 2.2 more until
    // its measurement is in progress, and 5.5 from its end until the next slot runs.
    EXPECT_EQ(beatUntil(0, Running), 11);
    EXPECT_EQ(beatUntil([&] { return engine.FRAStat[0].FRAinProgress; }), 22);
    beatUntil(0, Complete);
    EXPECT_EQ(beatUntil(2, Running), 55);
    beatUntil(2, Complete);

    const QByteArray data = contentOf(active + "CellA.FRA01_003");
    // The texts lie end to end from byte 161: 9 for the procedure's name, 5 for the cell, 4 for
    // the note, then the 600 bytes of the procedure. The points thus begin at 779, and the header
    // below holds the same offsets and lengths.
    const int firstPoint = 161 + 9 + 5 + 4 + 600;
    EXPECT_THAT((valueAt<std::array<qint32, 12>>(data)),
                ElementsAre(2, 0x10004, 128, 161, 9, 170, 5, 175, 4, 179, 600, firstPoint));
    // The system's name is padded to 25 bytes, from 136 up to 161, and the texts follow without
    // separators.
    EXPECT_EQ(data.mid(136, 43), QByteArray("Lab").leftJustified(25) + "Sweep.FRACellANote");
    EXPECT_EQ(data.size(), firstPoint + 5 * 108); // the last point twice
    EXPECT_EQ(valueAt<float>(data, firstPoint + 8 + 84), 2);

    const QStringList text = must(platform::readLines(active + "ASCII\\CellA.FRA01_003"));
    EXPECT_EQ(text.value(6), "Start Date:  Wednesday, March 15, 2023 Start Time:   12:00");
    // The second column is the angular frequency, 2 pi times 1000. The cell is a pure resistance
    // of 2, so real part and magnitude agree and the phase is 0.
    EXPECT_THAT(text.value(12).toStdString(),
                testing::MatchesRegex("1000.00000\t6283.185307\t[0-9]+.000000\t2.000000\t0.000000\t0.000000\t"
                                      "2.000000\t0.000000\t10.000000\t\t\t\t3.600000"));
    const QStringList raw = must(platform::readLines(active + "ASCII\\RAW_CellA.FRA01_003"));
    ASSERT_EQ(raw.size(), 6);
    EXPECT_EQ(raw[1].split('\t').value(raw[0].split('\t').indexOf("Real Imped")), "2.000000000");

    const SpectrumChart chart = chartOf(must(readDataFile(active + "CellA.FRA01_001")));
    EXPECT_EQ(chart.amplitude + ' ' + chart.range, "10.00000 mV 30 mA");
    EXPECT_TRUE(chart.impedance.at(3).y() > 0 && chart.impedanceAxes.contains(chart.impedance[3]));
    // Many damaged files still count as readable, so the result is ignored; reading and charting
    // just have to come through each of them.
    forEachMutation(data, [](const QByteArray &damaged) {
        std::ignore = readDataFile(putFile("C:\\damaged", damaged)).map(chartOf);
    });

    putFile(systemPath + "\\Archive\\CellA.FRA01_001", "older");
    engine.StopAll(0);
    // The archive already has a file of this name, so the data file of slot 0 stays where it is
    // instead of replacing it. Its two text files move all the same, which with those of slot 2
    // makes four.
    EXPECT_EQ(platform::findFiles(active, "*"), QStringList{"CellA.FRA01_001"});
    EXPECT_EQ(platform::findFiles(systemPath + "\\Archive\\ASCII", "*").size(), 4);
    EXPECT_EQ(user.seen(), QStringList());
}

TEST_F(FraStation, KeepsItsQueueInOrderAndOverARestart)
{
    queue({0, 1, 2});
    // The first can't go up nor the last down, so the order stays 1, 2, 3.
    engine.QueueUp(0, 0);
    engine.QueueDown(0, 2);
    EXPECT_THAT(positions(), ElementsAre(1, 2, 3));
    // Slot 2 changes places with slot 1, which gives 1, 3, 2. Then slot 0 changes places with slot
    // 2, which gives 2, 3, 1.
    engine.QueueUp(0, 2);
    engine.QueueDown(0, 0);
    EXPECT_THAT(positions(), ElementsAre(2, 3, 1));

    beatUntil(2, Running);
    EXPECT_THAT(positions(), ElementsAre(1, 2, 0));
    EXPECT_EQ(contentOf(systemPath + "\\FRAWork.000").at(2 * 386 + 12), 8);
    // Loading again stands for a restart. The slot that was running has left the queue, and it
    // must come back at the head of it, before the two that still wait.
    ASSERT_TRUE(engine.LoadSystem());
    EXPECT_THAT(positions(), ElementsAre(2, 3, 1));
}

TEST_F(FraStation, GoesOnAfterARefusedStartAMissingFileAndAProblem)
{
    queue({0, 1, 2});
    // Each slot fails in its own way: slot 0 by the refused start, slot 1 by this missing file and
    // slot 2 while it runs. After each of the first two the engine has to go on to the next slot.
    must(platform::removeFile(active + "CellA.FRA01_002"));
    with([](FraController &fra) { fra.refusesStart = true; });
    beatUntil(0, Problem);
    with([](FraController &fra) {
        fra.refusesStart = false;
        fra.outsideCell = [] { return std::nullopt; };
    });
    beatUntil(1, Problem);
    beatUntil(2, Running);
    beatUntil(2, Problem);
    EXPECT_TRUE(heard().endsWith("2008/0 2008/6"));
}

TEST_F(FraStation, LoadsAgainAfterAStopOrAPowerCutBetweenLoadAndStart)
{
    queue({0, 1});
    beatUntil(0, Running);
    engine.StopFRA(0, 0);
    beatUntil(1, Running);
    with([](FraController &fra) { fra.powerCycle(); });
    beatUntil(1, Queued);
    beatUntil(1, Complete);
    // 2006/0 is the load and 2008/0 the start. Slot 0 is loaded and stopped; slot 1 is loaded,
    // loses its load with the power, and is loaded once more before the single start.
    EXPECT_EQ(heard(), "2006/0 2008/6 2006/0 104/0 2006/0 2008/0 2008/6");
}

TEST_F(FraStation, RefusesNamesThatLeadElsewhereAndMissingProcedures)
{
    queue({0}, "..\\CellA");
    queue({1}, "CellA", "..\\FRA\\Sweep.FRA");
    queue({2}, "CellA", "None.FRA");
    EXPECT_THAT(positions(), ElementsAre(0, 0, 0));
    // One message for each refused slot. The messages may appear a little later, hence the wait.
    ASSERT_TRUE(eventually([&] { return user.seen().count("Could not create the data file.") == 3; }));
    EXPECT_EQ(platform::findFiles(active, "*"), QStringList());
}

TEST_F(FraStation, OffersToStoreAnFCalibration)
{
    queue({0}, "$fcal$");
    beatUntil(0, Complete);
    EXPECT_EQ(user.seen(), QStringList{"Do you want to store the F Cal?"});
    EXPECT_EQ(heard(), "2006/0 2008/0 2010/31 2008/6");
    // The name carries the time: 45000.50000 without its point, split after four and six digits.
    // The lower-case name that was typed becomes upper case.
    EXPECT_TRUE(must(readDataFile(active + "$FCAL$_4500-05-0000.FRA01_001")).points.empty());
}

TEST_F(FraStation, UploadsAWaveformAsFarAsItComes)
{
    queue({0});
    beatUntil(0, Running);
    QByteArray description(20, '\0');
    // The description has 5 here, then 0.25 Hz and a step of 0.1 s, but only two pairs of values
    // follow before another kind of answer. The file keeps those two, at 0 and 0.1 s, and one
    // heartbeat does it all.
    put(description, 8, 5);
    put(description, 12, std::array{0.25f, 0.1f});
    willAnswer({2003, 11, description});
    for (const float volts : {1.5f, -2.f})
        willAnswer({2003, 13, platform::bytesOf(std::array{volts, 0.3f}).toByteArray()});
    willAnswer({2003, 9});
    engine.HeartBeatTimerTimer();
    EXPECT_EQ(contentOf(active + "ASCII\\Wave_0p2500_CellA.FRA01_001"),
              "Frequency\t0.25\tHz\r\n\r\nTime s\tVoltage V\tCurrent A\r\n0\t1.5\t0.3\r\n0.1\t-2\t0.3\r\n");
}

TEST_F(FraStation, CompletesItsConfiguration)
{
    must(platform::removeFile("C:\\TrevikFRA.cfg"));
    // A name that leads out of the folder is refused, and no configuration may be written with it.
    user.willAnswer(Button::Ok, "..\\Lab");
    EXPECT_FALSE(engine.LoadSystem());
    EXPECT_FALSE(platform::fileExists("C:\\TrevikFRA.cfg"));

    putFile("C:\\TrevikFRA.cfg", "[System]\r\nPath01=C:\\Station\r\n");
    putFile("C:\\Station\\DefaultFRA.QCT", "chart");
    // With no system named, the default folder is used. Section FRA001 is absent, so FRA002 isn't
    // reached and one unit remains. The unsupported kind 3 becomes 1, and missing entries are
    // filled in.
    const QString ini = putFile("C:\\Station\\System\\FRA_Default\\System.ini",
                                "[FRA000]\r\nFRAKind=3\r\n[FRA002]\r\nMUXChans=4\r\n");
    ASSERT_TRUE(engine.LoadSystem());
    EXPECT_EQ(engine.FRAWork.size(), 1);
    EXPECT_TRUE(contentOf(ini).contains("Port=5001\r\nFRAKind=1\r\nMUXChans=8"));
    EXPECT_EQ(contentOf(settings.KVELTemplatePath), "chart");
    EXPECT_TRUE(
        eventually([&] { return user.seen().contains("Only FRA system type is currently supported."); }));
}

TEST_F(FraStation, WalksThroughBoardTestsAndCalibration)
{
    BoardTest test(link);
    const auto passed = [&](quint32 prompt) {
        return test.TestModeEvent(
            {.Stat2 = records::FraProblem(7), .PolarVolt = 1.25, .PromptNo = prompt, .T_Passed = 1});
    };
    test.ticked = {2, 7, 22};
    // Starts at 7, so the ticked test 2 is left out; once 7 has passed, 22 follows.
    test.start(7);
    EXPECT_EQ(passed(1), QStringList{"Test Passed   7  1.25 volts"});
    // "much" is no number, so the operator is asked again, and 2.5 goes out together with the
    // number of the prompt.
    user.willAnswer(Button::Ok, "much");
    user.willAnswer(Button::Ok, "2.5");
    passed(3);
    EXPECT_EQ(valueAt<quint32>(dataOfRequest(2), 52), 3);
    EXPECT_EQ(valueAt<float>(dataOfRequest(2), 56), 2.5);
    EXPECT_EQ(passed(200).last(), "Calibration completed");
    EXPECT_EQ(heard(), "2010/7 2010/22 2006/0 2010/103 2010/23");
}

TEST(FraReadout, KeepsThePointWhileTheStateChanges)
{
    UnitReadout readout;
    readout.update({.DataPoint = true, .FRA01_Recv = {.DCcur = 0.004, .Freq = 100, .ShuntVal = 100}});
    EXPECT_EQ(readout.current, "4.0000 mA");
    // This status carries no point, so frequency and range stay from the one before, while
    // amplitude and problem change. In the problem state the amplitude shows 0 although 1 is
    // commanded.
    readout.update(
        {.CommandedAmp = 1, .FRA01_Recv = {records::FraState::Problem, records::FraProblem::OverCurrent}});
    EXPECT_THAT((QStringList{readout.frequency, readout.range, readout.amplitude, readout.problem}),
                ElementsAre("100.00 Hz", "30 mA", "0.00 mV", "Over current"));
}

} // namespace
