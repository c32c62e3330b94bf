#include "formation/core/formationsystem.h"
#include "formats/formation/traylayout.h"
#include "testing/frontend/laboratory.h"
#include "testing/frontend/testerprocess.h"

namespace formation {
namespace {

using std::chrono::seconds;

constexpr quint16 contactControl = 0x0200;
constexpr int channelsPerContact = 32;

// Two trays on one board, whose outputs close the contacts of their cells.
class CellContacts : public testing::Test
{
protected:
    static constexpr TrayPlace first{1, 1}, second{2, 1};

    CellContacts()
    {
        test::putFile(
            formats::trayLayoutPath(sample::sysPath, "Eight"),
            formats::encodeTrayLayout({.columns = 8, .rows = 1, .cells = {1, 2, 3, 4, 5, 6, 7, 8}}));
        test::putFile(sample::rootPath + "\\v5_cn256.bin", simulator::firmwareImage(sample::firmwareDate));
        test::Laboratory::putProcedure(
            "Form", {test::charge("1").end("StepTime", " = ", "1:00:00"), test::endStep()});
        layout.at(1, 1) = {.TrayPosNo = 1, .StartChannel = 1, .Channels = 8, .TrayLayoutName = "Eight"};
        layout.at(2, 1) = {.TrayPosNo = 2, .StartChannel = 33, .Channels = 8, .TrayLayoutName = "Eight"};
        lab.startBoards(5);
        board().with([this](simulator::Board &each) {
            each.watch = [this, &each] {
                for (int channel = 0; channel < each.channelCount(); ++channel) {
                    if (each.channel(channel).amperes() != 0
                        && !(each.outputs >> channel / channelsPerContact & 1))
                        drivenOpen.insert(channel + 1);
                }
            };
        });
        switchOn();
    }

    ~CellContacts() override
    {
        board().with([](simulator::Board &each) { each.watch = {}; });
    }

    simulator::SimulatedBoard &board() { return *lab.boards.front(); }
    int outputs()
    {
        return board().with([](simulator::Board &each) { return each.outputs; });
    }
    std::set<int> takeDrivenOpen()
    {
        return board().with([this](simulator::Board &) { return std::exchange(drivenOpen, {}); });
    }

    void switchOn()
    {
        // Each run clears it.
        test::Laboratory::setKey(u"Power_Fail_Settings", u"Power_Fail_Restart_Time", "60");
        tester.emplace();
        shell = test::must(FormationSystem::open(test::must(GetIni({sample::rootPath, "Lab1"})), layout, {}));
    }

    void switchOff()
    {
        shell.reset();
        tester.reset();
    }

    bool becomes(TrayPlace place, TrayStatus status)
    {
        return test::eventually([&] { return shell->state().trayAt(place)->GenStatus == status; },
                                seconds(90));
    }

    void start(TrayPlace place, const QString &testName)
    {
        ASSERT_TRUE(test::eventually([&] { return shell->state().trayAt(place)->isReady(); }));
        std::optional<StartOutcome> outcome;
        shell->prepareStart(place, [&](bool) {
            shell->StartFormation(
                place,
                {.run = {.TestName = testName, .ProcName = "Form.000"}, .cellBarcodes = QStringList(8, "")},
                [&](const StartOutcome &answer) { outcome = answer; });
        });
        ASSERT_TRUE(test::eventually([&] { return outcome.has_value(); }));
        ASSERT_EQ(outcome->result, StartResult::Started) << outcome->problem.toStdString();
    }

    test::Laboratory lab{{.channels = 64, .systemType = 1, .fourRanges = false, .temperatures = false}};
    formats::TSystemLayout layout{.TrayColumns = 2, .TrayRows = 1, .DigOutOption = contactControl};
    std::set<int> drivenOpen; // channels
    std::optional<test::TesterProcess> tester;
    std::unique_ptr<FormationSystem> shell;
};

TEST_F(CellContacts, AreClosedWhereverACellIsDriven)
{
    start(first, "CELLS1");
    ASSERT_TRUE(becomes(first, TrayStatus::Active));
    EXPECT_EQ(outputs(), 1);

    switchOff(); // the computer, while the cells run on
    switchOn();
    start(second, "CELLS2");
    ASSERT_TRUE(becomes(second, TrayStatus::Active));
    EXPECT_EQ(outputs(), 3);
    EXPECT_THAT(takeDrivenOpen(), testing::IsEmpty());

    shell->SuspendFormation(Target::of(second));
    ASSERT_TRUE(becomes(second, TrayStatus::Suspended));
    ASSERT_TRUE(test::eventually([&] { return outputs() == 1; }));
    shell->ResumeFormation(Target::of(33), false);
    ASSERT_TRUE(becomes(second, TrayStatus::Mixed));
    EXPECT_THAT(takeDrivenOpen(), testing::IsEmpty());

    board().with([](simulator::Board &each) { each.reset(); });
    ASSERT_TRUE(becomes(first, TrayStatus::Problem));
    test::processEventsFor(seconds(3));
    EXPECT_EQ(outputs(), 0);
    shell->ResumeFormation(Target::of(first), true);
    ASSERT_TRUE(becomes(first, TrayStatus::Active));
    shell->ResumeFormation(Target::of(second), true);
    ASSERT_TRUE(becomes(second, TrayStatus::Active));
    EXPECT_EQ(outputs(), 3);

    const auto failPower = [&](bool fails) {
        board().with([&](simulator::Board &each) { each.supplyFails = fails; });
    };
    failPower(true);
    ASSERT_TRUE(becomes(first, TrayStatus::PowerFail));
    ASSERT_TRUE(test::eventually([&] { return shell->state().cells[1].state == ChannelState::PowerFail; }));
    board().with([](simulator::Board &each) { each.reset(); });
    failPower(false);
    ASSERT_TRUE(becomes(first, TrayStatus::Active)); // by itself
    EXPECT_EQ(outputs(), 3);

    shell->StopFormation(Target::system());
    ASSERT_TRUE(test::eventually([&] { return outputs() == 0; }, seconds(60)));
    EXPECT_THAT(takeDrivenOpen(), testing::IsEmpty());
}

} // namespace
} // namespace formation
