#include "engine/base/neighbours/exec.h"
#include "engine/base/neighbours/instruments.h"
#include "engine/base/neighbours/start.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/link/commands/pendingstops.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/polling/multilevelpulse.h"
#include "engine/link/tests/supervision/supervisedbench.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"
#include "platform/time/clock.h"
#include "records/channel.h"
#include "records/dataheader.h"

#include <QScopedValueRollback>

using namespace engine;
using platform::trimmedText;
using test::asked;
using test::putFile;
using testing::ElementsAre;
using enum records::ChannelState;

namespace {

// Channel 0 on a board that never answers, and a start that only notes what it was asked.
struct Transitions : testing::Test {
    Transitions()
    {
        bench.initialize();
        neighbours::start().StartTestOnChannels = [](StartRequest request) {
            records::VBPositionData &started = base::shared().positions[request.channel];
            const records::TRegimeSlot &slot = base::shared().regimeSlots[request.channel];
            asked << QStringList{QString::number(int(request.kind)), QString::number(started.SubLvl),
                                 request.subName + request.RegimeProcName, trimmedText(slot.RegimeEntryName),
                                 trimmedText(slot.RegimeDataName)}
                         .join(u' ')
                         .trimmed();
            if (request.RegimeProcName == "Refused.000"
                || (!request.RegimeProcName.isEmpty() && started.RegimePos == 0))
                return StartResult::NoChannels;
            started.Stat = Start;
            platform::setField(started.ProcName, request.RegimeProcName);
            return StartResult::Accepted;
        };
        neighbours::start().prepareCall = [](int, const QString &) { return true; };
        neighbours::start().ArchiveChannelFiles = [](int) { return true; };
        neighbours::start().ClearChannelPosition = [](int channel) {
            base::shared().positions[channel] = {};
        };
    }

    void putProcedure(const QString &name) { putFile(bench.rootPath + "\\Procedur\\" + name, "x"); }

    void endsRegimeLine(int line, const QString &note = {})
    {
        putFile(regimeFiles + "Cell 1.5.QRF.001", "One\r\n Two.000 \r\nLost\r\nRefused\r\n");
        for (const char *entry : {"0001", "0002", "0004"})
            putFile(regimeFiles + "Cell 1.5." + entry + ".001", "x");
        asked.clear();
        position = {.Mass = 45, .RegimePos = quint16(line), .SMRFlag = 1};
        platform::setField(position.DataFileName, u"Cell 1.5_007.001");
        bench.standsAt(0, 3, {.Listing = note});
        bench.reports(0, Active, 31);
        bench.follow(0);
        bench.follow(0);
    }

    test::SupervisedBench bench;
    records::VBPositionData &position = bench.positions[0];
    const QString regimeFiles = bench.sysPath + "\\Active\\RegimeFiles\\";
};

TEST_F(Transitions, ACallGoesOnWhenTheBoardConfirmsNothing)
{
    putFile(bench.rootPath + "\\Waveforms\\Drive.QWF", "x");
    bench.standsAt(0, 1, {.SType = "WaveForm", .Value = " Drive "});
    bench.reports(0, Active, 26);
    bench.follow(0);
    EXPECT_THAT(asked, ElementsAre("1 1 Drive.QWF"));
    EXPECT_EQ(std::tuple(+position.StSubFlag, position.Flags & 2, +bench.status[0].RF1),
              std::tuple(129, 2, 0));
    EXPECT_EQ(bench.countEvents(0, 70), 2);
}

TEST_F(Transitions, NeitherACallNorAnOldStatusUndoesAStopThatTheBoardMissed)
{
    putProcedure("Pulse.000");
    bench.standsAt(0, 1, {.SType = "SubRout ", .Value = "Pulse"});
    bench.reports(0, Active, 26);
    SafetyChStopDLL(0, 4);
    bench.follow(0);
    EXPECT_THAT(asked, ElementsAre());
    EXPECT_EQ(position.Stat, Suspended);

    for (const int mode : {1, 22}) {
        bench.reports(0, ShutDown, mode);
        bench.follow(0);
        EXPECT_EQ(position.Stat, ShutDown) << mode;
    }
}

TEST_F(Transitions, AStopThatHadToWaitForAPulseReachesAChannelAtItsChamber)
{
    bench.boards[0].brdType = 3;
    bench.reports(0, Active, 20);
    link::multiLevelPulseOf(0).Status = link::MultiLevelPulse::Pulsing;
    ChStopDLL(0, records::wordTrue, 0);
    EXPECT_FALSE(link::isStopPending(0));

    link::multiLevelPulseOf(0).Status = link::MultiLevelPulse::None;
    bench.reports(0, Active, 22);
    bench.follow(0);
    EXPECT_TRUE(link::isStopPending(0));
}

TEST_F(Transitions, AnAnalyzerThatFailsKeepsNoCellFromItsStop)
{
    const QScopedValueRollback failing(
        neighbours::instruments().analyzerHasCell,
        +[](int) -> bool { throw std::runtime_error("The analyzer is gone."); });
    ChStopDLL(0, records::wordTrue, 0);
    SafetyChStopDLL(1, 4);
    for (const int channel : {0, 1})
        EXPECT_TRUE(link::isStopPending(channel) && link::mustStand(channel)) << channel;
}

TEST_F(Transitions, AMissingSubroutineIsToldOnceAndCalledAfterTheResume)
{
    bench.standsAt(0, 1, {.SType = "SubRout ", .Value = "Pulse"});
    bench.reports(0, Active, 26);
    bench.follow(0);
    bench.status[0].RF1 = 26;
    bench.follow(0);
    EXPECT_EQ(std::pair(position.Stat, +position.SubLvl), std::pair(Suspended, 0));
    EXPECT_EQ(bench.countEvents(0, 70), 1);
    EXPECT_TRUE(test::eventually([&] {
        return bench.user.seen().contains(
            "Subroutine on channel 1. The subroutine procedure named: Pulse.000 is missing. Restore it, "
            "click OK and then resume the channel.");
    }));

    putProcedure("Pulse.000");
    link::letRun(0);
    bench.reports(0, Starting, 26);
    bench.follow(0);
    EXPECT_THAT(asked, ElementsAre("1 1 Pulse.000"));
}

TEST_F(Transitions, WhatWaitsToBeLoadedIsNotOverByTheEndOfTheProcedureBefore)
{
    position.PendingFlags = 2;
    for (const int mode : {26, 31}) {
        bench.reports(0, Available, mode);
        bench.follow(0);
        EXPECT_EQ(position.Stat, Available) << mode;
    }
}

TEST_F(Transitions, AStopHoldsForWhatWaitsToBeLoadedAlsoWhenTheBoardStands)
{
    position.PendingFlags = 2;
    link::keepStanding(0);
    bench.reports(0, Suspended, 30);
    bench.follow(0);
    EXPECT_TRUE(link::mustStand(0));
}

// The program may end there, and the next run completes the reset only of a channel in that state.
TEST_F(Transitions, AChannelWhoseTestHasBeenPutAwayIsNotSuspended)
{
    bench.reports(0, Reset, 30);
    position.HdrPtr = 0;
    bench.follow(0);
    EXPECT_EQ(position.Stat, Reset);
}

// Nor does its board's last answer tell of another end or problem.
TEST_F(Transitions, WhatIsBeingResetNeitherEndsNorFailsOnceMore)
{
    for (const auto &[mode, RF2] : {std::pair(29, 200), {31, 193}}) {
        bench.reports(0, Reset, mode, RF2);
        position.HdrPtr = 0;
        bench.follow(0);
        EXPECT_EQ(position.Stat, Reset) << mode;
    }
    EXPECT_EQ(bench.events().size(), 0);
}

// Or else nobody would look at smoke or doors until the last of hundreds has its next procedure.
TEST_F(Transitions, CallsOfManyChannelsTakeSeveralPasses)
{
    constexpr int channels = 8;
    putProcedure("Pulse.000");
    neighbours::start().prepareCall = [](int, const QString &) {
        platform::sleepMs(100);
        return true;
    };
    for (int channel = 0; channel < channels; ++channel) {
        bench.standsAt(channel, 1, {.SType = "SubRout ", .Value = "Pulse"});
        bench.reports(channel, Active, 26);
    }
    std::vector<qsizetype> called;
    while (asked.size() < channels && called.size() < channels) {
        link::beginPassOverChannels();
        for (int channel = 0; channel < channels; ++channel) {
            if (bench.positions[channel].Stat == Active)
                link::UpdateChannelState(26, 0, channel);
        }
        called.push_back(asked.size());
    }
    EXPECT_LT(called.front(), channels);
    EXPECT_EQ(called.back(), channels);
}

TEST_F(Transitions, WhatWaitsForTheCallsOfOthersIsStoppedByAnAlarm)
{
    putProcedure("Pulse.000");
    neighbours::start().prepareCall = [](int, const QString &) {
        platform::sleepMs(400);
        return true;
    };
    bench.standsAt(0, 1, {.SType = "SubRout ", .Value = "Pulse"});
    bench.reports(0, Active, 26);
    bench.reports(1, Available, 31); // its board is back
    bench.positions[1].SubLvl = 1;
    bench.follow(0);
    link::UpdateChannelState(31, 0, 1);
    EXPECT_TRUE(link::goesOnUnlessStopped(1));
}

TEST_F(Transitions, AReturnFindsItsCallerInTheHeaderBefore)
{
    const QByteArray text = "Main.000see Other.000";
    const records::HeaderType caller{.testNamePtr = 417, .testAlgPtr = qint32(417 + text.size())},
        called{.LastHdr = 1};
    putFile(bench.sysPath + "\\Active\\Cell.001",
            platform::bytesOf(caller).toByteArray().append(text).append(platform::bytesOf(called)));
    position = {.SubLvl = 2, .HdrPtr = caller.testAlgPtr, .Flags = 2};
    bench.reports(0, Active, 31);
    bench.follow(0);
    EXPECT_EQ(std::tuple(position.Stat, +position.SubLvl, +position.Flags), std::tuple(Suspended, 2, 4));
    EXPECT_THAT(asked, ElementsAre());

    putProcedure("Main.000");
    link::letRun(0);
    bench.reports(0, Starting, 31);
    bench.follow(0);
    EXPECT_THAT(asked, ElementsAre("3 2 Main.000"));
    EXPECT_EQ(std::tuple(position.Stat, +position.SubLvl, +position.StSubFlag, +position.Flags),
              std::tuple(Start, 1, 2, 4));
    EXPECT_EQ(bench.countEvents(7, 4), 0);
}

// As where the program knows nothing of the latest tests.
TEST_F(Transitions, AllThatIsDrivenWithoutATestIsToldInOneMessage)
{
    for (const int channel : {1, 2, 4}) {
        bench.reports(channel, Available, 1);
        UpdateStat();
    }
    UpdateStat();
    EXPECT_TRUE(test::eventually([&] {
        return bench.user.seen().contains(
            "Channels 2, 3 and 5 were being driven without a test. They are being stopped.");
    }));
}

TEST_F(Transitions, AReturnWhoseDataFileIsAwayAsksForThat)
{
    position = {.SubLvl = 1, .HdrPtr = 1};
    bench.reports(0, Active, 31);
    bench.follow(0);
    EXPECT_TRUE(test::eventually([&] {
        return bench.user.seen().contains(
            "Subroutine on channel 1. The data file of its test cannot be read. "
            "Restore it, click OK and then resume the channel.");
    }));
}

TEST_F(Transitions, ARegimeGoesWhereItsLastStepSays)
{
    const struct {
        int line;
        const char *note;
        records::ChannelState state;
        int nextLine;
        const char *start;
    } cases[] = {
        {1, "", Start, 2, "5 0 Two.000 Cell 1.5.0002.001 Cell 1.5_001"},
        {2, " [regime  goto  1] again", Start, 1, "5 0 One.000 Cell 1.5.0001.001 Cell 1.5_000"},
        {1, "[REGIME GOTO x]", Start, 2, "5 0 Two.000 Cell 1.5.0002.001 Cell 1.5_001"},
        {1, "[REGIME TERMINATE]", Completed, 0, ""},
        {4, "", Completed, 0, ""},
        {2, "", Problem, 2, ""},
        {3, "", Problem, 3, "5 0 Refused.000 Cell 1.5.0004.001 Cell 1.5_003"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(&c - cases);
        endsRegimeLine(c.line, c.note);
        EXPECT_EQ(std::tuple(position.Stat, +position.RegimePos, +position.Mass),
                  std::tuple(c.state, c.nextLine, 45));
        EXPECT_EQ(asked.join(u'|'), c.start);
        EXPECT_EQ(trimmedText(bench.regimeSlots[0].RegimeDataName), "");
        EXPECT_EQ(bench.countEvents(7, 4), &c - cases + 1);
    }
}

TEST_F(Transitions, ARegimeThatMissesItsNextLineStillWaitsForTheResumeWhenItsBoardIsBack)
{
    endsRegimeLine(2);
    position.Stat = Available; // as after the loss of the board
    bench.follow(0);
    EXPECT_EQ(std::pair(position.Stat, +position.RegimePos), std::pair(Problem, 2));
}

TEST_F(Transitions, ALineThatIsDueOutlastsTheMemoryOfItsBoard)
{
    endsRegimeLine(1);
    constexpr quint8 mustStand = 1, lineIsDue = 4;
    for (const auto &[flags, smtbat, state] :
         {std::tuple(mustStand | lineIsDue, 1, Suspended), {lineIsDue, 0, Start}}) {
        position.PendingFlags = quint8(flags);
        position.smtbat = quint16(smtbat);
        platform::setField(position.DataFileName, u"Cell 1.5_000.001");
        bench.reports(0, Available, 0);
        bench.follow(0);
        EXPECT_EQ(std::pair(position.Stat, +position.RegimePos), std::pair(state, 2));
    }
}

TEST_F(Transitions, ALineThatRunsAgainMovesItsOldDataAside)
{
    const QString archive = bench.sysPath + "\\Archive";
    for (const char *name : {"\\Cell 1.5_000.001", "\\Cell 1.5_000_000.001", "\\testpro\\Cell 1.5_000.501"})
        putFile(archive + name, name);
    endsRegimeLine(2, "[REGIME GOTO 1]");
    EXPECT_THAT(platform::findFiles(archive, "*"),
                ElementsAre("Cell 1.5_000_000.001", "Cell 1.5_000_001.001"));
    EXPECT_THAT(platform::findFiles(archive + "\\testpro", "*"), ElementsAre());
    EXPECT_EQ(position.SMRFlag, 0);
}

TEST_F(Transitions, ARegimeKeepsDataThatCouldNotBeArchived)
{
    const QString file = putFile(bench.sysPath + "\\Active\\Cell 1.5_007.001", "data");
    neighbours::start().ArchiveChannelFiles = [](int) { return false; };
    endsRegimeLine(1);
    EXPECT_EQ(std::pair(position.Stat, +position.RegimePos), std::pair(Problem, 1));
    EXPECT_EQ(test::contentOf(file), "data");
    EXPECT_EQ(std::pair(bench.countEvents(1, 546), bench.countEvents(7, 5)), std::pair(1, 0));
    EXPECT_THAT(asked, ElementsAre());
}

// It has left its chamber step in the outage, and each status of a neighbour comes with a new data point.
TEST(BusyBoard, TellsOfEachChannelBeforeOneSeemsToWaitStill)
{
    constexpr int channel = 7, neighbour = 0;
    test::SupervisedBench bench({.systemType = 6}); // where a data point takes the place of a status
    static simulator::SimulatedBoard *board;
    board = &bench.addBoard();
    bench.open();
    base::arrays().boardComms[0].NextPing = std::numeric_limits<qint64>::max(); // as behind many others
    test::Charge().startOn(*board, neighbour);
    neighbours::exec().ExecuteChan = [](int, bool isDataPoint) {
        if (!isDataPoint)
            board->with(
                [](simulator::Board &each) { each.channel(neighbour).takeReport(simulator::Report); });
        link::beginPassOverChannels(); // a laboratory's own library may let the main timer run in a poll
        return neighbours::StepPass{};
    };
    bench.reports(channel, Available, 22);
    bench.follow(channel);
    EXPECT_EQ(bench.stateOf(channel), Available);
}

} // namespace
