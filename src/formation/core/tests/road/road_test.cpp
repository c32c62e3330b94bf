#include "formation/core/files/trayfiles.h"
#include "formation/core/formationsystem.h"
#include "formats/formation/gradeprofile.h"
#include "formats/formation/traylayout.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"
#include "testing/frontend/laboratory.h"
#include "testing/frontend/testerprocess.h"

namespace formation {
namespace {

using std::chrono::seconds;

// Two trays of eight cells on the real tester, with simulated boards.
class TrayRoad : public testing::Test
{
protected:
    static constexpr TrayPlace first{1, 1}, second{2, 1};

    TrayRoad()
    {
        test::putFile(
            formats::trayLayoutPath(sample::sysPath, "Eight"),
            formats::encodeTrayLayout({.columns = 8, .rows = 1, .cells = {8, 7, 6, 5, 4, 3, 2, 1}}));
        test::putFile(sample::rootPath + "\\GradeProfiles\\CELLS.QGF",
                      formats::encodeGradeProfile({.limits = {0.016, 0.01}}));
        test::Step rest = test::rest();
        rest.Listing = "Grade profile:Cells.qgf";
        test::Laboratory::putProcedure("Form",
                                       {test::charge("1").end("StepTime", " = ", "0:01:00"),
                                        rest.end("StepTime", " = ", "0:00:10", "003"), test::endStep()});
        layout.at(1, 1) = {.TrayPosNo = 1, .StartChannel = 1, .Channels = 8, .TrayLayoutName = "Eight"};
        layout.at(2, 1) = {.TrayPosNo = 2, .StartChannel = 9, .Channels = 8, .TrayLayoutName = "Eight"};
        lab.startBoards(5);
        settings = test::must(GetIni({sample::rootPath, "Lab1"}));
    }

    void open()
    {
        shell.reset();
        shell = test::must(FormationSystem::open(
            settings, layout, {.logged = [this](const QString &event) { logged << event; }}));
    }

    const Tray &tray(TrayPlace place) const { return *shell->state().trayAt(place); }

    bool becomes(TrayPlace place, TrayStatus status)
    {
        return test::eventually([&] { return tray(place).GenStatus == status; }, seconds(90));
    }

    void start(TrayPlace place, const QString &testName)
    {
        ASSERT_TRUE(test::eventually([&] { return tray(place).isReady(); }));
        std::optional<StartOutcome> outcome;
        shell->prepareStart(place, [&](bool) {
            shell->StartFormation(place,
                                  {.run = {.TestName = testName, .ProcName = "Form.000"},
                                   .cellBarcodes = {"SN1", "SN2", "SN3", "SN4", "SN5", "SN6", "SN7", "SN8"}},
                                  [&](const StartOutcome &answer) { outcome = answer; });
        });
        ASSERT_TRUE(test::eventually([&] { return outcome.has_value(); }));
        ASSERT_EQ(outcome->result, StartResult::Started) << outcome->problem.toStdString();
    }

    test::Laboratory lab{{.channels = 16, .fourRanges = false, .temperatures = false}};
    formats::TSystemLayout layout{.TrayColumns = 2, .TrayRows = 1};
    TShellSettings settings;
    std::optional<test::TesterProcess> tester{std::in_place};
    QStringList logged;
    std::unique_ptr<FormationSystem> shell;
};

TEST_F(TrayRoad, ATrayOutlivesAPauseAndAKilledTester)
{
    settings.SafetySettings.CellInfoLevel = 5; // with barcodes
    open();
    shell->markChannels({{.channel = 3, .MarkBad = true}});
    start(first, "CELLS1");
    ASSERT_TRUE(becomes(first, TrayStatus::Active));
    shell->SuspendFormation(Target::of(first));
    ASSERT_TRUE(becomes(first, TrayStatus::Suspended));
    shell.reset();
    tester.emplace();
    open();
    EXPECT_EQ(tray(first).run.TestName, "CELLS1");
    shell->ResumeFormation(Target::of(first), false);
    ASSERT_TRUE(becomes(first, TrayStatus::Active));
    ASSERT_TRUE(becomes(first, TrayStatus::Complete));

    shell->StopFormation(Target::of(first));
    ASSERT_TRUE(test::eventually([&] { return tray(first).isReady(); }, seconds(60)));
    EXPECT_TRUE(platform::fileExists(unprocessedFormationFolder(sample::sysPath) + "\\CELLS1.Tray.001"));
    EXPECT_EQ(platform::findFiles(stoppedDataFolder(sample::sysPath), "CELLS1.*").size(), 7);
    EXPECT_THAT(logged, testing::IsEmpty());

    // Nothing of it is left behind for the next tray.
    start(first, "CELLS2");
    EXPECT_TRUE(becomes(first, TrayStatus::Active));

    const QString result = archivedFormationFolder(sample::sysPath) + "\\CELLS1.Tray.001";
    ASSERT_TRUE(test::eventually([&] { return platform::fileExists(result); }, seconds(90)));
    const std::vector<formats::FormCellData> cells = test::must(formats::readFormationFile(result)).cellData;
    ASSERT_EQ(cells.size(), 8u);
    for (const formats::FormCellData &cell : cells) {
        const int channel = cell.L1.ChannelNo;
        EXPECT_EQ(cell.L1.Grade, channel == 3 ? 0 : 1) << cell.L2.GradeCapacity;
        EXPECT_EQ(platform::trimmedText(cell.L5.Barcode),
                  channel == 3 ? "" : "SN" + QString::number(channel));
    }
}

TEST_F(TrayRoad, AnOvervoltageRestsEachOfItsCells)
{
    settings.SafetySettings.VSafeAction = SafetyAction::SuspendChannel;
    open();
    start(first, "CELLS1");
    start(second, "CELLS2");
    ASSERT_TRUE(becomes(second, TrayStatus::Active));
    const auto cell = [&](int channel) { return shell->state().cells[size_t(channel)]; };
    ASSERT_TRUE(test::eventually([&] { return cell(12).VSafeMaxCheckState == VoltageCheck::Armed; }));

    // A limit just below what the cells have.
    TShellSettings strict = settings;
    strict.SafetySettings.VSafeHi =
        float(shell->channelConfig(12).voltageOf(shell->channelInfo(12).voltage) - 0.1);
    test::must(shell->SetIni(strict));
    ASSERT_TRUE(becomes(second, TrayStatus::Suspended));
    EXPECT_EQ(cell(12).CellState, AboveVSafeHi);
    EXPECT_EQ(shell->safetySuspended(Target::of(second)), 8);
}

} // namespace
} // namespace formation
