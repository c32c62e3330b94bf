#include "engine/library/tests/journey.h"
#include "formats/config/activefolder.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "records/channel.h"
#include "records/devices/chambermode.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/positionflags.h"
#include "records/vocabulary.h"
#include "testing/bench/waveform.h"
#include "testing/timezone.h"

#include <QApplication>
#include <QWidget>

#include <filesystem>
#include <numeric>

// The program ends, and runs again.
using namespace test;
using enum records::ChannelState;

namespace {

constexpr int channel = 1;

// What the disk holds when the program is killed is all that its next run knows.
class KilledTester : protected Tester
{
protected:
    KilledTester()
    {
        addBoard(Transport::Udp, 200).waitForTester();
        switchOn();
    }

    // From any thread
    void kill()
    {
        simulatedBoards.front()->setFaults({.silent = true});
        std::error_code failed;
        do { // while the engine replaces a file
            std::filesystem::remove_all(m_saved);
            std::filesystem::copy(m_system, m_saved, std::filesystem::copy_options::recursive, failed);
        } while (failed);
        isKilled = true;
    }

    void runAgain()
    {
        engine->MainTimerEnabled(0);
        engine->CloseLAN();
        engine.reset();
        std::filesystem::remove_all(m_system);
        std::filesystem::rename(m_saved, m_system);
        simulatedBoards.front()->setFaults({});
        startProgramAnew();
        switchOn();
        engine->InitChanStatDLL();
        engine->CheckBinVersions();
    }

    std::atomic<bool> isKilled = false;

private:
    const std::filesystem::path m_system = platform::nativePath(sysPath).toStdString();
    const std::filesystem::path m_saved = m_system.string() + ".saved";
};

// It ends in the middle of a change of procedures: at one of the places where the channel is redrawn, each
// just before its position is stored.
class EndOfProgram : public testing::TestWithParam<int>, protected KilledTester
{
protected:
    struct Ended : std::exception {
    };

    void SetUp() override
    {
        current = this;
        engine->SetUpdateMsGrdCallBack([](qint32) { current->passPlace(); });
    }

    std::function<bool()> hasBegun = [this] { return positions[channel].Stat == Suspended; };

private:
    void passPlace()
    {
        m_counts = m_counts || hasBegun();
        if (m_counts && m_places++ == GetParam()) {
            kill();
            onMainTimer = nullptr;
        }
        if (isKilled)
            throw Ended();
    }

    static inline EndOfProgram *current = nullptr;
    bool m_counts = false;
    int m_places = 0;
};

TEST_P(EndOfProgram, LosesNoTestBetweenItsProcedures)
{
    putProcedure(procedureFile("Inner.000"), "", {timed(discharge("3"), "0:0:20", "002"), endStep()});
    putProcedure(procedureFile("Outer.000"), "",
                 {timed(charge("2"), "0:0:20", "002"), call("Inner", "003"),
                  timed(charge("4"), "0:0:20", "004"), endStep()});
    start({timed(charge("1"), "0:0:5", "002"), call("Outer", "003"), timed(discharge("1"), "0:0:20", "004"),
           endStep()},
          {channel});
    ASSERT_TRUE(eventually([&] { return isKilled.load(); }));

    runAgain();
    const auto isOver = [&] {
        return positions[channel].Stat == Completed && positions[channel].SubLvl == 0;
    };
    ASSERT_TRUE(eventually([&] { return positions[channel].Stat == Suspended || isOver(); }));
    if (!isOver())
        engine->ResumePosDLL(channel, 0);
    ASSERT_TRUE(eventually(isOver)) << int(positions[channel].Stat);
    const auto points = pointsOf(channel);
    expectOneTest(points);
    EXPECT_EQ(history(points), "C1 C2 D3 C4 D1");
}

// When the call is prepared, when it is loaded, the same in the called procedure, and when that has returned.
INSTANTIATE_TEST_SUITE_P(, EndOfProgram, testing::Values(1, 3, 9, 14));

class EndInRegime : public EndOfProgram
{
protected:
    void endBehindFirstLine()
    {
        hasBegun = [this] { return positions[channel].smtbat == 1; };
        runRegime();
    }

    void runRegime()
    {
        Step jump = endStep();
        jump.Listing = "[REGIME GOTO 3]";
        putProcedure(procedureFile("Road.000"), "", {timed(charge("1"), "0:0:20", "002"), jump});
        putProcedure(procedureFile("Last.000"), "", {timed(discharge("2"), "0:0:20", "002"), endStep()});
        putFile(procedureFile("RegimeFiles\\Life.QRF"), "Road\r\nRoad\r\nLast\r\n");
        records::TStartTestParams params = dialog();
        platform::setField(params.RegimeName, u"Life.QRF");
        positions[channel].Stat = Selected;
        submit(params);
        ASSERT_TRUE(eventually([&] { return isKilled.load(); }));
    }

    void expectBothLines()
    {
        ASSERT_TRUE(eventually([&] {
            return positions[channel].Stat == Completed && positions[channel].RegimePos == 0;
        })) << int(positions[channel].Stat)
            << user.seen().join(u'\n').toStdString();
        EXPECT_EQ(history(pointsIn(sysPath + "\\Archive\\Cell_000.002")) + ", "
                      + history(pointsIn(sysPath + "\\Active\\Cell_002.002")),
                  "C1, D2");
        EXPECT_EQ(positions[channel].Mass, 45);
    }
};

TEST_P(EndInRegime, LosesNoLine)
{
    endBehindFirstLine();
    settings.Initialization_Screen = 1; // a new test would wait for the operator's confirmation
    runAgain();
    expectBothLines();
}

INSTANTIATE_TEST_SUITE_P(, EndInRegime, testing::Range(0, 6));

class EndBeforeLine : public EndInRegime
{
};

TEST_P(EndBeforeLine, LeavesALineThatIsMissingForTheResume)
{
    endBehindFirstLine();
    runAgain();
    const QString line = sysPath + "\\Active\\RegimeFiles\\Cell.0003.002";
    const QByteArray content = contentOf(line);
    must(platform::removeFile(line));
    ASSERT_TRUE(reaches(channel, Problem));
    putFile(line, content);
    engine->ResumePosDLL(channel, 0);
    expectBothLines();
}

INSTANTIATE_TEST_SUITE_P(, EndBeforeLine, testing::Values(0));

class EndBeforePlacesAreUnknown : public EndInRegime
{
};

TEST_P(EndBeforePlacesAreUnknown, LeavesTheLineForTheResume)
{
    endBehindFirstLine();
    for (records::TVBExtParam &place : extParams)
        place.Idt = {};
    runAgain();
    ASSERT_TRUE(reaches(channel, Suspended)) << int(positions[channel].Stat);
    processEventsFor(std::chrono::seconds(1));
    ASSERT_EQ(positions[channel].Stat, Suspended);
    engine->ResumePosDLL(channel, 0);
    expectBothLines();
}

INSTANTIATE_TEST_SUITE_P(, EndBeforePlacesAreUnknown, testing::Values(0, 3));

// Meanwhile a command has stored all positions.
class EndInLoad : public EndInRegime
{
protected:
    void endInLoad(const std::function<bool()> &isNext)
    {
        hasBegun = [this, isNext] {
            const bool isLoading = positions[channel].Stat == Starting && isNext();
            if (isLoading)
                engine->StorePosXX(-1);
            return isLoading;
        };
    }
};

TEST_P(EndInLoad, LosesNoLine)
{
    endInLoad([this] { return positions[channel].RegimePos == 3; });
    runRegime();
    runAgain();
    expectBothLines();
}

TEST_P(EndInLoad, LosesNoNewTest)
{
    endInLoad([] { return true; });
    start({timed(charge("1"), "0:0:20", "002"), endStep()}, {channel});
    ASSERT_TRUE(eventually([&] { return isKilled.load(); }));
    runAgain();
    ASSERT_TRUE(reaches(channel, Completed));
    EXPECT_EQ(history(pointsOf(channel)), "C1");
}

TEST_P(EndInLoad, RepeatsNoStepBeforeACall)
{
    endInLoad([this] { return positions[channel].SubLvl == 1; });
    putProcedure(procedureFile("Inner.000"), "", {timed(discharge("3"), "0:0:20", "002"), endStep()});
    start({timed(charge("1"), "0:0:20", "002"), call("Inner", "003"), endStep()}, {channel});
    ASSERT_TRUE(eventually([&] { return isKilled.load(); }));
    runAgain();
    ASSERT_TRUE(reaches(channel, Completed));
    EXPECT_EQ(history(pointsOf(channel)), "C1 D3");
}

INSTANTIATE_TEST_SUITE_P(, EndInLoad, testing::Values(0));

class EndAsAStartIsGivenUp : public EndOfProgram
{
};

// Its data file is gone by then, and its channel not free yet.
TEST_P(EndAsAStartIsGivenUp, LeavesTheChannelFree)
{
    hasBegun = [this, wasStarting = false]() mutable {
        wasStarting = wasStarting || positions[channel].Stat == Starting;
        return wasStarting && positions[channel].Stat == Available;
    };
    simulatedBoards.front()->setFaults({.lostBlocks = std::numeric_limits<int>::max()});
    start({charge("1").end("StepTime", " = ", "1:0:0"), endStep()}, {channel});
    ASSERT_TRUE(isKilled);
    runAgain();
    EXPECT_TRUE(reaches(channel, Available));
}

INSTANTIATE_TEST_SUITE_P(, EndAsAStartIsGivenUp, testing::Values(0));

class EndAtResume : public EndOfProgram
{
};

TEST_P(EndAtResume, KeepsATestThatWasStoppedBeforeItsStart)
{
    hasBegun = [] { return false; };
    engine->HoldStarts(1);
    start({timed(charge("1"), "0:0:20", "002"), endStep()}, {channel});
    engine->ChStopDLL(channel, records::wordTrue, 0);
    engine->HoldStarts(0);
    ASSERT_TRUE(reaches(channel, Suspended));
    hasBegun = [] { return true; };
    engine->ResumePosDLL(channel, 0);
    ASSERT_TRUE(eventually([&] { return isKilled.load(); }));

    runAgain();
    ASSERT_TRUE(eventually([&] { return !startPending; }));
    processEventsFor(std::chrono::milliseconds(500));
    if (positions[channel].Stat == Suspended)
        engine->ResumePosDLL(channel, 0);
    ASSERT_TRUE(reaches(channel, Completed));
    EXPECT_EQ(history(pointsOf(channel)), "C1");
}

INSTANTIATE_TEST_SUITE_P(, EndAtResume, testing::Values(0, 1));

// The power fails when a procedure is over: the only one, or the next has not begun behind a call or in a
// regime.
enum class Procedures { Single, Called, Regime };

class OutageBehindProcedure : public testing::TestWithParam<Procedures>, protected Tester
{
};

TEST_P(OutageBehindProcedure, LeavesATestThatCanBeResumedByItself)
{
    const bool inRegime = GetParam() == Procedures::Regime, isSingle = GetParam() == Procedures::Single;
    simulator::SimulatedBoard &board = addBoard(Transport::Udp, 20);
    const auto setSupplyFails = [&](bool fails) {
        board.with([&](simulator::Board &each) { each.supplyFails = fails; });
    };
    switchOn();
    boards.front().PowerFailFlag |= 1; // it senses such a failure
    putProcedure(procedureFile("Inner.000"), "", {timed(discharge("3"), "0:0:20", "002"), endStep()});
    putProcedure(procedureFile("Road.000"), "",
                 {inRegime ? timed(rest(), "0:0:5", "002") : call("Inner", "002"),
                  timed(charge("2"), "0:0:20", "003"), endStep()});
    putFile(procedureFile("RegimeFiles\\Life.QRF"), "Inner.000\r\nRoad.000\r\n");
    onPolled = [&] {
        const bool isAtEnd =
            (status[channel].RF1 & records::modeCodeMask) == quint8(records::Mode::EndOfProcedure);
        if (positions[channel].Stat != Active || !isAtEnd
            || positions[channel].SubLvl + positions[channel].RegimePos != !isSingle)
            return;
        setSupplyFails(true);
        for (int polls = 0; polls < 20 && positions[channel].Stat != PowerFail; ++polls)
            engine->PollTester(0, 0, 0);
    };
    records::TStartTestParams params = dialog();
    if (inRegime || isSingle)
        platform::setField(params.PName, u"Inner.000");
    if (inRegime)
        platform::setField(params.RegimeName, u"Life.QRF");
    positions[channel].Stat = Selected;
    submit(params);
    ASSERT_TRUE(reaches(channel, PowerFail));
    onPolled = nullptr;

    restart();
    setSupplyFails(false);
    ASSERT_TRUE(eventually([&] { return !(status[channel].RF1 & 0x20); }));
    engine->ResumePosDLL(channel, 0);
    EXPECT_TRUE(eventually(
        [&] { return positions[channel].Stat == Completed && positions[channel].RegimePos == 0; }));
    EXPECT_EQ(
        history(pointsIn(sysPath + "\\Active\\" + platform::trimmedText(positions[channel].DataFileName))),
        inRegime   ? "R0 C2"
        : isSingle ? "D3"
                   : "D3 C2");
}

INSTANTIATE_TEST_SUITE_P(, OutageBehindProcedure,
                         testing::Values(Procedures::Single, Procedures::Called, Procedures::Regime));

class EndInReset : public testing::Test, protected KilledTester
{
protected:
    int commands(int code)
    {
        return simulatedBoards.front()->with(
            [&](simulator::Board &board) { return board.heard(code + channel); });
    }

    // The program ends as soon as the board has its stop, and runs again.
    void resetAndKill()
    {
        constexpr int stop = 32;
        const int stopsBefore = commands(stop);
        std::jthread end([&] {
            while (commands(stop) == stopsBefore)
                std::this_thread::yield();
            kill();
        });
        engine->ResetChan(channel);
        end.join();
        runAgain();
    }
};

TEST_F(EndInReset, LeavesNoTestThatStartsByItself)
{
    engine->HoldStarts(1);
    start({charge("0.01").end("StepTime", " = ", "99:0:0"), endStep()}, {channel});
    ASSERT_EQ(positions[channel].Stat, Start);
    resetAndKill();
    EXPECT_TRUE(eventually(
        [&] { return positions[channel].Stat == Suspended || positions[channel].Stat == Available; }));
    EXPECT_EQ(commands(24), 0) << "starts";
}

TEST_F(EndInReset, LeavesAWaveformWholeOrNone)
{
    putWaveform("Drive", staircase(20) + levels("C|I|0.4|||9999||||T|1|4"));
    start({Step("ZodeZaro", "", "Drive"), endStep()}, {channel});
    ASSERT_TRUE(eventually([&] { return status[channel].current > 0.3 * 13107; }));
    resetAndKill();
    EXPECT_TRUE(eventually([&] {
        return positions[channel].Stat == Available
               || (positions[channel].Stat == Suspended
                   && (positions[channel].Flags & records::waveformRunsFlag));
    }));
}

TEST_F(EndInReset, IsCompletedByTheNextRun)
{
    start({charge("0.01").end("StepTime", " = ", "99:0:0"), endStep()}, {channel});
    ASSERT_TRUE(reaches(channel, Active));
    for (const bool isPutAway : {false, true}) {
        positions[channel].Stat = Reset;
        engine->StorePosXX(-1);
        restart();
        EXPECT_TRUE(reaches(channel, Available)) << isPutAway;
        EXPECT_FALSE(platform::fileExists(dataFile(channel)));
    }
}

// A board was reset, and gets its firmware and its tests back.
class ResetBoard : public testing::Test, protected KilledTester
{
protected:
    void SetUp() override
    {
        putFile(image, simulator::firmwareImage(46000));
        engine->CheckBinVersions();
        ASSERT_TRUE(hasBeenLoaded(1));
    }

    bool hasBeenLoaded(int times)
    {
        return eventually([&] { return countEvents(1, 1) == times && downloadBoard == -1; });
    }

    void reset(const std::function<bool()> &moment, const std::function<void()> &thenDo)
    {
        start({charge("0.01").end("StepTime", " = ", "99:0:0").report("StepTime", "0:0:10"), endStep()},
              channels);
        for (const int each : channels)
            ASSERT_TRUE(reaches(each, Active));
        board.with([](simulator::Board &each) { each.reset(); });
        std::atomic<bool> isDone = false;
        const std::jthread watcher([&] {
            while (!moment())
                std::this_thread::yield();
            thenDo();
            isDone = true;
        });
        ASSERT_TRUE(eventually([&] { return isDone.load(); }));
    }

    void expectAllBack(records::ChannelState state, int loads = 3)
    {
        ASSERT_TRUE(hasBeenLoaded(loads));
        for (const int each : channels)
            ASSERT_TRUE(reaches(each, state)) << each << ": " << int(positions[each].Stat);
        for (const int each : channels) {
            if (state == Problem) {
                engine->ResumePosDLL(each, 0);
                ASSERT_TRUE(reaches(each, Active));
            }
            engine->ChForceStepDLL(each);
            ASSERT_TRUE(reaches(each, Completed));
            expectOneTest(pointsOf(each));
        }
    }

    int heard(quint8 command)
    {
        return board.with([&](simulator::Board &each) { return each.heard(command); });
    }

    // Its first two tests are back by then.
    void resetUpToTheMiddle()
    {
        settings.AutoRestartAfterBrdReset = records::wordTrue;
        int before = 0;
        reset([] { return true; }, [&] { before = heard(lastCalibration - 4); });
        ASSERT_TRUE(eventually([&] { return heard(lastCalibration - 4) > before; }));
        ASSERT_EQ(downloadBoard, 0);
    }

    bool firstCharges() const
    {
        constexpr quint8 charging = 1;
        return (board.status(0).RF1 & records::modeCodeMask) == charging;
    }

    simulator::SimulatedBoard &board = *simulatedBoards.front();
    const std::vector<int> channels{0, 3, 5, 7};
    const QString image = rootPath + "\\v5_cntl8_nice32.bin";
    static constexpr quint8 lastCalibration = 112 + 7;
};

TEST_F(ResetBoard, GetsTheOtherTestsFromTheNextRunOfTheProgram)
{
    settings.AutoRestartAfterBrdReset = records::wordTrue;
    reset([this] { return firstCharges(); }, [this] { kill(); });
    std::this_thread::sleep_for(std::chrono::seconds(1));
    const double seconds = double(board.status(0).test_time) / 100;
    runAgain();
    expectAllBack(Active);
    EXPECT_GT(pointsOf(0).back().TestTime, seconds);
}

// It is not polled while it is set up, which takes many seconds on a wide one.
TEST_F(ResetBoard, DrivesNoCellBeforeTheLastTestIsBack)
{
    settings.AutoRestartAfterBrdReset = records::wordTrue;
    const int calibrated = heard(lastCalibration);
    int calibratedFirst = 0;
    reset([this] { return firstCharges(); }, [&] { calibratedFirst = heard(lastCalibration); });
    EXPECT_GT(calibratedFirst, calibrated);
    expectAllBack(Active, 2);
}

TEST_F(ResetBoard, RunsNoTestThatIsStoppedOrClearedInTheMiddle)
{
    resetUpToTheMiddle();
    engine->ChStopDLL(0, records::wordTrue, 0);
    engine->ChStopDLL(7, 0, 0); // which is no wish that it stands for long
    EXPECT_EQ(downloadBoard, 0) << "a stop has waited for all tests";
    engine->ResetChan(3);
    ASSERT_TRUE(reaches(5, Active));
    for (const int stopped : {0, 7})
        ASSERT_TRUE(reaches(stopped, Problem)) << stopped;
    processEventsFor(std::chrono::seconds(1));
    EXPECT_EQ(positions[3].Stat, Available);
    for (const int each : {0, 3, 7})
        EXPECT_EQ(heard(quint8(24 + each)), 1) << each << " was started again";
}

TEST_F(ResetBoard, BeginsAnewWhenItIsResetInTheMiddle)
{
    resetUpToTheMiddle();
    board.with([](simulator::Board &each) { each.reset(); });
    expectAllBack(Active, 3);
}

// Late replies have passed for the answers.
TEST_F(ResetBoard, GetsALostRestartAgain)
{
    settings.AutoRestartAfterBrdReset = records::wordTrue;
    reset([] { return true; }, [this] { board.setFaults({.lostStarts = 2}); });
    expectAllBack(Active, 2);
}

// At its last channel, and once more when it answers again.
TEST_F(ResetBoard, GetsTheOtherTestsWhenItIsBackInReach)
{
    constexpr quint8 poll = 255;
    const int calibrated = heard(lastCalibration);
    const auto fallSilent = [this] { board.setFaults({.silent = true}); };
    reset([&] { return heard(lastCalibration) > calibrated + 2; }, fallSilent);
    ASSERT_TRUE(eventually([&] { return downloadBoard == -1; }));

    const int polled = heard(poll);
    onPolled = [&] {
        if (heard(poll) > polled)
            fallSilent();
    };
    board.setFaults({});
    processEventsFor(std::chrono::seconds(4));
    onPolled = nullptr;
    board.setFaults({});
    expectAllBack(Problem);
}

// It falls silent in its set-up, and has to be reset once more.
TEST_F(ResetBoard, GetsNoStartBeforeItsTest)
{
    constexpr quint8 poll = 255, firstCalibration = 112;
    board.setFaults({.lostStarts = 1000});
    start({charge("0.01").end("StepTime", " = ", "99:0:0"), endStep()}, {7});
    const int calibrated = heard(firstCalibration);
    onPolled = [&] {
        if (heard(firstCalibration) > calibrated)
            board.setFaults({.silent = true});
    };
    board.with([](simulator::Board &each) { each.reset(); });
    restart();
    engine->HoldStarts(1);
    ASSERT_TRUE(eventually([&] { return downloadBoard == 0; }));
    ASSERT_TRUE(eventually([&] { return downloadBoard == -1; }));
    onPolled = [&, polled = heard(poll)] {
        if (heard(poll) == polled)
            return;
        engine->HoldStarts(0);
        engine->NewSentStartMsg(); // before anybody has seen that it is back
    };
    board.setFaults({});
    ASSERT_TRUE(reaches(7, Active)) << int(positions[7].Stat);
    engine->ChForceStepDLL(7);
    ASSERT_TRUE(reaches(7, Completed));
    expectOneTest(pointsOf(7));
}

TEST_F(ResetBoard, GetsItsConfigurationThatItMissed)
{
    constexpr quint8 configuration = 8, lastBlock = 17;
    boards[0].brdType = 1; // gets it first
    const int configured = heard(configuration), loaded = heard(lastBlock);
    reset([&] { return heard(lastBlock) > loaded; }, [this] { board.setFaults({.lostRequests = 1}); });
    ASSERT_TRUE(hasBeenLoaded(2));
    EXPECT_EQ(heard(configuration), configured + 1);
}

// It was silent for a moment, too short to count as lost.
TEST_F(ResetBoard, GetsATestThatItMissed)
{
    const int calibrated = heard(lastCalibration);
    reset([&] { return heard(lastCalibration) > calibrated + 2; },
          [this] { board.setFaults({.lostRequests = 9}); });
    expectAllBack(Problem, 2);
}

// Between the start command and the first status that shows them running.
TEST_F(ResetBoard, GetsTheTestsThatItHasJustBegun)
{
    settings.AutoRestartAfterBrdReset = records::wordTrue;
    start({charge("0.01").end("StepTime", " = ", "99:0:0").report("StepTime", "0:0:10"), endStep()},
          channels);
    board.with([](simulator::Board &each) { each.reset(); });
    expectAllBack(Active, 2);
}

TEST_F(ResetBoard, GetsATestThatHasJustBeenResumed)
{
    settings.AutoRestartAfterBrdReset = records::wordTrue;
    start({charge("0.01").end("StepTime", " = ", "99:0:0").report("StepTime", "0:0:10"), endStep()},
          channels);
    for (const int each : channels) {
        ASSERT_TRUE(reaches(each, Active));
        engine->ChStopDLL(each, records::wordTrue, 0);
        ASSERT_TRUE(reaches(each, Suspended));
    }
    for (const int each : channels)
        engine->ResumePosDLL(each, 0);
    board.with([](simulator::Board &each) { each.reset(); });
    expectAllBack(Active, 2);
}

// Its last record is that of the stop before.
TEST_F(ResetBoard, GetsATestThatHasRecordedNothingSinceItsResume)
{
    settings.AutoRestartAfterBrdReset = records::wordTrue;
    start({charge("0.01").end("StepTime", " = ", "99:0:0").report("NoIniRec", ""), endStep()}, {0});
    ASSERT_TRUE(reaches(0, Active));
    engine->ChStopDLL(0, records::wordTrue, 0);
    ASSERT_TRUE(reaches(0, Suspended));
    engine->ResumePosDLL(0, 0);
    ASSERT_TRUE(reaches(0, Active));
    board.with([](simulator::Board &each) { each.reset(); });
    ASSERT_TRUE(hasBeenLoaded(2));
    EXPECT_TRUE(eventually([this] { return firstCharges(); })) << int(positions[0].Stat);
}

// The starting point is sent again when it can't be read back, and must not set a running channel back.
TEST_F(ResetBoard, TellsNoDataPointTwiceWhenItFallsSilentInAResume)
{
    reset([] { return true; }, [] {});
    ASSERT_TRUE(hasBeenLoaded(2));
    ASSERT_TRUE(reaches(0, Problem));
    const std::jthread cable([this] {
        while (!firstCharges())
            std::this_thread::yield();
        board.setFaults({.silent = true});
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
        board.setFaults({});
    });
    expectAllBack(Problem, 2);
}

TEST_F(ResetBoard, RunsNoActionOfAStepAgain)
{
    settings.AutoRestartAfterBrdReset = records::wordTrue;
    start({rest().end("StepTime", " = ", "0:0:1", "002").report(" SetVar ", "atStart:VAR1=VAR1+1"),
           charge("0.01").end("StepTime", " = ", "99:0:0").report(" SetVar ", "atStart:VAR2=VAR2+1"),
           endStep()},
          {0});
    const auto isCharging = [this] { return positions[0].Stat == Active && status[0].Step == 1; };
    for (const auto &[loads, restarts] : {std::pair(2, false), std::pair(2, true), std::pair(3, true)}) {
        ASSERT_TRUE(eventually([&] { return isCharging() && status[0].step_time > 100; }));
        if (countEvents(1, 1) < loads)
            board.with([](simulator::Board &each) { each.reset(); });
        if (restarts)
            restart();
        ASSERT_TRUE(hasBeenLoaded(loads));
        ASSERT_TRUE(eventually(isCharging));
        processEventsFor(std::chrono::seconds(1));
        EXPECT_EQ(std::pair(positionExts[0].VarF[0], positionExts[0].VarF[1]), std::pair(1.0f, 1.0f))
            << loads << restarts;
    }
}

// It has their initial current again until the PC sets the next.
TEST_F(ResetBoard, EndsNoFunctionByItsFirstCurrent)
{
    settings.AutoRestartAfterBrdReset = records::wordTrue;
    start({Step("Chg Func", "Current ", "0.01|0.1").end("User Def", "", "I<0.05", "002"),
           charge("0.01").end("StepTime", " = ", "99:0:0"), endStep()},
          {0});
    ASSERT_TRUE(eventually([&] { return status[0].step_time > 200; }));
    board.with([](simulator::Board &each) { each.reset(); });
    ASSERT_TRUE(hasBeenLoaded(2));
    ASSERT_TRUE(eventually([this] { return firstCharges(); }));
    processEventsFor(std::chrono::seconds(2));
    EXPECT_EQ(+status[0].Step, 0);
}

// The archive was away, and so its file is still where it was.
TEST_F(ResetBoard, GetsNoTestBackThatHasBeenPutAway)
{
    start({charge("0.01").end("StepTime", " = ", "99:0:0"), endStep()}, {0});
    ASSERT_TRUE(reaches(0, Active));
    const QString archive = sysPath + "\\Archive";
    must(platform::moveFile(archive, archive + " aside"));
    putFile(archive, "in the way");
    engine->ResetChan(0);
    ASSERT_TRUE(reaches(0, Available));
    board.with([](simulator::Board &each) { each.reset(); });
    ASSERT_TRUE(hasBeenLoaded(2));
    EXPECT_EQ(board.status(0).RF1 & records::modeCodeMask, 0);
    EXPECT_TRUE(reaches(0, Available));
    EXPECT_TRUE(platform::fileExists(dataFile(0)));
}

// Each last record is one of a charge.
TEST_F(ResetBoard, StartsNoStoppedTestByItself)
{
    reset([] { return true; }, [] {});
    ASSERT_TRUE(hasBeenLoaded(2));
    for (const int each : channels)
        ASSERT_TRUE(reaches(each, Problem));
    positions[0].Stat = PowerFail;
    positions[3].Stat = Suspended;
    positions[5].Stat = Waiting;
    positions[7].Stat = ShutDown;
    engine->StorePosXX(-1);
    board.with([](simulator::Board &each) { each.reset(); });
    restart();
    ASSERT_TRUE(hasBeenLoaded(3));
    processEventsFor(std::chrono::seconds(1));
    for (const int each : channels)
        EXPECT_EQ(board.status(each).RF1 & records::modeCodeMask, 29) << each;
}

// By its last record it was charging.
TEST_F(ResetBoard, RunsNoTestBeforeItsStartCommand)
{
    reset([] { return true; }, [] {});
    ASSERT_TRUE(hasBeenLoaded(2));
    ASSERT_TRUE(reaches(0, Problem));
    positions[0].Stat = Starting;
    engine->StorePosXX(-1);
    board.with([](simulator::Board &each) { each.reset(); });
    restart();
    engine->HoldStarts(1);
    ASSERT_TRUE(hasBeenLoaded(3));
    EXPECT_EQ(board.status(0).RF1 & records::modeCodeMask, 30);
    engine->HoldStarts(0);
    EXPECT_TRUE(reaches(0, Active));
}

// Without the file of their places, which may give them each other's cells.
TEST_F(ResetBoard, StartsNoTestByItselfWhileThePlacesAreUnknown)
{
    reset([] { return true; }, [] {});
    ASSERT_TRUE(hasBeenLoaded(2));
    ASSERT_TRUE(reaches(0, Problem));
    positions[0].Stat = Starting;
    engine->StorePosXX(-1);
    board.with([](simulator::Board &each) { each.reset(); });
    for (records::TVBExtParam &place : extParams)
        place.Idt = {};
    restart();
    ASSERT_TRUE(hasBeenLoaded(3));
    EXPECT_TRUE(reaches(0, Suspended)) << int(positions[0].Stat);
    processEventsFor(std::chrono::seconds(1));
    EXPECT_FALSE(firstCharges());
    engine->ResumePosDLL(0, 0);
    EXPECT_TRUE(reaches(0, Active));
    EXPECT_TRUE(firstCharges());
}

TEST_F(ResetBoard, StartsOnlyRunningTestsWhenItHadToWaitForItsFirmware)
{
    settings.AutoRestartAfterBrdReset = records::wordTrue;
    reset([] { return true; }, [] {});
    ASSERT_TRUE(hasBeenLoaded(2));
    for (const int each : channels)
        ASSERT_TRUE(reaches(each, Active));
    positions[3].Stat = Suspended;
    positions[7].Stat = ShutDown;
    engine->StorePosXX(-1);
    const QByteArray firmware = contentOf(image);
    must(platform::removeFile(image));
    board.with([](simulator::Board &each) { each.reset(); });
    restart();
    engine->UpdateStat(); // before the board has answered
    ASSERT_TRUE(reaches(3, NoController));
    putFile(image, firmware);
    ASSERT_TRUE(hasBeenLoaded(3));
    for (const int each : {0, 5})
        EXPECT_TRUE(reaches(each, Active)) << each;
    for (const int each : {3, 7}) {
        EXPECT_TRUE(reaches(each, Problem)) << each;
        engine->ResumePosDLL(each, 0);
        EXPECT_TRUE(reaches(each, Active)) << each;
    }
}

enum Moment { HasNotBegun, HasLostItsStart, Runs, Stands, GetsAChangeThatItCannotRun };

class LostTest : public ResetBoard, public testing::WithParamInterface<Moment>
{
};

// The data file can't be read when the board is to get its test back.
TEST_P(LostTest, IsLoadedWithItsResumeAtTheLatest)
{
    engine->HoldStarts(GetParam() == HasNotBegun);
    board.setFaults({.lostStarts = GetParam() == HasLostItsStart});
    start({charge("0.01").end("StepTime", " = ", "99:0:0"), endStep()}, {0});
    if (GetParam() >= Runs) {
        ASSERT_TRUE(reaches(0, Active));
        processEventsFor(std::chrono::milliseconds(300));
    }
    if (GetParam() == HasLostItsStart) {
        positions[0].smtbat = 1; // like the next line of a regime
    } else if (GetParam() != Runs) {
        engine->ChStopDLL(0, records::wordTrue, 0);
        engine->HoldStarts(0);
        ASSERT_TRUE(reaches(0, Suspended));
    }
    if (GetParam() == GetsAChangeThatItCannotRun) {
        engine->HoldStarts(1);
        putProcedure(procedureFile("Road.000"), "", {timed(charge("99"), "0:0:20", "002"), endStep()});
        records::TStartTestParams change = dialog();
        change.StartOption = records::StartKind::SuspendModifyResume;
        change.subChNr = 0;
        engine->StartTestDLL(&change);
    }
    const QByteArray content = contentOf(dataFile(0));
    putFile(dataFile(0), "damaged");
    board.with([](simulator::Board &each) { each.reset(); });
    ASSERT_TRUE(hasBeenLoaded(2));
    putFile(dataFile(0), content);
    engine->HoldStarts(0);
    processEventsFor(std::chrono::seconds(1));
    ASSERT_TRUE(reaches(0, Suspended)) << int(positions[0].Stat);
    engine->ResumePosDLL(0, 0);
    ASSERT_TRUE(reaches(0, Active)) << int(positions[0].Stat);
    engine->ChForceStepDLL(0);
    ASSERT_TRUE(reaches(0, Completed));
    expectOneTest(pointsOf(0));
}

INSTANTIATE_TEST_SUITE_P(, LostTest,
                         testing::Values(HasNotBegun, HasLostItsStart, Runs, Stands,
                                         GetsAChangeThatItCannotRun));

class TestWithoutItsFile : public ResetBoard, public testing::WithParamInterface<Moment>
{
};

// As behind a power cut, when the disk of the data files comes later than the program.
TEST_P(TestWithoutItsFile, GoesOnWithItsResume)
{
    board.setFaults({.lostStarts = GetParam() == HasLostItsStart ? 1000 : 0});
    start({charge("0.01").end("StepTime", " = ", "99:0:0"), endStep()}, {0});
    ASSERT_TRUE(reaches(0, GetParam() == Runs ? Active : Starting));
    engine->MainTimerEnabled(0);
    const QString away = rootPath + "\\Away";
    must(platform::moveFile(dataFile(0), away));
    board.setFaults({.silent = true});
    board.with([](simulator::Board &each) { each.reset(); });
    restart();
    processEventsFor(std::chrono::seconds(1)); // the board comes later, too
    board.setFaults({});
    ASSERT_TRUE(hasBeenLoaded(2));
    ASSERT_TRUE(reaches(0, Suspended)) << int(positions[0].Stat);
    onPolled = [this] { EXPECT_EQ(positions[0].Stat, Suspended); };
    engine->ResumePosDLL(0, 0); // too early
    must(platform::moveFile(away, dataFile(0)));
    processEventsFor(std::chrono::seconds(2));
    onPolled = nullptr;
    engine->ResumePosDLL(0, 0);
    ASSERT_TRUE(reaches(0, Active)) << int(positions[0].Stat);
    engine->ChForceStepDLL(0);
    ASSERT_TRUE(reaches(0, Completed));
    expectOneTest(pointsOf(0));
}

INSTANTIATE_TEST_SUITE_P(, TestWithoutItsFile, testing::Values(HasLostItsStart, Runs));

class TestWithLateFile : public ResetBoard,
                         public testing::WithParamInterface<bool> // whether the board comes last
{
};

// The front end publishes each status, and that outlives the program.
TEST_P(TestWithLateFile, GoesOnFromWhereItWas)
{
    ASSERT_EQ(memshare::InitMemShare(&shellMemory, 8), memshare::done);
    onPolled = [this] { memshare::VBSetChInfo(&shellMemory, 1, &status[0]); };
    start({charge("0.01").end("StepTime", " = ", "99:0:0"), endStep()}, {0});
    ASSERT_TRUE(eventually([this] { return status[0].step_time > 6000; }));
    engine->MainTimerEnabled(0);
    const QString away = rootPath + "\\Away";
    must(platform::moveFile(dataFile(0), away));
    board.setFaults({.silent = GetParam()});
    board.with([](simulator::Board &each) { each.reset(); });
    restart();
    ASSERT_TRUE(GetParam() || hasBeenLoaded(2));
    processEventsFor(std::chrono::milliseconds(200)); // this run publishes, too
    must(platform::moveFile(away, dataFile(0)));
    ASSERT_TRUE(eventually(
        [&] { return GetParam() ? status[0].step_time > 6000 : pointsOf(0).back().StepTime >= 60; }));
    board.setFaults({});
    ASSERT_TRUE(hasBeenLoaded(2));
    ASSERT_TRUE(reaches(0, GetParam() ? Problem : Suspended)) << int(positions[0].Stat);
    engine->ResumePosDLL(0, 0);
    ASSERT_TRUE(reaches(0, Active)) << int(positions[0].Stat);
    EXPECT_GE(pointsOf(0).back().StepTime, 60);
}

INSTANTIATE_TEST_SUITE_P(, TestWithLateFile, testing::Bool());

TEST_F(ResetBoard, ATestThatItDoesNotTakeBackGoesOnFromWhereItWas)
{
    start({charge("0.01").end("StepTime", " = ", "99:0:0"), endStep()}, {0});
    ASSERT_TRUE(eventually([this] { return status[0].step_time > 6000; }));
    board.setFaults({.lostBlocks = std::numeric_limits<int>::max()});
    board.with([](simulator::Board &each) { each.reset(); });
    ASSERT_TRUE(hasBeenLoaded(2));
    board.setFaults({});
    ASSERT_TRUE(reaches(0, Suspended)) << int(positions[0].Stat);
    engine->ResumePosDLL(0, 0);
    ASSERT_TRUE(reaches(0, Active)) << int(positions[0].Stat);
    EXPECT_GE(pointsOf(0).back().StepTime, 60);
}

TEST_F(ResetBoard, ATestThatIsStoppedBeforeItsLostStartIsRepeatedCanBeResumed)
{
    board.setFaults({.lostStarts = 1000});
    start({timed(charge("1"), "0:0:20", "002"), endStep()}, {0});
    board.with([](simulator::Board &each) { each.reset(); });
    ASSERT_TRUE(hasBeenLoaded(2));
    ASSERT_EQ(positions[0].Stat, Starting);
    engine->ChStopDLL(0, records::wordTrue, 0);
    EXPECT_TRUE(reaches(0, Problem));
    board.setFaults({});
    engine->ResumePosDLL(0, 0);
    EXPECT_TRUE(reaches(0, Completed));
}

TEST_F(ResetBoard, ATestThatItDoesNotTakeBackGoesOnInItsSubroutineBehindAReturn)
{
    putProcedure(procedureFile("Inner.000"), "", {timed(discharge("3"), "0:0:20", "002"), endStep()});
    putProcedure(procedureFile("Outer.000"), "",
                 {timed(charge("2"), "0:0:20", "002"), call("Inner", "003"),
                  timed(charge("4"), "0:20:0", "004"), endStep()});
    start({call("Outer", "002"), timed(discharge("1"), "0:0:20", "003"), endStep()}, {0});
    ASSERT_TRUE(eventually([this] { return status[0].Step == 2 && status[0].step_time > 2000; }));
    board.setFaults({.lostBlocks = std::numeric_limits<int>::max()});
    board.with([](simulator::Board &each) { each.reset(); });
    ASSERT_TRUE(hasBeenLoaded(2));
    board.setFaults({});
    ASSERT_TRUE(reaches(0, Suspended)) << int(positions[0].Stat);
    engine->ResumePosDLL(0, 0);
    ASSERT_TRUE(reaches(0, Completed)) << int(positions[0].Stat);
    const auto points = pointsOf(0);
    EXPECT_EQ(history(points), "C2 D3 C4 D1");
    expectOneTest(points);
}

// Or else the window would take no clicks for many seconds.
TEST(Outages, EventsAreServedWhileAWideBoardGetsItsTestsBack)
{
    constexpr quint8 calibration = 112;
    Tester tester({.systemType = 1, .channels = 48});
    putFile(Tester::rootPath + "\\v5_cn256.bin", simulator::firmwareImage(46000));
    tester.boards[0].minorTic = 1953;
    simulator::SimulatedBoard &board = tester.addBoard();
    const auto calibrated = [&] {
        return board.with([](simulator::Board &each) { return each.heard(calibration); });
    };
    tester.switchOn();
    constexpr int free = 47;
    std::vector<int> channels(free);
    std::iota(channels.begin(), channels.end(), 0);
    const std::vector<Step> steps{charge("0.01").end("StepTime", " = ", "99:0:0"), endStep()};
    tester.start(steps, channels);
    for (const int each : channels)
        ASSERT_TRUE(tester.reaches(each, Active));

    const int before = calibrated();
    int last = before, mostAtOnce = 0;
    tester.onPolled = [&] {
        const int now = calibrated();
        mostAtOnce = std::max(mostAtOnce, now - std::exchange(last, now));
    };
    board.with([](simulator::Board &each) { each.reset(); });
    ASSERT_TRUE(eventually([&] { return last > before; }));
    tester.start(steps, {free});
    EXPECT_EQ(tester.positions[free].Stat, Start) << "it has not waited for the other tests";
    ASSERT_TRUE(eventually([&] { return tester.downloadBoard == -1; }));
    tester.onPolled = nullptr;
    EXPECT_LT(mostAtOnce, 2 * (last - before) / free) << "more than one channel at a time";
    for (const int each : channels)
        EXPECT_TRUE(tester.reaches(each, Problem)) << each;
    EXPECT_TRUE(tester.reaches(free, Active));
}

// Its processor boards come between its firmware and its tests.
TEST(Outages, ABoardOfSystemType6TakesWhatIsResumedAndStartedDuringItsSetUp)
{
    constexpr int resumed = 0, started = 1;
    Tester tester({.systemType = 6});
    for (const char *image : {"\\v5_cntl8.bin", "\\v5_cntl8_nice32.bin"})
        putFile(Tester::rootPath + image, simulator::firmwareImage(46000));
    simulator::SimulatedBoard &board = tester.addBoard(Bench::Transport::Udp, 20);
    tester.switchOn();
    const std::vector steps{rest().end("StepTime", " = ", "0:0:11", "002"),
                            charge("0.01").end("StepTime", " = ", "99:0:0"), endStep()};
    tester.start(steps, {resumed});
    ASSERT_TRUE(tester.reaches(resumed, Active));
    tester.engine->ChStopDLL(resumed, records::wordTrue, 0);
    ASSERT_TRUE(tester.reaches(resumed, Suspended));
    board.with([](simulator::Board &each) { each.reset(); });
    ASSERT_TRUE(eventually([&] { return tester.downloadBoard == 0; }));
    tester.engine->ResumePosDLL(resumed, records::wordTrue);
    tester.start(steps, {started});
    EXPECT_TRUE(tester.reaches(resumed, Active) && tester.reaches(started, Active));
}

// The second one has to wait for its turn.
TEST(Outages, ABoardTakesWhatIsResumedAndStartedWhileAnotherIsBeingSetUp)
{
    constexpr int resumed = 8, started = 9;
    Tester tester({.channels = 16});
    putFile(Tester::rootPath + "\\v5_cntl8_nice32.bin", simulator::firmwareImage(46000));
    tester.addBoard(), tester.addBoard();
    tester.switchOn();
    const std::vector steps{charge("0.01").end("StepTime", " = ", "99:0:0"), endStep()};
    tester.start(steps, {resumed});
    ASSERT_TRUE(tester.reaches(resumed, Active));
    tester.engine->ChStopDLL(resumed, records::wordTrue, 0);
    ASSERT_TRUE(tester.reaches(resumed, Suspended));
    for (const auto &board : tester.simulatedBoards)
        board->with([](simulator::Board &each) { each.reset(); });
    ASSERT_TRUE(
        eventually([&] { return tester.downloadBoard == 0 && tester.stateOf(resumed) == NoController; }));
    tester.engine->ResumePosDLL(resumed, 0);
    tester.start(steps, {started});
    EXPECT_TRUE(tester.reaches(resumed, Active) && tester.reaches(started, Active));
}

TEST(Outages, SmokeStopsTheCellsWhileAnotherBoardIsBeingSetUp)
{
    Tester tester({.channels = 16});
    putFile(Tester::rootPath + "\\v5_cntl8_nice32.bin", simulator::firmwareImage(46000));
    tester.settings.Interlock_Smoke_detect = records::wordTrue;
    simulator::SimulatedBoard &board = tester.addBoard(), &other = tester.addBoard();
    const auto setSmoke = [&](bool smoke) {
        board.with([&](simulator::Board &each) { each.hasAlarmInputs = true, each.smoke = smoke; });
    };
    setSmoke(false);
    tester.switchOn();
    tester.start({charge("0.01").end("StepTime", " = ", "99:0:0"), endStep()}, {0});
    ASSERT_TRUE(tester.reaches(0, Active));

    const auto stops = [&] { return board.with([](simulator::Board &each) { return each.heard(32); }); };
    const int before = stops();
    setSmoke(true);
    const std::jthread wind([&](const std::stop_token &isOver) {
        while (stops() == before && !isOver.stop_requested())
            std::this_thread::yield();
        setSmoke(false);
    });
    other.with([](simulator::Board &each) { each.reset(); });
    ASSERT_TRUE(eventually([&] { return tester.countEvents(1, 1) > 0 && tester.downloadBoard == -1; }));
    EXPECT_GT(stops(), before);
    EXPECT_TRUE(std::ranges::any_of(QApplication::topLevelWidgets(), [](const QWidget *each) {
        return each->objectName() == "DLockForm" && each->isVisible();
    })) << "nobody was told";
}

// The program's main loop polls outside the main timer, whose work goes on while a board doesn't answer: the
// states follow before all tests are back. The record of the one test's stop is missing.
TEST(Outages, AResetStartsNoStoppedTestWhileAnotherBoardIsSilent)
{
    constexpr int stopped = 7;
    Tester tester({.channels = 16});
    putFile(Tester::rootPath + "\\v5_cntl8_nice32.bin", simulator::firmwareImage(46000));
    tester.settings.AutoRestartAfterBrdReset = records::wordTrue;
    tester.settings.MaxPingRate = 0;
    simulator::SimulatedBoard &board = tester.addBoard(), &other = tester.addBoard();
    tester.switchOn();
    const std::vector<int> channels{0, 1, 2, stopped};
    tester.start({charge("0.01").end("StepTime", " = ", "99:0:0"), endStep()}, channels);
    for (const int each : channels)
        ASSERT_TRUE(tester.reaches(each, Active));
    tester.positions[stopped].Stat = Suspended;
    tester.engine->StorePosXX(-1);
    board.with([](simulator::Board &each) { each.reset(); });
    tester.restart();

    const auto charges = [&](int each) { return (board.status(each).RF1 & records::modeCodeMask) == 1; };
    const std::jthread cable([&] {
        while (!charges(0))
            std::this_thread::yield();
        other.setFaults({.silent = true});
    });
    tester.onMainTimer = [&] { tester.engine->UpdateStat(); };
    EXPECT_TRUE(eventually([&] {
        tester.engine->MainPollTester(1);
        return charges(0) && charges(1) && charges(2) && tester.positions[stopped].Stat == Problem;
    }));
    EXPECT_FALSE(charges(stopped));
}

// It takes 0.4 A of the 1 A, in this step and in the one before.
TEST(Outages, TheDrainOfAResistorBelongsToItsStepInTheNextRunToo)
{
    Tester tester;
    tester.settings.UseParallelR = records::wordTrue;
    tester.addBoard().with([](simulator::Board &each) { each.channel(0).appliedVolts = 4; });
    tester.onPolled = [&tester, due = std::chrono::steady_clock::now()]() mutable {
        for (; due < std::chrono::steady_clock::now(); due += std::chrono::milliseconds(100))
            tester.engine->UpdateTimer();
    };
    tester.switchOn();
    const Step charging = charge("1");
    putProcedure(Tester::procedureFile("Road.000"), "",
                 {timed(rest(), "0:0:0.5", "002"), timed(charging, "0:0:3", "003"),
                  timed(charging, "9:0:0", "004"), endStep()});
    records::TStartTestParams params = Tester::dialog();
    params.ParallelR = 10;
    tester.positions[0].Stat = Selected;
    tester.submit(params);
    const records::VBchInfoType &status = tester.status[0];
    const auto seconds = [&] { return status.step_time / 100.0; };
    const auto drainedSeconds = [&] {
        return (seconds() - 5.0 / 65535 * status.amp_ticks / 100) / 0.4; // at 1 A
    };
    ASSERT_TRUE(eventually([&] { return status.Step == 2 && seconds() > 3; }));
    tester.restart();
    const double before = seconds();
    // The sums are up to a second old.
    EXPECT_TRUE(eventually([&] {
        return seconds() > before + 1 && std::abs(drainedSeconds() - seconds()) < 1.2;
    })) << drainedSeconds()
        << " of " << seconds() << " s";
}

// The set-up of its board counts it up to then, and the resume what has come since.
TEST(Outages, TheDrainOfAResistorDuringAnOutageCountsOnce)
{
    Tester tester;
    putFile(Tester::rootPath + "\\v5_cntl8_nice32.bin", simulator::firmwareImage(46000));
    tester.settings.UseParallelR = records::wordTrue;
    simulator::SimulatedBoard &board = tester.addBoard();
    board.with([](simulator::Board &each) { each.channel(0).appliedVolts = 4; });
    tester.onPolled = [&tester, due = std::chrono::steady_clock::now()]() mutable {
        for (; due < std::chrono::steady_clock::now(); due += std::chrono::milliseconds(100))
            tester.engine->UpdateTimer();
    };
    tester.switchOn();
    putProcedure(Tester::procedureFile("Road.000"), "",
                 {timed(rest(), "0:0:0.5", "002"), timed(rest(), "0:0:0.5", "003"),
                  timed(rest(), "9:0:0", "004"), endStep()});
    records::TStartTestParams params = Tester::dialog();
    params.ParallelR = 10;
    tester.positions[0].Stat = Selected;
    tester.submit(params);
    const records::VBchInfoType &status = tester.status[0];
    ASSERT_TRUE(eventually([&] { return status.Step == 2; }));
    const auto begin = std::chrono::steady_clock::now();
    const auto passed = [&] {
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count();
    };

    board.with([](simulator::Board &each) { each.reset(); });
    board.setFaults({.silent = true});
    processEventsFor(std::chrono::seconds(4));
    board.setFaults({});
    ASSERT_TRUE(tester.reaches(0, Problem));
    processEventsFor(std::chrono::seconds(4));
    tester.engine->ResumePosDLL(0, 0);
    ASSERT_TRUE(tester.reaches(0, Active));
    const double seconds = status.step_time / 100.0;
    const double drainedSeconds = 5.0 / 65535 * status.amp_ticks / 100 / 0.4;
    EXPECT_NEAR(seconds, passed(), 2);
    EXPECT_NEAR(drainedSeconds, passed(), 2);
}

TEST(Outages, AResistorDrainsNoHourMoreWhenSummerTimeBegins)
{
    const test::TimeZone zone("AAA0");
    Tester tester;
    putFile(Tester::rootPath + "\\v5_cntl8_nice32.bin", simulator::firmwareImage(46000));
    tester.settings.UseParallelR = records::wordTrue;
    simulator::SimulatedBoard &board = tester.addBoard();
    board.with([](simulator::Board &each) { each.channel(0).appliedVolts = 4; });
    tester.switchOn();
    putProcedure(Tester::procedureFile("Road.000"), "",
                 {timed(rest(), "0:0:0.5", "002"), timed(rest(), "0:0:0.5", "003"),
                  timed(rest(), "9:0:0", "004"), endStep()});
    records::TStartTestParams params = Tester::dialog();
    params.ParallelR = 10;
    tester.positions[0].Stat = Selected;
    tester.submit(params);
    ASSERT_TRUE(eventually([&] { return tester.status[0].Step == 2; }));

    board.with([](simulator::Board &each) { each.reset(); });
    ASSERT_TRUE(tester.reaches(0, Problem));

    test::TimeZone::change(test::TimeZone::summerFrom(QDateTime::currentDateTimeUtc().addSecs(2)));
    ASSERT_TRUE(eventually([] { return QDateTime::currentDateTime().isDaylightTime(); }));
    tester.engine->ResumePosDLL(0, 0);
    ASSERT_TRUE(tester.reaches(0, Active));
    EXPECT_LT(tester.status[0].step_time / 100, 60);
}

// Only the program knows the formula that ends the regime's first line, and which line is next.
TEST(Outages, ATestIsWatchedFromWhenItsDataFileIsBackWhichWasAwayAtTheProgramsStart)
{
    Tester tester;
    tester.addBoard(Bench::Transport::Udp, 20);
    tester.switchOn();
    Step end = endStep();
    end.Listing = "[REGIME GOTO 3]";
    putProcedure(Tester::procedureFile("Road.000"), "",
                 {timed(rest(), "9:0:0", "002").end("User Def", "", "TTIME>30", "002"), end});
    putProcedure(Tester::procedureFile("Second.000"), "",
                 {timed(discharge("1"), "0:0:20", "002"), endStep()});
    putProcedure(Tester::procedureFile("Third.000"), "", {timed(charge("1"), "0:0:20", "002"), endStep()});
    putFile(Tester::procedureFile("RegimeFiles\\Life.QRF"), "Road.000\r\nSecond.000\r\nThird.000\r\n");
    for (const char *name : {"Ends", "Ended"}) {
        records::TStartTestParams params = Tester::dialog();
        platform::setField(params.RegimeName, u"Life.QRF");
        platform::setField(params.TName, QString(name));
        tester.positions[0].Stat = Selected;
        tester.submit(params);
        ASSERT_TRUE(tester.reaches(0, Active));
        const QString active = Tester::sysPath + "\\Active\\" + name, away = Tester::rootPath + "\\Away";
        must(platform::moveFile(active + "_000.001", away));
        tester.restart();
        ASSERT_TRUE(eventually([&] { return tester.status[0].test_time > 6000; }));
        if (name == QString("Ended"))
            tester.engine->ChForceStepDLL(0);
        processEventsFor(std::chrono::seconds(2));
        EXPECT_EQ(std::pair(tester.positions[0].Stat, +tester.positions[0].RegimePos), std::pair(Active, 1))
            << name;

        must(platform::moveFile(away, active + "_000.001"));
        ASSERT_TRUE(eventually([&] {
            return tester.positions[0].Stat == Completed && tester.positions[0].RegimePos == 0;
        })) << tester.user.seen().join(u'\n').toStdString();
        EXPECT_EQ(history(Tester::pointsIn(active + "_002.001")), "C1") << name;
        tester.engine->ResetChan(0);
    }
    EXPECT_EQ(tester.countEvents(0, 102), 2);
}

// Only the program knows the number of the step that a formation board holds, and which one is next.
TEST(Outages, AFormationTestGoesOnFromItsStepWhenItsDataFileIsBack)
{
    Tester tester({.systemType = 1});
    tester.boards[0].minorTic = 1953; // half a second a tick
    tester.addBoard(Bench::Transport::Udp, 200).waitForTester();
    tester.switchOn();
    const auto until = [](Step step, const char *time, const char *next) {
        return step.end("StepTime", " = ", time, next).report("StepTime", "0:1:0");
    };
    for (int number = 0; const auto &[time, formula, endsMeanwhile] :
                         {std::tuple("0:3:0", "TTIME>999999", true), {"99:0:0", "TTIME>100", false}}) {
        tester.start({until(rest(), "0:1:0", "002"),
                      until(charge("1"), time, "003").end("User Def", "", formula, "003"),
                      until(discharge("2"), "0:1:0", "004"), endStep()},
                     {number});
        const records::VBchInfoType &status = tester.status[number];
        ASSERT_TRUE(eventually([&] { return status.Step == 1; })) << time;
        const QString file = Tester::sysPath + QString("\\Active\\B000\\Cell.000%1").arg(number + 1);
        const QString away = Tester::rootPath + "\\Away";
        tester.engine->MainTimerEnabled(0);
        must(platform::moveFile(file, away));
        tester.restart();
        const auto charges = [&] {
            return records::Mode(tester.simulatedBoards[0]->status(number).RF1 & records::modeCodeMask)
                   == records::Mode::Charge;
        };
        ASSERT_TRUE(eventually([&] { return status.test_time > 400 && charges() != endsMeanwhile; })) << time;
        processEventsFor(std::chrono::seconds(1));
        EXPECT_EQ(std::pair(tester.positions[number].Stat, +status.Step), std::pair(Active, 1)) << time;

        must(platform::moveFile(away, file));
        ASSERT_TRUE(tester.reaches(number, Completed)) << time;
        QStringList begun;
        for (double last = 0; const formats::TTimeData &point : Tester::pointsIn(file)) {
            if (begun.isEmpty() || point.StepTime < last)
                begun << QString("%1:%2").arg(point.StepNum).arg(point.Mode);
            last = point.StepTime;
        }
        EXPECT_EQ(begun.join(u' '), "1:4 2:1 3:2 4:31") << time;
        ++number;
    }
}

// What was beginning when the program ended, and why it had not begun.
enum class Beginning { Call, RegimeLine, Resume };

struct BeginsWithoutFile {
    int systemType;
    Beginning beginning;
    simulator::Faults faults;
};

class LateDataFile : public testing::TestWithParam<BeginsWithoutFile>
{
};

TEST_P(LateDataFile, IsAwaitedByItsTestAlone)
{
    constexpr int other = 3;
    const auto &[systemType, beginning, faults] = GetParam();
    const auto minute = [](Step step, const char *next) {
        return step.end("StepTime", " = ", "0:1:0", next).report("StepTime", "0:1:0");
    };
    Tester tester({.systemType = systemType});
    if (systemType == 1)
        tester.boards[0].minorTic = 1953;
    simulator::SimulatedBoard &board = tester.addBoard(Bench::Transport::Udp, 20);
    tester.switchOn();
    putProcedure(Tester::procedureFile("Inner.000"), "",
                 {minute(rest(), "002"), minute(discharge("3"), "003"), endStep()});
    putProcedure(Tester::procedureFile("Road.000"), "",
                 {minute(rest(), "002"),
                  beginning == Beginning::Call ? call("Inner", "003", "0:1:0") : endStep(), endStep()});
    putFile(Tester::procedureFile("RegimeFiles\\Life.QRF"), "Road.000\r\nInner.000\r\n");
    records::TStartTestParams params = Tester::dialog();
    if (beginning == Beginning::RegimeLine)
        platform::setField(params.RegimeName, u"Life.QRF");
    if (beginning == Beginning::Resume)
        platform::setField(params.PName, u"Inner.000");
    tester.positions[channel].Stat = Selected;
    tester.submit(params);
    ASSERT_TRUE(tester.reaches(channel, Active));
    if (beginning == Beginning::Resume) {
        tester.engine->ChStopDLL(channel, records::wordTrue, 0);
        ASSERT_TRUE(tester.reaches(channel, Suspended));
    }
    board.setFaults(faults);
    if (beginning == Beginning::Resume)
        tester.engine->ResumePosDLL(channel, 0);
    ASSERT_TRUE(eventually(
        [&] { return tester.positions[channel].Stat == Starting && tester.positions[channel].HdrPtr != 0; }));

    tester.engine->MainTimerEnabled(0);
    const QString file = formats::ActiveFolder{Tester::sysPath, tester.settings}.folderOf(channel) + u'\\'
                         + platform::trimmedText(tester.positions[channel].DataFileName);
    const QString away = Tester::rootPath + "\\Away";
    must(platform::moveFile(file, away));
    board.setFaults({});
    tester.restart();
    EXPECT_TRUE(eventually([&] { return !tester.user.seen().filter("data file").isEmpty(); }));
    tester.start({rest().end("StepTime", " = ", "99:0:0"), endStep()}, {other});
    EXPECT_TRUE(tester.reaches(other, Active));
    EXPECT_EQ(tester.positions[channel].Stat, Starting);
    EXPECT_NE(board.status(channel).RF1 & records::modeCodeMask, int(records::Mode::Rest));

    must(platform::moveFile(away, file));
    ASSERT_TRUE(tester.reaches(channel, Completed)) << tester.user.seen().join(u'\n').toStdString();
    EXPECT_EQ(history(Tester::pointsIn(file)), beginning == Beginning::Call ? "R0 R0 D3" : "R0 D3");
}

constexpr simulator::Faults notLoaded{.lostBlocks = 1'000'000}, notStarted{.lostStarts = 1'000'000};
INSTANTIATE_TEST_SUITE_P(, LateDataFile,
                         testing::Values(BeginsWithoutFile{0, Beginning::Call, notLoaded},
                                         BeginsWithoutFile{1, Beginning::Resume, notStarted},
                                         BeginsWithoutFile{3, Beginning::Call, notStarted},
                                         BeginsWithoutFile{5, Beginning::RegimeLine, notStarted},
                                         BeginsWithoutFile{7, Beginning::RegimeLine, notLoaded}));

TEST(Outages, AHighPowerTestWhoseDataFileIsBackTakesItsTurn)
{
    constexpr int other = 3;
    constexpr quint8 lastOwnPhase = '0'; // then its capacitors are being charged
    const std::vector steps{rest().end("StepTime", " = ", "99:0:0"), endStep()};
    Tester tester({.systemType = 5});
    tester.boards[0].brdType = 0;
    simulator::SimulatedBoard &board = tester.addBoard(Bench::Transport::Udp, 0.5); // 2 s to connect
    tester.switchOn();
    tester.start(steps, {channel});
    ASSERT_TRUE(tester.reaches(channel, Active));
    tester.engine->ChStopDLL(channel, records::wordTrue, 0);
    ASSERT_TRUE(tester.reaches(channel, Suspended));
    board.setFaults({.lostStarts = 1000});
    tester.engine->ResumePosDLL(channel, 0);
    ASSERT_TRUE(tester.reaches(channel, Starting));
    const QString away = Tester::rootPath + "\\Away";
    tester.engine->MainTimerEnabled(0);
    must(platform::moveFile(Tester::dataFile(channel), away));
    board.setFaults({});
    tester.restart();
    tester.start(steps, {other});
    must(platform::moveFile(away, Tester::dataFile(channel)));
    const auto connects = [&](int each) { return tester.engine->T5STFLAG(each) > lastOwnPhase; };
    EXPECT_TRUE(eventually([&] {
        EXPECT_FALSE(connects(channel) && connects(other));
        return tester.stateOf(channel) == Active && tester.stateOf(other) == Active;
    }));
}

// They were resumed while their board waited for its firmware.
TEST(Outages, HighPowerTestsConnectOneAfterTheOtherBehindAReset)
{
    constexpr int other = 3;
    constexpr quint8 lastOwnPhase = '0';
    Tester tester({.systemType = 5});
    tester.boards[0].brdType = 0;
    putFile(Tester::rootPath + "\\V5_R950m.bin", simulator::firmwareImage(46000));
    simulator::SimulatedBoard &board = tester.addBoard(Bench::Transport::Udp, 0.5); // 2 s to connect
    tester.switchOn();
    for (const int each : {channel, other}) {
        tester.start({rest().end("StepTime", " = ", "99:0:0"), endStep()}, {each});
        ASSERT_TRUE(tester.reaches(each, Active));
        tester.engine->ChStopDLL(each, records::wordTrue, 0);
        ASSERT_TRUE(tester.reaches(each, Suspended));
    }
    tester.settings.DownloadDelay = std::numeric_limits<qint16>::max();
    board.with([](simulator::Board &each) { each.reset(); });
    ASSERT_TRUE(tester.reaches(other, NoController));
    for (const int each : {channel, other})
        tester.engine->ResumePosDLL(each, 0);
    tester.settings.DownloadDelay = 0;
    const auto connects = [&](int each) { return tester.engine->T5STFLAG(each) > lastOwnPhase; };
    EXPECT_TRUE(eventually([&] {
        EXPECT_FALSE(connects(channel) && connects(other));
        return tester.stateOf(channel) == Active && tester.stateOf(other) == Active;
    })) << int(tester.stateOf(channel))
        << ' ' << int(tester.stateOf(other));
}

// The program ended when the test's files were gone, and the channel's state not yet stored.
TEST(Outages, AStartThatWasBeingGivenUpLeavesItsChannelFree)
{
    Tester tester;
    tester.addBoard();
    tester.switchOn();
    tester.positions[channel].Stat = Starting;
    tester.positions[channel].PendingFlags = records::mustLoadFlag;
    tester.engine->StorePosXX(-1);
    tester.restart();
    EXPECT_TRUE(tester.reaches(channel, Available));
}

TEST(Outages, AStopReachesItsBoardAlsoWhenTheProgramRanAnewMeanwhile)
{
    Tester tester;
    simulator::SimulatedBoard &board = tester.addBoard();
    tester.switchOn();
    tester.start({charge("1").end("StepTime", " = ", "1:0:0"), endStep()}, {channel});
    ASSERT_TRUE(tester.reaches(channel, Active));
    board.setFaults({.silent = true});
    ASSERT_TRUE(tester.reaches(channel, NoController));
    tester.engine->ChStopDLL(channel, records::wordTrue, 0);
    tester.restart();
    board.setFaults({});
    ASSERT_TRUE(tester.reaches(channel, Suspended));
    EXPECT_EQ(board.with([](simulator::Board &each) { return each.channel(channel).amperes(); }), 0);
}

// By its last status it runs, and the board has data points in store.
TEST(Outages, AResumeDuringWhichItsBoardComesBackSetsNoTestBack)
{
    Tester tester({.systemType = 7}); // where the reason of such a status allows a resume
    simulator::SimulatedBoard &board = tester.addBoard(Bench::Transport::Udp, 200);
    tester.switchOn();
    tester.start({charge("0.01").end("StepTime", " = ", "99:0:0").report("StepTime", "0:0:10"), endStep()},
                 {channel});
    ASSERT_TRUE(tester.reaches(channel, Active));
    board.setFaults({.silent = true});
    ASSERT_TRUE(tester.reaches(channel, NoController));
    board.setFaults({.lostRequests = 3});
    tester.engine->ResumePosDLL(channel, 0);
    ASSERT_TRUE(tester.reaches(channel, Active));
    tester.engine->ChForceStepDLL(channel);
    ASSERT_TRUE(tester.reaches(channel, Completed));
    expectOneTest(tester.pointsOf(channel));
}

// While its board rests before the report, a poll lets the front end's timers run.
TEST(Outages, AChannelThatIsReleasedDuringItsReportIsNotSetBack)
{
    constexpr int other = 7;
    static Tester *running;
    Tester tester;
    running = &tester;
    tester.settings.Environmental_Chamber = records::AnalogChambers;
    tester.addBoard();
    tester.switchOn();
    tester.start({rest().end("StepTime", " = ", "99:0:0"), endStep()}, {other});
    tester.start({Step("EnvChmbr").end("DegreesC", " = ", "25", "002").report("StepTime", "0:1:0"),
                  timed(charge("1"), "0:0:5", "003"), endStep()},
                 {channel});
    ASSERT_TRUE(tester.reaches(channel, Waiting));
    tester.positions[channel].EVchamber = 1;
    tester.chambers[1].ChamberState = 1; // on its way to the set point
    tester.engine->ChStopDLL(other, records::wordTrue, 0);
    ASSERT_TRUE(tester.reaches(other, Suspended));
    tester.engine->ResumePosDLL(other, 0);
    tester.engine->SetInsertQuickViewDataCallBack([](qint32) {
        running->engine->SetInsertQuickViewDataCallBack([](qint32) {});
        running->chambers[1].ChamberState = 2; // at the set point
        running->engine->ProcessEVChamber();
        running->engine->UpdateTimer();
    });
    tester.engine->ProcessEVChamber();
    ASSERT_TRUE(tester.reaches(channel, Completed));
    EXPECT_EQ(history(tester.pointsOf(channel)), "C1");
}

bool waitsForItsChamber(Tester &tester)
{
    tester.start(
        {Step("EnvChmbr").end("DegreesC", " = ", "25", "002"), timed(charge("1"), "0:0:5", "003"), endStep()},
        {channel});
    return tester.reaches(channel, Waiting);
}

TEST(Outages, AChamberStepMakesItsAssignmentsAtTheEndInTheNextRunToo)
{
    Tester tester;
    tester.addBoard();
    tester.switchOn();
    tester.start(
        {Step("EnvChmbr").end("DegreesC", " = ", "25", "002").report(" SetVar ", "atEnd: VAR1=VAR1+1"),
         charge("0.1").end("StepTime", " = ", "9:0:0"), endStep()},
        {channel});
    ASSERT_TRUE(tester.reaches(channel, Waiting));
    tester.restart();
    int looks = 0;
    tester.onPolled = [&] { ++looks; };
    ASSERT_TRUE(eventually([&] { return looks > 100 && tester.positions[channel].Stat == Waiting; }));
    tester.engine->ChForceStepDLL(channel);
    EXPECT_TRUE(eventually([&] { return tester.positionExts[channel].VarF[0] == 1; }));
    tester.onPolled = nullptr;
}

// Somebody is to look at it first.
TEST(Outages, AWaitThatStandsBehindAResetStandsInTheNextRunToo)
{
    Tester tester;
    putFile(Tester::rootPath + "\\v5_cntl8_nice32.bin", simulator::firmwareImage(46000));
    simulator::SimulatedBoard &board = tester.addBoard();
    tester.switchOn();
    ASSERT_TRUE(waitsForItsChamber(tester));
    board.with([](simulator::Board &each) { each.reset(); });
    ASSERT_TRUE(tester.reaches(channel, Problem));
    tester.restart();
    tester.engine->UpdateStat(); // before the board has answered
    processEventsFor(std::chrono::seconds(1));
    EXPECT_EQ(tester.stateOf(channel), Problem);
    EXPECT_EQ(board.status(channel).RF1 & records::modeCodeMask, simulator::Problem);
}

// Its board has moved on while nobody heard it, and first answers to something else than a poll.
TEST(Outages, AChannelThatHasLeftItsChamberStepIsNotSetBack)
{
    constexpr int other = 7;
    Tester tester;
    simulator::SimulatedBoard &board = tester.addBoard();
    tester.switchOn();
    ASSERT_TRUE(waitsForItsChamber(tester));
    board.setFaults({.lostReplies = std::numeric_limits<int>::max()});
    tester.engine->ChForceStepFromToDLL(channel, 1, 2, 199, 0);
    ASSERT_TRUE(tester.reaches(channel, NoController));
    board.setFaults({});
    tester.engine->ChStopDLL(other, 0, 0);
    tester.engine->UpdateStat();
    ASSERT_TRUE(tester.reaches(channel, Completed));
    EXPECT_EQ(history(tester.pointsOf(channel)), "C1");
}

// Its board was reset while the chamber came to its set point.
TEST(Outages, AChannelThatIsReleasedRightAfterItsRestartIsNotSetBack)
{
    Tester tester;
    simulator::SimulatedBoard &board = tester.addBoard();
    tester.switchOn();
    ASSERT_TRUE(waitsForItsChamber(tester));
    const auto usualWork = std::exchange(tester.onMainTimer, nullptr);
    tester.positions[channel].Stat = Starting;
    tester.engine->ChForceStepFromToDLL(channel, 1, 2, 199, records::wordTrue);
    tester.engine->UpdateStat();
    EXPECT_EQ(board.status(channel).Step, 1);
    tester.onMainTimer = usualWork;
    ASSERT_TRUE(tester.reaches(channel, Completed));
    EXPECT_EQ(history(tester.pointsOf(channel)), "C1");
}

// Its board loses power just then, and the program is started anew before that is back.
TEST(Outages, AChannelFollowsTheOthersOutOfItsChamberStep)
{
    constexpr int late = 8;
    Tester tester({.channels = 16});
    tester.settings.Environmental_Chamber = records::AnalogChambers;
    tester.settings.AutoRestartAfterBrdReset = records::wordTrue;
    putFile(Tester::rootPath + "\\v5_cntl8_nice32.bin", simulator::firmwareImage(46000));
    tester.addBoard();
    simulator::SimulatedBoard &board = tester.addBoard();
    tester.switchOn();
    putProcedure(Tester::procedureFile("Road.000"), "",
                 {charge("1").end("StepTime", " = ", "0:0:1", "002"),
                  Step("EnvChmbr").end("DegreesC", " = ", "25", "003"),
                  charge("1").end("StepTime", " = ", "9:0:0"), endStep()});
    records::TStartTestParams params = Tester::dialog();
    params.ChamberNum = 1;
    for (const int each : {0, late})
        tester.positions[each].Stat = Selected;
    tester.submit(params);
    ASSERT_TRUE(tester.reaches(0, Waiting) && tester.reaches(late, Waiting));
    tester.chambers[1].ChamberState = 2; // at the set point
    tester.engine->ProcessEVChamber();

    board.setFaults({.silent = true});
    tester.engine->UpdateTimer();
    ASSERT_TRUE(tester.reaches(0, Active) && tester.reaches(late, NoController));
    tester.engine->ManageDataFiles(); // as each second
    tester.restart();
    board.with([](simulator::Board &each) { each.reset(); });
    board.setFaults({});
    tester.engine->CheckBinVersions();
    EXPECT_TRUE(eventually([&] {
        tester.engine->ProcessEVChamber();
        return tester.positions[late].Stat == Active && tester.status[late].Step == 2;
    }));
}

struct Standstill {
    int systemType;
    records::ChannelState state;
};

class ReleasedTooLate : public testing::TestWithParam<Standstill>
{
};

// It was stopped, or its board was reset, between its chamber's coming to the set point and its release.
TEST_P(ReleasedTooLate, AChannelStandsUntilItsResume)
{
    const auto [systemType, state] = GetParam();
    Tester tester({.systemType = systemType});
    tester.settings.Environmental_Chamber = records::AnalogChambers;
    putFile(Tester::rootPath + (systemType == 0 ? "\\v5_cntl8_nice32.bin" : "\\v5_cn256.bin"),
            simulator::firmwareImage(46000));
    if (systemType == 1)
        tester.boards[0].minorTic = 1953; // half a second a tick
    simulator::SimulatedBoard &board = tester.addBoard(Bench::Transport::Udp, 200);
    tester.switchOn();
    tester.start({Step("EnvChmbr").end("DegreesC", " = ", "25", "002"),
                  charge("1").end("StepTime", " = ", "0:1:0", "003"), endStep()},
                 {channel});
    ASSERT_TRUE(tester.reaches(channel, Waiting));
    tester.positions[channel].EVchamber = 1;
    tester.chambers[1].ChamberState = 2; // at the set point
    tester.engine->ProcessEVChamber();
    if (state == Suspended)
        tester.engine->ChStopDLL(channel, records::wordTrue, 0);
    else
        board.with([](simulator::Board &each) { each.reset(); });
    ASSERT_TRUE(tester.reaches(channel, state));
    tester.engine->UpdateTimer();
    processEventsFor(std::chrono::milliseconds(500)); // a jump waits for the next status
    EXPECT_EQ(tester.positions[channel].Stat, state);

    tester.engine->ResumePosDLL(channel, 0);
    EXPECT_TRUE(eventually([&] {
        tester.chambers[1].ChamberState = 2;
        tester.engine->ProcessEVChamber();
        tester.engine->UpdateTimer();
        return tester.positions[channel].Stat == Completed;
    }));
}

INSTANTIATE_TEST_SUITE_P(, ReleasedTooLate,
                         testing::Values(Standstill{0, Suspended}, Standstill{0, Problem},
                                         Standstill{1, Suspended}, Standstill{1, Problem}));

// Their processor boards give them their images, each in its own time.
TEST(Outages, BoardsOfSystemType7GetTheirTestsBackWhenTheyHaveTheirImages)
{
    constexpr quint8 resetCommand = 248;
    constexpr int late = 0, early = 8;
    Tester tester({.systemType = 7, .channels = 16});
    tester.addBoard(), tester.addBoard();
    tester.switchOn();
    tester.start({charge("1").end("StepTime", " = ", "9:0:0"), endStep()}, {late, early});
    ASSERT_TRUE(tester.reaches(late, Active) && tester.reaches(early, Active));
    simulator::SimulatedBoard &lateBoard = *tester.simulatedBoards[0];
    lateBoard.with([](simulator::Board &each) { each.loader.fromProcessorBoard = std::chrono::hours(1); });
    for (const auto &board : tester.simulatedBoards)
        board->with([](simulator::Board &each) { each.reset(); });
    ASSERT_TRUE(tester.reaches(early, Problem)) << "it waits for the operator";
    EXPECT_EQ(tester.positions[late].Stat, NoController);
    lateBoard.with([](simulator::Board &each) { each.loader.fromProcessorBoard = {}; });
    EXPECT_TRUE(tester.reaches(late, Problem));
    for (const auto &board : tester.simulatedBoards)
        EXPECT_EQ(board->with([](simulator::Board &each) { return each.heard(resetCommand); }), 0);
}

// Another one has its turn first, and their processor boards give them their images.
TEST(Outages, ABoardOfSystemType7ThatWaitsForItsSetUpGetsItsTestsBackFromTheNextRun)
{
    Tester tester({.systemType = 7});
    simulator::SimulatedBoard &board = tester.addBoard();
    tester.switchOn();
    tester.start({charge("1").end("StepTime", " = ", "9:0:0"), endStep()}, {channel});
    ASSERT_TRUE(tester.reaches(channel, Active));
    tester.settings.DownloadDelay = std::numeric_limits<qint16>::max();
    board.with([](simulator::Board &each) { each.reset(); });
    ASSERT_TRUE(eventually([&] {
        return tester.stateOf(channel) == NoController
               && !board.with([](simulator::Board &each) { return each.loader.isActive(); });
    }));
    tester.settings.DownloadDelay = 0;
    tester.restart();
    tester.engine->CheckBinVersions();
    EXPECT_TRUE(tester.reaches(channel, Problem)) << int(tester.stateOf(channel));
}

// Its processor board gives it its image, and the configuration comes before the calibrations.
TEST(Outages, ABoardOfSystemType7WithRangesComesBackFromItsReset)
{
    Tester tester({.systemType = 7});
    tester.boards[0].brdType = 1;
    simulator::SimulatedBoard &board = tester.addBoard();
    tester.switchOn();
    board.waitForTester();
    board.with([](simulator::Board &each) { each.reset(); });
    EXPECT_TRUE(eventually(
        [&] { return !board.with([](simulator::Board &each) { return each.loader.isActive(); }); }));
}

// Its processor board gives it its image before the next poll.
TEST(Outages, ABoardOfSystemType7GetsItsTestsBackWhenOnlyACommandHasHeardOfItsReset)
{
    constexpr int other = 3;
    Tester tester({.systemType = 7});
    simulator::SimulatedBoard &board = tester.addBoard();
    tester.switchOn();
    tester.start({charge("1").end("StepTime", " = ", "9:0:0"), endStep()}, {channel});
    ASSERT_TRUE(tester.reaches(channel, Active));
    board.with([](simulator::Board &each) {
        each.loader.fromProcessorBoard = {};
        each.reset();
    });
    tester.engine->ChStopDLL(other, 0, 0);
    ASSERT_TRUE(eventually([&] { return tester.stateOf(channel) != Active; }));
    EXPECT_TRUE(tester.reaches(channel, Problem)) << int(tester.stateOf(channel));
}

// Once more, in the calibration of its second channel.
TEST(Outages, ABoardOfSystemType7ThatIsResetInItsSetUpGetsAllTestsBack)
{
    constexpr quint8 secondCalibration = 112 + 1;
    Tester tester({.systemType = 7});
    simulator::SimulatedBoard &board = tester.addBoard();
    tester.switchOn();
    tester.start({charge("1").end("StepTime", " = ", "9:0:0"), endStep()}, {0, 1});
    ASSERT_TRUE(tester.reaches(0, Active) && tester.reaches(1, Active));
    board.with([](simulator::Board &each) {
        each.reset();
        each.watch = [&each, next = each.heard(secondCalibration) + 1]() mutable {
            if (each.heard(secondCalibration) != next)
                return;
            next = 0;
            each.loader.fromProcessorBoard = {};
            each.reset();
        };
    });
    EXPECT_TRUE(tester.reaches(0, Problem) && tester.reaches(1, Problem))
        << int(tester.stateOf(0)) << ' ' << int(tester.stateOf(1));
}

} // namespace
