#include "engine/library/tests/journey.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/question.h"
#include "records/devices/auxiliary.h"
#include "records/position.h"
#include "records/positionext.h"
#include "testing/bench/waveform.h"

#include <random>

// The program ends without a shutdown and runs again, while its boards and the cell go on.
using namespace test;
using namespace std::chrono_literals;
using enum records::ChannelState;
using formats::TTimeData;

namespace {

constexpr int channel = 0;
constexpr double speed = 20;
constexpr double ohms = 10, drainAmperes = 0.41; // of the resistor across the cell

// What the cell is like, and the step, from 0, to which that leads.
struct Stage {
    double volts = 0;
    int degrees = 0;
    int step = 0;
};

struct Course {
    QStringList steps; // with what ended each
    std::vector<float> variables;
    TTimeData timedEnd, waveformEnd;
};

class Restarts : public testing::Test, protected Tester
{
protected:
    Restarts() : Tester({.auxBoards = 1}) {}

    // The channel's first auxiliary input is a thermocouple that reads whole degrees.
    void SetUp() override
    {
        constexpr quint16 assignment[] = {channel, 1};
        auxBoards[0].Panel[0].Kind = 2;
        auxBoards[0].Panel[0].Input[0].Cal = {1, 0};
        putFile(sysPath + "\\AuxAssignment.dat", platform::bytesOf(assignment).toByteArray());
        settings.UseParallelR = records::wordTrue;
        m_board = &addBoard(Transport::Udp, speed);
        m_aux = &addAuxBoard();
        putWaveform("Drive", levels("C|I|1|||1||||T|10|4", 100));
        onPolled = [this] { drainCell(); };
        switchOn();
    }

    void TearDown() override { onPolled = nullptr; }

    // A rise, a peak, the highest voltage in a variable, a time and a waveform end its steps.
    Course run(const QString &name)
    {
        const auto watched = [](Step step) {
            return step
                .report("NoIniRec", "") // the data file doesn't tell of its begin
                .report(" SetVar ", "atStart: VAR1=VAR1+1")
                .report(" SetVar ", "atEnd: VAR2=VAR2+1")
                .report(" SetVar ", "atMAX: VAR3=V")
                .report(" SetVar ", "atCONT: VAR4=AUXT1")
                .report(" SetVar ", "atCONT: VAR5=VAR5+1");
        };
        putProcedure(procedureFile("Road.000"), "",
                     {watched(charge("0.1")).end("Themocpl", " + ", "1/10", "002"),
                      watched(charge("0.1")).end("Voltage ", "<pk", "0.1", "003"),
                      watched(charge("0.1")).end("User Def", "", "V<VAR3-0.2", "004"),
                      watched(charge("1")).end("StepTime", " = ", "0:2:0", "005"),
                      watched(Step("ZodeZaro", "", "Drive")), endStep()});
        setCell({4, 25});
        EXPECT_TRUE(eventually([this] { return rawAuxReadings[0].Input[1] == 25; }));
        records::TStartTestParams params = dialog();
        params.ParallelR = ohms;
        platform::setField(params.TName, name);
        positions[channel].Stat = Selected;
        submit(params);

        for (const Stage &stage : {Stage{4, 25, 0}, Stage{4.1, 33, 0}, Stage{4.1, 37, 1}, Stage{4.3, 37, 1},
                                   Stage{4.25, 37, 1}, Stage{4.15, 37, 2}}) {
            setCell(stage);
            disturb();
            if (!eventually([&] { return hasTaken(stage); }, 60s)) {
                ADD_FAILURE() << stage.volts << " V, " << stage.degrees << " degrees C: in step "
                              << status[channel].Step + 1 << ", state " << int(positions[channel].Stat);
                return {};
            }
        }
        setCell({4.05, 37});
        for (const int step : {3, 4}) { // which go by themselves
            disturb();
            EXPECT_TRUE(eventually([&] { return status[channel].Step >= step; }, 60s));
        }
        disturb();
        EXPECT_TRUE(eventually([this] { return completes(); }, 60s));
        return courseOf(name);
    }

    std::function<void()> disturb = [] {};
    double longestPause = 0; // s, in which no program ran or the machine was busy

private:
    void setCell(const Stage &stage)
    {
        m_board->with([&](simulator::Board &each) { each.channel(channel).appliedVolts = stage.volts; });
        m_aux->with([&](simulator::AuxBoard &each) { each.inputs[0] = quint16(stage.degrees); });
    }

    // Only then the cell moves on: what it does while no program runs can't be known. The variables are
    // calculated behind the ends, but for the first time, which is at the step's begin.
    bool hasTaken(const Stage &stage)
    {
        const auto &variables = positionExts[channel].VarF;
        const bool isSeen = positions[channel].Stat == Active && status[channel].Step == stage.step
                            && std::abs(status[channel].voltage * 5.0 / 65535 - stage.volts) < 0.01
                            && variables[3] == float(stage.degrees);
        if (!isSeen)
            m_seenAt.reset();
        else if (!m_seenAt)
            m_seenAt = variables[4];
        if (!m_seenAt || variables[4] < *m_seenAt + 3)
            return false;
        m_seenAt.reset();
        engine->ManageDataFiles(); // it is up to a second old on the disk
        return true;
    }

    // A waveform that runs when the program comes back is suspended.
    bool completes()
    {
        if (positions[channel].Stat == Suspended)
            engine->ResumePosDLL(channel, 0);
        return positions[channel].Stat == Completed;
    }

    void drainCell()
    {
        const auto now = std::chrono::steady_clock::now();
        longestPause = std::max(longestPause, std::chrono::duration<double>(now - m_drained).count());
        m_drained = now;
        for (; m_drainDue < now; m_drainDue += 100ms)
            engine->UpdateTimer();
    }

    Course courseOf(const QString &name) const
    {
        Course course;
        for (const TTimeData &point : pointsIn(sysPath + "\\Active\\" + name + ".001")) {
            if (point.StepNum == 5)
                course.waveformEnd = point;
            else if (point.EndCode == ByStepTime)
                course.timedEnd = point;
            const QString step = QString("%1 by %2").arg(point.StepNum).arg(point.EndCode);
            if (point.EndCode >= 128 && point.EndCode != Stopped && !course.steps.contains(step))
                course.steps << step;
        }
        const auto &variables = positionExts[channel].VarF;
        course.variables = {variables[0], variables[1], variables[2], variables[3]};
        return course;
    }

    simulator::SimulatedBoard *m_board = nullptr;
    simulator::SimulatedAuxBoard *m_aux = nullptr;
    std::optional<float> m_seenAt;
    std::chrono::steady_clock::time_point m_drained = std::chrono::steady_clock::now(),
                                          m_drainDue = m_drained;
};

TEST_F(Restarts, AreNotNoticedByATest)
{
    const unsigned given = unsigned(qEnvironmentVariableIntValue("TREVIK_RESTARTS_SEED"));
    const unsigned seed = given ? given : std::random_device()() >> 1;
    SCOPED_TRACE("TREVIK_RESTARTS_SEED=" + std::to_string(seed));
    std::mt19937 random(seed);
    const Course inPeace = run("Peace");
    ASSERT_FALSE(inPeace.steps.isEmpty());
    EXPECT_EQ(std::pair(inPeace.variables[0], inPeace.variables[1]), std::pair(5.0f, 5.0f));
    engine->ResetChan(channel);
    ASSERT_TRUE(reaches(channel, Available));

    disturb = [&] {
        processEventsFor(std::chrono::milliseconds(random() % 1000));
        restart();
    };
    const Course disturbed = run("Storm");
    EXPECT_EQ(disturbed.steps, inPeace.steps);
    ASSERT_EQ(disturbed.variables.size(), inPeace.variables.size());
    for (std::size_t variable = 0; variable < inPeace.variables.size();
         ++variable) // readings flutter a little
        EXPECT_NEAR(disturbed.variables[variable], inPeace.variables[variable], 0.001) << variable;

    // The resistor's share is counted once a second.
    const auto ampereSeconds = [](const TTimeData &point) { return 3600 * std::abs(point.Capacity); };
    EXPECT_NEAR(disturbed.timedEnd.StepTime, inPeace.timedEnd.StepTime, 0.1);
    EXPECT_NEAR(ampereSeconds(disturbed.timedEnd), ampereSeconds(inPeace.timedEnd),
                drainAmperes * (1 + 2 * longestPause));
    // A board plays on while the program is away.
    const double played = speed * longestPause + 10;
    EXPECT_NEAR(disturbed.waveformEnd.StepTime, inPeace.waveformEnd.StepTime, played);
    EXPECT_NEAR(ampereSeconds(disturbed.waveformEnd), ampereSeconds(inPeace.waveformEnd), played);
}

class HotCells : public testing::TestWithParam<int>, protected Tester
{
protected:
    HotCells() : Tester({.systemType = qint16(GetParam()), .auxBoards = 1}) {}

    void SetUp() override
    {
        constexpr quint16 assignment[] = {channel, 1};
        auxBoards[0].Panel[0].Kind = 2;
        auxBoards[0].Panel[0].Input[0].Cal = {1, 0};
        putFile(assignmentFile, platform::bytesOf(assignment).toByteArray());
        board.waitForTester();
        aux.with([](simulator::AuxBoard &each) { each.inputs[0] = 25; });
        switchOn();
        ASSERT_TRUE(eventually([this] { return rawAuxReadings[0].Input[1] == 25; }));
        const Step step = GetParam() == 3 ? charge("0.1") : Step("Chg Func", "Current ", "0.1|0.1+STIME*0");
        start({Step(step).end("Themocpl", " >= ", "1/60", "002").report("StepTime", "0:0:0.04"),
               timed(rest(), "9:0:0", "003"), endStep()},
              {channel});
        ASSERT_TRUE(reaches(channel, Active));
    }

    const QString assignmentFile = sysPath + "\\AuxAssignment.dat";
    simulator::SimulatedBoard &board = addBoard();
    simulator::SimulatedAuxBoard &aux = addAuxBoard();
};

// An incomplete restore has left out the file that tells of their sensors.
TEST_P(HotCells, AreStoppedWhereTheProgramNoLongerKnowsTheirTemperature)
{
    must(platform::removeFile(assignmentFile));
    restart();
    ASSERT_TRUE(reaches(channel, Problem));
    EXPECT_EQ(board.with([](simulator::Board &each) { return each.channel(channel).amperes(); }), 0);
}

// They have become hot while the program was away.
TEST_P(HotCells, LeaveTheirStepBeforeTheBoardHasToldAll)
{
    engine->MainTimerEnabled(0);
    aux.with([](simulator::AuxBoard &each) { each.inputs[0] = 70; });
    board.with([](simulator::Board &each) {
        for (int ticks = 0; ticks < 3000; ++ticks)
            each.tick();
    });
    board.setFaults({.lateReplies = 100'000, .delay = 3ms});
    const int stored = board.status(channel).Rec_Number;
    restart();
    ASSERT_TRUE(eventually([&] { return board.status(channel).Step == 1; }));
    EXPECT_LT(status[channel].Rec_Number, stored);
}

INSTANTIATE_TEST_SUITE_P(, HotCells, testing::Values(3, 7)); // the second with a function

class DueProcedures : public testing::TestWithParam<int>, protected Tester
{
protected:
    DueProcedures() : Tester({.systemType = qint16(GetParam())}) {}

    void TearDown() override { onPolled = nullptr; }

    static void store2500Points(simulator::SimulatedBoard &board)
    {
        board.with([](simulator::Board &each) {
            while (each.channel(recorder).status().Rec_Number < 2500)
                each.tick();
        });
    }

    void putOutOfReach(simulator::SimulatedBoard &board)
    {
        board.setFaults({.silent = true});
        ASSERT_TRUE(reaches(recorder, NoController));
        store2500Points(board);
        board.setFaults({.lateReplies = 100'000, .delay = 1ms});
        ASSERT_TRUE(eventually([&] { return positions[recorder].Stat != NoController; }));
    }

    // All the tester's stops come between two looks at the boards.
    void countPolls(simulator::SimulatedBoard &board)
    {
        const auto polls = [&] {
            return board.with([](simulator::Board &each) { return each.heard(0xFF); });
        };
        onPolled = [this, polls, last = polls()]() mutable {
            const int now = polls();
            mostPolls = std::max(mostPolls, now - std::exchange(last, now));
        };
    }

    static bool isDriven(simulator::SimulatedBoard &board)
    {
        return board.with([](simulator::Board &each) { return each.channel(channel).amperes() > 0.9; });
    }

    static constexpr int recorder = 1, pollsOfALongStop = 300;
    int mostPolls = 0; // between two looks
};

// A waveform or a subroutine has fallen due while the program was away.
TEST_P(DueProcedures, KeepNoStopWaitingUntilTheBoardHasToldAll)
{
    simulator::SimulatedBoard &board = addBoard();
    board.waitForTester();
    putWaveform("Drive", levels("C|I|1|||9999||||T|9999|4"));
    putProcedure(procedureFile("Inner.000"), "", {timed(charge("1"), "9:0:0", "002"), endStep()});
    switchOn();
    start({timed(rest(), "0:1:0", "002"),
           GetParam() == 4 ? Step("ZodeZaro", "", "Drive") : call("Inner", "003"), endStep()},
          {channel});
    ASSERT_TRUE(reaches(channel, Active));
    start({timed(rest(), "0:0:6", "002"),
           charge("0.1").end("StepTime", " = ", "9:0:0", "003").report("StepTime", "0:0:0.04"), endStep()},
          {recorder});
    ASSERT_TRUE(reaches(recorder, Active));
    engine->MainTimerEnabled(0);
    store2500Points(board);
    board.setFaults({.lateReplies = 100'000, .delay = 1ms});
    restart();
    countPolls(board);
    EXPECT_TRUE(eventually([&] { return isDriven(board); }, 60s));
    EXPECT_LT(mostPolls, pollsOfALongStop);
}

INSTANTIATE_TEST_SUITE_P(, DueProcedures, testing::Values(0, 3, 4, 7)); // type 4 with a waveform

class DueCalls : public DueProcedures
{
};

// A call has fallen due while the board was out of reach. Until it is made, an alarm has to find the channel.
TEST_P(DueCalls, CanBeStoppedWhileTheBoardTellsOfAnOutage)
{
    simulator::SimulatedBoard &board = addBoard();
    board.waitForTester();
    putProcedure(procedureFile("Inner.000"), "", {timed(charge("1"), "9:0:0", "002"), endStep()});
    switchOn();
    start({timed(rest(), "0:1:0", "002"), call("Inner", "003"), endStep()}, {channel});
    start({charge("0.1").end("StepTime", " = ", "9:0:0", "002").report("StepTime", "0:0:0.04"), endStep()},
          {recorder});
    ASSERT_TRUE(reaches(recorder, Active));
    putOutOfReach(board);
    EXPECT_TRUE(eventually([&] {
        EXPECT_TRUE(engine->GoesOnUnlessStopped(channel)) << int(positions[channel].Stat);
        return isDriven(board);
    }));
}

INSTANTIATE_TEST_SUITE_P(, DueCalls, testing::Values(3));

class DueResumes : public DueProcedures
{
protected:
    // The board comes back in reach, and tells of the time between.
    void suspendAndLose(simulator::SimulatedBoard &board)
    {
        board.waitForTester();
        switchOn();
        start({charge("1").end("StepTime", " = ", "9:0:0", "002").report("StepTime", "0:0:0.04"), endStep()},
              {channel, recorder});
        ASSERT_TRUE(reaches(recorder, Active));
        engine->ChStopDLL(channel, records::wordTrue, 0);
        ASSERT_TRUE(reaches(channel, Suspended));
        putOutOfReach(board);
    }
};

// Somebody resumes a range whose board has just come back in reach.
TEST_P(DueResumes, KeepNoStopWaitingUntilTheBoardHasToldAll)
{
    simulator::SimulatedBoard &board = addBoard();
    suspendAndLose(board);
    countPolls(board);
    engine->ResumePosDLL(channel, 1);
    EXPECT_TRUE(eventually([&] { return isDriven(board); }, 60s));
    EXPECT_LT(mostPolls, pollsOfALongStop);
}

// Back in reach, its tests show as free for a moment.
TEST_P(DueResumes, OutlastAFurtherSilenceOfTheBoard)
{
    simulator::SimulatedBoard &board = addBoard();
    suspendAndLose(board);
    engine->ResumePosDLL(channel, 1);
    board.setFaults({.silent = true});
    ASSERT_TRUE(reaches(channel, NoController));
    board.setFaults({});
    EXPECT_TRUE(eventually([&] { return isDriven(board); }));
}

// The board tells of the stop only after all that it has stored, for which another test waits.
TEST_P(DueResumes, AreNotLostWithoutAWordRightBehindAStop)
{
    simulator::SimulatedBoard &board = addBoard();
    suspendAndLose(board);
    engine->ChStopDLL(recorder, records::wordTrue, 0);
    engine->ResumePosDLL(channel, 1);
    engine->ResumePosDLL(recorder, 0);
    processEventsFor(std::chrono::seconds(1));
    EXPECT_TRUE((user.seen().join(u' ') + statusTexts.last()).contains("was not resumed"));
}

TEST_P(DueResumes, AreToldInOneSentenceForAllThatBehindAnOutageWereNotResumed)
{
    simulator::SimulatedBoard &board = addBoard();
    board.waitForTester();
    switchOn();
    start({charge("1").end("StepTime", " = ", "9:0:0", "002").report("StepTime", "0:0:0.04"), endStep()},
          {channel, recorder});
    ASSERT_TRUE(reaches(channel, Active) && reaches(recorder, Active));
    putOutOfReach(board);
    QString shown;
    platform::setQuestionHook([&](const platform::Message &message, const auto &, platform::Focus) {
        shown = message.text;
        return [] {};
    });
    for (const int each : {channel, recorder})
        engine->ChStopDLL(each, records::wordTrue, 0);
    for (const int each : {channel, recorder})
        engine->ResumePosDLL(each, 0);
    platform::setQuestionHook({});
    EXPECT_TRUE(shown.startsWith("Channels 1, 2 were not resumed")) << shown.toStdString();
}

INSTANTIATE_TEST_SUITE_P(, DueResumes, testing::Values(0));

} // namespace
