#include "engine/start/tests/road/startfixture.h"

#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/dialogs.h"
#include "engine/base/neighbours/exec.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/procstore.h"
#include "engine/base/stores/runningsteps.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/pendingstops.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/polling/highspeed.h"
#include "engine/link/polling/multilevelpulse.h"
#include "engine/link/polling/waiting.h"
#include "engine/start/channel/forcestep.h"
#include "engine/start/channel/resume.h"
#include "engine/start/channel/singlestep.h"
#include "engine/start/files/readback.h"
#include "engine/start/pulses/channelprofile.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/time/clock.h"
#include "records/channelstate.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/vocabulary.h"
#include "testing/bench/tester.h"

#include <QDir>
#include <QTemporaryDir>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace engine::start {
namespace {

using namespace records;

class RunningTest : public StartTest
{
protected:
    void SetUp() override
    {
        switchOn();
        start({0});
        ASSERT_TRUE(follows(Active));
    }

    bool follows(ChannelState state)
    {
        return eventually([&] {
            link::WaitPolling(0.01);
            UpdateStat();
            return bench.positions[0].Stat == state;
        });
    }

    void replaceBoard()
    {
        bench.simulatedBoards.clear();
        bench.addBoard();
    }

    const QString dataFile = activeFolder + "\\Cell7.001";
};

// Without it, the pulses of a running test would be neither awaited nor recorded.
TEST(PulseProfile, IsKnownToTheNextRunOfTheProgram)
{
    Tester tester(linkedApi(), {.channels = 1});
    tester.boards[0].brdType = 3;
    tester.boards[0].activeChan = 0;
    tester.chParms[0].dis.Ratio1 = tester.chParms[0].dis.IoutSlope1 = 1;
    tester.chParms[0].dis.IoutOffset1 = 100;
    putFile(Bench::rootPath + "\\EMLP\\Burst.EMLP", "1\t2.5\t1\r\n2\t1\t1\r\n");
    tester.addBoard();
    tester.switchOn();
    const auto neighbour = [](const char *seconds, const char *next) {
        return discharge("0", '1').end("StepTime", " = ", seconds, next).report("StepTime", "0.1");
    };
    tester.start({neighbour("0:0:5", "002"),
                  Step("EMLP Dis", "", "Burst", '1').end("Voltage ", "<= ", "1", "004"),
                  neighbour("2", "005"), neighbour("2", "005"), endStep()},
                 {0});
    ASSERT_TRUE(tester.reaches(0, Active)) << tester.user.seen().join(u'\n').toStdString();
    tester.restart();
    EXPECT_EQ(emlpProfileOf(0).EMLPDuration, 35u);
}

TEST_F(RunningTest, IsNotResumedOnABoardThatDoesNotHoldIt)
{
    ChStopDLL(0, 0, 0);
    ASSERT_TRUE(follows(Suspended));
    board().setFaults({.corruptedBlocks = 1000});
    ResumePosDLL(0, 0);
    EXPECT_EQ(startsHeard(0), 1);
    EXPECT_EQ(bench.positions[0].Stat, Suspended);
    EXPECT_TRUE(isTold("Channel 1 was not resumed."));

    board().setFaults({});
    ResumePosDLL(0, 0);
    EXPECT_EQ(startsHeard(0), 2);
    EXPECT_TRUE(follows(Active));
}

TEST_F(RunningTest, IsNotResumedByTheProcedureOfAnEarlierTestWhoseFileWasPutBack)
{
    ChStopDLL(0, 0, 0);
    ASSERT_TRUE(follows(Suspended));
    platform::setField(bench.positions[0].datestart, u"1/2/2026"); // which the file doesn't name
    ResumePosDLL(0, 0);
    EXPECT_EQ(startsHeard(0), 1);
    EXPECT_TRUE(isTold("Channel 1 was not resumed."));
}

TEST_F(RunningTest, SaysThatItsBoardHasStoppedItForGood)
{
    bench.engine->MainTimerEnabled(0);
    bench.positions[0].Stat = Problem;
    bench.status[0].RF1 = quint8(Mode::Problem);
    bench.status[0].RF2 = 197;
    ResumePosDLL(0, 0);
    EXPECT_TRUE(isTold("Channel 1 can't be resumed after problem 197. Reset it; its test can go on from the "
                       "archive."));
    EXPECT_EQ(bench.countEvents(7, 3), 0);
}

TEST_F(RunningTest, LeavesTheFreeChannelsOfItsLostBoardOutOfAResume)
{
    constexpr int freeChannel = 1;
    board().setFaults({.silent = true});
    ASSERT_TRUE(follows(NoController));
    ASSERT_EQ(bench.positions[freeChannel].Stat, NoController);
    bench.status[freeChannel].RF2 = StopReason::Suspended; // of its last test
    putFile(activeFolder + "\\Cell8.002", "which could not be archived");
    ResumePosDLL(freeChannel, 0);
    EXPECT_EQ(bench.countEvents(1, 26), 0);
}

TEST_F(RunningTest, IsNotResumedWhenItIsStoppedMeanwhile)
{
    ChStopDLL(0, 0, 0);
    ASSERT_TRUE(follows(Suspended));
    neighbours::devices().LoadCANProfile = [](int, int, const QString &) {
        EXPECT_TRUE(link::runsOrWillRun(0)) << "an alarm would let it start";
        ChStopDLL(0, wordTrue, 0);
    };
    ResumePosDLL(0, 0);
    EXPECT_EQ(startsHeard(0), 1);
    EXPECT_TRUE(follows(Suspended));
}

// The stop would come behind the pulse.
TEST_F(RunningTest, GoesOnIfItIsStoppedAndResumedInAMultiLevelPulse)
{
    bench.boards[0].brdType = 3;
    link::multiLevelPulseOf(0).Status = link::MultiLevelPulse::Armed;
    ChStopDLL(0, wordTrue, 0);
    EXPECT_FALSE(link::runsOrWillRun(0));
    ResumePosDLL(0, 0);
    EXPECT_TRUE(link::runsOrWillRun(0));

    link::stopChannel(0, link::Until::Resumed); // as for an alarm, of which nobody has heard
    ResumePosDLL(0, 0);
    EXPECT_FALSE(link::runsOrWillRun(0));
}

TEST_F(RunningTest, IsNotResumedWhenItIsResetMeanwhile)
{
    ChStopDLL(0, 0, 0);
    ASSERT_TRUE(follows(Suspended));
    static bool isReset;
    isReset = false;
    neighbours::dialogs().AddCommStatsMessage = [](const MsgType &sent, bool, quint16) {
        constexpr int calibration = 112; // which comes last
        if (sent.NormMsg.ProgBrd.CMD == calibration && !std::exchange(isReset, true))
            ResetChan(0);
    };
    ResumePosDLL(0, 0);
    EXPECT_EQ(std::tuple(isReset, startsHeard(0), bench.positions[0].Stat), std::tuple(true, 1, Available));
}

TEST_F(RunningTest, IsResumedWithOthersUnlessItIsStoppedMeanwhile)
{
    const auto resumeWithOthers = [&](void (*afterLoad)()) {
        ResumePosDLL(0, wordTrue);
        NewSentStartMsg();
        afterLoad();
        while (bench.startPending)
            NewSentStartMsg();
        return startsHeard(0);
    };
    ChStopDLL(0, 0, 0);
    ASSERT_TRUE(follows(Suspended));
    EXPECT_EQ(resumeWithOthers([] {
                  EXPECT_TRUE(link::runsOrWillRun(0)) << "an alarm would let it start";
                  EXPECT_TRUE(IsBeingResumed(0));
                  ChStopDLL(0, wordTrue, 0);
                  EXPECT_FALSE(IsBeingResumed(0));
              }),
              1);
    EXPECT_EQ(resumeWithOthers([] {}), 2);
    EXPECT_FALSE(IsBeingResumed(0));
    EXPECT_TRUE(follows(Active));
}

TEST_F(RunningTest, IsResumedWithOthersThoughThatIsAskedForAgainAndAgain)
{
    ChStopDLL(0, 0, 0);
    ASSERT_TRUE(follows(Suspended));
    EXPECT_TRUE(eventually([&] {
        ResumePosDLL(0, wordTrue);
        NewSentStartMsg();
        return startsHeard(0) == 2;
    }));
}

TEST_F(RunningTest, WaitsWithAProblemOnABoardThatWasReset)
{
    for (const ChannelState state : {Active, Problem, Available}) { // reset once more, or stored in between
        replaceBoard();
        bench.positions[0].Stat = state;
        EXPECT_TRUE(ResumeAfterReload(0));
        EXPECT_EQ(startsHeard(0), 0);
        EXPECT_EQ(board().status(0).RF1 & modeCodeMask, 29) << int(state);
    }
    const chInfoType recorded = must(ReadLastDataRecord(0));
    EXPECT_EQ(std::tuple(recorded.RF1 & modeCodeMask, +recorded.RF2), std::tuple(1, 246));
}

TEST_F(RunningTest, OutlastsABoardResetBeforeItsFirstDataPoint)
{
    ChStopDLL(0, 0, 0);
    putProcedure(
        {charge("1").end("StepTime", " = ", "99:0:0").report("NoIniRec", "").report("StepTime", "9:0:0"),
         endStep()});
    ordinary.TName = "Quiet";
    start({1});
    const QString file = activeFolder + "\\Quiet.002";
    const qint64 size = must(platform::fileSize(file));
    ASSERT_TRUE(eventually([&] {
        link::WaitPolling(0.01);
        UpdateStat();
        return bench.positions[1].Stat == Active;
    }));
    link::fetchDataPoints(1);
    ASSERT_EQ(must(platform::fileSize(file)), size);
    const VBchInfoType running = bench.status[1];
    // The record of a stop is missing too.
    for (const auto &[state, stands] :
         {std::pair(PowerFail, false), {Suspended, false}, {Active, false}, {Suspended, true}}) {
        replaceBoard();
        bench.status[1] = running; // when it was last heard
        bench.positions[1].Stat = state;
        if (stands)
            link::keepStanding(1);
        EXPECT_TRUE(ResumeAfterReload(1));
        EXPECT_EQ(board().status(1).RF1 & modeCodeMask, 29) << int(state) << stands;
    }
}

TEST_F(RunningTest, RestartsByItselfOnlyAfterAGoodReload)
{
    bench.settings.AutoRestartAfterBrdReset = wordTrue;
    replaceBoard();
    board().setFaults({.corruptedBlocks = 1000});
    EXPECT_FALSE(ResumeAfterReload(0));
    EXPECT_EQ(startsHeard(0), 0);

    board().setFaults({});
    EXPECT_TRUE(ResumeAfterReload(0));
    EXPECT_EQ(board().status(0).RF1 & modeCodeMask, 1);
}

TEST_F(RunningTest, IsNotRestartedAfterABoardResetThatSwallowedItsStop)
{
    bench.settings.AutoRestartAfterBrdReset = wordTrue;
    replaceBoard();
    board().setFaults({.silent = true});
    ChStopDLL(0, wordTrue, 0);
    board().setFaults({});
    bench.downloadBoard = 0;
    EXPECT_TRUE(ResumeAfterReload(0));
    EXPECT_EQ(startsHeard(0), 0);
}

TEST_F(RunningTest, IsNotResumedFromAProblemInAPulse)
{
    QByteArray file = contentOf(dataFile);
    file[valueAt<qint32>(file, 20) - 1 + 64] = 19;
    putFile(dataFile, file);
    bench.boards[0].activeChan = 0;
    EXPECT_TRUE(CanResumeChannel(0, false));

    bench.positions[0].Stat = Problem;
    bench.status[0].RF2 = 247;
    ResumePosDLL(0, 0);
    EXPECT_EQ(startsHeard(0), 1);
    EXPECT_TRUE(isTold("Cannot resume a multi-level pulse step from a problem state."));
}

TEST_F(RunningTest, KeepsItsDataThroughAResetThatCannotArchiveThem)
{
    QDir(platform::nativePath(archive)).removeRecursively();
    putFile(archive, "no folder");
    bench.positions[0].SMBpos = 3;
    ResetChan(0);
    EXPECT_TRUE(platform::fileExists(dataFile));
    EXPECT_EQ(bench.countEvents(1, 546), 1);
    const VBPositionData &position = bench.positions[0];
    EXPECT_EQ(std::tuple(position.Stat, +position.ID, +position.HdrPtr, +position.SMBpos),
              std::tuple(Available, 0, 0, 3));
}

// The share hangs: the test's copy of its procedure is a pipe, which ends when smoke has stopped another
// test.
TEST_F(RunningTest, IsMovedToAnotherDriveWhileTheBoardsAreSupervised)
{
    constexpr int other = 1;
    const auto isDriven = [this] {
        return board().with([](simulator::Board &each) { return each.channel(other).amperes() != 0; });
    };
    board().with([](simulator::Board &each) { each.hasAlarmInputs = true; });
    ordinary.TName = "Other";
    start({other});
    ASSERT_TRUE(eventually(isDriven));
    link::WaitPolling(0.1);
    bench.settings.Interlock_Smoke_detect = wordTrue;
    const QTemporaryDir otherDrive("/dev/shm/trevik-XXXXXX");
    QDir(platform::nativePath(archive)).removeRecursively();
    ASSERT_TRUE(QFile::link(otherDrive.path(), platform::nativePath(archive)));
    const QString copy = activeFolder + "\\TestPro\\Cell7.501";
    must(platform::removeFile(copy));
    const QByteArray pipe = platform::nativePath(copy).toLocal8Bit();
    ASSERT_EQ(::mkfifo(pipe.constData(), 0600), 0);
    const std::jthread share([&, end = platform::tick64() + 30'000] {
        int opened = -1;
        while ((opened = ::open(pipe.constData(), O_WRONLY | O_NONBLOCK)) < 0 && platform::tick64() < end)
            platform::sleepMs(1);
        board().with([](simulator::Board &each) { each.smoke = true; });
        while (isDriven() && platform::tick64() < end)
            platform::sleepMs(1);
        ::close(opened);
    });
    ResetChan(0);
    EXPECT_FALSE(isDriven());
    EXPECT_THAT(findFiles(archive, "*"), ElementsAre("Cell7.001"));
    EXPECT_EQ(bench.positions[0].Stat, Available);
}

TEST_F(RunningTest, IsTakenUpFromItsFileWhenTheProgramStarts)
{
    must(platform::copyFile(dataFile, activeFolder + "\\Cell7.003"));
    putFile(activeFolder + "\\Cell7.002", "damaged");
    const int failures = bench.countEvents(0, 102);
    InitChanStatDLL();

    dlAlgParam step{};
    base::GetCompiledStep(2, 0, step);
    EXPECT_EQ(step.SType & modeCodeMask, 1);
    EXPECT_EQ(base::GetEndCondCount(2, 0), base::GetEndCondCount(0, 0));
    EXPECT_EQ(+bench.status[2].Rec_Number, 1);
    EXPECT_EQ(bench.countEvents(0, 102), failures + 1);
}

TEST_F(RunningTest, BeginsItsFirstStepWhereTheProgramEndedBeforeItLookedAtThat)
{
    static int takenUp = 0;
    neighbours::exec().noteTestTakenUp = [](int) { ++takenUp; };
    base::clearRunningStep(0);
    InitChanStatDLL();
    EXPECT_EQ(takenUp, 0);
    base::runningStep(0).hasYetToBegin = false;
    InitChanStatDLL();
    EXPECT_EQ(takenUp, 1);
}

// The one before may have ended in the same tick.
TEST_F(RunningTest, IsTakenUpInTheStepThatBeganLast)
{
    struct Look {
        quint8 step;
        qint64 stepTime;
        quint8 reason = 0;
    };
    constexpr Look atEnd{0, 100, ByStepTime}, atBegin{1, 0}, withTimeKept{1, 100};
    for (const auto &[state, recorded, seen] :
         {std::tuple(Active, atEnd, atBegin), std::tuple(Active, atEnd, withTimeKept),
          std::tuple(Active, atBegin, atEnd), std::tuple(NoController, atEnd, atBegin)}) {
        bench.positions[0].Stat = state;
        VBchInfoType &status = bench.status[0];
        status.Rec_Number = 2;
        status.Step = recorded.step;
        status.test_time = 100;
        status.step_time = recorded.stepTime;
        status.RF2 = recorded.reason;
        status.cycle = 0;
        base::runningStep(0) = {
            .Step = seen.step, .test_time = 100, .step_time = seen.stepTime, .visit = {.cycle = 2}};
        InitChanStatDLL();
        EXPECT_EQ(status.Step, 1) << "recorded: " << recorded.step + 1;
        EXPECT_EQ(status.cycle, recorded.reason ? 1 : 0);
    }
}

// As after a power cut. The last record is of the step before.
TEST_F(RunningTest, IsTakenUpWithTheCountersOfAStepThatHasRecordedNothing)
{
    base::procRows(0).legacy.resize(4);
    base::procRows(0).legacy[3].Option2 = 'Y'; // goes on with the sums
    for (const auto &[step, begin, charge] :
         {std::tuple(0, 40, 77), {0, 100, 0}, {1, 100, 0}, {2, 100, 77}}) {
        VBchInfoType &status = bench.status[0];
        status = {.test_time = 100, .step_time = 60, .amp_ticks = 77, .loopcount = {5}, .Rec_Number = 2};
        RunningStep &known = base::runningStep(0);
        known = {.Step = quint8(step), .test_time = 200, .step_time = 200 - begin};
        noteLoopCounts(known.visit, VBchInfoType{.loopcount = {4}});
        InitChanStatDLL();
        EXPECT_EQ(std::pair(qint64(status.amp_ticks), +status.loopcount[0]), std::pair(qint64(charge), 4))
            << step << ", begun at " << begin;
    }
}

// Its assignments at the end are still to be made, by what it counted.
TEST_F(RunningTest, LeavesTheStepThatWasLookedAtLastWithItsOwnValues)
{
    static VBchInfoType looked;
    neighbours::exec().noteTestTakenUp = [](int channel) { looked = base::shared().status[channel]; };
    VBchInfoType status = bench.status[0];
    const auto record = [&](int step, int testTime, int charge, int cycle = 0) {
        status.Step = quint8(step);
        status.cycle = cycle;
        status.test_time = testTime;
        status.amp_ticks = charge;
        ++status.Rec_Number;
        base::WriteStatusDataRecord(0, status);
    };
    record(0, 900, 70);
    record(0, 1000, 77);
    record(1, 1000, 0);
    record(1, 1010, 1);
    for (const auto &[step, charge] : {std::pair(0, qint64(77)), {1, 1}}) {
        base::runningStep(0) = {.Step = quint8(step), .test_time = 800};
        InitChanStatDLL();
        EXPECT_EQ(std::pair(int(looked.Step), qint64(looked.amp_ticks)), std::pair(step, charge));
        EXPECT_EQ(+bench.status[0].Step, 1);
    }
    // A loop has led back to it.
    record(1, 1020, 2);
    record(1, 1030, 0, 1);
    base::runningStep(0) = {.Step = 1, .test_time = 1010, .visit = {.cycle = 1}};
    InitChanStatDLL();
    EXPECT_EQ(std::pair(+looked.cycle, qint64(looked.amp_ticks)), std::pair(0, qint64(2)));
    EXPECT_EQ(+bench.status[0].cycle, 1);
}

TEST_F(RunningTest, IsTakenUpInTheStepThatItsBoardWasGivenLast)
{
    base::runningStep(0).givenStep = 2;
    base::runningStep(0).visit.givenCycle = 4;
    InitChanStatDLL();
    EXPECT_EQ(std::pair(+bench.status[0].Step, +bench.status[0].cycle), std::pair(1, 3));
}

// Until then the program has not always looked at the step with the call.
TEST(Subroutine, LeavesTheStepBeforeItsCallAlsoWhereTheProgramEndsBeforeItLooksAtIt)
{
    Tester tester(linkedApi(), {.channels = 1});
    tester.addBoard();
    tester.switchOn();
    const Step endless = rest().end("StepTime", " = ", "99:0:0", "002");
    test::putProcedure(Tester::procedureFile("Inner.000"), "", {endless, endStep()});
    tester.start({Step(endless).report(" SetVar ", "atEnd: VAR1=VAR1+1"),
                  Step("SubRout ", "", "Inner").end("StepTime", " = ", "0:0:1", "003"), endStep()},
                 {0});
    ASSERT_TRUE(eventually([] { return base::runningStep(0).test_time > 0; }));

    const neighbours::Exec looking = neighbours::exec();
    neighbours::exec().ExecuteChan = [](int, bool) { return neighbours::StepPass{}; };
    neighbours::exec().ExecuteAll = [] {};
    ChForceStepDLL(0);
    EXPECT_TRUE(
        eventually([&] { return tester.positions[0].SubLvl == 1 && tester.positions[0].Stat == Active; }));
    neighbours::exec() = looking;
    tester.restart();
    EXPECT_TRUE(eventually([&] { return tester.positionExts[0].VarF[0] == 1; }));
}

TEST_F(RunningTest, IsTakenUpInTheWaveformBesideWhichItWasStopped)
{
    bench.positions[0].WFReturnStep = 1;
    bench.status[0] = {.Step = 127, .test_time = 100'000, .Rec_Number = 2};
    InitChanStatDLL();
    EXPECT_EQ(bench.status[0].Step, 1);
}

// Its last record may be that of a stop, hours ago.
TEST_F(RunningTest, IsTakenUpAsRunningAfterAResume)
{
    bench.positions[0].Stat = Active;
    bench.status[0] = {.RF1 = quint8(Mode::Suspended), .Rec_Number = 2};
    InitChanStatDLL();
    EXPECT_EQ(bench.status[0].RF1 & modeCodeMask, quint8(Mode::Rest));
}

TEST(MaxRate, ARestartOfTheProgramLosesNoSample)
{
    constexpr int channel = 1;
    Tester tester(linkedApi());
    tester.boards[0].brdType = 3;
    tester.addBoard(Bench::Transport::Udp, 50);
    tester.switchOn();
    tester.start({charge("1").end("StepTime", " = ", "0:2:0").report("Max Rate", ""), endStep()}, {channel});
    ASSERT_TRUE(eventually([&] { return tester.pointsOf(channel).size() > 1000; }));
    link::ClearChannelTableEntry(channel);
    InitChanStatDLL();

    ASSERT_TRUE(tester.reaches(channel, Completed));
    const auto points = tester.pointsOf(channel);
    expectNoGaps(points);
    EXPECT_GT(points.size(), 12000u);
    for (std::size_t i = 1; i < points.size(); ++i)
        ASSERT_NEAR(points[i].TestTime - points[i - 1].TestTime, 0.005, 0.0051) << i;
}

TEST(SingleStep, FollowsCyclesAndLoops)
{
    const dlAlgParam steps[] = {
        {.SType = 4}, {.SType = 10}, {.SType = 3}, {.SType = 1}, {.SType = 14, .ILim = 3},
        {.SType = 2}, {.SType = 7}};
    chInfoType status{};
    CountedLoops counted{};
    for (const auto &[step, counter, cycle] : {std::tuple(3, 2, 1), {3, 1, 2}, {5, 0, 2}}) {
        EXPECT_EQ(walkToWorkingStep(steps, 4, status, counted, [](int) { return 5; }), step);
        EXPECT_EQ(std::tuple(+status.loopcount[0], +status.cycle), std::tuple(counter, cycle));
    }
}

TEST(SingleStep, SendsTheNearestTimeAndVoltageAndOneReport)
{
    const dlERParam conditions[] = {{5, 3, 2500}, {1, 1, 900}, {5, 3, 3000}, {4, 3, 5}, {1, 1, 600},
                                    {},           {1, 0, 10},  {5, 0, 20},   {}};
    const auto valuesFor = [&](int stepKind) {
        std::vector<qint64> values;
        for (const dlERParam &record : endsForBoard(stepKind, 0, conditions).records)
            values.push_back(+record.Value);
        return values;
    };
    EXPECT_THAT(valuesFor(2), ElementsAre(600, 3000, 0, 10, 0));
    EXPECT_THAT(valuesFor(1), ElementsAre(600, 2147483647, 0, 10, 0));
    EXPECT_EQ(valuesFor(28).size(), 9u);
    EXPECT_EQ(endsForBoard(2, 0, conditions).sent, 0b10100);
}

class SingleStepTest : public testing::Test, protected Tester
{
protected:
    static constexpr int channel = 1;

    SingleStepTest() : Tester(linkedApi(), {.systemType = 1}) { boards[0].minorTic = 1953; }

    void SetUp() override
    {
        addBoard();
        switchOn();
        start({charge("1").end("StepTime", " = ", "0:30:0").report("StepTime", "0:1:0"), endStep()},
              {channel});
        ASSERT_TRUE(reaches(channel, Active));
    }
};

TEST_F(SingleStepTest, TheEndsOfItsBoardStayThoseOfTheBoardInTheNextRun)
{
    InitChanStatDLL();
    EXPECT_TRUE(base::procRows(channel).text[1].Ends[0].SentToFW);
}

// With its next step the board reads as running, and the stop would be sent and recorded once more.
TEST_F(SingleStepTest, ItsStopIsOverWhenTheBoardGetsTheNextStep)
{
    ChStopDLL(channel, 0, 0);
    ASSERT_TRUE(reaches(channel, Suspended));
    ChTerminateDLL(channel, 0, 0);
    ASSERT_TRUE(link::isStopPending(channel));
    ASSERT_TRUE(ForceChannelToStep(channel, 0, ForceMode::StepChange));
    EXPECT_FALSE(link::isStopPending(channel));
}

TEST_F(SingleStepTest, GetsItsNextStepAlsoWhenThatIsLostOnTheWay)
{
    ChStopDLL(channel, 0, 0);
    ASSERT_TRUE(reaches(channel, Suspended));
    simulatedBoards.front()->setFaults({.lostRequests = 1});
    EXPECT_TRUE(ForceChannelToStep(channel, 0, ForceMode::StepChange));
}

} // namespace
} // namespace engine::start
