#include "formats/waveform/zeropoint.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "records/channel.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/positionflags.h"
#include "simulator/common/loader.h"
#include "testing/bench/tester.h"
#include "testing/bench/waveform.h"

using namespace test;
using enum records::ChannelState;
using formats::TTimeData;

namespace {

constexpr int channel = 0;

// Of a staircase, in the order in which they ran to their end or, with StepBegun, began: "1-60 66-200".
QString levelsIn(const std::vector<TTimeData> &points, int code = ByStepTime)
{
    std::vector<std::pair<int, int>> runs;
    for (const TTimeData &point : points) {
        const int level = int(std::lround(point.Current * 100));
        const bool isWaitBeforeFirst = level == 0 && code == StepBegun;
        if (point.StepNum != 2 || point.EndCode != code || point.Mode != 1 || isWaitBeforeFirst)
            continue;
        if (!runs.empty() && level == runs.back().second + 1)
            runs.back().second = level;
        else
            runs.emplace_back(level, level);
    }
    QStringList texts;
    for (const auto &[first, last] : runs)
        texts << QString::number(first) + (first == last ? "" : "-" + QString::number(last));
    return texts.join(u' ');
}

// In a waveform's points the half-cycle capacity is the sum of all charge.
void expectToGoOn(const std::vector<TTimeData> &points)
{
    expectNoGaps(points);
    double testTime = 0, stepTime = 0, charged = 0;
    for (const TTimeData &point : points) {
        EXPECT_GE(point.TestTime, std::exchange(testTime, point.TestTime)) << point.RecNum;
        if (point.StepNum == 2) {
            EXPECT_GE(point.StepTime, std::exchange(stepTime, point.StepTime)) << point.RecNum;
            EXPECT_GE(point.HCCapacity, std::exchange(charged, point.HCCapacity)) << point.RecNum;
        }
    }
}

class WaveformRoad : public testing::Test, protected Tester
{
protected:
    explicit WaveformRoad(int systemType = 0, int channels = 8)
        : Tester({.systemType = systemType, .channels = channels})
    {}

    void TearDown() override
    {
        EXPECT_EQ(countEvents(0, 102) + countEvents(1, 472) + countEvents(1, 184), 0);
    }

    // A rest, the waveform, a discharge of 1 s.
    void play(const QByteArray &waveform, double speed = 10, const char *restTime = "0:0:1")
    {
        path = putWaveform("Drive", waveform);
        addBoard(Transport::Udp, speed).with([](simulator::Board &each) { each.readSteadily(); });
        while (simulatedBoards.size() < boards.size())
            addBoard();
        switchOn();
        start({rest().end("StepTime", " = ", restTime, "002"), step,
               discharge("3").end("StepTime", " = ", "0:0:1", "004"), endStep()},
              {channel});
    }

    bool playsBeyond(double amperes)
    {
        return eventually([&] {
            return (status[channel].RF1 & records::modeCodeMask) == 1
                   && status[channel].current > amperes * 13107;
        });
    }

    void playUntilForced(const std::function<void()> &force)
    {
        play(staircase(20) + levels("C|I|0.4|||9999||||T|1|4"));
        ASSERT_TRUE(playsBeyond(0.3));
        force();
    }

    void playUntilForcedToEnd()
    {
        playUntilForced([&] { engine->ChForceStepFromToDLL(channel, status[channel].Step + 1, 4, 199, 0); });
    }

    // Neither by the waveform nor by the step behind it.
    void expectNoCurrentBehindStop()
    {
        ASSERT_TRUE(reaches(channel, Completed));
        const std::vector<TTimeData> points = pointsOf(channel);
        const auto stopped = std::ranges::find(points, Stopped, &TTimeData::EndCode);
        ASSERT_NE(stopped, points.end());
        EXPECT_TRUE(std::all_of(stopped + 1, points.end(), [](auto &point) { return point.Current == 0; }));
    }

    void stopBehindLastLevel()
    {
        ASSERT_TRUE(eventually([&] { return status[channel].Step == 127; }));
        stop();
    }

    // As the program leaves a channel that has missed its way out of the waveform.
    void noteProcedureOnBoard()
    {
        positions[channel].Flags &= records::u8(~records::waveformRunsFlag);
        platform::setField(positions[channel].ProcName, u"Road");
        engine->StorePosXX(-1);
    }

    void changeProcedure()
    {
        records::TStartTestParams params = dialog();
        params.StartOption = records::StartKind::SuspendModifyResume;
        params.subChNr = channel;
        submit(params);
    }

    // The test has gone on behind the waveform and come to its end.
    std::vector<TTimeData> pointsAtEnd()
    {
        EXPECT_TRUE(eventually([&] { return positions[channel].Stat == Completed; }));
        EXPECT_EQ(platform::trimmedText(positions[channel].ProcName), "Road");
        EXPECT_FALSE(positions[channel].Flags & records::waveformRunsFlag);
        const std::vector<TTimeData> points = pointsOf(channel);
        expectToGoOn(points);
        const auto last = std::ranges::find_if(
            points, [](const TTimeData &point) { return point.StepNum == 3 && point.EndCode == ByStepTime; });
        EXPECT_TRUE(last != points.end() && std::abs(std::abs(last->Capacity) - 3.0 / 3600) < 1e-6);
        return points;
    }

    // Also those that a stop cut short.
    QString begunLevelsAtEnd() { return levelsIn(pointsAtEnd(), StepBegun); }

    // A board tells of one channel a poll, after the data points that it has kept.
    void hearOfEveryChannel()
    {
        const auto polls = [&] {
            return simulatedBoards.front()->with([](simulator::Board &board) { return board.heard(0xFF); });
        };
        const int before = polls();
        ASSERT_TRUE(eventually([&] { return polls() > before + 30; }));
    }

    void stop()
    {
        engine->ChStopDLL(channel, records::wordTrue, 0);
        ASSERT_TRUE(reaches(channel, Suspended));
    }

    Step step{"ZodeZaro", "", "Drive"};
    QString path;
    const QString copy = sysPath + "\\Active\\TestPro\\Drive.QWF001"; // what the channel plays
};

TEST_F(WaveformRoad, PlaysEveryLevelOfAFileLongerThanTheRing)
{
    play(staircase(200));
    ASSERT_TRUE(playsBeyond(0.1));
    EXPECT_EQ(std::tuple(+status[channel].Step, platform::trimmedText(positions[channel].ProcName)),
              std::tuple(1, "Drive"));
    const auto points = pointsAtEnd();
    EXPECT_EQ(levelsIn(points), "1-200");
    const auto last = std::ranges::find_if(points, [](const TTimeData &point) {
        return point.EndCode == ByStepTime && std::lround(point.Current * 100) == 200;
    });
    ASSERT_NE(last, points.end());
    EXPECT_NEAR(last->Capacity, 201 * 0.1 / 3600, 1e-6);
    EXPECT_EQ(countEvents(1, 156) + countEvents(1, 151), 0);
}

// At a tick of 10 ms, 248 days are 2^31 ticks.
TEST_F(WaveformRoad, EndsAlsoWhenItHasPlayedForAYear)
{
    play(staircase(30));
    ASSERT_TRUE(playsBeyond(0.1));
    simulatedBoards.front()->with([](simulator::Board &board) {
        constexpr int statusPointAddress = 8;
        constexpr qint64 year = 365 * 86400 * 100LL;
        records::chInfoType later = board.channel(channel).status();
        later.test_time += year;
        later.step_time += year;
        board.channel(channel).write(statusPointAddress, platform::bytesOf(later));
    });
    EXPECT_EQ(levelsIn(pointsAtEnd()), "1-30");
}

TEST_F(WaveformRoad, PlaysOnABoardOfTheFirstGeneration)
{
    boards[0].activeChan = 0;
    boards[0].minorTic = 10000;
    play(staircase(200), 2);
    ASSERT_TRUE(playsBeyond(0.65));
    restart();
    ASSERT_TRUE(reaches(channel, Suspended)); // or it would play the same levels for ever
    engine->ResumePosDLL(channel, 0);
    EXPECT_EQ(begunLevelsAtEnd(), "1-200");
}

// A board of the first generation then begins with old levels again.
TEST_F(WaveformRoad, GoesOnWithTheNextBlockWhenItsBoardHasRunOutOfLevels)
{
    boards[0].activeChan = 0;
    boards[0].minorTic = 10000;
    play(staircase(200), 2);
    ASSERT_TRUE(playsBeyond(0.3));
    simulator::SimulatedBoard &board = *simulatedBoards.front();
    const std::jthread cable([&board] {
        board.setFaults({.silent = true});
        for (const bool inFirstHalf : {true, false}) {
            while ((board.status(channel).Step < 60) == inFirstHalf)
                std::this_thread::yield();
        }
        board.setFaults({});
    });
    ASSERT_TRUE(reaches(channel, Suspended));
    restart();
    hearOfEveryChannel();
    engine->ResumePosDLL(channel, 0);
    constexpr char withOldOnesBetween[] = "1-120( [0-9]+(-[0-9]+)?)* 121-200";
    EXPECT_THAT(begunLevelsAtEnd().toStdString(), testing::MatchesRegex(withOldOnesBetween));
}

TEST_F(WaveformRoad, PlaysNothingInPlaceOfLevelsThatItsBoardDidNotTake)
{
    play(staircase(200));
    ASSERT_TRUE(playsBeyond(0.1));
    simulatedBoards.front()->setFaults({.lostBlocks = 1000});
    ASSERT_TRUE(reaches(channel, Suspended));
    simulatedBoards.front()->setFaults({});
    engine->ResumePosDLL(channel, 0);
    EXPECT_EQ(begunLevelsAtEnd(), "1-200");
}

TEST_F(WaveformRoad, WaitsAtTheMarkersWhenTheHalvesAreNotJoined)
{
    putFile(sysPath + "\\Debug.ini", "[WaveFormDebugging]\r\nBlockJumpMethod=0\r\n");
    play(staircase(181), 100);
    EXPECT_EQ(levelsIn(pointsAtEnd()), "1-181");
}

// The step time also counts the waits before the first level and at the markers.
TEST_F(WaveformRoad, GoesOnWithTheNextLevelAfterEachStop)
{
    putFile(sysPath + "\\Debug.ini", "[WaveFormDebugging]\r\nBlockJumpMethod=0\r\n");
    play(staircase(400));
    std::this_thread::sleep_for(std::chrono::seconds(1));
    for (const auto &[amperes, isStopped, programEnds] :
         {std::tuple(0.65, true, false), {1.9, true, true}, {2.6, false, true}}) {
        ASSERT_TRUE(playsBeyond(amperes));
        if (isStopped)
            stop();
        if (programEnds)
            restart();
        hearOfEveryChannel();
        ASSERT_TRUE(reaches(channel, Suspended));
        engine->ResumePosDLL(channel, 0);
    }
    EXPECT_EQ(begunLevelsAtEnd(), "1-400");
}

// Of a minute each, which give 0.05 Ah.
TEST_F(WaveformRoad, GoesOnWithinALongLevelAfterEachStop)
{
    play(levels("C|I|1|||60||||T|100|4") + levels("C|I|2|||60||||T|100|4"), 20);
    ASSERT_TRUE(playsBeyond(0.9));
    for (const bool programEnds : {false, true, false}) {
        const qint64 begin = status[channel].test_time;
        ASSERT_TRUE(eventually([&] { return status[channel].test_time > begin + 1500; }));
        stop();
        if (programEnds)
            restart();
        hearOfEveryChannel();
        engine->ResumePosDLL(channel, 0);
        ASSERT_TRUE(reaches(channel, Active));
    }
    double ampHours = 0;
    for (const TTimeData &point : pointsAtEnd())
        ampHours = std::max(ampHours, point.StepNum == 2 ? double(point.HCCapacity) : 0);
    EXPECT_NEAR(ampHours, 0.05, 0.0005);
}

// When the board has lost its place too, the step time tells it, but for the waits at the markers.
TEST_F(WaveformRoad, GoesOnNearbyAfterAPowerCut)
{
    putFile(rootPath + "\\v5_cntl8_nice32.bin", simulator::firmwareImage(46000));
    play(staircase(200));
    std::this_thread::sleep_for(std::chrono::seconds(1));
    ASSERT_TRUE(playsBeyond(0.65));
    stop();
    simulatedBoards.front()->with([](simulator::Board &board) { board.reset(); });
    restart();
    ASSERT_TRUE(eventually([&] { return simulatedBoards.front()->status(channel).RF1 == 30; }));
    engine->ResumePosDLL(channel, 0);

    const auto points = pointsAtEnd();
    double waited = 0;
    for (auto next = points.begin() + 1; next != points.end() && next->EndCode != Stopped; ++next) {
        if (next->StepNum == 2 && std::prev(next)->EndCode == ByStepTime)
            waited += next->TestTime - std::prev(next)->TestTime;
    }
    const auto skipped = 200 - std::ranges::count_if(points, [](const TTimeData &point) {
                             return point.StepNum == 2 && point.EndCode == ByStepTime;
                         });
    EXPECT_LE(std::abs(double(skipped)), waited / 0.1 + 2) << levelsIn(points).toStdString();
}

TEST_F(WaveformRoad, BeginsAnewInEachPassOfALoop)
{
    putWaveform("Drive", staircase(5));
    addBoard(Transport::Udp, 10);
    switchOn();
    start({Step("  Do 1  "), step.report(" SetVar ", "atEnd: VAR1=VAR1+1"),
           Step(" Loop 1 ").end("Loop Cnt", " = ", "4", "004"), endStep()},
          {channel});
    ASSERT_TRUE(eventually([&] { return positions[channel].Stat == Completed; }));
    EXPECT_EQ(levelsIn(pointsOf(channel)), "1-5 1-5 1-5 1-5");
    EXPECT_EQ(positionExts[channel].VarF[0], 4);
}

TEST_F(WaveformRoad, LeadsOnAfterAStopBehindItsLastLevel)
{
    play(staircase(10));
    stopBehindLastLevel();
    engine->ResumePosDLL(channel, 0);
    pointsAtEnd();
}

TEST_F(WaveformRoad, BeginsAnewInAChangedProcedure)
{
    play(staircase(200));
    ASSERT_TRUE(playsBeyond(0.04));
    stop();
    changeProcedure();
    ASSERT_TRUE(reaches(channel, Completed));
    const std::vector<TTimeData> points = pointsOf(channel);
    expectNoGaps(points);
    EXPECT_TRUE(levelsIn(points).endsWith(" 1-200")) << levelsIn(points).toStdString();
}

// Which has no waveform any more. Meanwhile its board is reset.
TEST_F(WaveformRoad, LeadsOnInAChangedProcedureBehindItsLastLevel)
{
    putFile(rootPath + "\\v5_cntl8_nice32.bin", simulator::firmwareImage(46000));
    play(staircase(10));
    ASSERT_TRUE(eventually([&] {
        return status[channel].Step == 127 && positions[channel].Flags & records::waveformHasPlayedFlag;
    }));
    stop();
    engine->HoldStarts(1);
    putProcedure(procedureFile("Road.000"), "",
                 {rest().end("StepTime", " = ", "0:0:1", "002"),
                  charge("1").end("StepTime", " = ", "0:0:1", "003"),
                  discharge("3").end("StepTime", " = ", "0:0:1", "004"), endStep()});
    records::TStartTestParams change = dialog();
    change.StartOption = records::StartKind::SuspendModifyResume;
    change.subChNr = channel;
    engine->StartTestDLL(&change);
    const int loads = countEvents(1, 1);
    simulatedBoards.front()->with([](simulator::Board &board) { board.reset(); });
    ASSERT_TRUE(eventually([&] { return countEvents(1, 1) == loads + 1 && downloadBoard == -1; }));
    engine->HoldStarts(0);
    pointsAtEnd();
}

// The program had already taken back the procedure when its board was reset.
TEST_F(WaveformRoad, LeadsOnWhenItsBoardIsResetBehindItsLastLevel)
{
    putFile(rootPath + "\\v5_cntl8_nice32.bin", simulator::firmwareImage(46000));
    play(staircase(10));
    stopBehindLastLevel();
    noteProcedureOnBoard();
    simulatedBoards.front()->with([](simulator::Board &board) { board.reset(); });
    restart();
    ASSERT_TRUE(eventually([&] { return simulatedBoards.front()->status(channel).RF1 == 30; }));
    engine->ResumePosDLL(channel, 0);
    pointsAtEnd();
}

TEST_F(WaveformRoad, BeginsWhenItsBoardIsBackInReach)
{
    play(staircase(20));
    simulator::SimulatedBoard &board = *simulatedBoards.front();
    board.once(
        [](simulator::Board &each) { // between the starting point and the start
            const auto &status = each.channel(channel).status();
            return status.Step == 127 && status.amp_ticks >= 1LL << 61;
        },
        [](simulator::Board &each) { each.faults.silent = true; });
    const std::jthread cable([&board](const std::stop_token &testIsOver) {
        const auto isCut = [](const simulator::Board &each) { return each.faults.silent; };
        while (!board.with(isCut) && !testIsOver.stop_requested())
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        std::this_thread::sleep_for(std::chrono::milliseconds(1500));
        board.setFaults({});
    });
    EXPECT_EQ(begunLevelsAtEnd(), "1-20");
}

// A board that falls silent while it gets its procedure back.
class CutWaveformEnd : public WaveformRoad
{
protected:
    void TearDown() override { EXPECT_GT(countEvents(1, 184), 0); }
};

TEST_F(CutWaveformEnd, PlaysNoLevelTwice)
{
    play(staircase(20));
    simulator::SimulatedBoard &board = *simulatedBoards.front();
    const auto getsProcedureBack = [hasPlayed = false, before = 0](simulator::Board &each) mutable {
        const int step = each.channel(channel).status().Step;
        hasPlayed |= step > 10 && step < 127;
        const int writes = each.heard(channel); // into the channel's memory
        if (!hasPlayed || step != 127)
            before = writes;
        return writes > before;
    };
    board.once(getsProcedureBack, [](simulator::Board &each) { each.faults.silent = true; });
    EXPECT_TRUE(reaches(channel, NoController)); // by then its reset is lost too
    board.setFaults({});
    EXPECT_EQ(begunLevelsAtEnd(), "1-20");
}

TEST_F(WaveformRoad, SumsBothDirectionsAcrossASuspensionAndTheProgramsEnd)
{
    play((levels("C|I|1|||1||||T|1|4") + levels("D|I|1|||1||||T|1|4")).repeated(15));
    ASSERT_TRUE(eventually([&] { return status[channel].Lhc_amp_ticks > 0; }));
    stop();
    engine->ResumePosDLL(channel, 0);
    ASSERT_TRUE(eventually([&] { return status[channel].Lhc_amp_ticks > 65535 / 5 * 100 * 4; }));
    restart();
    pointsAtEnd();
}

// It takes 0.4 A, also while the channel stands. The levels themselves leave the cell as it was.
TEST_F(WaveformRoad, CountsWhatAParallelResistorTakes)
{
    using Clock = std::chrono::steady_clock;
    settings.UseParallelR = records::wordTrue;
    addBoard().with([](simulator::Board &each) { each.channel(channel).appliedVolts = 4; });
    putWaveform("Drive", levels("C|I|1|||2||||T|1|4") + levels("D|I|1|||2||||T|1|4")
                             + levels("C|I|0|||9999||||T|1|4"));
    double longestPause = 0; // s, in which the machine was busy or no program ran
    onPolled = [&, last = Clock::now(), due = Clock::now()]() mutable {
        const auto now = Clock::now();
        longestPause = std::max(longestPause, std::chrono::duration<double>(now - last).count());
        for (last = now; due < now; due += std::chrono::milliseconds(100))
            engine->UpdateTimer();
    };
    switchOn();
    putProcedure(procedureFile("Road.000"), "",
                 {rest().end("StepTime", " = ", "0:0:0.5", "002"),
                  rest().end("StepTime", " = ", "0:0:0.5", "003"), step, endStep()});
    records::TStartTestParams params = dialog();
    params.ParallelR = 10;
    positions[channel].Stat = Selected;
    submit(params);

    const records::VBchInfoType &now = status[channel];
    const auto seconds = [&] { return now.step_time / 100.0; };
    const auto drainedSeconds = [](qint64 ticks) { return 5.0 / 65535 * double(ticks) / 100 / 0.4; };
    ASSERT_TRUE(eventually([&] { return now.Step == 2 && seconds() > 5; }));
    stop();
    processEventsFor(std::chrono::seconds(3));
    engine->ResumePosDLL(channel, 0);
    ASSERT_TRUE(eventually([&] { return positions[channel].Stat == Active && seconds() > 8; }));
    restart();
    const double before = seconds();
    const auto drained = [&] { return drainedSeconds(formats::ampTicksZero - now.amp_ticks); };
    // The share is counted once a second, and each stop may lose a part of one.
    EXPECT_TRUE(eventually([&] {
        return seconds() > before + 1 && std::abs(drained() - seconds()) < 3 + 2 * longestPause;
    })) << drained()
        << " of " << seconds() << " s";
    EXPECT_NEAR(drainedSeconds(now.Lhc_amp_ticks - now.hc_amp_ticks), drained(), 0.1);
}

// Boards that take their time to answer, as real ones do.
class WaveformAmongMany : public WaveformRoad
{
protected:
    WaveformAmongMany() : WaveformRoad(0, 24) {}
};

TEST_F(WaveformAmongMany, PlaysWhileEachChannelIsHeardOf)
{
    settings.MaxPingRate = 0; // all boards are due in each pass
    constexpr simulator::Faults slow{.lateReplies = std::numeric_limits<int>::max(),
                                     .delay = std::chrono::milliseconds(3)};
    play(staircase(400));
    for (auto &board : simulatedBoards)
        board->setFaults(slow);
    ASSERT_TRUE(playsBeyond(0.1));
    for (const double volts : {1, 2, 3}) {
        for (auto &board : simulatedBoards) {
            board->with([=](simulator::Board &inside) {
                for (int position = 0; position < 8; ++position)
                    inside.channel(position).appliedVolts = volts;
            });
        }
        for (std::size_t each = 0; each < status.size(); ++each) {
            EXPECT_TRUE(eventually([&] { return std::abs(status[each].voltage / 13107.0 - volts) < 0.3; }))
                << "channel " << each << " at " << volts << " V";
        }
    }
    EXPECT_EQ(levelsIn(pointsAtEnd()), "1-400");
}

class HighPowerWaveform : public WaveformRoad, public testing::WithParamInterface<int>
{
protected:
    HighPowerWaveform() : WaveformRoad(GetParam()) {}
};

TEST_P(HighPowerWaveform, IsResumedAfterTheProgramsEnd)
{
    play(levels("C|I|1|||1||||T|1|4", 40), 10, "0:0:6");
    ASSERT_TRUE(playsBeyond(0.9));
    restart();
    hearOfEveryChannel();
    ASSERT_TRUE(reaches(channel, Suspended));
    engine->ResumePosDLL(channel, 0);
    pointsAtEnd();
}

INSTANTIATE_TEST_SUITE_P(, HighPowerWaveform, testing::Values(4, 5));

TEST_F(WaveformRoad, EndsAtALevelThatTheChannelCannotRun)
{
    play(staircase(200));
    putFile(copy, staircase(129) + levels("C|I|50|||0.1||||T|1|4") + staircase(70));
    EXPECT_EQ(levelsIn(pointsAtEnd()), "1-129 0");
    EXPECT_EQ(countEvents(1, 154), 1);
}

// A line more at its top, as a text editor saves it; then not even that.
TEST_F(WaveformRoad, GoesOnAsItWasStartedWhateverHappensToItsFile)
{
    play(staircase(200));
    ASSERT_TRUE(playsBeyond(0.1));
    putFile(path, levels("C|I|0.01|||0.1||||T|1|4", 70) + staircase(200));
    stop();
    engine->ResumePosDLL(channel, 0);
    ASSERT_TRUE(playsBeyond(0.8));
    must(platform::removeFile(path));
    EXPECT_EQ(begunLevelsAtEnd(), "1-200");

    engine->ResetChan(channel);
    EXPECT_THAT(platform::findFiles(sysPath + "\\Active\\TestPro", "*"), testing::IsEmpty());
}

TEST_F(WaveformRoad, SuspendsTheChannelWhileItCannotBeRead)
{
    const QByteArray levels = staircase(200);
    play(levels, 10, "0:0:10");
    const auto takeAway = [&] {
        must(platform::removeFile(path));
        must(platform::removeFile(copy));
        ASSERT_TRUE(reaches(channel, Suspended));
        putFile(copy, levels);
        engine->ResumePosDLL(channel, 0);
    };
    takeAway();
    EXPECT_EQ(countEvents(1, 154), 1);
    ASSERT_TRUE(playsBeyond(0.1));
    takeAway();
    EXPECT_TRUE(eventually([&] { return user.seen().join(u' ').contains("its waveform can't be read"); }));
    EXPECT_EQ(begunLevelsAtEnd(), "1-200");
}

TEST_F(WaveformRoad, IsLeftOnAnEndThatThePcJudges)
{
    step.end("User Def", " = ", "END_IF(CURRENT>0.3)", "003");
    play(staircase(20) + levels("C|I|0.4|||9999||||T|1|4"));
    EXPECT_EQ(levelsIn(pointsAtEnd()), "1-20");
}

TEST_F(WaveformRoad, IsLeftWhenTheMainWindowForcesItsStep)
{
    playUntilForced([&] { engine->ChForceStepFromToDLL(channel, status[channel].Step + 1, 128, 199, 0); });
    EXPECT_EQ(levelsIn(pointsAtEnd()), "1-20");
}

// Also behind a stop and the program's end on the way there.
TEST_F(WaveformRoad, IsLeftForTheStepThatTheChannelIsForcedTo)
{
    playUntilForcedToEnd();
    stop();
    engine->ResumePosDLL(channel, 0);
    ASSERT_TRUE(eventually([&] { return status[channel].Step == 127; })); // behind the last level
    restart();
    expectNoCurrentBehindStop();
}

// Where the channel may have missed its way out, and its board may be reset.
class StopBehindWaveform : public WaveformRoad, public testing::WithParamInterface<std::tuple<bool, bool>>
{
};

TEST_P(StopBehindWaveform, LeadsToTheForcedStepAfterTheProgramsEnd)
{
    const auto [hasMissedWay, isReset] = GetParam();
    putFile(rootPath + "\\v5_cntl8_nice32.bin", simulator::firmwareImage(46000));
    playUntilForcedToEnd();
    stopBehindLastLevel();
    if (hasMissedWay)
        noteProcedureOnBoard();
    if (isReset)
        simulatedBoards.front()->with([](simulator::Board &board) { board.reset(); });
    restart();
    ASSERT_TRUE(eventually([&] { return simulatedBoards.front()->status(channel).RF1 == 30; }));
    hearOfEveryChannel();
    engine->ResumePosDLL(channel, 0);
    expectNoCurrentBehindStop();
}

INSTANTIATE_TEST_SUITE_P(, StopBehindWaveform, testing::Combine(testing::Bool(), testing::Bool()));

TEST_F(WaveformRoad, IsLeftForTheForcedStepAlsoInAChangedProcedure)
{
    playUntilForcedToEnd();
    stop();
    changeProcedure();
    expectNoCurrentBehindStop();
}

TEST_F(WaveformRoad, IsLeftWhenAClientForcesItsStep)
{
    playUntilForced([&] { engine->ChForceStepDLL(channel); });
    EXPECT_EQ(levelsIn(pointsAtEnd()), "1-20");
}

TEST_F(WaveformRoad, IsLeftWhenForcedThoughItsLevelsEndBeforeTheBoardHearsOfIt)
{
    play(staircase(20) + levels("C|I|0.4|||0.05||||T|1|4", 3000));
    ASSERT_TRUE(playsBeyond(0.3));
    engine->ChForceStepDLL(channel);
    EXPECT_LT(pointsAtEnd().back().TestTime, 100);
}

TEST_F(WaveformRoad, ItsLastPointIsOfItsStepAlsoWhenTheChannelIsReset)
{
    play(staircase(20) + levels("C|I|0.4|||9999||||T|1|4"));
    ASSERT_TRUE(playsBeyond(0.3));
    const QString name = platform::trimmedText(positions[channel].DataFileName);
    engine->ResetChan(channel);
    const auto points = pointsIn(sysPath + "\\Archive\\" + name);
    ASSERT_FALSE(points.empty());
    for (const TTimeData &point : points)
        EXPECT_LE(point.StepNum, 2) << point.RecNum;
}

} // namespace
