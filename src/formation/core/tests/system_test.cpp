#include "formation/core/tests/laboratory.h"

namespace formation {
namespace {

using memshare::RemoteRequest;
using testing::ElementsAre;

// The whole of it, with its threads.
class RunningSystem : public testing::Test
{
protected:
    void open()
    {
        system.reset();
        system = test::must(FormationSystem::open(
            lab.settings, lab.layout, {.logged = [this](const QString &event) { logged << event; }}));
    }

    const Tray &tray() const { return *system->state().trayAt({1, 1}); }

    void start()
    {
        ASSERT_TRUE(test::eventually([&] { return tray().isReady(); }));
        std::optional<StartOutcome> outcome;
        system->prepareStart({1, 1}, [&](bool looked) {
            ASSERT_TRUE(looked);
            system->StartFormation(
                {1, 1}, {.run = {.TestName = "CELLS1", .ProcName = "Form.000", .Comment = "Trial"}},
                [&](const StartOutcome &answer) { outcome = answer; });
        });
        ASSERT_TRUE(test::eventually([&] { return outcome.has_value(); }));
        ASSERT_EQ(outcome->result, StartResult::Started) << outcome->problem.toStdString();
    }

    FormationLaboratory lab;
    Tester tester;
    QStringList logged;
    std::unique_ptr<FormationSystem> system;
};

TEST_F(RunningSystem, FindsItsTraysAgainAndStillWatchesThem)
{
    open();
    start();
    tester.publishAll(1, 8, ChannelState::Active);
    ASSERT_TRUE(
        test::eventually([&] { return system->state().cells[3].VSafeMaxCheckState == VoltageCheck::Armed; }));
    system.reset();

    // The limit is crossed while nobody looks.
    tester.publish(3, ChannelState::Active, 4.7);
    open();
    EXPECT_EQ(tray().run.TestName, "CELLS1");
    EXPECT_EQ(tray().run.Comment, "Trial");
    EXPECT_EQ(tray().run.ProcSteps, 2);
    std::vector<int> stopped;
    EXPECT_TRUE(test::eventually([&] { return !(stopped = tester.take(RemoteRequest::Stop)).empty(); }));
    EXPECT_THAT(stopped, ElementsAre(3));
}

TEST_F(RunningSystem, SurvivesADamagedFormationFile)
{
    test::putFile(lab.activeFile("OLD.Tray.001"), "damaged");
    test::putFile(lab.activeFile("CELLS2.Tray.002"), formats::encodeFormationFile({.ProcName = "Form.000"}));
    open();
    ASSERT_TRUE(test::eventually([&] { return !logged.isEmpty(); }));
    EXPECT_TRUE(logged.first().startsWith("OLD.Tray.001: ")) << logged.first().toStdString();
    EXPECT_TRUE(tray().isInUse());
    EXPECT_EQ(system->state().trayAt({2, 1})->run.ProcName, "Form.000");

    system->StopFormation(Target::of(TrayPlace{1, 1}));
    EXPECT_TRUE(test::eventually([&] { return tray().isReady(); }));
}

TEST_F(RunningSystem, SendsItsLastCommandsBeforeItEnds)
{
    tester.publishAll(1, 16, ChannelState::Active);
    open();
    system->SuspendFormation(Target::system());
    system->raise(memshare::ShutDownTester);
    system.reset();
    EXPECT_EQ(tester.take(RemoteRequest::Stop).size(), 16);
}

} // namespace
} // namespace formation
