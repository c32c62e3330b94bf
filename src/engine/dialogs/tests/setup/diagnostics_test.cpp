#include "engine/base/neighbours/dialogs.h"
#include "engine/base/state/arrays.h"
#include "engine/base/timing/sequence.h"
#include "engine/dialogs/diagnostics/commstats.h"
#include "engine/dialogs/diagnostics/t5downloadform.h"
#include "engine/dialogs/tests/setup/setupbench.h"
#include "engine/exec/supervision/procdata.h"
#include "engine/link/supervision/userfunctions.h"
#include "engine/link/wire/frame.h"
#include "platform/files/files.h"
#include "records/devices/auxiliary.h"
#include "records/positionext.h"
#include "records/procedures/stepkind.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QPlainTextEdit>
#include <QTimer>

namespace {

using namespace test;
using namespace engine::dialogs;
using enum records::ChannelState;
using engine::base::arrays;
using platform::Button;
using testing::ElementsAre;

QString textOf(QWidget &window, const QString &name)
{
    return child(window, name).property("text").toString();
}

TEST(UserLibraries, AreAssignedToChannelsThatAreNotInUse)
{
    SetupBench bench({.channels = 4});
    putFile(bench.file("TvkUserFunctions\\Pulse.dll"), "");
    putFile(bench.file("UserFunctions.cfg"), "\r\nPulse.dll\r\nPulse.dll\r\n");
    bench.bind();
    bench.positions[1].Stat = Selected;
    bench.engine->SetupDLL();
    QWidget &window = opened("TSetupDLLForm");
    const Grid grid(window, "AssignGrid");
    EXPECT_EQ(grid.text(1, 0), "In use (2)");
    EXPECT_FALSE(grid.click(1, 1));
    grid.choose(2, 1, "Not assigned");
    grid.choose(3, 1, "Pulse.dll");
    lookAt(window);
    bench.positions[3].Stat = Active;
    click(window, "SaveBtn");
    EXPECT_EQ(engine::link::userFunctionNames()[3], "") << "a test has begun there";
    bench.positions[3].Stat = Available;
    click(window, "SaveBtn");
    EXPECT_FALSE(bench.engine->SetupDLLVisible());
    EXPECT_EQ(contentOf(bench.file("UserFunctions.cfg")), "\r\nPulse.dll\r\n\r\nPulse.dll\r\n");
    EXPECT_EQ(engine::link::userFunctionNames()[3], "Pulse.dll");
}

TEST(UserLibraries, HaveHelpOnF1)
{
    SetupBench bench;
    bench.bind();
    bench.engine->SetupDLL();
    QWidget &window = opened("TSetupDLLForm");
    ASSERT_TRUE(eventually([&] { return window.isActiveWindow(); }));
    EXPECT_TRUE(Grid(window, "AssignGrid").click(0, 1)); // also in the middle of an entry
    press(window, Qt::Key_F1);
    EXPECT_TRUE(bench.isTold("No help file is installed."));
}

TEST(FunctionsStatus, ShowsWhatTheStepHolds)
{
    SetupBench bench;
    bench.bind();
    arrays().globalFlags = 0x80000001;
    bench.positionExts[7].VarF[0] = 2.5;
    engine::exec::THandleProcData &data = engine::exec::procData(7);
    data.ActiveStep.StepType = records::StepKind::ChargeFunction;
    data.StepFormula = formats::SetPointFormula("I=VAR1*2");
    data.SetPoints = {.S = "I=2.5*2", .Flag = 0xA1, .I = 5, .DLLversion = 0x0102012C};
    data.ActiveEnd = {{}, {.EndFormula = formats::Expression("VAR1>3")}};

    bench.engine->ShowAlgDetails(7);
    QWidget &window = opened("TShowAlgForm");
    const Grid values(window, "AlgGrid"), ends(window, "EndGrid");
    EXPECT_EQ(textOf(window, "FlagsEdit"), "1000 0000 - 0000 0000 - 0000 0000 - 0000 0001 ");
    EXPECT_EQ(textOf(window, "DLLVersionEdit"), "1.2.300");
    EXPECT_THAT((QStringList{values.text(2, 1), values.text(3, 1), values.text(8, 1), ends.text(0, 0),
                             ends.text(1, 0)}),
                ElementsAre("0x000000A1", "5.000 A", "2.500", "VAR1>3", "-"));
    EXPECT_TRUE(ends.text(0, 1).contains("2.5"));
    lookAt(window);

    data.ActiveStep.StepType = records::StepKind::Rest;
    EXPECT_TRUE(eventually([&] { return values.text(3, 1) == "-"; }));
    bench.engine->ShowAlgDetails(0);
    EXPECT_FALSE(openWindow("TShowAlgForm"));
}

TEST(CommStats, SortsEveryAttempt)
{
    SetupBench bench({.auxBoards = 1});
    putFile(bench.file("Debug.ini"), "[General]\nEnableCommStats=1\n");
    bench.bind();
    bench.engine->ShowCommStats();
    QWidget &window = opened("TCommStatsForm");
    const auto count = [](int board, bool noPing, quint16 result) {
        engine::neighbours::dialogs().AddCommStatsMessage(engine::link::boardRequest(board, 25), noPing,
                                                          result);
    };
    for (const quint16 result : {2, 2, 0, 13})
        count(0, false, result);
    count(0, true, 2);
    count(2, false, 0);
    count(-1, false, 0);
    lookAt(window);

    click(window, "CopyBtn");
    const QStringList lines = QGuiApplication::clipboard()->text().split("\r\n", Qt::SkipEmptyParts);
    ASSERT_EQ(lines.size(), 66);
    EXPECT_EQ(lines[5], "0\t0x03\tChStart\t5\t1\t2\t1");
    click(window, "ResetBtn");
    EXPECT_EQ(Grid(window, "TotalGrid").text(3, 3), "0");
}

TEST(T4Details, FollowsAStartAndLogsOnWhenItIsClosed)
{
    SetupBench bench({.systemType = 5, .channels = 4});
    putFile(bench.file("Debug.ini"), "[General]\nLogT4Data=1\n");
    bench.bind();
    putFile(bench.dataFile(3), "");
    records::TAuxBlockSettings &block = arrays().auxBlocks[3].AsSettings;
    block = {
        .Cap_voltage_Offset = 0xAB, .Cap_bank_voltage_reading = 39321, .STFLAG = 0x30, .CapTimeOutVal = 77};

    engine::neighbours::dialogs().ShowT4Details(3);
    QWidget &window = opened("TT4DetailsForm");
    engine::neighbours::dialogs().showDownloadStatus(3, {"0x01"});
    engine::neighbours::dialogs().showDownloadStatus(2, {"0x02"});
    EXPECT_EQ(Grid(window, "DownloadStatusGrid").text(0, 1), "0x01");
    EXPECT_EQ(window.windowTitle(), "Type 5 details for channel 4");
    EXPECT_EQ(textOf(window, "CapVoltLabel"), "Capacitor voltage = 3 V");
    EXPECT_TRUE(child<QPlainTextEdit>(window, "StartMemo").toPlainText().startsWith(" 0x30: Cap charging"));
    EXPECT_TRUE(child(window, "AbortBtn").isVisible());
    lookAt(window);
    EXPECT_FALSE(window.close());

    block.STFLAG = 0;
    EXPECT_TRUE(eventually([&] { return !child(window, "WarnLabel").isVisible(); }));
    click(window, "CloseBtn");
    EXPECT_FALSE(openWindow("TT4DetailsForm"));
    const auto log = [&] { return must(platform::readLines(bench.file("Active\\Cell.T4Log"))); };
    ASSERT_TRUE(eventually([&, before = log().size()] { return log().size() > before; }));
    const QStringList record = log().last().split(u'\t');
    EXPECT_EQ(log().first().split(u'\t').size(), 18);
    EXPECT_THAT((QStringList{record.value(0), record.value(14), record.value(16)}),
                ElementsAre("0x00AB", "77", "3.0"));

    TT5DownloadForm download;
    lookAt(download);
}

TEST(T4Details, AbortsAStartAndClosesOnceItsBoardIsDown)
{
    SetupBench bench({.systemType = 5, .channels = 4});
    simulator::SimulatedBoard &board = bench.addBoard();
    bench.switchOn();
    ASSERT_TRUE(bench.reaches(3, Available));
    bench.engine->MainTimerEnabled(0);
    arrays().auxBlocks[3].AsSettings.STFLAG = 0x30;
    bench.engine->ShowT4Details(3);
    QWidget &window = opened("TT4DetailsForm");
    click(window, "AbortBtn");
    EXPECT_GT(board.with([](auto &inside) { return inside.heard(32 + 3); }), 0);

    board.with([](auto &inside) { inside.faults.silent = true; });
    EXPECT_FALSE(window.close());
    bench.engine->MainTimerEnabled(records::wordTrue);
    EXPECT_TRUE(eventually([&] { return window.close(); }));
}

class DebugPanel : public testing::Test
{
protected:
    DebugPanel()
    {
        bench.debugSwitches.ShowDebugButtons = 1;
        putFile(bench.file("Debug.ini"), "[General]\nEnableCommStats=1\n");
        board = &bench.addBoard();
        bench.switchOn();
        EXPECT_TRUE(bench.reaches(7, Available));
    }

    QStringList memo()
    {
        return child<QPlainTextEdit>(opened("TDebugForm"), "Memo").toPlainText().split(u'\n');
    }

    SetupBench bench;
    simulator::SimulatedBoard *board;
};

TEST_F(DebugPanel, ReadsBackWhatItSentAndPollsNothingMeanwhile)
{
    QWidget &window = opened("TDebugForm");
    const platform::MessageHook listening = platform::setMessageHook({});
    platform::setMessageHook([&](const platform::Message &message, const auto &answered) {
        const qint64 polls = ControllerCommStats()[0].CMDs[0x1F].Total;
        processEventsFor(std::chrono::milliseconds(60));
        bench.engine->MainPollTester(0);
        EXPECT_EQ(ControllerCommStats()[0].CMDs[0x1F].Total, polls);
        listening(message, answered);
    });
    type(window, "FastChanSE", "2");
    click(window, "FastSendBtn");
    type(window, "UploadBytesSE", "20");
    click(window, "NewMethodBtn");
    EXPECT_THAT(memo(), ElementsAre("Channel 2; Address 0x00000C00", "",
                                    "00000C00: 48 65 6C 6C 6F 2C 20 62|6F 61 72 64 21 00 00 00",
                                    "00000C10: 00 00 00 00 "));
    platform::setMessageHook(listening);

    type(window, "FastAddressEdit", "there");
    click(window, "FastSendBtn");
    EXPECT_TRUE(bench.isTold("there is not an address"));
    const qint64 polls = ControllerCommStats()[0].CMDs[0x1F].Total;
    EXPECT_TRUE(eventually([&] { return ControllerCommStats()[0].CMDs[0x1F].Total > polls; }));

    click(window, "AllERsBtn");
    EXPECT_EQ(memo().size(), 2 + 27008 / 16);
    lookAt(window);
}

TEST_F(DebugPanel, ABoxThatIsLeftOpenDoesNotKeepTheBoardsUnpolled)
{
    QWidget &window = opened("TDebugForm");
    engine::base::setPace(50);
    const platform::MessageHook listening = platform::setMessageHook({});
    int boxes = 0;
    platform::setMessageHook([&](const platform::Message &message, const auto &answered) {
        const qint64 polls = ControllerCommStats()[0].CMDs[0x1F].Total;
        EXPECT_TRUE(eventually([&] {
            bench.engine->MainPollTester(0);
            return ControllerCommStats()[0].CMDs[0x1F].Total > polls;
        }));
        ++boxes;
        listening(message, answered);
    });
    click(window, "FastSendBtn");
    EXPECT_EQ(boxes, 2);
    platform::setMessageHook(listening);
}

TEST_F(DebugPanel, EachButtonSendsItsCommand)
{
    QWidget &window = opened("TDebugForm");
    putFile(bench.rootPath + "\\R950_SCR_COMM.bin", "image");
    const std::pair<const char *, quint8> commands[] = {
        {"BlankBtn", 64},     {"SendCom2Btn", 19}, {"TogglePicBtn", 104}, {"SetPulseBtn", 152},
        {"OldMethodBtn", 49}, {"LabCalBtn", 88},   {"ReadMemoryBtn", 72}, {"ForceStepBtn", 17},
        {"JumpBtn", 17},      {"ReportBtn", 17}};
    for (const auto &[name, command] : commands) {
        const auto heard = [&, byte = command] {
            return board->with([&](auto &inside) { return inside.heard(byte); });
        };
        const int before = heard();
        click(window, name);
        EXPECT_TRUE(eventually([&] { return heard() > before; })) << name;
    }
    for (const char *forOtherBoards : {"SendPic1Btn", "R950CalBtn", "WriteWordBtn", "WriteGenericBtn"})
        click(window, forOtherBoards);
    EXPECT_EQ(bench.countEvents(0, 102), 0);
}

TEST_F(DebugPanel, AsksBeforeItEndsATestAndSendsNoTestDataThere)
{
    bench.start({rest().end("StepTime", " = ", "1:0:0", "002"), endStep()}, {0});
    ASSERT_TRUE(bench.reaches(0, Active));
    QWidget &window = opened("TDebugForm");
    click(window, "FastSendBtn");
    EXPECT_TRUE(bench.isTold("Channel 1 is not available"));

    const auto commands = [&] {
        return board->with([](auto &inside) { return inside.heard(64) + inside.heard(17); });
    };
    const int before = commands();
    bench.user.willAnswer(Button::No);
    click(window, "BlankBtn");
    EXPECT_TRUE(bench.isTold("There is a test on channel 1."));
    type(window, "FastChanSE", "2");
    for (const char *button : {"ForceStepBtn", "JumpBtn", "FastSendBtn"}) {
        bench.user.willAnswer(Button::Cancel);
        click(window, button);
        EXPECT_TRUE(bench.isTold("Click OK to send")) << button;
    }
    processEventsFor(std::chrono::milliseconds(50));
    EXPECT_EQ(commands(), before);
    EXPECT_EQ(bench.stateOf(0), Active);
}

TEST_F(DebugPanel, ResetsABoardUntilAChannelLosesCurrentControl)
{
    QWidget &window = opened("TDebugForm");
    bench.engine->MainTimerEnabled(0);
    ResetCommStats();
    click(window, "AutoResetBtn");
    child<QTimer>(window, "AutoResetTimer").setInterval(20);
    EXPECT_TRUE(eventually([] { return ControllerCommStats()[0].CMDs[0x1F].Total > 0; }));
    bench.status[5].RF2 = 254;
    EXPECT_TRUE(eventually([&] { return textOf(window, "AutoResetBtn") == "Start"; }));
    EXPECT_EQ(textOf(window, "ResetResultEdit"), "Channel 6 has lost current control.");
}

} // namespace
