#include "engine/start/tests/road/startfixture.h"

#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/dialogs.h"
#include "engine/base/neighbours/exec.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/stores/disksync.h"
#include "engine/link/polling/waiting.h"
#include "engine/start/board/turns.h"
#include "engine/start/request/pendingstart.h"
#include "platform/time/clock.h"
#include "records/channelstate.h"
#include "records/devices/auxiliary.h"
#include "testing/bench/waveform.h"

namespace engine::start {
namespace {

TEST_F(StartTest, PreparesTheSelectedChannelsAndNothingElse)
{
    switchOn();
    records::TStartTestParams params{
        .subChNr = -1, .StartCycle = 5, .TotCycles = 10, .Crate = -1, .Mass = 2.5};
    platform::setField(params.TName, u"Thirteen1");
    platform::setField(params.PName, u"Plain.000");
    bench.positions[2].Stat = Selected;
    putFile(activeFolder + "\\TestPro\\Cut short.503", "of a start that was never stored");
    StartTestDLL(&params);

    const records::VBPositionData &position = bench.positions[2];
    EXPECT_EQ(position.Stat, Start);
    EXPECT_EQ(bench.positions[0].Stat, Available);
    EXPECT_EQ(bench.startPending, -1);
    EXPECT_EQ(
        std::tuple(position.initCycle, position.EndCycle, position.CrateVal, position.Mass, position.ID),
        std::tuple(5, 16, 0, 2.5, 77));
    EXPECT_EQ(platform::trimmedText(position.DataFileName), "Thirteen1.003");
    EXPECT_EQ(platform::trimmedText(position.Dref), "");
    EXPECT_EQ(platform::trimmedText(position.ProcName), "Plain");
    EXPECT_EQ(platform::trimmedText(position.ProcComment), "One charge");
    EXPECT_THAT(findFiles(activeFolder + "\\TestPro", "*"), ElementsAre("Thirteen1.503"));
    EXPECT_EQ(contentOf(activeFolder + "\\TestPro\\Thirteen1.503"), contentOf(procedureFile));
    EXPECT_EQ(startsHeard(2), 0);
}

TEST_F(StartTest, RefusesBadNamesAndWhatItCannotServeBeforeTouchingAChannel)
{
    switchOn();
    putFile(archive + "\\Old.004", "x");
    putFile(archive + "\\TestPro\\Older.504", "x");
    using enum StartResult;
    const std::pair<StartRequest, StartResult> cases[] = {
        {{.TName = "A"}, NoProcedure},
        {{.PName = "Plain.000", .TName = QString(257, u'a')}, NameTooLong},
        {{.PName = "Plain.000", .TName = "old"}, NameInArchive},
        {{.PName = "Plain.000", .TName = "Older"}, NameInTestPro},
        {{.PName = "Plain.000", .TName = "..\\A"}, InvalidName},
        {{.PName = "..\\Plain.000", .TName = "A"}, InvalidName},
        {{.PName = "Plain.999", .TName = "A"}, InvalidName},
        {{.PName = "Plain.000", .TName = QString(126, u'ä')}, NameTooLong},
        {{.kind = records::StartKind::SuspendModifyResume, .PName = "Plain.000", .TName = "A"}, NotSuspended},
        {{.RegimeName = "Life.QRF", .PName = "Plain.000", .TName = "A"}, RegimeOnManyChannels},
        {{.ChamberNum = 4, .PName = "Plain.000", .TName = "A"}, ChamberInUse},
        {{.CANprof = "..\\System.ini", .PName = "Plain.000", .TName = "A"}, InvalidName},
        {{.CANprof = "Lost.CAN", .CANpos = 0, .PName = "Plain.000", .TName = "A"}, InvalidName},
    };
    bench.settings.CAN_Channels = 1;
    bench.positions[0].Stat = bench.positions[1].Stat = Selected;
    bench.positions[5].EVchamber = bench.positions[6].EVchamber = 4;
    for (const auto &[refused, result] : cases)
        EXPECT_EQ(StartTestOnChannels(refused), result);

    EXPECT_EQ(bench.positions[0].Stat, Selected);
    EXPECT_EQ(bench.startPending, 0);
    EXPECT_TRUE(isTold("Older is not a unique filename. Look in TestPro."));
    EXPECT_TRUE(isTold("Chamber no. 4 is use by channel(s) 6, 7, "));
}

TEST_F(StartTest, EachTestKeepsWhatWasEnteredForItWhileItWaitsBehindOthers)
{
    constexpr int initialDataPointer = 88;
    switchOn();
    bench.settings.Initialization_Screen = 2;
    bench.initial2Data.LoadRes = 7;
    ASSERT_EQ(request({0}), StartResult::Accepted);
    bench.initial2Data.LoadRes = 9; // for the next one
    bench.sendStartMessages();
    const QByteArray file = contentOf(activeFolder + "\\Cell7.001");
    const auto entered = valueAt<records::TInitial2Data>(file, valueAt<qint32>(file, initialDataPointer) - 1);
    EXPECT_EQ(+entered.LoadRes, 7);
}

TEST_F(StartTest, ARefusedAdvancedStartLeavesNoRecordBehind)
{
    switchOn();
    using enum StartResult;
    const std::pair<records::TAdvancedStartData, StartResult> cases[] = {
        {{.AdvStart = -1, .AdvChannel = 1}, NotSelected},
        {{.AdvStart = -1, .AdvChannel = 99}, NotSelected},
        {{.AdvStart = -1, .JumpStart = -1}, NotActive},
        {{.AdvStart = -1, .Cycle = 65500}, InvalidEntry},
        {{.AdvStart = -1, .AppendToArchive = -1}, FileFailure},
    };
    ordinary.TotCycles = 100;
    for (const auto &[record, result] : cases) {
        bench.advancedStart = record;
        EXPECT_EQ(request({0}), result);
        EXPECT_EQ(bench.advancedStart.AdvStart, 0);
        EXPECT_EQ(bench.positions[0].Stat, Selected);
    }
    bench.advancedStart.AdvStart = -1;
    ordinary.RegimeName = "Life.QRF";
    EXPECT_EQ(request({0}), AdvancedRegime);
}

TEST_F(StartTest, ARequestFromTheRemoteFolderIsAnsweredThere)
{
    switchOn();
    const QString errors = putFile(Bench::rootPath + "\\RemoteCtrl\\RemError.0003", "");
    putFile(archive + "\\Old.004", "x");
    platform::setField(bench.regimeSlots[2].RegimeEntryName, u"Plain");
    platform::setField(bench.regimeSlots[2].RegimeDataName, u"Old");
    ordinary = {.channel = 2, .kind = records::StartKind::LeaveSubroutine};
    EXPECT_EQ(request({2}), StartResult::NameInArchive);
    EXPECT_TRUE(contentOf(errors).startsWith("Old is not a unique filename."));

    platform::setField(bench.regimeSlots[2].RegimeDataName, u"New");
    start({2});
    EXPECT_THAT(findFiles(activeFolder, "*"), ElementsAre("New.003"));
}

// Its request has the kind of a regime that goes on, which may meet its name in the archive.
TEST_F(StartTest, AFormationShellGetsNoNameThatIsTaken)
{
    switchOn();
    putFile(archive + "\\Old.004", "x");
    platform::setField(bench.regimeSlots[2].RegimeEntryName, u"Plain");
    platform::setField(bench.regimeSlots[2].RegimeDataName, u"Old");
    ordinary = {.channel = 2, .kind = records::StartKind::NextInRegime};
    EXPECT_EQ(request({2}), StartResult::NameInArchive);
}

TEST_F(StartTest, AFailedStartRestoresTheLimitsAndSparesTestsThatGoOn)
{
    bench.settings.UseParallelR = records::wordTrue;
    switchOn();
    start({3});
    bench.positions[3].Stat = Suspended;
    ASSERT_EQ(StartTestOnChannels(
                  {.channel = 3, .kind = records::StartKind::SuspendModifyResume, .PName = "Plain.000"}),
              StartResult::Accepted);

    test::putProcedure(Bench::rootPath + "\\Procedur\\Bad.000", "", {charge("99")});
    ordinary = {.VDivLoR = 1, .VDivHiR = 1, .ChamberNum = 2, .PName = "Bad.000", .TName = "Bad"};
    start({0});
    EXPECT_EQ(std::tuple(bench.positions[0].Stat, +bench.positions[0].EVchamber, +bench.chParms[0].maxV),
              std::tuple(Available, 0, 5));
    EXPECT_EQ(bench.startPending, -1);
    EXPECT_TRUE(eventually([&] {
        NewSentStartMsg();
        return startsHeard(3) == 2;
    }));
}

// A pack of 32 V on a channel of 5 V and 5 A.
TEST_F(StartTest, BehindADividerAWaveformMayHaveThePowerOfThePack)
{
    bench.settings.UseParallelR = records::wordTrue;
    switchOn();
    putWaveform("Drive", levels("C|P|60|||9999||||T|1|4"));
    putProcedure({Step("ZodeZaro", "", "Drive"), endStep()});
    for (const float high : {7.f, 0.f}) {
        ordinary.VDivHiR = high;
        ordinary.VDivLoR = 1;
        ordinary.TName = QString("Pack%1").arg(high);
        start({high > 0 ? 1 : 2});
    }
    EXPECT_EQ(startsHeard(1), 1) << bench.user.seen().join(u' ').toStdString();
    EXPECT_EQ(std::pair(startsHeard(2), +bench.chParms[2].maxV), std::pair(0, 5.f));
}

TEST_F(StartTest, AHighPowerSystemStartsOneChannelAtATimeAndSaysSo)
{
    bench.settings.SystemType = 5;
    switchOn();
    start({0, 3});
    EXPECT_TRUE(isTold("Channel 1 was not started, because another one is being started."));
    expectAbandoned(0);
    expectAbandoned(3);
}

TEST_F(StartTest, AHighPowerSystemHearsOfACellBeforeItJudgesIt)
{
    bench.settings.SystemType = 5;
    putProcedure({rest().end("StepTime", " = ", "1:0:0"), endStep()});
    switchOn();
    start({3}); // the board tells of channel 1 first
    EXPECT_EQ(startsHeard(3), 1) << bench.user.seen().join(u' ').toStdString();
}

TEST_F(StartTest, RunningTestsOfAHighPowerSystemTakeTurnsWithTheirNextProcedures)
{
    bench.settings.SystemType = 5;
    putProcedure({rest().end("StepTime", " = ", "1:0:0"), endStep()});
    switchOn();
    const auto runsAfterStart = [&](int channel, int count) {
        return eventually([&] {
            NewSentStartMsg();
            link::WaitPolling(0.01);
            UpdateStat();
            return startsHeard(channel) == count && bench.positions[channel].Stat == Active;
        });
    };
    for (const int channel : {0, 3}) {
        request({channel});
        ASSERT_TRUE(runsAfterStart(channel, 1));
    }
    for (const int channel : {0, 3}) // both reach a call
        ASSERT_EQ(callSubroutine(channel), StartResult::Accepted);
    EXPECT_TRUE(runsAfterStart(0, 2) && runsAfterStart(3, 2));
}

TEST_F(StartTest, ATestThatCallsAgainAndAgainLeavesOthersTheirTurn)
{
    switchOn();
    start({0, 1});
    callSubroutine(0);
    callSubroutine(1);
    int calls = 1;
    EXPECT_TRUE(eventually([&] {
        NewSentStartMsg();
        if (startsHeard(0) > calls) {
            ++calls;
            callSubroutine(0);
        }
        return startsHeard(1) == 2;
    }));
}

// Or else a channel could stand with half of a subroutine for as long as others call theirs.
TEST_F(StartTest, EachCallGoesOnWithTheLoadThatHasWaitedLongest)
{
    struct TwoTurns : ChannelLoad {
        TwoTurns(int channel, std::vector<int> &turns) : channel(channel), turns(turns) {}
        bool advance() override
        {
            turns.push_back(channel);
            return std::ranges::count(turns, channel) < 2;
        }
        bool conclude() override { return true; }
        int channel;
        std::vector<int> &turns;
    };
    switchOn();
    std::vector<int> turns;
    ChannelLoads loads;
    const auto goesOn = [&] {
        return eventually([&, before = turns.size()] {
            loadInTurns(
                loads, [](int, bool) {}, [](int) { return true; }, [] { return true; });
            return turns.size() > before;
        });
    };
    const auto begin = [&](int channel) {
        loads.emplace_back(channel, std::make_unique<TwoTurns>(channel, turns));
    };
    begin(1);
    begin(2);
    ASSERT_TRUE(goesOn());
    begin(0);
    while (!loads.empty())
        ASSERT_TRUE(goesOn());
    EXPECT_THAT(turns, ElementsAre(1, 2, 1, 0, 2, 0));
}

TEST_F(StartTest, ACalledProcedureKeepsTheNameOfTheTestsLibrary)
{
    switchOn();
    start({0});
    records::VBPositionData &position = bench.positions[0];
    platform::setField(position.ProcComment, u"[DLL=Mine] at 1 A");
    ASSERT_EQ(callSubroutine(0), StartResult::Accepted);
    EXPECT_EQ(platform::trimmedText(position.ProcComment), "Sub routine running [DLL=Mine]");
}

// The window has its turn while a board has half of a subroutine.
struct HalfLoadedCall : StartTest {
    void SetUp() override
    {
        switchOn();
        start({0});
        ASSERT_TRUE(comesTo(Active, 1));
        callSubroutine(0);
        NewSentStartMsg();
        ASSERT_EQ(std::pair(bench.stateOf(0), startsHeard(0)), std::pair(Starting, 1));
    }

    bool comesTo(records::ChannelState state, int starts)
    {
        return eventually([&] {
            NewSentStartMsg();
            link::WaitPolling(0.01);
            UpdateStat();
            return bench.stateOf(0) == state && startsHeard(0) == starts;
        });
    }
};

TEST_F(HalfLoadedCall, GoesOnWithTheNextCalls)
{
    EXPECT_TRUE(comesTo(Active, 2));
    EXPECT_EQ(bench.positions[0].SubLvl, 1);
}

TEST_F(HalfLoadedCall, StandsOnceItIsStoppedUntilItsResume)
{
    ChStopDLL(0, records::wordTrue, 0);
    ASSERT_TRUE(comesTo(Suspended, 1));
    ResumePosDLL(0, records::wordTrue);
    EXPECT_TRUE(comesTo(Active, 2));
    EXPECT_EQ(bench.positions[0].SubLvl, 1);
}

TEST_F(HalfLoadedCall, EndsWithItsTest)
{
    ResetChan(0);
    ASSERT_EQ(bench.stateOf(0), Available);
    ordinary.TName = "Next";
    start({0});
    EXPECT_TRUE(comesTo(Active, 2));
    EXPECT_EQ(bench.positions[0].SubLvl, 0);
    EXPECT_THAT(findFiles(activeFolder, "*.001"), ElementsAre("Next.001"));
}

TEST_F(HalfLoadedCall, LeavesTheStartOfTheNextTestAsItWasAskedFor)
{
    ResetChan(0);
    ordinary.TName = "Next";
    ASSERT_EQ(request({0}), StartResult::Accepted);
    neighbours::dialogs().ChanShown = [](int) { return true; }; // until the operator has confirmed it
    NewSentStartMsg();
    EXPECT_TRUE(pendingStart(0).procedure);
}

TEST_F(StartTest, ARegimeStandsBeforeALineThatItsUserLibraryRefuses)
{
    putProcedure({rest().end("StepTime", " = ", "0:0:0.1"), endStep()});
    putFile(Bench::rootPath + "\\Procedur\\RegimeFiles\\Life.QRF", "Plain\r\nPlain\r\n");
    ordinary.RegimeName = "Life.QRF";
    switchOn();
    const records::VBPositionData &position = bench.positions[0];
    const auto follows = [&](records::ChannelState state, int line) {
        return eventually([&] {
            NewSentStartMsg();
            link::WaitPolling(0.01);
            UpdateStat();
            return position.Stat == state && position.RegimePos == line;
        });
    };
    start({0});
    engine::neighbours::exec().TestStartEvent = [](int, int, qint64, int) { return 1; };
    ASSERT_TRUE(follows(Suspended, 2));
    EXPECT_EQ(bench.countEvents(1, 34), 1);
    EXPECT_EQ(startsHeard(0), 1);

    engine::neighbours::exec().TestStartEvent = [](int, int, qint64, int) { return 0; };
    ResumePosDLL(0, 0);
    EXPECT_TRUE(follows(Completed, 0));
    EXPECT_EQ(startsHeard(0), 2);
}

// Before that line it could stand for days.
TEST_F(StartTest, ARegimeTellsAtItsStartThatALaterLineNeedsTheMass)
{
    test::putProcedure(Bench::rootPath + "\\Procedur\\PerGram.000", "",
                       {rest().report(" SetVar ", "atEnd: VAR1=AHR/MASS"), endStep()});
    putFile(Bench::rootPath + "\\Procedur\\RegimeFiles\\Life.QRF", "Plain.000\r\nPerGram.000\r\n");
    ordinary.RegimeName = "Life.QRF";
    switchOn();
    start({0});
    EXPECT_TRUE(isTold("in PerGram.000 needs the mass of the cell"));
}

TEST_F(StartTest, StopsAtAChannelInUseAndAtAMassThatIsNone)
{
    switchOn();
    bench.positions[1].ID = 5;
    EXPECT_EQ(request({0, 1, 2}), StartResult::ChannelInUse);
    EXPECT_EQ(bench.positions[0].Stat, Start);
    EXPECT_EQ(bench.positions[1].Stat, Selected);
    EXPECT_EQ(bench.positions[2].Stat, Selected);
    ASSERT_TRUE(isTold("Channel 2 is in use."));

    bench.positions[1].ID = 0;
    ordinary.UseSpecCap = true;
    bench.user.willAnswer(platform::Button::Ok, "0.25");
    bench.user.willAnswer(platform::Button::Ok, "abc");
    EXPECT_EQ(request({}), StartResult::InvalidEntry);
    EXPECT_EQ(bench.positions[1].Mass, 0.25);
    EXPECT_EQ(bench.positions[2].Stat, Selected);
}

TEST_F(StartTest, CancelInTheQuestionForAMassEndsItWithoutAMessage)
{
    switchOn();
    ordinary.UseSpecCap = true;
    bench.user.willAnswer(platform::Button::Cancel);
    EXPECT_EQ(request({1, 2}), StartResult::Cancelled);
    EXPECT_EQ(bench.positions[1].Stat, Selected);

    bench.user.willAnswer(platform::Button::Ok, "0.25");
    bench.user.willAnswer(platform::Button::Cancel);
    EXPECT_EQ(request({}), StartResult::Cancelled);
    EXPECT_EQ(std::pair(bench.positions[1].Stat, bench.positions[2].Stat), std::pair(Start, Selected));
    bench.sendStartMessages();
    EXPECT_EQ(startsHeard(1), 1);
    const QString question = "Enter Mass in grams for specific capacity of channel ";
    EXPECT_THAT(bench.user.seen(), ElementsAre(question + "2", question + "2", question + "3"));
}

TEST_F(StartTest, LeavesAloneWhatIsSelectedWhileTheOperatorIsAskedForAMass)
{
    switchOn();
    const platform::MessageHook before =
        platform::setMessageHook([this](const platform::Message &, const auto &answered) {
            bench.positions[4].Stat = Selected;
            answered({platform::Button::Ok, "2"});
        });
    ordinary.UseSpecCap = true;
    EXPECT_EQ(request({1}), StartResult::Accepted);
    platform::setMessageHook(before);
    EXPECT_EQ(bench.positions[1].Stat, Start);
    EXPECT_EQ(bench.positions[4].Stat, Selected);
}

// A subroutine that another test calls meanwhile has the front end send the starts.
TEST_F(StartTest, NoChannelStartsUnconfirmedWhileTheOperatorIsAskedForTheNextMass)
{
    switchOn();
    bench.settings.Initialization_Screen = 1;
    neighbours::dialogs().showInitialDataWindow = [](bool) {};
    const platform::MessageHook before =
        platform::setMessageHook([this](const platform::Message &, const auto &answered) {
            bench.startPending = records::wordTrue;
            NewSentStartMsg();
            answered({platform::Button::Ok, "2"});
        });
    ordinary.UseSpecCap = true;
    EXPECT_EQ(request({0, 1}), StartResult::Accepted);
    platform::setMessageHook(before);
    EXPECT_EQ(startsHeard(0), 0);
    EXPECT_EQ(std::pair(bench.positions[0].Stat, bench.positions[1].Stat), std::pair(Start, Start));
}

struct StartOnManyBoards : StartTest {
    StartOnManyBoards() : StartTest({.channels = 128}) {}
};

// With many boards, a pass of the polling takes many times as long as a command.
TEST_F(StartOnManyBoards, DoesNotPollAllOfThemForEachChannel)
{
    constexpr int pollCommand = 255;
    const auto polls = [this] {
        int count = 0;
        for (const auto &each : bench.simulatedBoards)
            count += each->with([](simulator::Board &inside) { return inside.heard(pollCommand); });
        return count;
    };
    bench.settings.MaxPingRate = 0; // all are always due
    switchOn();
    for (const auto &each : bench.simulatedBoards)
        each->setFaults({.lateReplies = 10'000, .delay = std::chrono::milliseconds(1)});
    for (int channel = 0; channel < 128; channel += 4)
        bench.setState(channel, Selected);
    const int before = polls();
    EXPECT_EQ(request({}), StartResult::Accepted);
    EXPECT_LT(polls() - before, 32 * 16); // as many as one pass for each channel
}

class DataFileTest : public StartTest
{
protected:
    DataFileTest() : StartTest({.auxBoards = 1}) {}
};

TEST_F(DataFileTest, HasItsFirstSectionWhenTheChannelStarts)
{
    switchOn();
    bench.settings.Auxiliary_Input_Boards = 0; // its record stays bound; the link would refuse the board
    base::arrays().auxAssignments[2] = {.NrInput = {0, 0, 1}, .AbsAuxPos = {18}};
    records::VBAiPanelParam &panel = bench.auxBoards[0].Panel[1];
    panel = {.Kind = 3, .SubType = 2, .Linearisation = 1, .Constants = {0, 0, 10700}};
    panel.Input[1].Priority = 9;
    ordinary.TestComment = "Lot 5";
    ordinary.StartCycle = 3;
    ordinary.Crate = 1.5;
    start({2});

    const QByteArray file = contentOf(activeFolder + "\\Cell7.003");
    const QByteArray source = contentOf(procedureFile);
    const auto at = [&](int field) { return valueAt<qint32>(file, field) - 1; };
    // The header's pointers in the order of their sections, each with its section's length.
    const std::pair<int, qsizetype> sections[] = {{2, 330},
                                                  {6, 2},
                                                  {10, 77},
                                                  {38, 64},
                                                  {16, 19},
                                                  {20, 2128},
                                                  {26, 128},
                                                  {58, 138},
                                                  {70, 255},
                                                  {100, 3 * 816},
                                                  {171, source.size()},
                                                  {150, 2551},
                                                  {154, 256},
                                                  {158, 679},
                                                  {166, 4},
                                                  {32, 264}};
    qsizetype offset = 416;
    for (const auto &[field, length] : sections)
        EXPECT_EQ(at(field), std::exchange(offset, offset + length)) << field;
    EXPECT_THAT(file.size(), testing::AnyOf(offset, offset + 264)); // the first point may be in
    for (const auto &[field, count] :
         {std::pair(0, 0), {14, 1}, {24, 133}, {30, 4}, {36, 264}, {104, 3}, {162, 679}})
        EXPECT_EQ(valueAt<quint16>(file, field), count) << field;
    for (const int link : {46, 62, 66})
        EXPECT_EQ(valueAt<qint32>(file, link), 0) << link;

    EXPECT_EQ(valueAt<float>(file, 54), 1.5);
    EXPECT_EQ(file[at(10)], 9);
    EXPECT_EQ(file[at(10) + 23], 1);
    EXPECT_EQ(file.sliced(at(10) + 37, 6), QByteArray::fromHex("0201 00302746"));
    EXPECT_EQ(file.sliced(at(16), 19), "Plain.000One charge");
    EXPECT_EQ(file.sliced(at(70), 255), QByteArray("Lot 5").leftJustified(255));
    EXPECT_EQ(file.sliced(at(171), source.size()), source);
    EXPECT_EQ(valueAt<qint32>(file, at(150) + 29), 1); // HdrPtr
    EXPECT_EQ(file.sliced(at(166), 4), "Lab1");
    EXPECT_EQ(file.sliced(at(32) + 8, 8), QByteArray::fromHex("02 00 00 03000000 00"));

    EXPECT_EQ(board().memory(2, 960, 2112), file.sliced(at(20), 2112));
    EXPECT_EQ(board().memory(2, 3072, 16), file.sliced(at(26), 16));
    EXPECT_EQ(startsHeard(2), 1);
    EXPECT_EQ(bench.countEvents(7, 1), 1);
}

TEST_F(StartTest, LoadsABoardOfTheFirstGeneration)
{
    bench.boards[0].activeChan = 0;
    switchOn();
    start({0});
    EXPECT_EQ(startsHeard(0), 1);
}

TEST_F(StartTest, ARefusedProcedureReleasesEveryWaitingChannel)
{
    switchOn();
    bench.chParms[1].chg.Ilim = 0.5;
    start({0, 1, 2});

    EXPECT_EQ(startsHeard(0), 1);
    expectAbandoned(1);
    expectAbandoned(2);
    EXPECT_TRUE(
        isTold("Compile error in step 1. Current entry error. Charge current is larger than safe value."));
    EXPECT_TRUE(isTold("StartPosError - Could not compile - start aborted."));
    EXPECT_TRUE(isTold("Channel 2 was not started, nor was channel 3, which waited behind it."));
    EXPECT_EQ(contentOf(Bench::sysPath + "\\WinEvent.txt").count("which waited behind it."), 1);

    start({2}); // by the same name
    EXPECT_EQ(startsHeard(2), 1);
}

TEST_F(StartTest, TellsWhyAProcedureCannotRun)
{
    switchOn();
    putProcedure({rest(), charge("1").end("Themocpl", ">= ", "1/45")});
    start({0});
    expectAbandoned(0);
    EXPECT_TRUE(isTold("Compile error in step 2. Insufficient Additional Inputs"));

    ordinary = {.PName = "Missing.000", .TName = "Second"};
    start({0});
    EXPECT_EQ(bench.countEvents(1, 10), 1);

    putFile(procedureFile, "no procedure");
    ordinary = {.PName = "Plain.000", .TName = "Third"};
    start({0});
    expectAbandoned(0);
    EXPECT_TRUE(isTold("The procedure has no steps."));
}

TEST_F(StartTest, KeepsRunningTestsPolledWhileItLoadsOthers)
{
    switchOn();
    static std::string heard;
    heard.clear();
    engine::neighbours::dialogs().AddCommStatsMessage = [](const records::MsgType &sent, bool, quint16) {
        const int command = sent.NormMsg.ProgBrd.CMD;
        const char *word = command == 255 ? "poll " : command / 8 == 120 / 8 ? "load " : "";
        if (!heard.ends_with(word))
            heard += word;
    };
    start({0, 1});
    EXPECT_THAT(heard, testing::EndsWith("load poll load poll "));
}

TEST_F(StartTest, ADataFileLeftOnTheChannelIsArchivedAndNeverOverwritten)
{
    switchOn();
    putFile(activeFolder + "\\Left.001", "newer");
    putFile(archive + "\\Left.001", "older");
    start({0});
    expectAbandoned(0);
    EXPECT_TRUE(isTold("Left.001 is active for this channel."));
    EXPECT_EQ(contentOf(archive + "\\Left.001"), "older");
    EXPECT_EQ(contentOf(archive + "\\Left(1).001"), "newer");
}

TEST_F(StartTest, GoesOnWhenTheProgramEndedRightBehindTheWritingOfItsFile)
{
    switchOn();
    ASSERT_EQ(request({0}), StartResult::Accepted);
    const records::VBPositionData stored = bench.positions[0];
    bench.sendStartMessages();
    const QString path = activeFolder + "\\Cell7.001";
    const QByteArray file = contentOf(path);
    // After a power cut it may have nothing but its name.
    for (const qsizetype size : {qsizetype(valueAt<qint32>(file, 32) - 1 + 264), qsizetype(0)}) {
        const int starts = startsHeard(0);
        ChTerminateDLL(0, 0, 0);
        FlushCloseDataFile(0, base::closeDataFile);
        putFile(path, file.first(size));
        bench.positions[0] = stored;
        bench.sendStartMessages();
        EXPECT_EQ(startsHeard(0), starts + 1) << size;
    }
}

TEST_F(StartTest, RepeatsADownloadThatArrivedDamaged)
{
    switchOn();
    board().setFaults({.lostBlocks = 1});
    start({0});
    EXPECT_EQ(bench.countEvents(1, 150), 1);
    EXPECT_EQ(startsHeard(0), 1);
}

TEST_F(StartTest, NeverStartsABoardThatDoesNotHoldTheProcedure)
{
    switchOn();
    board().setFaults({.corruptedBlocks = 1000});
    start({0});
    expectAbandoned(0);
    EXPECT_EQ(bench.countEvents(1, 149), 3);
    EXPECT_TRUE(isTold("StartPosError - Restart test failed - start aborted."));
}

TEST_F(StartTest, NeverStartsABoardThatDoesNotAnswer)
{
    switchOn();
    ASSERT_EQ(request({0}), StartResult::Accepted);
    board().setFaults({.lostReplies = 1000});
    NewSentStartMsg();
    expectAbandoned(0);
    EXPECT_EQ(bench.countEvents(1, 26), 1);

    board().setFaults({});
    start({0}); // by the same name
    EXPECT_EQ(startsHeard(0), 1);
}

TEST_F(StartTest, AnAcceptedStartOutlastsTheLossOfItsBoard)
{
    switchOn();
    ASSERT_EQ(request({0}), StartResult::Accepted);
    const auto sees = [&](int event) {
        return eventually([&] {
            MainPollTester(0);
            UpdateStat();
            return bench.countEvents(1, event) == 1;
        });
    };
    board().setFaults({.silent = true});
    ASSERT_TRUE(sees(31));
    board().setFaults({});
    ASSERT_TRUE(sees(32));
    NewSentStartMsg();
    EXPECT_EQ(startsHeard(0), 1);
}

TEST_F(StartTest, NeverStartsABoardThatLostTheStartingPoint)
{
    switchOn();
    static simulator::SimulatedBoard *failing = &board();
    // Called between the tables and the status point.
    engine::neighbours::exec().ClearProcData = [](int) { failing->setFaults({.lostBlocks = 1000}); };
    ordinary.StartCycle = 3;
    start({0});
    expectAbandoned(0);
    EXPECT_EQ(bench.countEvents(1, 151), 3);
}

TEST_F(StartTest, NeverStartsABoardThatLacksTheSafeVoltages)
{
    switchOn();
    static simulator::SimulatedBoard *failing = &board();
    engine::neighbours::dialogs().AddCommStatsMessage = [](const records::MsgType &sent, bool, quint16) {
        if (sent.NormMsg.ProgBrd.CMD == 112)
            failing->with([](simulator::Board &b) { b.channel(0).setCalibration({}); });
    };
    start({0});
    expectAbandoned(0);
    EXPECT_EQ(bench.countEvents(0, 73), 3);
}

TEST_F(StartTest, AStartThatGotNoAnswerIsNotLoggedAsOneAndIsRepeated)
{
    switchOn();
    static simulator::SimulatedBoard *failing = &board();
    engine::neighbours::devices().DelayResume = [](int) {
        failing->setFaults({.silent = true});
        return false;
    };
    start({0});
    EXPECT_TRUE(isTold("did not answer the start of channel 1"));
    EXPECT_EQ(bench.countEvents(7, 1), 0);
    EXPECT_EQ(bench.positions[0].Stat, Starting);
    EXPECT_EQ(bench.startPending, -1);

    engine::neighbours::devices().DelayResume = [](int) { return false; };
    for (const quint64 end = platform::tick64() + 5000; platform::tick64() < end;) {
        MainPollTester(0);
        UpdateStat();
        NewSentStartMsg();
    }
    board().setFaults({});
    EXPECT_TRUE(eventually([&] {
        MainPollTester(0);
        UpdateStat();
        NewSentStartMsg();
        return startsHeard(0) == 1;
    }));
    EXPECT_EQ(bench.countEvents(7, 1), 1);
}

TEST_F(StartTest, AFailureCallsOffNoChannelThatMayRunAlready)
{
    switchOn();
    static simulator::SimulatedBoard *failing = &board();
    engine::neighbours::devices().DelayResume = [](int) {
        failing->setFaults({.silent = true});
        return false;
    };
    start({1});
    ASSERT_EQ(request({0}), StartResult::Accepted);
    must(platform::removeFile(procedureFile));
    NewSentStartMsg();
    EXPECT_EQ(std::pair(bench.positions[0].Stat, bench.positions[1].Stat), std::pair(Available, Starting));
}

TEST_F(StartTest, TakesTheDataFileToTheDiskBeforeAPowerCutCouldCostIt)
{
    switchOn();
    start({0});
    EXPECT_TRUE(eventually([] {
        return std::ranges::any_of(base::takeFinishedSyncs(), [](const base::FinishedSync &each) {
            return each.channel == 0 && each.outcome;
        });
    }));
}

TEST_F(StartTest, RepeatsAStartThatALateReplySeemedToAnswer)
{
    switchOn();
    start({0});
    board().with([](simulator::Board &each) { each.channel(0).terminate(); }); // as if it had heard none
    EXPECT_TRUE(eventually([&] {
        MainPollTester(0);
        UpdateStat();
        if (bench.startPending)
            NewSentStartMsg();
        return startsHeard(0) == 2 && bench.positions[0].Stat == Active;
    }));
}

TEST_F(StartTest, StartsOneChannelACallInTheirOrderAndEachOnce)
{
    switchOn();
    request({5, 0, 2});
    for (const int channel : {0, 2, 5}) {
        EXPECT_EQ(std::pair(startsHeard(channel), +bench.startPending), std::pair(0, -1));
        NewSentStartMsg();
        EXPECT_EQ(std::pair(startsHeard(channel), bench.positions[channel].Stat), std::pair(1, Starting));
    }
    NewSentStartMsg();
    EXPECT_EQ(bench.startPending, 0);
    EXPECT_EQ(bench.countEvents(7, 1), 3);
}

// The step holds 25 letters of it, or 32 bytes: that may be the whole name of another one.
TEST_F(StartTest, RefusesAWaveformWhoseNameIsTooLongForItsStep)
{
    switchOn();
    for (const auto &[other, name] : {std::pair("Городской цикл WLTP", "Городской цикл WLTP 1"),
                                      {"Fahrzyklus der Stadt Wien", "Fahrzyklus der Stadt Wien 1"}}) {
        putWaveform(other, levels("C|I|1|||9999||||T|1|4"));
        putWaveform(name, levels("D|I|2|||9999||||T|1|4"));
        putProcedure({Step("ZodeZaro", "", name), endStep()});
        start({1});
        EXPECT_TRUE(isTold(name + QString("\" is too long"))) << bench.user.seen().join(u'\n').toStdString();
        EXPECT_EQ(startsHeard(1), 0);
    }
}

} // namespace
} // namespace engine::start
