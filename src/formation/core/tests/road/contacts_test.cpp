#include "formation/core/formationsystem.h"
#include "formats/formation/traylayout.h"
#include "testing/frontend/laboratory.h"
#include "testing/frontend/testerprocess.h"

namespace formation {
namespace {

using std::chrono::seconds;

using Clock = std::chrono::steady_clock;

constexpr quint16 contactControl = 0x0200, contactsOfHalves = 0x0004;

// What closes the contacts of the trays, and what hangs on them.
struct Contacts {
    quint16 option = contactControl;
    int secondStart = 33;
    std::array<int, 2> outputs = {0, 1}; // of the trays, by bit
    int combined = 1;                    // channels a cell
    int delay = 0;                       // in seconds, until they are closed
};

// Two trays on one board, whose outputs close the contacts of their cells.
class CellContacts : public testing::Test
{
protected:
    static constexpr TrayPlace first{1, 1}, second{2, 1};

    explicit CellContacts(const Contacts &control = {}) : contacts(control)
    {
        test::putFile(
            formats::trayLayoutPath(sample::sysPath, "Eight"),
            formats::encodeTrayLayout(
                {.columns = 8, .rows = 1, .combined = contacts.combined, .cells = {1, 2, 3, 4, 5, 6, 7, 8}}));
        test::putFile(sample::rootPath + "\\v5_cn256.bin", simulator::firmwareImage(sample::firmwareDate));
        test::Laboratory::putProcedure(
            "Form", {test::charge("1").end("StepTime", " = ", "1:00:00"), test::endStep()});
        for (const auto &[column, start] : {std::pair(1, 1), std::pair(2, contacts.secondStart)})
            layout.at(column, 1) = {.TrayPosNo = quint16(column),
                                    .StartChannel = quint16(start),
                                    .Channels = 8,
                                    .Combined = quint16(contacts.combined - 1),
                                    .TrayLayoutName = "Eight"};
        if (contacts.delay > 0)
            layout.TraySwitch = formats::TraySwitchType::Delayed32To256;
        lab.startBoards(5);
        for (size_t number = 0; number < lab.boards.size(); ++number) {
            lab.boards[number]->with([=, this](simulator::Board &each) {
                each.watch = [=, this, &each] { look(each, int(number)); };
            });
        }
        switchOn();
    }

    ~CellContacts() override
    {
        for (const auto &each : lab.boards)
            each->with([](simulator::Board &watched) { watched.watch = {}; });
    }

    // The outputs of the first board close all contacts.
    void look(simulator::Board &each, int number)
    {
        const std::scoped_lock lock(looking);
        for (size_t tray = 0; number == 0 && tray < closing.size(); ++tray) {
            if (!(each.outputs >> contacts.outputs[tray] & 1))
                closing[tray].reset();
            else if (!closing[tray])
                closing[tray] = Clock::now();
        }
        constexpr auto lookOfTheShell = std::chrono::milliseconds(300);
        const auto closed = Clock::now() - seconds(contacts.delay) + lookOfTheShell;
        for (int place = 0; place < each.channelCount(); ++place) {
            const int channel = number * 256 + place + 1;
            const auto &since = closing[channel >= contacts.secondStart];
            if (each.channel(place).amperes() != 0 && !(since && *since <= closed))
                drivenOpen.insert(channel);
        }
    }

    simulator::SimulatedBoard &board() { return *lab.boards.front(); }
    int outputs()
    {
        return board().with([](simulator::Board &each) { return each.outputs; });
    }
    std::set<int> takeDrivenOpen()
    {
        const std::scoped_lock lock(looking);
        return std::exchange(drivenOpen, {});
    }

    void failPower(bool fails)
    {
        board().with([&](simulator::Board &each) { each.supplyFails = fails; });
    }

    void startTester()
    {
        // Each run clears it.
        test::Laboratory::setKey(u"Power_Fail_Settings", u"Power_Fail_Restart_Time", "60");
        tester.emplace();
    }

    void switchOn()
    {
        startTester();
        TShellSettings settings = test::must(GetIni({sample::rootPath, "Lab1"}));
        settings.StartDelay = contacts.delay;
        test::must(SetIni(settings));
        shell = test::must(FormationSystem::open(settings, layout, {}));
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

    const Contacts contacts;
    test::Laboratory lab{
        {.channels = contacts.secondStart + 31, .systemType = 1, .fourRanges = false, .temperatures = false}};
    formats::TSystemLayout layout{.TrayColumns = 2, .TrayRows = 1, .DigOutOption = contacts.option};
    std::mutex looking;                                      // each board has a thread of its own
    std::array<std::optional<Clock::time_point>, 2> closing; // by tray
    std::set<int> drivenOpen;                                // channels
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
    ASSERT_TRUE(test::eventually([&] { return outputs() == 3; })); // with its configuration
    shell->ResumeFormation(Target::of(first), true);
    ASSERT_TRUE(becomes(first, TrayStatus::Active));
    shell->ResumeFormation(Target::of(second), true);
    ASSERT_TRUE(becomes(second, TrayStatus::Active));
    EXPECT_EQ(outputs(), 3);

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

// "GOTO 144", which the program judges, or the board.
TEST_F(CellContacts, OpenWhenAStepThatEndsByAFaultSuspendsTheSystem)
{
    start(first, "CELLS1");
    for (const auto &[end, oper, value] :
         {std::tuple("StepTime", " = ", "0:01:00"), {"Amp Hour", ">= ", "0.01"}}) {
        ASSERT_TRUE(becomes(first, TrayStatus::Active));
        test::Laboratory::putProcedure("Form",
                                       {test::charge("1").end(end, oper, value, "144"), test::endStep()});
        start(second, QString(end).remove(u' '));
        ASSERT_TRUE(becomes(first, TrayStatus::Suspended)) << end;
        ASSERT_TRUE(becomes(second, TrayStatus::Suspended)) << end;
        EXPECT_TRUE(test::eventually([&] { return outputs() == 0; }));
        shell->ResumeFormation(Target::of(first), false);
        ASSERT_TRUE(becomes(first, TrayStatus::Active));
        shell->StopFormation(Target::of(second));
        ASSERT_TRUE(test::eventually([&] { return shell->state().trayAt(second)->isReady(); }, seconds(60)));
    }
    EXPECT_EQ(shell->state().trayAt(first)->GenStatus, TrayStatus::Active);
    EXPECT_THAT(takeDrivenOpen(), testing::IsEmpty());
}

class OtherContacts : public CellContacts, public testing::WithParamInterface<Contacts>
{
protected:
    OtherContacts() : CellContacts(GetParam()) {}
};

TEST_P(OtherContacts, AreClosedWhereverACellIsDriven)
{
    const auto stateOf = [this](int channel) { return shell->state().cells[size_t(channel)].state; };
    start(first, "CELLS1");
    shell->StopFormation(Target::of(3)); // while the others wait
    ASSERT_TRUE(test::eventually([&] { return stateOf(7) == ChannelState::Active; }, seconds(60)));
    EXPECT_EQ(stateOf(3), ChannelState::Available);

    start(second, "CELLS2");
    startTester(); // while they wait
    ASSERT_TRUE(becomes(second, TrayStatus::Active));
    failPower(true);
    ASSERT_TRUE(test::eventually([&] { return stateOf(contacts.secondStart) == ChannelState::PowerFail; }));
    failPower(false);
    test::processEventsFor(seconds(8)); // almost until the tester resumes them
    board().with([](simulator::Board &each) { each.reset(); });
    ASSERT_TRUE(test::eventually(
        [&] {
            return board().with([&](simulator::Board &each) {
                return each.channel(contacts.secondStart - 1).amperes() != 0;
            });
        },
        seconds(60)));
    shell->StopFormation(Target::of(second)); // while the tester resumes the others
    ASSERT_TRUE(test::eventually([&] { return shell->state().trayAt(second)->isReady(); }, seconds(60)));

    shell->ResumeFormation(Target::of(first), true);
    ASSERT_TRUE(test::eventually([&] { return stateOf(7) == ChannelState::Active; }, seconds(60)));
    shell->StopFormation(Target::system());
    ASSERT_TRUE(test::eventually([&] { return outputs() == 0; }, seconds(60)));
    EXPECT_THAT(takeDrivenOpen(), testing::IsEmpty());
}

INSTANTIATE_TEST_SUITE_P(, OtherContacts,
                         testing::Values(Contacts{.combined = 2, .delay = 3},
                                         Contacts{contactsOfHalves, 129, {2, 6}}));

class ContactsOfTwoBoards : public CellContacts
{
protected:
    static constexpr int onFirstBoard = 253, onSecondBoard = 260;

    ContactsOfTwoBoards() : CellContacts({contactsOfHalves, 253, {2, 6}}) {}

    bool reaches(int channel, ChannelState state)
    {
        return test::eventually([&] { return shell->state().cells[size_t(channel)].state == state; },
                                seconds(60));
    }
};

TEST_F(ContactsOfTwoBoards, AreClosedWhereverACellIsDriven)
{
    start(second, "CELLS");
    ASSERT_TRUE(becomes(second, TrayStatus::Active));
    EXPECT_THAT(takeDrivenOpen(), testing::IsEmpty());

    board().with([](simulator::Board &each) { each.reset(); });
    ASSERT_TRUE(reaches(onSecondBoard, ChannelState::Suspended));
    ASSERT_TRUE(reaches(onFirstBoard, ChannelState::Problem));
    takeDrivenOpen(); // until the tester heard of it
    shell->ResumeFormation(Target::of(second), true);
    ASSERT_TRUE(becomes(second, TrayStatus::Active));

    failPower(true);
    ASSERT_TRUE(reaches(onSecondBoard, ChannelState::PowerFail));
    failPower(false);
    test::processEventsFor(seconds(3)); // the board tells of it
    board().setFaults({.silent = true});
    board().with([](simulator::Board &each) { each.reset(); });
    test::processEventsFor(seconds(12)); // the tester resumes what it can
    board().setFaults({});
    ASSERT_TRUE(becomes(second, TrayStatus::Active));
    EXPECT_THAT(takeDrivenOpen(), testing::IsEmpty());
}

} // namespace
} // namespace formation
