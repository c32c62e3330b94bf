/*
 * Drives a whole FormationSystem against the laboratory's folder and a Tester that publishes
 * channel states and yields the requests sent to it. A test prepares files, layout or channels,
 * calls open(), in several tests more than once to play a restart of the shell, and then looks at
 * state, files and requests. The system's threads act some time later, so results are polled for
 * with test::eventually before they are compared.
 */
#include "formation/core/tests/laboratory.h"
#include "platform/processes/instancelock.h"
#include "records/combination.h"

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
        // The old system has to end first: the assignment alone would open the second one while
        // the first still ran on the same files.
        system.reset();
        system = test::must(FormationSystem::open(
            lab.settings, lab.layout, {.logged = [this](const QString &event) { logged << event; }}));
    }

    // Needs a layout with a location at {1, 1}; with an empty one trayAt() gives nothing to
    // dereference.
    const Tray &tray() const { return *system->state().trayAt({1, 1}); }

    Result<void> apply(const formats::TSystemLayout &layout,
                       FormationSystem::LayoutFile file = FormationSystem::LayoutFile::IsStored)
    {
        std::optional<Result<void>> outcome;
        system->applyLayout(layout, file, [&](const Result<void> &answer) { outcome = answer; });
        EXPECT_TRUE(test::eventually([&] { return outcome.has_value(); }));
        return outcome.value();
    }

    StartOutcome tryToStart(TrayPlace place = {1, 1})
    {
        // Three steps, each waiting for the one before: the tray is ready, prepareStart() has
        // looked, and StartFormation() has answered. A missing answer becomes Failed, so that
        // callers can compare the result without a check.
        EXPECT_TRUE(test::eventually([&] { return system->state().trayAt(place)->isReady(); }));
        std::optional<StartOutcome> outcome;
        system->prepareStart(place, [&](bool looked) {
            EXPECT_TRUE(looked);
            system->StartFormation(
                place, {.run = {.TestName = "CELLS1", .ProcName = "Form.000", .Comment = "Trial"}},
                [&](const StartOutcome &answer) { outcome = answer; });
        });
        EXPECT_TRUE(test::eventually([&] { return outcome.has_value(); }));
        return outcome.value_or(StartOutcome{StartResult::Failed, "not answered"});
    }

    void start()
    {
        // A failed ASSERT leaves just this helper; the calling test goes on.
        const StartOutcome outcome = tryToStart();
        ASSERT_EQ(outcome.result, StartResult::Started) << outcome.problem.toStdString();
    }

    // The channels that charge a cell together with this one.
    int followersOf(int channel) const
    {
        // The file is an array with one record per channel from 1, so channel 9 is read at 8 times
        // the record's size. A group of four gives 3 here, a pair 1.
        return platform::valueAt<records::StoredCombChan>(
                   test::contentOf(lab.settings.SystemPath + "\\CombCh.cfg"),
                   (channel - 1) * qsizetype(sizeof(records::StoredCombChan)))
            .NumBlocked;
    }

    FormationLaboratory lab;
    Tester tester;
    QStringList logged;
    // Declared last and so destroyed first: its log callback writes into the list above, which
    // must outlive it.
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

    // It is resumed at the tester meanwhile.
    system.reset();
    // Channel 3 is still published as active at 4.7 V, so the new system must send a stop of its
    // own.
    open();
    EXPECT_TRUE(test::eventually([&] { return !tester.take(RemoteRequest::Stop).empty(); }));
}

// Its channels have got 6 V in place of 5 V. The cell has 4.7 V, and may have 4.5 V.
TEST_F(RunningSystem, GoesByATesterThatWasRestarted)
{
    tester.publishAll(1, 16, ChannelState::Active);
    open();
    ASSERT_TRUE(
        test::eventually([&] { return system->state().cells[3].VSafeMaxCheckState == VoltageCheck::Armed; }));
    const QString path = lab.settings.SystemPath + "\\ChData.cfg";
    auto parm = platform::valueAt<records::ChParm>(test::contentOf(path), 0);
    parm.maxV = 6;
    test::putFile(path, platform::bytesOf(parm).toByteArray().repeated(FormationLaboratory::channels));
    system->readTesterAnew();
    ASSERT_TRUE(test::eventually([&] { return system->channelConfig(3).parm.maxV == 6; }));
    // 4.7 / 6 * 5 is about 3.92. Taken by the old 5 V range that is below 4.5 V and stops nothing;
    // by the new 6 V range it is 4.7 V, and channel 3 has to stop.
    tester.publish(3, ChannelState::Active, 4.7 / 6 * 5);
    EXPECT_TRUE(test::eventually([&] { return tester.take(RemoteRequest::Stop) == std::vector{3}; }));
}

TEST_F(RunningSystem, SurvivesADamagedFormationFile)
{
    test::putFile(lab.activeFile("OLD.Tray.001"), "damaged");
    test::putFile(lab.activeFile("CELLS2.Tray.002"), formats::encodeFormationFile({.ProcName = "Form.000"}));
    open();
    ASSERT_TRUE(test::eventually([&] { return !logged.isEmpty(); }));
    EXPECT_TRUE(logged.first().startsWith("OLD.Tray.001: ")) << logged.first().toStdString();
    // The tray of the unreadable file counts as used, not as free for a new test, until
    // StopFormation() below releases it.
    EXPECT_TRUE(tray().isInUse());
    EXPECT_EQ(system->state().trayAt({2, 1})->run.ProcName, "Form.000");

    system->StopFormation(Target::of(TrayPlace{1, 1}));
    EXPECT_TRUE(test::eventually([&] { return tray().isReady(); }));
}

TEST_F(RunningSystem, ChangesNoFileForALayoutThatItRefuses)
{
    open();
    start();
    formats::TSystemLayout changed = lab.layout;
    changed.SystemLayoutName = "Pairs.QFD";
    changed.at(2, 1).Combined = 1;
    const auto store = [&] { return apply(changed, FormationSystem::LayoutFile::ToBeStored).has_value(); };
    const QString path = formats::systemLayoutPath(lab.settings.SystemPath, changed.SystemLayoutName);
    changed.at(1, 1).Combined = 1; // its tray runs
    EXPECT_FALSE(store());
    // A refusal must come before the first write: neither the layout nor the channel groups may be
    // left changed.
    EXPECT_FALSE(platform::fileExists(path));
    EXPECT_FALSE(platform::fileExists(lab.settings.SystemPath + "\\CombCh.cfg"));

    changed.at(1, 1).Combined = 0;
    {
        // Held for this block only, so the same layout goes through once the lock is released.
        const auto calibrates = test::must(platform::InstanceLock::tryAcquire("TREVIK_CALIBRATION_MUTEX"));
        EXPECT_FALSE(store());
        EXPECT_FALSE(platform::fileExists(path));
    }
    EXPECT_TRUE(store());
    EXPECT_TRUE(platform::fileExists(path));
    EXPECT_TRUE(platform::fileExists(lab.settings.SystemPath + "\\CombCh.cfg"));
    EXPECT_EQ(system->settings().SystemLayoutName, "Pairs.QFD");
    EXPECT_EQ(tray().run.TestName, "CELLS1");
}

TEST_F(RunningSystem, FindsItsTraysAgainWhenItsLayoutIsRepaired)
{
    const QString trayLayout = formats::trayLayoutPath(lab.settings.SystemPath, "Eight");
    test::putFile(trayLayout, test::contentOf(trayLayout).replace("Combined\t1", "Combined\t2"));
    lab.layout.at(1, 1).Combined = lab.layout.at(2, 1).Combined = 1;
    open();
    start();
    tester.publishAll(1, 8, ChannelState::Active);
    const QString groups = lab.settings.SystemPath + "\\CombCh.cfg";
    const QByteArray combined = test::contentOf(groups);
    // Leaves lab.layout empty, so the next open() finds no location for the running tray and must
    // leave the groups file as it is.
    const formats::TSystemLayout sound = std::exchange(lab.layout, {});
    open();
    EXPECT_EQ(test::contentOf(groups), combined);
    ASSERT_FALSE(system->state().trayAt({1, 1}));
    formats::TSystemLayout moved = sound;
    std::swap(moved.at(1, 1).StartChannel, moved.at(2, 1).StartChannel);
    EXPECT_FALSE(apply(moved)) << "a stop would end the wrong cells";
    test::must(apply(sound));
    EXPECT_EQ(tray().run.TestName, "CELLS1");

    lab.layout = sound;
    lab.layout.at(1, 1).Combined = 0; // as without the layout of its tray
    open();
    test::must(apply(sound));
    EXPECT_EQ(tray().run.ProcName, "Form.000");
    tester.publishAll(1, 8, ChannelState::Suspended);
    system->StopFormation(Target::of(TrayPlace{1, 1}));
    EXPECT_TRUE(test::eventually([&] { return !platform::fileExists(lab.activeFile("CELLS1.Tray.001")); }));
}

// Their cells would get twice their current.
TEST_F(RunningSystem, GivesEachTrayTheChannelsOfItsPresentLayout)
{
    const QString trayLayout = formats::trayLayoutPath(lab.settings.SystemPath, "Other");
    // Read once and kept, as combine() replaces the setting of 1: in a file already set to 2 it
    // would find nothing to replace.
    const QByteArray single = test::contentOf(formats::trayLayoutPath(lab.settings.SystemPath, "Eight"));
    const auto combine = [&](const char *count) {
        test::putFile(trayLayout,
                      QByteArray(single).replace("Combined\t1", QByteArray("Combined\t") + count));
    };
    combine("2");
    for (const int column : {1, 2}) {
        lab.layout.at(column, 1).TrayLayoutName = "Other";
        lab.layout.at(column, 1).Combined = 1;
    }
    open();
    start();
    tester.publishAll(1, 8, ChannelState::Active);

    combine("4");
    // The tray's file now says four while the groups were made for two. This attempt rewrites the
    // groups of channels 9 to 16 and fails; the running tray at channel 1 keeps its pairs, and the
    // next attempt starts.
    const StartOutcome refused = tryToStart({2, 1});
    EXPECT_EQ(refused.result, StartResult::Failed);
    EXPECT_TRUE(refused.problem.contains("start the tray again")) << refused.problem.toStdString();
    EXPECT_EQ(followersOf(9), 3);
    EXPECT_EQ(followersOf(1), 1);
    EXPECT_EQ(tryToStart({2, 1}).result, StartResult::Started);
    const auto started = [&] { return platform::findFiles(lab.settings.remoteFolder(), "RemStart.*"); };
    // Waits for the last command of the second tray; the names carry the first channel of a group.
    // Eight channels in pairs give 1, 3, 5 and 7, the next eight in fours give 9 and 13.
    ASSERT_TRUE(test::eventually([&] { return started().contains("RemStart.0013"); }));
    EXPECT_THAT(started(), ElementsAre("RemStart.0001", "RemStart.0003", "RemStart.0005", "RemStart.0007",
                                       "RemStart.0009", "RemStart.0013"));

    // Without its active file the second tray no longer runs at the next open(), so its channels
    // are grouped anew: in pairs, 11 is no longer in the group of 9.
    test::must(platform::removeFile(lab.activeFile("CELLS1.Tray.002")));
    combine("2");
    lab.layout.at(2, 1).Combined = 1;
    open();
    EXPECT_EQ(followersOf(9), 1);
    EXPECT_EQ(followersOf(11), 1);
}

TEST_F(RunningSystem, SendsItsLastCommandsBeforeItEnds)
{
    tester.publishAll(1, 16, ChannelState::Active);
    open();
    system->SuspendFormation(Target::system());
    system->raise(memshare::ShutDownTester);
    // Nothing waits in between: reset() itself must get the pending requests out, one stop for
    // each of the 16 channels, before the system is gone.
    system.reset();
    EXPECT_EQ(tester.take(RemoteRequest::Stop).size(), 16);
}

TEST_F(RunningSystem, StartsWhatAnEndedShellHasLeftUnstarted)
{
    // The operator waits for the contacts when the shell ends.
    lab.layout.TraySwitch = formats::TraySwitchType::Delayed32To256;
    lab.layout.DigOutOption = 0x0200;
    open();
    start();
    system.reset();
    logged.clear();
    const auto commands = [&] {
        return platform::findFiles(lab.settings.remoteFolder(), "RemStart.*").size();
    };
    ASSERT_EQ(commands(), 0);
    lab.layout.TraySwitch = {};
    open();
    ASSERT_TRUE(test::eventually([&] { return logged.size() == 1; }));
    // The new system reports the unstarted tray but does not start it by itself; that takes
    // ResumeFormation(), which leads to one command for each of its eight uncombined channels.
    EXPECT_EQ(commands(), 0);
    system->ResumeFormation(Target::of(TrayPlace{1, 1}), false);
    EXPECT_TRUE(test::eventually([&] { return tester.output().DigOutByte == 1 && commands() == 8; }));
    system.reset();
    open();
    // That something does not happen cannot be polled for, so a fixed span is allowed in which a
    // second message would appear.
    test::processEventsFor(std::chrono::milliseconds(300));
    EXPECT_EQ(logged.size(), 1);
}

} // namespace
} // namespace formation
