#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/instruments.h"
#include "engine/base/neighbours/watchdogs.h"
#include "engine/base/state/arrays.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/link/commands/doors.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/firmware/download.h"
#include "engine/link/polling/multilevelpulse.h"
#include "engine/link/supervision/alarms.h"
#include "engine/link/supervision/otherboards.h"
#include "engine/link/tests/supervision/supervisedbench.h"
#include "engine/link/wire/requests.h"
#include "platform/files/files.h"
#include "platform/time/clock.h"
#include "records/channel.h"
#include "records/devices/chambermode.h"
#include "records/sysevent.h"

#include <QDeadlineTimer>

using namespace engine;
using test::asked;
using testing::ElementsAre;
using enum records::ChannelState;

namespace {

constexpr int stopCommand = 32, doorCommand = 56;
constexpr int allIsWell = 3, interlockOpen = 1, smoke = 2, both = 0;

// Channels 1 and 2 run, and 3 is with an analyzer. The board answers, but is never due for a poll.
struct Alarms : testing::Test {
    Alarms()
    {
        bench.settings.Interlock_Smoke_detect = records::wordTrue;
        bench.open();
        base::arrays().boardComms[0].NextPing = std::numeric_limits<qint64>::max();
        bench.reports(1, Active, 1);
        bench.reports(2, Active, 1);
        bench.reports(3, EDA, 0);
        neighbours::instruments().SuspendFRAStep = [](int channel) {
            asked << "analyzer";
            link::keepStanding(channel);
        };
        neighbours::watchdogs().raiseAlarm = [](const QString &text) { asked << text; };
        neighbours::watchdogs().isAlarmUnacknowledged = [] { return !asked.filter("Alarm").isEmpty(); };
    }

    void poll(int inputs)
    {
        bench.status[0].cycle = inputs << 24 | 7;
        records::MsgType poll{};
        link::BuildPollMessage(0, poll);
        // A board that was silent may first answer what it was asked before.
        ASSERT_TRUE(test::eventually([&] { return link::SendBoardMessage(poll) == link::Outcome::Status; }));
    }

    // For so many passes the alarm board's last answer was a status with these inputs.
    void read(int inputs, int passes)
    {
        for (int pass = 0; pass < passes; ++pass) {
            ASSERT_NO_FATAL_FAILURE(poll(inputs));
            UpdateStat();
        }
    }

    int alarms(records::StandstillEvent event) { return bench.countEvents(0, event); }

    int heard(int command)
    {
        return board.with([&](simulator::Board &each) { return each.heard(quint8(command)); });
    }

    test::SupervisedBench bench{{.channels = 16}};
    simulator::SimulatedBoard &board = bench.addBoard(); // the other one is out of reach
};

TEST_F(Alarms, FiveBadReadingsInARowSuspendEveryTest)
{
    read(interlockOpen, 4);
    read(allIsWell, 1);
    read(both, 4);
    EXPECT_THAT(asked, ElementsAre());
    EXPECT_TRUE(link::doors().locked);

    read(both, 1);
    EXPECT_THAT(asked, ElementsAre("analyzer", "               Interlock Alarm. All tests suspended!",
                                   testing::Property(&QString::toStdString, testing::HasSubstr("Smoke"))));
    read(both, 5);
    EXPECT_THAT((std::array{heard(stopCommand), heard(stopCommand + 1), heard(stopCommand + 2),
                            heard(stopCommand + 3)}),
                ElementsAre(0, 2, 2, 0))
        << "a bare stop for all but the analyzer's, then each cell's own";
    EXPECT_EQ(bench.countEvents(7, 2), 2);
    EXPECT_EQ(asked.filter("Alarm").size(), 2);
    EXPECT_EQ(std::pair(alarms(records::InterlockOpen), alarms(records::SmokeDetected)), std::pair(1, 1));
}

// Or a resume that was sent along with its stop would drive it in the smoke.
TEST_F(Alarms, HoldAlsoACellThatHasJustBeenSuspended)
{
    ChStopDLL(1, records::wordTrue, 0);
    EXPECT_TRUE(link::isStoppedByOperatorAlone(1));
    read(smoke, 5);
    EXPECT_FALSE(link::isStoppedByOperatorAlone(1));
}

// As where hundreds of cells come to a chamber step at once.
TEST_F(Alarms, AreSeenAlsoInAPassThatTakesLong)
{
    neighbours::instruments().followFRAChannel = [](int) { platform::sleepMs(100); };
    read(smoke, 1);
    EXPECT_TRUE(link::mustStand(1) && link::mustStand(2));
}

// As while hundreds of cells begin a waveform, or leave their chamber step: each tick takes its time.
TEST_F(Alarms, AreCountedWithThePollsWhileTheTicksAreLate)
{
    poll(smoke);
    for (const QDeadlineTimer end(2000); !end.hasExpired(); platform::sleepMs(10))
        PollTester(-1, 0, 0);
    UpdateStat();
    EXPECT_TRUE(link::mustStand(1) && link::mustStand(2));
}

TEST_F(Alarms, SmokeIsToldAlsoWhileTheDoorsAlarmWaitsForTheOperator)
{
    read(interlockOpen, 5);
    EXPECT_EQ(asked.filter("Alarm").size(), 1);
    read(both, 5);
    EXPECT_TRUE(asked.last().contains("Smoke Alarm"));
}

TEST_F(Alarms, AreInTheLogOnceEachTimeTheyStopATestWhoeverAnswersTheWindow)
{
    const auto openDoor = [&] {
        read(allIsWell, 1);
        read(interlockOpen, 5);
        return alarms(records::InterlockOpen);
    };
    EXPECT_EQ(openDoor(), 1);
    link::letRun(1); // resumed from elsewhere
    EXPECT_EQ(openDoor(), 2);
    asked.clear(); // the operator has answered, and the door is still open
    read(interlockOpen, 5);
    EXPECT_EQ(asked.filter("Alarm").size(), 1);
    EXPECT_EQ(alarms(records::InterlockOpen), 2);

    EXPECT_EQ(openDoor(), 2) << "cells are being loaded, and a suspended measurement waits at its step";
    read(smoke, 5);
    EXPECT_EQ(alarms(records::SmokeDetected), 1);
}

TEST_F(Alarms, WhatHasYetToStartOrIsOutOfReachIsSuspendedToo)
{
    bench.reports(4, Start, 0);
    bench.reports(5, Waiting, 22);
    bench.reports(8, NoController, 1);
    bench.reports(9, NoController, 0);
    bench.reports(10, Starting, 0);
    bench.reports(11, Starting, 30);
    bench.positions[11].PendingFlags = 2; // yet to be loaded
    while (link::BoardLinkState(1) > 0)
        link::SendBoardMessage(link::boardRequest(1, 0), {.TimeOutMS = 1});
    read(both, 5);
    EXPECT_TRUE(link::mustStand(4) && link::mustStand(5) && link::mustStand(8) && !link::mustStand(9)
                && link::mustStand(10) && link::mustStand(11));
    EXPECT_EQ(bench.countEvents(7, 2), 7);
}

TEST_F(Alarms, SmokeIsToldWithItsTimeAndAChannelThatTakesNoStopIsTriedAgain)
{
    bench.boards[0].brdType = 3;
    link::multiLevelPulseOf(2).Status = decltype(link::multiLevelPulseOf(2).Status)(1);
    read(smoke, 5);
    EXPECT_THAT(asked.last().toStdString(),
                testing::MatchesRegex("      Smoke Alarm .+ ..:..:.. All tests suspended!"));
    EXPECT_EQ(std::pair(bench.countEvents(7, 2), heard(stopCommand + 2)), std::pair(2, 0));

    link::multiLevelPulseOf(2) = {};
    read(allIsWell, 1);
    EXPECT_EQ(std::pair(bench.countEvents(7, 2), heard(stopCommand + 2)), std::pair(2, 1));
}

TEST_F(Alarms, WithoutTheirBoardAreMissedAloudWhileATestGoesOnElsewhere)
{
    using namespace std::chrono_literals;
    bench.reports(9, Active, 1); // on the other board
    read(allIsWell, 1);
    board.setFaults({.silent = true});
    while (link::BoardLinkState(0) > 0)
        link::SendBoardMessage(link::boardRequest(0, 0), {.TimeOutMS = 1});
    const auto isTold = [&] {
        UpdateStat();
        return alarms(records::AlarmBoardLost) > 0;
    };
    EXPECT_FALSE(test::eventually(isTold, 2s));
    ASSERT_TRUE(test::eventually(isTold, 20s));
    EXPECT_THAT(bench.messages(1).last().toStdString(),
                testing::StartsWith(
                    "Board 1 (address 0) doesn't answer. Until it is back, smoke and open doors stop"));
    UpdateStat();
    EXPECT_EQ(alarms(records::AlarmBoardLost), 1);
}

TEST_F(Alarms, InputsCountOnlyWhenSupervisedAndKnown)
{
    for (int pass = 0; pass < 6; ++pass)
        UpdateStat(); // the last answer was none, then that to the door lock
    bench.settings.Interlock_Smoke_detect = 0;
    read(both, 6);
    EXPECT_THAT(asked, ElementsAre());
}

TEST_F(Alarms, TheDoorsOpenTenFullMinutesAfterTheLastTest)
{
    read(allIsWell, 2);
    EXPECT_EQ(heard(doorCommand), 1);
    bench.reports(1, Active, 30);
    bench.reports(2, Active, 31);
    read(allIsWell, 1);
    for (int call = 0; call < 6000; ++call)
        UpdateTimer();
    EXPECT_EQ(heard(doorCommand), 1);
    UpdateTimer();
    EXPECT_EQ(heard(doorCommand), 2);
    EXPECT_TRUE(bench.statusTexts.contains("Doors will unlock in 595 seconds"));
}

TEST_F(Alarms, AnOrderToTheDoorsIsRepeatedUntilTheBoardAnswers)
{
    base::debugSettings().ReTxCountSysTyp0 = 0;
    const auto isLocked = [&] {
        const auto stored = platform::readFile(bench.sysPath + "\\Doors.cfg");
        return std::pair(link::doors().locked, stored && *stored == "\1");
    };
    poll(allIsWell);
    board.setFaults({.lostReplies = 1});
    UpdateStat();
    EXPECT_EQ(isLocked(), std::pair(false, false));
    EXPECT_TRUE(test::eventually([&] {
        read(allIsWell, 1);
        return link::doors().locked;
    }));
    EXPECT_EQ(std::pair(heard(doorCommand), isLocked()), std::pair(2, std::pair(true, true)));

    bench.reports(1, Active, 30);
    bench.reports(2, Active, 31);
    read(allIsWell, 1);
    while (link::doors().seconds < 600) {
        board.setFaults({.lostRequests = 1});
        UpdateTimer();
    }
    board.setFaults({});
    EXPECT_EQ(std::pair(heard(doorCommand), isLocked()), std::pair(2, std::pair(false, true)));
    for (int call = 0; call < 10; ++call)
        UpdateTimer();
    EXPECT_EQ(std::pair(heard(doorCommand), isLocked()), std::pair(3, std::pair(false, false)));
}

TEST_F(Alarms, TheDoorsWaitForABoardThatIsOutOfReach)
{
    const auto loseBoard = [&] {
        board.setFaults({.silent = true});
        while (link::BoardLinkState(0) > 0)
            link::SendBoardMessage(link::boardRequest(0, 0), {.TimeOutMS = 1});
        UpdateStat();
    };
    loseBoard();
    EXPECT_FALSE(link::doors().locked);
    board.setFaults({});
    read(allIsWell, 1);
    EXPECT_EQ(std::pair(heard(doorCommand), link::doors().locked), std::pair(1, true));

    bench.reports(1, Active, 30);
    bench.reports(2, Active, 31);
    read(allIsWell, 1);
    loseBoard();
    for (int step = 0; step < 200; ++step)
        link::DoorUnlockCountdown(0);
    board.setFaults({});
    read(allIsWell, 1);
    link::DoorUnlockCountdown(0);
    EXPECT_EQ(std::pair(heard(doorCommand), link::doors().countdownRunning), std::pair(2, false));
}

TEST_F(Alarms, AChamberFaultSuspendsItsChannelsInTheModesThatReportOne)
{
    neighbours::devices().chamberReportsFault = [](int) { return true; };
    bench.positions[1].EVchamber = 1;
    bench.positions[2].EVchamber = 3;
    for (const auto &[mode, suspended] : {std::pair(3, 0), {61, 1}, {62, 2}}) {
        bench.settings.Environmental_Chamber = qint16(mode);
        read(allIsWell, 1);
        EXPECT_EQ(bench.countEvents(7, 2), suspended) << mode;
        EXPECT_EQ(alarms(records::ChamberFaulty), suspended) << mode;
    }
    bench.positions[3].EVchamber = 2; // with the analyzer, which is asked again and again
    read(allIsWell, 3);
    EXPECT_EQ(alarms(records::ChamberFaulty), 3);
}

TEST_F(Alarms, AChamberFaultIsSeenAlsoWhileTheTicksStandStill)
{
    neighbours::devices().chamberReportsFault = [](int) { return true; };
    bench.settings.Environmental_Chamber = records::CanChamberPerChannel;
    bench.positions[1].EVchamber = 1;
    poll(allIsWell);
    EXPECT_TRUE(test::eventually([] {
        link::superviseMeanwhile();
        return link::mustStand(1);
    }));
}

TEST_F(Alarms, TheOperatorReadsWhichChamberHasFailedAsLongAsItsTestsStand)
{
    static bool isFaulty;
    isFaulty = true;
    neighbours::devices().chamberReportsFault = [](int chamber) { return isFaulty && chamber <= 2; };
    bench.settings.Environmental_Chamber = records::CanChamberPerChannel;
    for (const int channel : {1, 2, 3})
        bench.positions[channel].EVchamber = qint16(channel);
    bench.reports(4, Suspended, 0); // by the operator, long before
    bench.positions[4].EVchamber = 2;
    const QString bothFailed = "Fault of chambers 1 and 2. All tests there have been suspended.";
    const QString bothRepaired = "The fault of chambers 1 and 2 is over. Tests there wait to be resumed.";
    const auto told = [&] {
        bench.statusTexts.clear();
        read(allIsWell, 2);
        ProcessEVChamber();
        return bench.statusTexts.filter("ault of"); // the other board times out
    };
    EXPECT_THAT(told(), ElementsAre(bothFailed, bothFailed))
        << "at once, and each time that others may have hidden it";
    isFaulty = false;
    EXPECT_THAT(told(), ElementsAre(bothRepaired, bothRepaired)) << "nobody has resumed them";
    link::letRun(1);
    bench.positions[1].Stat = Active;
    EXPECT_THAT(told().join(u'|').toStdString(), testing::StartsWith("The fault of chamber 2 is over."));
    bench.positions[2].Stat = Completed;
    EXPECT_THAT(told(), ElementsAre()) << "channel 4 stands for another reason";
}

// With many boards, a pass of the polling takes many times as long as a stop.
TEST(AlarmSweep, DoesNotPollAllBoardsBetweenTwoStops)
{
    constexpr int boards = 16, pollCommand = 255;
    test::SupervisedBench bench({.channels = 8 * boards});
    bench.settings.Interlock_Smoke_detect = records::wordTrue;
    bench.settings.MaxPingRate = 0; // all are always due
    for (int board = 0; board < boards; ++board)
        bench.addBoard().setFaults({.lateReplies = 10'000, .delay = std::chrono::milliseconds(1)});
    bench.open();
    neighbours::watchdogs().raiseAlarm = [](const QString &text) { asked << text; };
    for (int channel = 0; channel < 8 * boards; channel += 4)
        bench.reports(channel, Active, 1);

    bench.status[0].cycle = smoke << 24;
    records::MsgType poll{};
    link::BuildPollMessage(0, poll);
    for (int pass = 0; pass < 5; ++pass) {
        ASSERT_EQ(link::SendBoardMessage(poll), link::Outcome::Status);
        UpdateStat();
    }
    int polls = 0;
    for (const auto &board : bench.simulatedBoards)
        polls += test::heard(*board, pollCommand);
    EXPECT_EQ(bench.countEvents(7, 2), 2 * boards);
    EXPECT_LT(polls, boards * boards); // one pass behind each stop would be twice as many
}

TEST(LostBoards, StopEachChannelThatDependsOnThemOnce)
{
    test::SupervisedBench bench({.auxBoards = 2});
    bench.addBoard();
    bench.open();
    base::arrays().auxAssignments[0].AbsAuxPos = {128};
    base::arrays().auxAssignments[1].AbsAuxPos = {5, 129, 130};
    base::arrays().auxAssignments[2].AbsAuxPos = {129};
    bench.chParms[3].chg.TempMaxChanTemp = 140; // its over-temperature protection
    bench.reports(0, Active, 1);
    bench.reports(1, Active, 1);
    bench.reports(3, Active, 1);
    bench.boards[0].brdType = 3;
    link::multiLevelPulseOf(3).Status = link::MultiLevelPulse::Pulsing;
    ChStopDLL(3, records::wordTrue, 0); // has to wait for the pulse's end
    while (link::BoardLinkState(2) > 0)
        link::SendBoardMessage(link::boardRequest(2, 0), {.TimeOutMS = 1});
    UpdateStat();
    UpdateStat();
    EXPECT_EQ(std::tuple(bench.countEvents(1, 31), bench.countEvents(1, 541), bench.countEvents(1, 138)),
              std::tuple(1, 2, 2));
    for (const int channel : {1, 3})
        EXPECT_EQ(base::arrays().safety[channel].ProblemBM, 1u << 17);
}

TEST(LostBoards, StopTheTestsThatReadTheirDigitalInputsOrHaveOutputsOnThere)
{
    test::SupervisedBench bench({.auxBoards = 2});
    bench.settings.SW_DIG_IN_Boards = bench.settings.SW_DIG_OUT_Boards = 16;
    bench.addBoard();
    bench.open();
    auto &lines = base::arrays().digitalLines;
    lines[1].DigIN[3] = 485;
    lines[2].DigOut[1] = lines[4].DigOut[1] = 490;
    lines[3].DigOut[1] = 9;
    struct Case {
        int gui, auxBoard;
        std::vector<int> stopped;
    };
    for (const auto &[gui, auxBoard, stopped] : {Case{0, 0, {3}},
                                                 {0, 1, {1, 2}},
                                                 {records::DigitalIoVariant, 0, {2, 3}},
                                                 {records::DigitalIoVariant, 1, {}}}) {
        bench.settings.Special_GUI = qint16(gui);
        for (const int channel : {0, 1, 2, 3, 4}) {
            link::letRun(channel);
            bench.reports(channel, Active, 1);
            base::arrays().channelInfo[channel].DigOUT = channel == 2 || channel == 3 ? 0b10 : 0;
        }
        link::AuxOrSmbBoardFailed(1 + auxBoard);
        std::vector<int> standing;
        std::ranges::copy_if(std::array{0, 1, 2, 3, 4}, std::back_inserter(standing), link::mustStand);
        EXPECT_EQ(standing, stopped) << gui << ", board " << auxBoard;
    }
}

TEST(LostBoards, ThoseWithADueResetGetItBetweenTwoPolls)
{
    constexpr int resetCommand = 248;
    test::SupervisedBench bench({.channels = 16});
    simulator::SimulatedBoard &board = bench.addBoard();
    bench.addBoard();
    bench.open();
    board.setFaults({.silent = true});
    link::resetForDownload(0);
    board.setFaults({});
    ASSERT_TRUE(test::eventually([] {
        PollTester(0, 0, 7);
        return link::BoardLinkState(0) == link::LinkRecord::healthy;
    }));

    bench.engine->SetInsertQuickViewDataCallBack([](qint32) { UpdateStat(); }); // in the middle of the poll
    PollTester(1, 0, 7);
    EXPECT_EQ(test::heard(board, resetCommand), 0);
    UpdateStat();
    EXPECT_EQ(test::heard(board, resetCommand), 1);
}

TEST(LostBoards, ASmartBatteryBoardStopsOneChannelAPassUnlessItMayGoOn)
{
    test::SupervisedBench bench;
    bench.settings.SMB2_Boards = 1;
    bench.addBoard();
    bench.open();
    for (const int channel : {0, 1, 2}) {
        bench.positions[channel] = {.SMBbrd = 1, .SmartBatteryFlags = channel == 0};
        bench.reports(channel, Active, 1);
    }
    for (const auto &[option, stopped] : {std::pair(3, 0), {2, 1}, {1, 2}, {2, 2}, {0, 3}}) {
        bench.settings.LostSMBOption = qint16(option);
        link::AuxOrSmbBoardFailed(1);
        EXPECT_EQ(bench.countEvents(1, 542), stopped) << option;
    }
    EXPECT_EQ(base::arrays().safety[0].ProblemBM, 1u << 18);
}

} // namespace
