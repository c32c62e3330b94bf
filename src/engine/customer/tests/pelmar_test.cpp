#include "engine/base/stores/configstores.h"
#include "engine/base/stores/procstore.h"
#include "engine/customer/pelmar/criteria.h"
#include "engine/customer/pelmar/evaluation.h"
#include "engine/customer/tests/customerbench.h"
#include "engine/link/smartbattery/boards.h"
#include "engine/link/smartbattery/fieldvalues.h"
#include "engine/link/smartbattery/requests.h"
#include "engine/link/vocabulary.h"
#include "records/position.h"
#include "testing/windows/scan.h"

#include <QLineEdit>
#include <QTableView>
#include <QTest>
#include <QThread>

using namespace engine;
using namespace test;
using enum records::ChannelState;
using testing::ElementsAre;

namespace {

struct Pelmar : testing::Test {
    Pelmar()
    {
        tester.settings.Special_GUI = records::PelmarGui;
        tester.addBoard(Bench::Transport::Udp, 4).with([](simulator::Board &board) {
            board.readSteadily();
            board.channel(1).cell.resistance = 0.2;
            board.channel(2).cell.charge = 0.2;
        });
        tester.switchOn();
        tester.engine->VBInitComplete();
        screen = &windowOnceOpen("TPelmarMainForm");
    }

    void select(int channel) { child<widgets::TileGrid>(*screen, "Grid").setCurrentTile(channel); }

    QWidget &fillStartWindow(int channel, const QString &serial)
    {
        select(channel);
        click(*screen, "StartBtn");
        QWidget &window = windowOnceOpen("TPelmarStartForm");
        auto &grid = child<QTableView>(window, "ProcGrid");
        Q_EMIT grid.clicked(grid.model()->index(0, 0));
        type(window, "SerialEdit", serial);
        return window;
    }

    void start(int channel, const QString &serial) { click(fillStartWindow(channel, serial), "StartBtn"); }

    // From the verdict on.
    static QStringList resultOf(const QString &name)
    {
        const QString path = Bench::sysPath + "\\Archive\\PelmarData\\" + name;
        eventually([&] { return platform::fileExists(path); });
        const QStringList lines = must(platform::readLines(path));
        EXPECT_EQ(lines.value(0), "Serial Number\t" + platform::baseNameOf(name));
        return lines.mid(3);
    }

    Tester tester{linkedApi()};
    QWidget *screen = nullptr;
};

TEST_F(Pelmar, ATestGoesFromItsSerialNumberToItsResultFile)
{
    putProcedure(Tester::procedureFile("Pack.000"), "Resistance and voltage",
                 {lasting(rest(), "0:0:1", "002"), lasting(discharge("1"), "0:0:1", "003"),
                  lasting(rest(), "0:0:1", "004"), noted(lasting(rest(), "0:0:8", "005"), "dcir < 0.150 Ohm"),
                  noted(lasting(rest(), "0:0:1", "006"), "Capacity = 9"),
                  noted(lasting(rest(), "0:0:1", "007"), "VOLTAGE > 3.5"), endStep()});
    const QString namesake = Tester::procedureFile(" Pack.000");
    putProcedure(namesake, "", {endStep()});
    QWidget &window = fillStartWindow(0, QString(26, u'7'));
    click(window, "StartBtn");
    EXPECT_TRUE(eventually([&] { return lastMessage(tester).starts_with("\" Pack\" begins"); }));
    must(platform::removeFile(namesake));
    auto &grid = child<QTableView>(window, "ProcGrid");
    Q_EMIT grid.clicked(grid.model()->index(1, 0));
    lookAt(window);
    click(window, "StartBtn");
    EXPECT_TRUE(eventually([&] { return lastMessage(tester) == "You must enter a valid test name."; }));
    type(window, "SerialEdit", "SN0");
    click(window, "CancelBtn");
    start(0, " SN1 ");
    start(1, "SN2");
    start(2, "SN3");

    EXPECT_THAT(resultOf("SN1.001"),
                ElementsAre("PASSED", "DC IR/Ohms: \t0.050", "Capacity: \t0.0", "Voltage: \t3.6"));
    EXPECT_THAT(resultOf("SN2.002"), ElementsAre("FAIL", "DC IR/Ohms: \t0.200", "Fail Step \t4",
                                                 "Fail Code \tDC RESISTANCE", "Fail Code Parameter \t0.200"));
    EXPECT_EQ(resultOf("SN3.003").mid(4).join(u'|'),
              "Fail Step \t6|Fail Code \tVOLTAGE|Fail Code Parameter \t3.1")
        << "judged by the End step's own data point";
    EXPECT_TRUE(eventually(
        [&] { return tileText(*screen, "Grid", 2) == "3 FAIL|Step: 6|Code: VOLTAGE|Code Param: 3.1"; }));
    lookAt(*screen);

    click(*screen, "ArchiveBtn");
    putProcedure(Tester::procedureFile("Pack.000"), "No limits",
                 {lasting(rest(), "0:0:1", "002"), endStep()});
    start(2, "SN4");
    EXPECT_THAT(resultOf("SN4.003"), ElementsAre("PASSED"));
}

TEST_F(Pelmar, AFailedPackGoesToTheEndOfItsChangedProcedure)
{
    const auto check = [](const char *time) { return noted(lasting(rest(), time, "002"), "VOLTAGE > 4.5"); };
    const Step next = lasting(rest(), "9:0:0", "003");
    tester.start({check("9:0:0"), next, endStep()}, {0});
    tester.engine->ChStopDLL(0, records::wordTrue, 0);
    ASSERT_TRUE(tester.reaches(0, Suspended));
    putProcedure(Tester::procedureFile("Road.000"), "",
                 {check("0:0:1"), next, lasting(discharge("1"), "9:0:0", "004"), endStep()});
    records::TStartTestParams change = Tester::dialog();
    change.StartOption = records::StartKind::SuspendModifyResume;
    change.subChNr = 0;
    tester.submit(change);
    EXPECT_TRUE(tester.reaches(0, Completed));
}

TEST_F(Pelmar, ScansChooseNoProcedureAndPressNoButton)
{
    for (const char *name : {"Pack A.000", "Pack B.000"})
        putProcedure(Tester::procedureFile(name), "", {lasting(rest(), "9:0:0", "002"), endStep()});
    select(0);
    click(*screen, "StartBtn");
    QWidget &window = windowOnceOpen("TPelmarStartForm");
    auto &grid = child<QTableView>(window, "ProcGrid");
    QTest::mouseClick(grid.viewport(), Qt::LeftButton, {},
                      grid.visualRect(grid.model()->index(0, 0)).center());
    QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, grid.viewport()->rect().bottomLeft());
    scan(window, "P0001234");
    EXPECT_EQ(child<QLineEdit>(window, "ProcEdit").text(), "Pack A.000");
    EXPECT_EQ(child<QLineEdit>(window, "SerialEdit").text(), "P0001234");
    click(window, "StartBtn");
    ASSERT_TRUE(tester.reaches(0, Active));

    child(*screen, "ResetBtn").setFocus();
    scan(*screen, "PACK 2"); // whose "Are you sure" would be answered with a No
    EXPECT_THAT(tester.user.seen().filter("Are you sure"), testing::IsEmpty());
}

// Its second half falls on the tile behind the window that the first has closed.
TEST_F(Pelmar, ADoubleClickOnStartSelectsNoOtherChannel)
{
    putProcedure(Tester::procedureFile("Pack.000"), "", {lasting(rest(), "9:0:0", "002"), endStep()});
    QWidget &window = fillStartWindow(0, "SN1"), &button = child(window, "StartBtn");
    auto &grid = child<widgets::TileGrid>(*screen, "Grid");
    const QPoint spot(8, 8), tile = grid.visualRect(grid.model()->index(0, 1)).center();
    window.move(window.pos() + grid.viewport()->mapToGlobal(tile) - button.mapToGlobal(spot));
    QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, button.mapTo(&window, spot));
    ASSERT_FALSE(openWindow("TPelmarStartForm"));
    QTest::lastMouseTimestamp -= QTest::mouseDoubleClickInterval;
    QTest::mouseClick(screen->windowHandle(), Qt::LeftButton, {}, grid.viewport()->mapTo(screen, tile));
    EXPECT_EQ(grid.currentTile(), 0);
}

// A colleague clears the channel from elsewhere, and starts the next pack there.
TEST_F(Pelmar, AResetEndsNoTestThatHasBegunSinceItWasAskedAbout)
{
    const std::vector<Step> longRest = {lasting(rest(), "9:0:0", "002"), endStep()};
    tester.start(longRest, {0});
    ASSERT_TRUE(tester.reaches(0, Active));
    select(0);
    const auto before = platform::setMessageHook([&](const platform::Message &, const auto &answered) {
        tester.engine->ResetChan(0);
        putProcedure(Tester::procedureFile("Road.000"), "", longRest);
        tester.setState(0, Selected);
        records::TStartTestParams next = Tester::dialog();
        platform::setField(next.TName, u"Next");
        tester.submit(next);
        answered({});
    });
    ASSERT_TRUE(eventually([&] { return child(*screen, "ResetBtn").isEnabled(); }));
    click(*screen, "ResetBtn");
    platform::setMessageHook(before);
    EXPECT_TRUE(eventually([&] { return lastMessage(tester).starts_with("Channel 1 has another test"); }));
    EXPECT_NE(tester.positions[0].Stat, Available);
}

TEST(PelmarNotes, TakeALimitAsPeopleWriteIt)
{
    const std::tuple<const char *, bool, float> cases[] = {
        {"VOLTAGE > 3.5V", true, 3.5F},    {"voltage > 3,5 V", true, 3.5F}, {"VOLTAGE > 3,25V", true, 3.25F},
        {"VOLTAGE > 4100 mV", true, 4100}, {"VOLTAGE > 4,100", false, 0},   {"VOLTAGE > V", false, 0}};
    for (const auto &[note, counts, value] : cases) {
        std::vector<formats::StepParamStr> rows(3);
        rows[1].Listing = note;
        const customer::PelmarCriterion voltage = customer::criteriaOf(rows).Voltage;
        EXPECT_EQ(std::pair(voltage.Step == 0, voltage.Value), std::pair(counts, value)) << note;
    }
}

TEST(PelmarNotes, OfAChangedProcedureCountUnlessTheyHaveBeenJudged)
{
    using Rows = std::vector<formats::StepParamStr>;
    customer::TPelmarData data = customer::criteriaOf(
        Rows{{}, noted(rest(), "VOLTAGE > 3"), noted(rest(), "CAPACITY > 1"), endStep()});
    data.Voltage.Calculated = true;
    customer::takeCriteria(
        data, Rows{{}, rest(), noted(rest(), "VOLTAGE > 4"), noted(rest(), "CAPACITY > 2"), endStep()});
    EXPECT_EQ(std::pair(data.Voltage.Step, data.Voltage.Value), std::pair(0, 3.0F));
    EXPECT_EQ(std::pair(data.Capacity.Step, data.Capacity.Value), std::pair(2, 2.0F));
    EXPECT_EQ(data.FinalEndStep.Step, 3);
}

TEST_F(Pelmar, ATestThatGoesPastItsPassStepFailsWithTheReason)
{
    tester.settings.CAN_Channels = 1;
    putProcedure(Tester::procedureFile("Pack.000"), "",
                 {lasting(discharge("1").end("Voltage ", "<= ", "3.2", "003"), "1:0:0", "002"),
                  noted(lasting(rest(), "0:0:1", "003"), "PASS STEP"), endStep()});
    start(2, "Flat");
    EXPECT_EQ(+tester.positions[2].CANpos, 0) << "it has no CAN bus";
    EXPECT_THAT(resultOf("Flat.003"),
                ElementsAre("FAIL", "Fail Step \t1", "Fail Code \t" + link::ChannelEndTypeText(ByVoltage),
                            "Fail Code Parameter \t3.070 V"));

    start(0, "Long");
    for (const auto &[button, state] :
         {std::pair("SuspendBtn", Suspended), {"ResumeBtn", Active}, {"ResetBtn", Available}}) {
        ASSERT_TRUE(eventually([&] { return child(*screen, button).isEnabled(); })) << button;
        click(*screen, button);
        ASSERT_TRUE(tester.reaches(0, state));
    }
    EXPECT_THAT(tester.user.seen(), ElementsAre("Are you sure you want to reset channel 1?"));
}

TEST_F(Pelmar, ATestIsJudgedAlsoByWhatTheProgramDidNotSee)
{
    const auto putProcedureResting = [](const char *time) {
        putProcedure(Tester::procedureFile("Pack.000"), "",
                     {lasting(rest(), "0:0:1", "002"), lasting(discharge("1"), "0:0:1", "003"),
                      noted(lasting(rest(), time, "004"), "PASS STEP"),
                      noted(lasting(rest(), "0:0:1", "005"), "DCIR < 0.150"), endStep()});
    };
    putProcedureResting("0:0:5");
    start(0, "SN1");
    start(1, "SN2");
    ASSERT_TRUE(eventually([&] { return tester.status[0].Step == 2 && tester.status[1].Step == 2; }));
    tester.restart();
    EXPECT_THAT(resultOf("SN1.001"), ElementsAre("PASSED", "DC IR/Ohms: \t0.050"));
    EXPECT_THAT(resultOf("SN2.002"), ElementsAre("FAIL", "DC IR/Ohms: \t0.200", "Fail Step \t4",
                                                 "Fail Code \tDC RESISTANCE", "Fail Code Parameter \t0.200"));

    ASSERT_TRUE(tester.reaches(1, Completed));
    tester.restart();
    tester.engine->VBInitComplete();
    screen = &windowOnceOpen("TPelmarMainForm");
    EXPECT_TRUE(eventually([&] {
        return tileText(*screen, "Grid", 1) == "2 FAIL|Step: 4|Code: DC RESISTANCE|Code Param: 0.200";
    }));

    putProcedureResting("0:0:1");
    start(3, "SN4");
    ASSERT_TRUE(tester.reaches(3, Active));
    tester.simulatedBoards[0]->setFaults({.silent = true});
    ASSERT_TRUE(tester.reaches(3, NoController));
    tester.simulatedBoards[0]->setFaults({});
    EXPECT_THAT(resultOf("SN4.004"), ElementsAre("PASSED", "DC IR/Ohms: \t0.050"));
}

TEST_F(Pelmar, TheStepsOfASubroutineAreNotTakenForThoseOfTheTest)
{
    const auto restUntil = [](const char *next) { return lasting(rest(), "0:0:1", next); };
    putProcedure(Tester::procedureFile("Sub.000"), "",
                 {restUntil("002"), restUntil("003"), restUntil("004"), endStep()});
    putProcedure(Tester::procedureFile("Pack.000"), "",
                 {restUntil("002"), lasting(Step("SubRout ", "", "Sub"), "0:0:1", "003"),
                  noted(restUntil("004"), "VOLTAGE > 4.5"), endStep()});
    start(0, "SN1");
    EXPECT_EQ(resultOf("SN1.001").value(0), "FAIL");
}

struct FailedPack : Pelmar {
    // It fails by its first step. When the program hears of that, its board has got to the last one.
    void failUnheard(std::vector<Step> steps)
    {
        steps.insert(steps.begin(), noted(lasting(discharge("1"), "0:0:1", "002"), "VOLTAGE > 4.5"));
        const int last = int(steps.size()) - 1;
        steps.push_back(endStep());
        tester.engine->MainTimerEnabled(0);
        tester.start(steps, {0});
        ASSERT_TRUE(eventually([&] { return tester.simulatedBoards[0]->status(0).Step == last; }));
    }

    void failUnheardAndStop()
    {
        failUnheard({lasting(discharge("1"), "9:0:0", "003")});
        tester.engine->ChStopDLL(0, records::wordTrue, 0);
        tester.engine->MainTimerEnabled(records::wordTrue);
        ASSERT_TRUE(tester.reaches(0, Suspended));
    }

    void restart()
    {
        tester.restart();
        tester.engine->VBInitComplete();
    }

    void expectToGoOn()
    {
        for (const bool restarts : {false, true}) {
            if (restarts)
                restart();
            processEventsFor(std::chrono::milliseconds(2500));
            EXPECT_EQ(tester.stateOf(0), Active) << restarts;
        }
    }
};

TEST_F(FailedPack, GoesToItsEndFromWhereverItHasGotTo)
{
    failUnheard({lasting(rest(), "0:0:1", "003"), lasting(discharge("1"), "9:0:0", "004")});
    tester.engine->MainTimerEnabled(records::wordTrue);
    EXPECT_TRUE(tester.reaches(0, Completed));
}

TEST_F(FailedPack, GoesToItsEndBehindAStop)
{
    failUnheardAndStop();
    tester.engine->ResumePosDLL(0, 0);
    EXPECT_TRUE(tester.reaches(0, Completed));
}

// Its step tells nothing for hours.
TEST_F(FailedPack, GoesToItsEndBehindAStopAndARestart)
{
    failUnheardAndStop();
    restart();
    tester.engine->ResumePosDLL(0, 0);
    EXPECT_TRUE(tester.reaches(0, Completed));
}

TEST_F(FailedPack, GoesToItsEndThroughThatOfASubroutine)
{
    const Step step = lasting(discharge("1"), "9:0:0", "002");
    putProcedure(Tester::procedureFile("Sub.000"), "", {step, step, endStep()});
    failUnheard({lasting(Step("SubRout ", "", "Sub"), "0:0:1", "003")});
    tester.engine->MainTimerEnabled(records::wordTrue);
    EXPECT_TRUE(tester.reaches(0, Completed));
}

TEST_F(FailedPack, GoesOnWithAProcedureThatSomebodyHasChanged)
{
    failUnheardAndStop();
    records::TStartTestParams change = Tester::dialog();
    change.StartOption = records::StartKind::SuspendModifyResume;
    change.subChNr = 0;
    tester.submit(change);
    expectToGoOn();
}

TEST_F(FailedPack, GoesOnInAStepThatSomebodyHasChosen)
{
    failUnheardAndStop();
    putFile(Bench::sysPath + "\\Active\\TestPro\\JumpStart.9999",
            contentOf(Tester::procedureFile("Road.000")));
    tester.advancedStart = {.AdvStart = records::wordTrue, .Step = 2, .JumpStart = records::wordTrue};
    tester.submit(Tester::dialog());
    expectToGoOn();
}

TEST_F(FailedPack, GoesOnFromTheArchive)
{
    failUnheard({lasting(discharge("1"), "9:0:0", "003")});
    tester.engine->MainTimerEnabled(records::wordTrue);
    ASSERT_TRUE(tester.reaches(0, Completed));
    tester.engine->ResetChan(0);
    tester.positions[0].Stat = Selected;
    tester.advancedStart = {.AdvStart = records::wordTrue,
                            .AppendToArchive = records::wordTrue,
                            .Step = 2,
                            .Range = 4,
                            .StepTypeIndex = 2};
    records::TStartTestParams params = Tester::dialog();
    params.Mass = 0;
    platform::setField(params.TName, u"Cell.001");
    tester.submit(params);
    expectToGoOn();
}

struct PelmarBattery : testing::Test {
    static constexpr int last = 511;

    PelmarBattery()
    {
        bench.settings.Special_GUI = records::PelmarGui;
        bench.settings.Smart_Battery_Boards = 1;
        bench.initialize();
        bench.positions[last].Stat = Active;
        bench.positions[last].SMBbrd = 1;
        putFile(Bench::sysPath + "\\Active\\Pack.512", "");
        records::TSMBPosSettings &scanList = link::smbSetupOf(0, 0);
        scanList.num_of_fields = 1;
        scanList.Pos[0] = {.ByteCount = 2, .DataType = link::smbWordType, .InvalidMarker = -1};
        platform::setField(scanList.Pos[0].FieldName, u"Charge");
        link::smbStatusOf(0, 0).FieldStat[0] = link::GoodField;
    }

    // By the first step's note.
    void judge(const char *note, std::initializer_list<int> charges)
    {
        base::procRows(last).text = {{}, noted(rest(), note), endStep()};
        const auto follow = [this](int step, int charge) {
            bench.status[last].Step = quint8(step);
            link::smbRawDataOf(0, 0) = {quint8(charge), quint8(charge >> 8)};
            customer::UpdatePelmarData(last);
        };
        for (const int charge : charges)
            follow(0, charge);
        follow(1, *std::rbegin(charges));
    }

    Bench bench{linkedApi(), {.channels = last + 1}};
};

TEST_F(PelmarBattery, AReadingThatIsMissingJudgesNoPack)
{
    constexpr int missed = 0xFFFF;
    judge("smb val Charge < 50 %", {41, missed, 42});
    EXPECT_THAT(Pelmar::resultOf("Pack.512"), ElementsAre("PASSED", "Step 1\t42.0"));
}

TEST_F(PelmarBattery, AGaugeThatNeverAnswersFailsItsPack)
{
    constexpr int missed = 0xFFFF;
    link::smbStatusOf(0, 0).FieldStat[0] = link::DeviceError;
    judge("smb val Charge < 50 %", {missed, missed});
    EXPECT_EQ(Pelmar::resultOf("Pack.512").value(0), "FAIL");
}

TEST_F(PelmarBattery, ARegisterThatIsNotReadJudgesNoPack)
{
    judge("smb val Health < 50 %", {41, 42});
    EXPECT_EQ(Pelmar::resultOf("Pack.512").value(0), "PASSED");
}

TEST_F(PelmarBattery, ALaterReadingThatFailsUndoesAnEarlierPass)
{
    judge("smb val Charge > 40 %", {41, 39, 42});
    EXPECT_THAT(Pelmar::resultOf("Pack.512"), ElementsAre("FAIL", "Step 1\t39.0", "Fail Step \t1",
                                                          "Fail Code \tSMBUS", "Fail Code Parameter \t39.0"));

    bench.positions[last].Stat = Completed;
    bench.engine->VBInitComplete();
    QWidget &screen = windowOnceOpen("TPelmarMainForm");
    child<widgets::TileGrid>(screen, "Grid").setCurrentTile(last);
    EXPECT_TRUE(tileText(screen, "Grid", last).startsWith("512 FAIL"));
    lookAt(screen, "TPelmarMainForm-512");
}

// The boards go on with a test that the program doesn't hear of, and keep its points.
struct PelmarSmartBattery : testing::Test {
    PelmarSmartBattery()
    {
        tester.settings.Special_GUI = records::PelmarGui;
        tester.settings.Smart_Battery_Boards = 1;
        tester.addBoard();
        battery = &tester.addSmartBatteryBoard();
        battery->with([](auto &board) { board.positions[0].registers = {{8, "\x2A\x01"}}; });
        tester.switchOn();
        tester.positions[0].SMBbrd = 1;
        records::TSMBPosSettings &scanList = link::smbSetupOf(0, 0);
        scanList.num_of_fields = 1;
        scanList.Pos[0] = {.Register = 8,
                           .ByteCount = 2,
                           .DataType = link::smbWordType,
                           .Device = 0x16,
                           .InvalidMarker = -1};
        platform::setField(scanList.Pos[0].FieldName, u"Charge");
        must(base::StoreSMBSetup(false));
        link::SendSmbScanList(0, 0);
        eventually([] { return link::isSmbFieldRead(0, 0, 0); });
        tester.engine->VBInitComplete();
        tester.start({lasting(rest(), "0:0:2", "002"),
                      noted(lasting(rest(), "0:0:1", "003"), "SMB VAL Charge < 500"),
                      lasting(rest(), "0:0:1", "004"), endStep()},
                     {0});
        tester.reaches(0, Active);
    }

    void setSilent(bool silent)
    {
        tester.simulatedBoards[0]->setFaults({.silent = silent});
        battery->setFaults({.silent = silent});
    }

    Tester tester{linkedApi()};
    simulator::SimulatedSmartBatteryBoard *battery = nullptr;
};

TEST_F(PelmarSmartBattery, FailsNoPackWhileTheNetworkIsAway)
{
    setSilent(true);
    ASSERT_TRUE(tester.reaches(0, NoController));
    processEventsFor(std::chrono::seconds(4));
    setSilent(false);
    EXPECT_EQ(Pelmar::resultOf("Cell.001").value(0), "PASSED");
}

TEST_F(PelmarSmartBattery, FailsNoPackWhileTheProgramIsAway)
{
    tester.engine->MainTimerEnabled(0);
    QThread::sleep(4);
    tester.restart();
    EXPECT_EQ(Pelmar::resultOf("Cell.001").value(0), "PASSED");
}

TEST_F(PelmarSmartBattery, FailsItsPackWhenItNoLongerAnswers)
{
    battery->with([](auto &board) { board.positions[0].registers = {}; });
    EXPECT_EQ(Pelmar::resultOf("Cell.001").value(0), "FAIL");
}

} // namespace
