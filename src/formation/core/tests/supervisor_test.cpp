#include "formation/core/files/channellists.h"
#include "formation/core/files/combining.h"
#include "formation/core/files/trayfiles.h"
#include "formation/core/supervision/layouts.h"
#include "formation/core/supervision/supervisor.h"
#include "formation/core/tests/laboratory.h"
#include "platform/processes/instancelock.h"

namespace formation {
namespace {

using memshare::RemoteRequest;
using testing::ElementsAre, testing::IsEmpty;
using namespace std::chrono_literals;
using enum ChannelState;

// The supervisor on this thread, with a clock of its own. The files' work waits until it is let run.
class Supervision : public testing::Test
{
protected:
    // With the test that runs on the first tray.
    void open(const QString &testName = {})
    {
        SystemState state;
        state.cells.resize(FormationLaboratory::channels + 1);
        state = withLayout(std::move(state), lab.layout);
        state.trays.front().run.TestName = testName;
        const auto keep = [](auto &list) {
            return [&list](const std::function<void()> &work) { list.push_back(work); };
        };
        supervisor = std::make_unique<Supervisor>(
            test::must(TesterLink::open(FormationLaboratory::channels)),
            SupervisionPorts{.publish = [this](const SystemState &published) { now = published; },
                             .log = [this](const QString &text) { logged << text; },
                             .contactsMove = [this](TrayPlace, int seconds) { waits << seconds; },
                             .outputSent = [](int, BoardOutput) {},
                             .toFiles = keep(fileWork),
                             .toSupervision = keep(ownWork)},
            lab.settings, test::must(ReadTesterConfig(lab.settings)), state);
        pass();
    }

    void pass(std::chrono::milliseconds time = 1s)
    {
        clock += time;
        supervisor->tick(clock);
    }

    void work()
    {
        while (!fileWork.empty() || !ownWork.empty()) {
            for (const auto &task : std::exchange(fileWork, {}))
                task();
            for (const auto &task : std::exchange(ownWork, {}))
                task();
        }
    }

    StartOutcome start(TrayPlace place = {1, 1}, const QString &testName = "CELLS1")
    {
        StartOutcome outcome{StartResult::Failed, "not answered"};
        supervisor->prepareStart(place);
        supervisor->start(
            place, {.run = {.TestName = testName, .ProcName = "Form.000"}, .cellBarcodes = {"B1", "B2"}},
            [&](const StartOutcome &answer) { outcome = answer; });
        work();
        return outcome;
    }

    const Cell &cell(int channel) const { return now.cells[size_t(channel)]; }
    const Tray &tray(TrayPlace place = {1, 1}) const { return *now.trayAt(place); }
    QString command(int channel) const
    {
        return lab.settings.remoteFolder() + QString::asprintf("\\RemStart.%04d", channel);
    }

    FormationLaboratory lab;
    Tester tester;
    std::unique_ptr<Supervisor> supervisor;
    Supervisor::Clock::time_point clock{1h};
    std::vector<std::function<void()>> fileWork, ownWork;
    SystemState now;
    QStringList logged;
    QList<int> waits;
};

TEST_F(Supervision, SuspendsACellThatCrossesItsSafetyVoltage)
{
    struct Case {
        SafetyAction action;
        std::vector<int> suspended;
    };
    std::vector<int> tray(8), system(16);
    std::iota(tray.begin(), tray.end(), 1);
    std::iota(system.begin(), system.end(), 1);
    for (const Case &c : {Case{SafetyAction::SuspendChannel, {3}}, Case{SafetyAction::StopChannel, {3}},
                          Case{SafetyAction::SuspendTray, tray}, Case{SafetyAction::SuspendSystem, system},
                          Case{SafetyAction::None, {}}}) {
        lab.settings.SafetySettings.VSafeAction = c.action;
        tester.publishAll(1, 16, Active);
        open();
        EXPECT_EQ(cell(3).VSafeMaxCheckState, VoltageCheck::Armed);
        tester.publish(3, Active, 4.6);
        pass();
        EXPECT_EQ(tester.take(RemoteRequest::Stop), c.suspended);
        EXPECT_EQ(cell(3).VSafeMaxCheckState,
                  c.action == SafetyAction::None ? VoltageCheck::Fired : VoltageCheck::Handled);
        pass();
        EXPECT_THAT(tester.take(RemoteRequest::Stop), IsEmpty());
    }
}

// The board looks at the voltage twice a second, so the record that ends the step lies below its end.
TEST(SafetyVoltage, IsJudgedBehindTheEndOfTheStep)
{
    constexpr CellLimits limits{.VSafeMax = 60000, .VSafeMin = 45875, .VSafeCheckDelay = 1e11};
    Cell cell{.state = Active, .VSafeMinCheckState = VoltageCheck::Armed};
    records::chInfoType info;
    for (const quint64 duration : {300, 305}) { // the first step of one tray and of the next
        info = {.RF1 = 2, .voltage = 50000, .test_time = 10, .step_time = 10};
        EXPECT_FALSE(checkCell(cell, info, limits).needsAction);
        info = {.RF1 = 2, .voltage = 45800, .test_time = duration, .step_time = duration, .GOTO_byte1 = 2};
        for (int look = 0; look < 2; ++look)
            EXPECT_FALSE(checkCell(cell, info, limits).needsAction) << duration;
    }
    info.test_time += 50;
    info.step_time += 50;
    EXPECT_TRUE(checkCell(cell, info, limits).needsAction) << "a cell that is still discharged";
}

TEST(SafetyVoltage, MayBeThatOfAStep)
{
    constexpr CellLimits limits{.VSafeMax = 55050, .VSafeMin = 39321, .VSafeCheckDelay = 1e11};
    for (const auto &[volts, isCrossed] :
         {std::pair(55080, false), {55150, true}, {39290, false}, {39220, true}}) {
        Cell cell{.state = Active,
                  .VSafeMaxCheckState = VoltageCheck::Armed,
                  .VSafeMinCheckState = VoltageCheck::Armed};
        EXPECT_EQ(checkCell(cell, {.RF1 = 1, .voltage = quint16(volts)}, limits).needsAction, isCrossed)
            << volts;
    }
}

// Cell 4 was beyond it too, but is back.
TEST_F(Supervision, CarriesOutAnActionThatIsChosenWhileACellIsBeyondItsSafetyVoltage)
{
    lab.settings.SafetySettings.VSafeAction = SafetyAction::None;
    tester.publishAll(1, 16, Active);
    open();
    for (const int channel : {3, 4})
        tester.publish(channel, Active, 4.6);
    pass();
    tester.publish(4, Active, 4.4);
    lab.settings.SafetySettings.VSafeAction = SafetyAction::SuspendChannel;
    supervisor->setSettings(lab.settings);
    pass();
    EXPECT_THAT(tester.take(RemoteRequest::Stop), ElementsAre(3));
    pass();
    EXPECT_THAT(tester.take(RemoteRequest::Stop), IsEmpty());
    EXPECT_EQ(cell(3).CellState, AboveVSafeHi);
    EXPECT_EQ(cell(4).CellState, AboveVSafeHi);
}

TEST_F(Supervision, StartsATrayBesideAChannelThatIsNotInUse)
{
    tester.publish(5, NotUsed);
    open();
    EXPECT_EQ(start().result, StartResult::Started);
    pass();
    work();
    EXPECT_TRUE(platform::fileExists(command(8)));
    EXPECT_FALSE(platform::fileExists(command(5)));

    supervisor->stop(Target::of(TrayPlace{1, 1}));
    work();
    tester.take(RemoteRequest::Stop);
    pass(1min);
    work();
    EXPECT_THAT(tester.take(RemoteRequest::Reset), ElementsAre(1, 2, 3, 4, 6, 7, 8)) << "5 would be in use";
}

TEST_F(Supervision, StartsNoTrayWithoutACellToStart)
{
    tester.publishAll(1, 8, NotUsed);
    open();
    EXPECT_EQ(start().result, StartResult::Failed);
    EXPECT_EQ(cell(1).CellState, 0);

    const QString trayLayout = formats::trayLayoutPath(lab.settings.SystemPath, "Eight");
    test::putFile(trayLayout, test::contentOf(trayLayout).replace("5,6,7,8,", "0,0,0,0,"));
    tester.publishAll(5, 8, Available);
    pass();
    EXPECT_EQ(start().result, StartResult::Failed) << "the tray has no cells there";
    EXPECT_FALSE(platform::fileExists(lab.activeFile("CELLS1.Tray.001")));
}

TEST_F(Supervision, LeavesOutACellWhoseSecondChannelIsNotInUse)
{
    const QString trayLayout = formats::trayLayoutPath(lab.settings.SystemPath, "Eight");
    test::putFile(trayLayout, test::contentOf(trayLayout).replace("Combined\t1", "Combined\t2"));
    lab.layout.at(1, 1).Combined = 1;
    test::must(SetCombConfig(lab.settings.SystemPath, lab.layout, FormationLaboratory::channels));
    for (const int follower : {2, 4, 8})
        tester.publish(follower, Blocked);
    tester.publish(6, NotUsed);
    open();
    EXPECT_EQ(start().result, StartResult::Started);
    pass();
    work();
    EXPECT_TRUE(platform::fileExists(command(7)));
    EXPECT_FALSE(platform::fileExists(command(5)));
}

TEST_F(Supervision, WatchesACellAgainThatHadLostItsPower)
{
    tester.publishAll(1, 16, Active);
    open();
    tester.publish(3, PowerFail);
    pass();
    EXPECT_EQ(cell(3).CellState, ChannelProblem);
    tester.publish(3, Active, 4.6);
    const auto sign = test::must(platform::InstanceLock::tryAcquire("TPowerFailForm"));
    pass();
    EXPECT_THAT(tester.take(RemoteRequest::Stop), ElementsAre(3));
    EXPECT_EQ(tray().GenStatus, TrayStatus::PowerFail);
}

TEST_F(Supervision, WatchesACellAgainThatWasResumedAtTheTester)
{
    lab.settings.SafetySettings.VSafeAction = SafetyAction::SuspendChannel;
    tester.publishAll(1, 16, Active);
    open();
    for (const auto &[rest, run] : {std::pair(Suspended, Active), std::pair(Suspended, Starting),
                                    std::pair(Problem, Starting), std::pair(NoController, Active)}) {
        tester.publish(3, Active, 4.6);
        pass();
        EXPECT_THAT(tester.take(RemoteRequest::Stop), ElementsAre(3));
        tester.publish(3, Suspended);
        pass();
        tester.publish(3, rest); // its board was reset, or out of reach
        pass();
        EXPECT_EQ(cell(3).CellState, AboveVSafeHi);
        tester.publish(3, run);
        pass();
        EXPECT_EQ(cell(3).CellState, 0);
    }
}

// By its voltage, or by its step.
TEST_F(Supervision, WatchesACellAgainThatWasResumedWhileNoShellRan)
{
    tester.publishAll(1, 16, Active);
    for (const formats::TFormCellStatus fault :
         {formats::TFormCellStatus{3, 1, AboveVSafeHi}, {1, 1, FaultEnd}}) {
        open();
        supervisor->takeRuns(
            {{.place = {1, 1}, .run = {.TestName = "CELLS1"}, .cells = {{1, 1, 0}, {1, 1, 0}, fault}}});
        pass();
        EXPECT_EQ(cell(3).CellState, 0);
        tester.publish(3, Active, 4.6);
        pass();
        EXPECT_THAT(tester.take(RemoteRequest::Stop), ElementsAre(3));
        tester.publish(3, Active);
    }
}

// The operator has cleared its fault while its board was away.
TEST_F(Supervision, CountsAClearedCellThatChargesOn)
{
    tester.publishAll(1, 7, Completed);
    tester.publish(8, NoController);
    open("CELLS1");
    supervisor->clearFaults({8});
    pass();
    work();
    EXPECT_EQ(tray().GenStatus, TrayStatus::Complete);
    tester.publish(8, Active);
    pass();
    work();
    EXPECT_EQ(tray().GenStatus, TrayStatus::Active);
    EXPECT_THAT(readChannelList(lab.settings.SystemPath + clearedChannelsFile), IsEmpty());
}

TEST_F(Supervision, ActsOnAFaultEndAsItsStepAsks)
{
    tester.publishAll(1, 16, Active);
    open();
    for (const auto &[code, suspended] : {std::pair(0x80, 1), std::pair(0x88, 8), std::pair(0x90, 16)}) {
        tester.publish(2, Active, 3.7, 0, quint8(code));
        pass();
        EXPECT_EQ(std::ssize(tester.take(RemoteRequest::Stop)), suspended) << code;
        supervisor->resume(Target::system(), true);
        tester.take(RemoteRequest::Resume);
    }
}

// By a cell that its program has suspended already, or that had another fault before.
TEST_F(Supervision, ActsOnceOnAFaultEndThatIsMeantForTheTray)
{
    struct Case {
        double voltage;
        ChannelState state;
        quint8 code;
        int suspended;
    };
    lab.settings.SafetySettings.VSafeAction = SafetyAction::None;
    for (const Case &c : {Case{3.7, Suspended, 136, 8}, Case{3.7, Suspended, 144, 16},
                          Case{4.6, Active, 136, 8}, Case{3.7, Suspended, 128, 0}}) {
        tester.publishAll(1, 16, Active);
        open();
        tester.publish(2, Active, c.voltage);
        pass();
        tester.publish(2, c.state, 3.7, 0, c.code);
        pass();
        EXPECT_EQ(std::ssize(tester.take(RemoteRequest::Stop)), c.suspended) << int(c.code);
        supervisor->resume(Target::system(), true);
        pass();
        if (c.state == Suspended)
            open(); // nor does the next shell undo the resume
        EXPECT_THAT(tester.take(RemoteRequest::Stop), IsEmpty()) << int(c.code);
        tester.take(RemoteRequest::Resume);
        for (const ChannelState state : {Start, Suspended}) { // it couldn't be loaded, or was stopped before
            tester.publish(2, state, 3.7, 0, c.code);
            pass();
        }
        EXPECT_THAT(tester.take(RemoteRequest::Stop), IsEmpty()) << int(c.code);

        tester.publish(2, Suspended, 3.7, 0, c.code);
        pass();
        tester.publish(2, Active, 3.7, 0, c.code); // it has met the same end at once
        pass();
        EXPECT_EQ(std::ssize(tester.take(RemoteRequest::Stop)), std::max(c.suspended, 1)) << int(c.code);
    }
}

// Its board was out of reach when it met a fault end. The tray isn't complete without it.
TEST_F(Supervision, CountsACellWithSeveralFaults)
{
    tester.publishAll(1, 8, Active);
    open();
    tester.publishAll(1, 7, Completed);
    tester.publish(8, NoController);
    pass();
    tester.publish(8, Suspended, 3.7, 0, 136);
    pass();
    EXPECT_EQ(tray().GenStatus, TrayStatus::CompleteWithFaults);
}

TEST_F(Supervision, KeepsASafetyVoltageBeyondTheChannelsRange)
{
    const ChannelConfig channel{.parm = {.minV = 0, .maxV = 4.2F}, .timeFactor = 1};
    EXPECT_EQ(channel.countOf(4.5), 65535);
    EXPECT_EQ(channel.countOf(-1), 0);
    EXPECT_EQ((ChannelConfig{.parm = {.minV = 0, .maxV = 5}}.countOf(4.5)), 58982);
    EXPECT_EQ(limitsOf(channel, {.ForceVChecksDelay = 2}).VSafeCheckDelay, 12000);
}

TEST_F(Supervision, LeavesCompletedAndEmptyCellsAlone)
{
    tester.publishAll(1, 8, Active);
    tester.publish(1, Completed);
    tester.publish(2, Available);
    open();
    supervisor->suspend(Target::of(TrayPlace{1, 1}));
    EXPECT_THAT(tester.take(RemoteRequest::Stop), ElementsAre(3, 4, 5, 6, 7, 8));
    tester.publishAll(3, 8, Suspended);
    pass();
    supervisor->resume(Target::of(TrayPlace{1, 1}), false);
    EXPECT_THAT(tester.take(RemoteRequest::Resume), ElementsAre(3, 4, 5, 6, 7, 8));
}

TEST_F(Supervision, StartsATrayAndHandsItOver)
{
    test::putFile(lab.settings.gradeProfileFolder() + "\\CELLS.QGF", QByteArray::fromHex("000001000100"));
    open();
    supervisor->mark({{.channel = 4, .MarkBad = true}});
    ASSERT_EQ(start().result, StartResult::Started);
    EXPECT_TRUE(tray().isInUse());
    EXPECT_EQ(tray().run.ProcSteps, 2);
    EXPECT_EQ(test::contentOf(command(2)), "Form.000\r\nCELLS1\r\nB2\r\n");
    EXPECT_FALSE(platform::fileExists(command(4)));
    const auto file = test::must(formats::readFormationFile(lab.activeFile("CELLS1.Tray.001")));
    EXPECT_EQ(file.header.GradeStep, 1);
    EXPECT_EQ(file.cellStatus.at(3).CellState, Empty);
    EXPECT_EQ(start({2, 1}).result, StartResult::Started); // another tray may have the same test name
    EXPECT_EQ(start().problem, "Tray location must be ready.");

    // A stop takes back what the tester hasn't seen, and resets each channel once its data are copied.
    const QString data = lab.settings.SystemPath + "\\Active\\B000\\CELLS1.0001";
    test::putFile(data, "data");
    tester.publish(1, Active);
    supervisor->stop(Target::of(TrayPlace{1, 1}));
    EXPECT_THAT(tester.take(RemoteRequest::Stop), testing::Contains(1));
    pass(100ms);
    work();
    EXPECT_FALSE(platform::fileExists(command(2)));
    EXPECT_THAT(tester.take(RemoteRequest::Reset), ElementsAre(2, 3, 4, 5, 6, 7, 8));
    tester.publish(1, Suspended);
    pass(100ms);
    work();
    EXPECT_THAT(tester.take(RemoteRequest::Reset), ElementsAre(1));
    EXPECT_EQ(test::contentOf(stoppedDataFolder(lab.settings.SystemPath) + "\\CELLS1.0001"), "data");
    tester.publish(1, Available);
    pass();
    work();
    pass();
    EXPECT_TRUE(tray().isReady());
    EXPECT_TRUE(
        platform::fileExists(unprocessedFormationFolder(lab.settings.SystemPath) + "\\CELLS1.Tray.001"));
    EXPECT_EQ(start().result, StartResult::FormationFileExists);
    EXPECT_EQ(start({1, 1}, "..\\CELLS2").problem, "Incorrect data file name format.");
}

// As after "Clear all completed" in the tester.
TEST_F(Supervision, HandsOverDataThatTheTesterHasArchived)
{
    const QString archived = test::putFile(lab.settings.SystemPath + "\\Archive\\CELLS1.0001", "data");
    test::putFile(lab.settings.SystemPath + "\\Active\\B000\\HAND.0001", "of a later test");
    open("CELLS1");
    supervisor->stop(Target::of(TrayPlace{1, 1}));
    work();
    tester.take(RemoteRequest::Stop);
    pass(1min);
    work();
    const QString copied = stoppedDataFolder(lab.settings.SystemPath);
    EXPECT_THAT(platform::findFiles(copied, "*"), testing::UnorderedElementsAre("CELLS1.0001", "HAND.0001"));
    EXPECT_TRUE(platform::fileExists(archived));
}

TEST_F(Supervision, SaysWhyTheCellsOfAStartedTrayGetNoGrade)
{
    open();
    StartOutcome outcome = start();
    EXPECT_EQ(outcome.result, StartResult::Started);
    EXPECT_THAT(outcome.problem.toStdString(), testing::HasSubstr("CELLS.QGF does not exist"));
    test::putFile(lab.settings.gradeProfileFolder() + "\\CELLS.QGF", "no profile");
    outcome = start({2, 1});
    EXPECT_EQ(outcome.result, StartResult::Started);
    EXPECT_THAT(outcome.problem.toStdString(), testing::HasSubstr("The cells get no grade"));
}

// It would get the grade of a good one.
TEST_F(Supervision, KeepsTheFaultOfACellThatWasStopped)
{
    open();
    start();
    tester.publishAll(1, 8, Active);
    pass();
    tester.publish(3, Active, 4.6);
    pass();
    EXPECT_THAT(tester.take(RemoteRequest::Stop), ElementsAre(3));
    tester.publish(3, Suspended);
    pass();
    work();
    pass();
    supervisor->resume(Target::of(3), true); // before the tester has reset it
    EXPECT_THAT(tester.take(RemoteRequest::Reset), ElementsAre(3));
    tester.publish(3, Available);
    pass();
    work();
    supervisor->suspend(Target::of(TrayPlace{1, 1}));
    supervisor->resume(Target::of(TrayPlace{1, 1}), true);
    EXPECT_THAT(tester.take(RemoteRequest::Resume), ElementsAre(1, 2, 4, 5, 6, 7, 8));
    EXPECT_EQ(cell(3).VSafeMaxCheckState, VoltageCheck::Handled);
    EXPECT_EQ(cell(3).CellState, AboveVSafeHi) << "it would look sound";
    EXPECT_FALSE(cell(3).isSafetySuspended()) << "a resume would ask about it";
    tester.publishAll(1, 8, Available); // the next tester, before the boards have answered
    pass();
    supervisor->resume(Target::of(TrayPlace{1, 1}), true);
    EXPECT_EQ(cell(3).VSafeMaxCheckState, VoltageCheck::Handled);

    supervisor->stop(Target::of(TrayPlace{1, 1}));
    work();
    pass(1min);
    work();
    pass();
    EXPECT_EQ(cell(3).CellState, 0);
}

// The limit was too low.
TEST_F(Supervision, AsksAboutNoCellOfATrayThatWasStoppedWhole)
{
    open();
    start();
    tester.publishAll(1, 8, Active);
    pass();
    for (int channel = 1; channel <= 8; ++channel)
        tester.publish(channel, Active, 4.6);
    pass();
    EXPECT_EQ(tester.take(RemoteRequest::Stop).size(), 8);
    tester.publishAll(1, 8, Suspended);
    pass();
    work();
    pass();
    EXPECT_EQ(tester.take(RemoteRequest::Reset).size(), 8);
    tester.publishAll(1, 8, Available);
    pass();
    EXPECT_EQ(cell(3).CellState, AboveVSafeHi);
    EXPECT_FALSE(now.isSafetySuspended(3));
    supervisor->resume(Target::of(TrayPlace{1, 1}), true);
    EXPECT_THAT(tester.take(RemoteRequest::Resume), IsEmpty());
}

TEST_F(Supervision, AsksAboutASuspendedCellThatTheTesterDoesNotShowYet)
{
    lab.settings.SafetySettings.VSafeAction = SafetyAction::SuspendChannel;
    tester.publishAll(1, 8, Active);
    open("CELLS1");
    tester.publish(3, Active, 4.6);
    pass();
    tester.publishAll(1, 8, Available); // it has just started
    pass();
    EXPECT_TRUE(now.isSafetySuspended(3));
    EXPECT_FALSE(now.isSafetySuspended(4));
    for (const bool all : {false, true}) {
        supervisor->resume(Target::of(TrayPlace{1, 1}), all);
        EXPECT_EQ(tester.take(RemoteRequest::Resume).size(), all ? 8U : 7U);
    }
    tester.publishAll(1, 8, Active);
    pass();
    EXPECT_EQ(cell(3).CellState, 0);
    EXPECT_EQ(cell(3).VSafeMaxCheckState, VoltageCheck::Armed);
}

TEST_F(Supervision, WaitsWithAStopForATesterThatHasJustStarted)
{
    open();
    ASSERT_EQ(start().result, StartResult::Started);
    test::putFile(lab.settings.SystemPath + "\\Active\\B000\\CELLS1.0001", "data");
    supervisor->stop(Target::of(TrayPlace{1, 1}));
    work();
    pass(15s);
    work();
    EXPECT_THAT(tester.take(RemoteRequest::Reset), testing::IsEmpty());
    tester.take(RemoteRequest::Stop);
    tester.publishAll(1, 8, Active); // and their last data points come
    pass(1s);
    work();
    EXPECT_THAT(tester.take(RemoteRequest::Stop), testing::SizeIs(8));
    EXPECT_THAT(tester.take(RemoteRequest::Reset), testing::IsEmpty());
    tester.publishAll(1, 8, Suspended);
    pass(1s);
    work();
    EXPECT_THAT(tester.take(RemoteRequest::Reset), testing::SizeIs(8));
}

TEST_F(Supervision, NamesTheCellsThatTheTesterRefused)
{
    open();
    start();
    logged.clear();
    for (int channel = 1; channel <= 8; ++channel)
        test::must(platform::removeFile(command(channel)));
    test::putFile(lab.settings.remoteFolder() + "\\RemError.0002", "Channel 2 is not available\r\n");
    tester.publish(1, Active);
    tester.publishAll(4, 8, Active);
    for (int second = 0; second < 20; ++second) {
        pass();
        work();
    }
    EXPECT_THAT(logged, ElementsAre("Not started: channel 3. The tester's log may say why. Stop the tray "
                                    "before you start it again.",
                                    "Not started: channel 2. Channel 2 is not available"));
}

TEST_F(Supervision, MovesTheContactsInTheirOrder)
{
    lab.layout.DigOutOption = 0x0200;
    lab.layout.TraySwitch = formats::TraySwitchType::Delayed32To256;
    open();
    start();
    pass(2s); // the tester is busy, and the contacts don't move yet
    EXPECT_EQ(tester.output().DigOutByte, 1);
    supervisor->mark({{.channel = 8, .MarkBad = true}});
    pass(4s);
    work();
    EXPECT_FALSE(platform::fileExists(command(1)));
    pass(1s);
    work();
    EXPECT_TRUE(platform::fileExists(command(1)));
    EXPECT_FALSE(platform::fileExists(command(8)));
    tester.publishAll(1, 8, Active);
    pass();

    supervisor->suspend(Target::of(TrayPlace{1, 1}));
    EXPECT_EQ(std::ssize(tester.take(RemoteRequest::Stop)), 8);
    tester.publishAll(1, 7, Suspended);
    pass(5s);
    EXPECT_EQ(tester.output().DigOutByte, 1); // one still runs
    tester.publish(8, Suspended);
    pass(1s);
    EXPECT_EQ(tester.output().DigOutByte, 0);

    supervisor->resume(Target::of(TrayPlace{1, 1}), false);
    EXPECT_EQ(tester.output().DigOutByte, 1);
    EXPECT_THAT(tester.take(RemoteRequest::Resume), IsEmpty());
    supervisor->suspend(Target::of(3)); // while the others wait
    pass(5s);
    EXPECT_THAT(tester.take(RemoteRequest::Resume), ElementsAre(1, 2, 4, 5, 6, 7, 8));
    EXPECT_THAT(waits, ElementsAre(5, 5, 5));

    tester.forgetOutputs(); // as a board that is reset
    supervisor->resume(Target::of(TrayPlace{1, 1}), false);
    EXPECT_EQ(tester.output().DigOutByte, 1);
}

// Somebody may have his hands in it.
TEST_F(Supervision, LeavesATrayAsItIsThatWasSuspendedByItselfWhenAllOthersGoOn)
{
    lab.layout.DigOutOption = 0x0200;
    open();
    start();
    tester.publishAll(1, 16, Active);
    pass();
    supervisor->suspend(Target::of(TrayPlace{1, 1}));
    supervisor->suspend(Target::system());
    tester.publishAll(1, 16, Suspended);
    pass();
    tester.take(RemoteRequest::Stop);
    EXPECT_EQ(tester.output().DigOutByte, 0);
    supervisor->resume(Target::system(), false);
    pass();
    EXPECT_THAT(tester.take(RemoteRequest::Resume), ElementsAre(9, 10, 11, 12, 13, 14, 15, 16));
    EXPECT_EQ(tester.output().DigOutByte, 0);
    tester.publishAll(1, 8, Active); // by somebody at the tester
    pass(11s);
    tester.publishAll(1, 8, Suspended);
    pass();
    supervisor->resume(Target::system(), false);
    EXPECT_EQ(tester.output().DigOutByte, 1);
    pass();
    EXPECT_EQ(tester.take(RemoteRequest::Resume).size(), 16U);

    supervisor->suspend(Target::of(TrayPlace{1, 1}));
    EXPECT_TRUE(cell(1).SuspendedAlone);
    tester.publishAll(1, 8, Completed); // by somebody at the tester
    pass();
    EXPECT_FALSE(cell(1).SuspendedAlone);
}

TEST_F(Supervision, HoldsCellsBackThatWaitForTheirContacts)
{
    lab.layout.DigOutOption = 0x0200;
    open();
    start();
    tester.clear(memshare::DigitalOutputs); // by a tester that ended before it took them
    pass();
    EXPECT_TRUE(tester.isRaised(memshare::DigitalOutputs));
    supervisor->suspend(Target::of(2));
    supervisor->stop(Target::of(3));
    EXPECT_EQ(tester.output().DigOutByte, 1);
    pass();
    work();
    EXPECT_TRUE(platform::fileExists(command(1)));
    EXPECT_FALSE(platform::fileExists(command(3)));

    tester.take(RemoteRequest::Stop);
    tester.publishAll(1, 2, Active);
    pass();
    EXPECT_THAT(tester.take(RemoteRequest::Stop), ElementsAre(2));
}

TEST_F(Supervision, KeepsTheContactsOfACellThatIsResumedWhenTheOthersHaveEnded)
{
    lab.layout.DigOutOption = 0x0200;
    lab.settings.SafetySettings.ComplWFaults = true;
    open();
    start();
    EXPECT_EQ(tester.output().DigOutByte, 1);
    tester.publishAll(1, 7, Active);
    tester.publish(8, Suspended);
    pass();
    pass();
    supervisor->resume(Target::of(8), false);
    tester.publishAll(1, 7, Completed);
    for (int wait = 0; wait < 3; ++wait)
        pass(6s); // the tester is busy with others
    EXPECT_THAT(tester.take(RemoteRequest::Resume), ElementsAre(8));
    pass(6s);
    EXPECT_EQ(tester.output().DigOutByte, 1);
    pass(15s);
    EXPECT_EQ(tester.output().DigOutByte, 0);
    tester.publish(8, Active); // by somebody at the tester
    pass();
    EXPECT_EQ(tester.output().DigOutByte, 1);

    tester.publish(8, Suspended);
    supervisor->suspend(Target::of(TrayPlace{1, 1}));
    EXPECT_EQ(tester.output().DigOutByte, 0);
    tester.publish(8, Active); // an old state
    pass();
    EXPECT_EQ(tester.output().DigOutByte, 0);
    supervisor->resume(Target::of(8), false);
    EXPECT_EQ(tester.take(RemoteRequest::Resume).size(), 0u);
    EXPECT_EQ(tester.output().DigOutByte, 1);
}

TEST_F(Supervision, KeepsTheContactsThatTwoTraysShare)
{
    lab.layout.DigOutOption = 0x0004;
    lab.layout.at(1, 1).StartChannel = 5;
    lab.layout.at(1, 1).Channels = 4;
    open("CELLS1");
    start({2, 1}, "CELLS2");
    tester.publishAll(5, 16, Active);
    pass();
    EXPECT_EQ(tester.output().DigOutByte, 0x40);
    tester.publishAll(9, 16, Completed);
    pass();
    EXPECT_EQ(tester.output().DigOutByte, 0x40);
    tester.publishAll(5, 8, Completed);
    pass();
    EXPECT_EQ(tester.output().DigOutByte, 0);
}

TEST_F(Supervision, KeepsTheContactsOfCellsThatRanOnWithoutTheComputer)
{
    struct Case {
        quint16 option;
        ChannelState state;
        quint8 output;
    };
    for (const Case &c : {Case{0x0200, Active, 1}, Case{0x0200, Suspended, 0}, Case{0x0200, Problem, 0},
                          Case{0x0004, Active, 4}, Case{0x0004, Suspended, 4}}) {
        lab.layout.DigOutOption = c.option;
        tester.forgetOutputs();
        tester.publishAll(1, 8, Available); // it has just started
        open("CELLS1");
        tester.publishAll(1, 8, c.state);
        pass();
        EXPECT_EQ(now.outputs[1].DigOutByte, c.output) << c.option;
        EXPECT_EQ(tester.output().DigOutByte, 0);
    }
    for (const Target &target : {Target::of(TrayPlace{1, 1}), Target::of(3)}) {
        tester.forgetOutputs(); // as a board that is reset
        supervisor->resume(target, false);
        EXPECT_EQ(tester.output().DigOutByte, 4);
    }

    tester.forgetOutputs();
    lab.layout.DigOutOption = 0x0200;
    open("CELLS1");
    tester.publishAll(1, 8, Completed);
    pass();
    EXPECT_TRUE(tester.isRaised(memshare::DigitalOutputs)); // they open
}

// The tester shows its cells as completed until it has reset them, and nobody would switch the lamp off.
TEST_F(Supervision, SignalsTheCompletionOfATrayOnce)
{
    for (const auto &[option, lamp] : {std::pair(0x0001, 0x21), std::pair(0x0300, 0x01)}) {
        lab.layout.DigOutOption = quint16(option);
        tester.publishAll(1, 8, Active);
        open("CELLS1");
        for (int tray = 0; tray < 2; ++tray) {
            tester.publishAll(1, 8, Active);
            pass();
            EXPECT_EQ(tester.output().DigOutByte, 0) << option;
            tester.publishAll(1, 8, Completed);
            pass();
            EXPECT_EQ(tester.output().DigOutByte, lamp);
            supervisor->stop(Target::of(TrayPlace{1, 1}));
            pass();
            work();
            pass();
            work();
            pass();
            EXPECT_EQ(tester.output().DigOutByte, 0) << option;
            tester.take(RemoteRequest::Reset);
            tester.publishAll(1, 8, Available);
            pass();
        }
    }
}

TEST_F(Supervision, TakesOverTheOutputsOfRunningTrays)
{
    open();
    supervisor->SetDigOut(1, {0x81, 0x01});
    open();
    EXPECT_EQ(now.outputs[1], (BoardOutput{0x81, 0x01}));
}

TEST_F(Supervision, KeepsARunThroughANewLayout)
{
    open();
    start();
    formats::TSystemLayout smaller = lab.layout;
    smaller.TrayColumns = 1;
    EXPECT_TRUE(supervisor->acceptLayout(smaller));
    EXPECT_EQ(start({2, 1}).result, StartResult::Failed); // its location is about to go
    supervisor->setLayout(smaller, std::vector<ChannelConfig>(17));
    EXPECT_EQ(tray().run.TestName, "CELLS1");
    EXPECT_FALSE(now.trayAt({2, 1}));
    smaller.TrayRows = 0; // leaves the tray out
    EXPECT_FALSE(supervisor->acceptLayout(smaller));

    formats::TSystemLayout otherOutputs = now.layout; // they may hold its contacts
    otherOutputs.DigOutOption = 0x0400;
    EXPECT_FALSE(supervisor->acceptLayout(otherOutputs));
    EXPECT_TRUE(supervisor->acceptLayout(now.layout));
}

TEST(TrayStatus, FollowsFromTheCells)
{
    struct Case {
        std::vector<ChannelState> states;
        TrayStatus status;
    };
    for (const Case &c :
         {Case{{}, TrayStatus::Available}, Case{{Completed, Completed}, TrayStatus::Complete},
          Case{{Active, Completed}, TrayStatus::Active},
          Case{{Completed, Suspended}, TrayStatus::CompleteWithFaults},
          Case{{Completed, Problem}, TrayStatus::CompleteWithFaults},
          Case{{Completed, Starting}, TrayStatus::Mixed}, // its contacts must stay closed
          Case{{Completed, NoController}, TrayStatus::Mixed}, Case{{Active, Suspended}, TrayStatus::Mixed},
          Case{{Active, Blocked}, TrayStatus::Active}}) {
        TrayTally tally(false);
        for (const ChannelState state : c.states)
            tally.add({.state = state});
        EXPECT_EQ(tally.status(), c.status) << testing::PrintToString(c.states.size());
    }
}

TEST(TrayOutputs, AreThoseOfTheOption)
{
    struct Case {
        quint16 option;
        int start;
        quint8 started, completed, ended;
    };
    for (const Case &c :
         {Case{0x0200, 289, 0x02, 0, 0}, Case{0x0200, 290, 0, 0, 0}, Case{0x0400, 33, 0, 0x02, 0},
          Case{0x0300, 65, 0, 0x02, 0}, Case{0x0001, 1, 0, 0x21, 0}, Case{0x0004, 129, 0x40, 0, 0}}) {
        const TrayOutputs outputs(c.option, c.start);
        BoardOutput output;
        outputs.start(output);
        EXPECT_EQ(output.DigOutByte, c.started) << c.option;
        outputs.changeStatus(TrayStatus::Active, TrayStatus::Complete, {}, output);
        EXPECT_EQ(output.DigOutByte, c.completed) << c.option;
        outputs.end(output);
        EXPECT_EQ(output.DigOutByte, c.ended) << c.option;
    }
}

} // namespace
} // namespace formation
