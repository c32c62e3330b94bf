#include "frontend/status/tests/desk.h"

#include "frontend/start/dialogs.h"
#include "frontend/startup/engine/channelcommands.h"
#include "frontend/startup/engine/mainloop.h"
#include "frontend/startup/files/activefiles.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/status/service/displaytexts.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "records/positionflags.h"
#include "testing/windows/scan.h"
#include "widgets/windows/messageboxes.h"

#include <QComboBox>
#include <QDir>
#include <QMenu>
#include <QRadioButton>

namespace {

using namespace frontend;
using namespace test;
using platform::Button;
using testing::ElementsAre;
using testing::IsEmpty;
using enum records::ChannelState;

// Its channels are shown as 101 to 108.
class Commands : public testing::Test
{
protected:
    Commands() { lab.setKey(u"System_Settings", u"ChannelNumberOffset", "100"); }

    void open()
    {
        lab.bind();
        desk.emplace();
    }

    QString lastMessage() const { return lab.user->seen().value(lab.user->seen().size() - 1); }
    static QString question(const QString &chosen, const QString &now,
                            const QString &wayOut = "select the right channels on the tab \"Normal\"")
    {
        return QString(
                   "\"Start test\" was chosen for %1, but %2 would start now.\r\nStart %2? If not, choose "
                   "\"No\", and %3.")
            .arg(chosen, now, wayOut);
    }

    QWidget &chooseProcedure()
    {
        click(desk->window, "mnuProced");
        QWidget &dialog = child(desk->window, "Initialize2");
        child<QTableView>(dialog, "ProcGrid").selectRow(0);
        return dialog;
    }

    void scan(const QString &code)
    {
        bool isTaken = false; // the line may soon tell of something else
        const auto &line = child<QPlainTextEdit>(desk->window, "dn");
        const auto watch = QObject::connect(&line, &QPlainTextEdit::textChanged, [&] {
            isTaken = isTaken || desk->statusLine().startsWith("Barcode = ");
        });
        test::scan(desk->window, code);
        EXPECT_TRUE(lab.runUntil([&] { return isTaken; }));
        QObject::disconnect(watch);
    }

    Laboratory lab;
    std::optional<Desk> desk;
};

TEST_F(Commands, ClearAndResetActOnlyOnWhatTheyName)
{
    open();
    std::vector<int> reset;
    const StandIn resetChan(dll::ResetChan, [&](int channel) { reset.push_back(channel); });
    setStates({{1, Completed}, {2, Start}, {3, Blocked}, {4, NotUsed}, {7, Completed}});
    state().positions[1].SMRFlag = state().positions[2].SMRFlag = 1;

    click(desk->window, "mnuClCh");
    EXPECT_EQ(lastMessage(), "Channel: 101 can not be cleared - not in complete state!");
    click(desk->window, "mnuClAll");
    EXPECT_THAT(std::exchange(reset, {}), ElementsAre(1, 7));
    EXPECT_EQ(state().positions[1].SMRFlag, 0);
    EXPECT_EQ(state().positions[2].SMRFlag, 1);

    desk->showDetails(104);
    click(desk->window, "mnuResetCh");
    EXPECT_EQ(lastMessage(), "Blocked channels can not be reset.");
    desk->showDetails(103);
    for (const char *answer : {"CancelBtn", "OKBtn"}) {
        onceOpen("TMsgBoxWithBarcodeForm", [answer](QWidget &box) {
            EXPECT_EQ(child(box, "PromptLabel").property("text"),
                      "Channel  103  Data will be placed in the Archive directory.");
            click(box, answer);
        });
        click(desk->window, "mnuResetCh");
    }
    EXPECT_THAT(std::exchange(reset, {}), ElementsAre(2));

    const qsizetype messages = lab.user->seen().size();
    child<QLineEdit>(desk->window, "ChannelEdit").clear();
    for (const char *name : {"mnuResetCh", "mnuClCh", "mnuResu", "mnuToggleSelect", "mnuProced"})
        click(desk->window, name);
    EXPECT_EQ(lab.user->seen().mid(messages), QStringList(5, "Enter the number of a channel first."));
    EXPECT_EQ(lab.countEvents(7, 2) + CountSelected(), 0);
    click(desk->window, "mnuSusp");
    QWidget *dialog = openWindow("selSuspend");
    ASSERT_TRUE(dialog) << "it also stops many";
    EXPECT_TRUE(!child(*dialog, "selected").isEnabled() && child<QRadioButton>(*dialog, "range").isChecked());
    dialog->close();

    press(desk->window, Qt::Key_F12, Qt::ControlModifier | Qt::AltModifier | Qt::ShiftModifier);
    EXPECT_THAT(reset, ElementsAre(0, 1, 2, 5, 6, 7));
}

TEST_F(Commands, OnTheTabChartActOnTheChannelInItsBox)
{
    open();
    std::vector<int> stopped;
    const StandIn stop(dll::ChStopDLL, [&](int channel, int, int) { stopped.push_back(channel); });
    setStates({{1, Active}, {4, Active}});
    desk->window.selectTab(MainStatus::Chart);
    auto &box = child<QLineEdit>(desk->window, "ChannelSpinEdit");
    box.setText("105");
    desk->window.selectTab(MainStatus::Normal);
    desk->clickCell(1);
    desk->window.selectTab(MainStatus::Chart); // the curves are still those of 105
    click(desk->window, "mnuSusp");
    click(*openWindow("selSuspend"), "suspend");
    EXPECT_THAT(stopped, ElementsAre(4));
}

TEST_F(Commands, AResetSaysWhetherItEndsATest)
{
    open();
    QString asked;
    const StandIn question(dll::MsgBoxWithBarcodeShowModal,
                           [&](const char *text, const char *) { return asked = text, 0; });
    for (const auto &[state, endsTest] : {std::pair(Active, true),
                                          {Suspended, true},
                                          {Problem, true},
                                          {Available, false},
                                          {Start, false},
                                          {Completed, false}}) {
        setStates({{1, state}});
        stopAndReset(aimAt(1));
        EXPECT_TRUE(asked.startsWith("Channel  102  Data will be placed in the Archive directory."));
        EXPECT_EQ(asked.endsWith("\nIts test isn't completed, and ends."), endsTest) << int(state);
    }
}

TEST_F(Commands, AStartIsRefusedInWords)
{
    open();
    const auto refusal = [&] {
        click(desk->window, "mnuProced");
        return lastMessage();
    };
    EXPECT_EQ(refusal(), "No channels selected.");
    lab.putProcedure("Capacity at minus 20 degrees", {Step("EnvChmbr"), endStep()});
    platform::setField(state().positions[0].ProcName, u"Capacity at minus 20 degrees");
    setStates({{0, Suspended}});
    desk->window.selectTab(MainStatus::Detailed);
    click(desk->window, "mnuJump");
    EXPECT_EQ(lastMessage(), "EV chambers and Jump To are not compatible");
    for (const auto &[flag, waveform] :
         {std::pair(records::waveformRunsFlag, "Pulses"), {records::waveformReturnFlag, "Drive"}}) {
        platform::setField(state().positions[0].ProcName, QString(waveform));
        state().positions[0].Flags = flag;
        click(desk->window, "mnuJump");
        EXPECT_EQ(lastMessage(), QString("The test is in \"%1\", which its procedure has called. Jump once it "
                                         "has returned from there.")
                                     .arg(waveform));
    }
    setStates({{0, Available}, {1, Selected}, {2, Selected}});
    lab.user->willAnswer(Button::No);
    EXPECT_EQ(refusal(), question("channel 101", "channels 102-103"));
    desk->showDetails(102);
    settings().Initialization_Screen = 12;
    lab.user->willAnswer(Button::Yes);
    EXPECT_EQ(refusal(), " 12 is not a valid initialization screen type. Please check the System.ini file.");
    settings().AutoSMBheader = state().positions[1].SMBbrd = state().positions[2].SMBbrd = 1;
    EXPECT_EQ(refusal(), "Automatic SMB header read is not compatiple with multi-start.");
    desk->window.selectTab(MainStatus::Chart);
    EXPECT_EQ(refusal(), "Cannot start tests from this tab.");
    desk->window.selectTab(MainStatus::Normal);
    settings().SystemType = 4;
    EXPECT_EQ(refusal(), "You can only start one channel at the time");
    EXPECT_FALSE(isStartDialogVisible());
}

// Others select channels too, for tests of their own, and "Detailed" doesn't show them.
TEST_F(Commands, AStartAsksBeforeItDrivesWhatItsWindowWasNotOpenedFor)
{
    open();
    std::vector<int> started;
    const StandIn start(dll::StartTestDLL, [&](const auto *request) { started.push_back(request->subChNr); });
    const auto pressStart = [&](const QString &tick = {}) {
        QWidget &dialog = child(desk->window, "Initialize2");
        child<QTableView>(dialog, "ProcGrid").selectRow(0);
        if (!tick.isEmpty())
            click(dialog, tick);
        click(dialog, "StartBtn");
        return std::exchange(started, {});
    };

    setStates({{1, Selected}, {2, Selected}});
    click(desk->window, "mnuProced");
    for (const ChannelState third : {Available, Selected}) {
        setStates({{1, Available}, {3, third}}); // by a remote client
        lab.user->willAnswer(Button::No);
        EXPECT_THAT(pressStart(), IsEmpty());
        EXPECT_EQ(lastMessage(),
                  question("channels 102-103", third == Selected ? "channels 103-104" : "channel 103"));
    }
    lab.user->willAnswer(Button::Yes);
    EXPECT_THAT(pressStart(), ElementsAre(-1));
    setStates({{2, Available}});

    setStates({{1, Suspended}});
    for (const MainStatus::Tab tab : {MainStatus::Detailed, MainStatus::Normal}) {
        desk->showDetails(102);
        desk->window.selectTab(tab);
        click(desk->window, "mnuProced");
        lab.user->willAnswer(Button::No);
        EXPECT_THAT(pressStart(), IsEmpty());
        const QString asked = question("channel 102", "channel 104", "tick \"Start suspended channel\"");
        EXPECT_EQ(lastMessage(), asked);
        EXPECT_THAT(pressStart("opSMR"), ElementsAre(1));
        EXPECT_NE(lastMessage(), asked);
    }
    setStates({{3, Available}});
    click(desk->window, "mnuProced");
    EXPECT_THAT(pressStart(), IsEmpty());
    EXPECT_EQ(lastMessage(),
              "Nothing would start now. To start channel 102, tick \"Start suspended channel\".");

    setStates({{3, Selected}});
    platform::MessageHook user;
    user = platform::setMessageHook([&](const platform::Message &message, const auto &answered) {
        cancelStartDialog(); // somebody scans a label at the question
        user(message, answered);
    });
    lab.user->willAnswer(Button::Yes);
    EXPECT_THAT(pressStart(), IsEmpty());
    EXPECT_TRUE(lastMessage().startsWith("Nothing was started: "));
    platform::setMessageHook(user);
}

// The menu may stay open while a test goes on, and other channels are selected.
TEST_F(Commands, OfAMenuAreForWhatItWasOpenedOn)
{
    open();
    int forced = 0;
    const StandIn force(dll::ChForceStepDLL, [&](int) { ++forced; });
    const auto choose = [&](QWidget &from, QPoint place, const QString &item, const auto &meanwhile) {
        QContextMenuEvent rightClick(QContextMenuEvent::Mouse, place, place);
        QApplication::sendEvent(&from, &rightClick);
        auto &menu = dynamic_cast<QMenu &>(*QApplication::activePopupWidget());
        meanwhile();
        menu.setActiveAction(&child<QAction>(desk->window, item));
        QTest::keyClick(&menu, Qt::Key_Return);
        QApplication::processEvents();
        return lastMessage();
    };
    setStates({{1, Selected}, {3, Completed}, {4, Active}});
    EXPECT_EQ(choose(*desk->grid().viewport(), desk->placeOf(3), "mnuProced", [] {}),
              "Channel 104 isn't free. Clear or reset it before you start another test there.");
    EXPECT_FALSE(isStartDialogVisible());
    choose(*desk->grid().viewport(), desk->placeOf(2), "mnuProced", [] {});
    EXPECT_TRUE(isStartDialogVisible());
    EXPECT_THAT(channelsIn(Selected), ElementsAre(2));
    cancelStartDialog();

    desk->showDetails(105);
    const auto goOn = [] { state().status[4].Step = 3; };
    EXPECT_EQ(choose(child(desk->window, "StatusEdit"), {}, "mnuForceStep", goOn),
              "Channel 105 has gone on to step 4 meanwhile. The command was not carried out.");
    EXPECT_EQ(forced, 0);
    click(desk->window, "mnuForceStep");
    EXPECT_EQ(forced, 1) << "the next one is for what is shown now";
}

TEST_F(Commands, AfterACancelledStartGoOnActingOnTheOutlinedChannel)
{
    open();
    settings().Advanced_Start_Screen = 1;
    setStates({{1, Selected}, {4, Active}});
    desk->clickCell(4);
    click(desk->window, "mnuProced");
    ASSERT_TRUE(isStartDialogVisible());
    cancelStartDialog();
    click(desk->window, "mnuSusp");
    EXPECT_EQ(openWindow("selSuspend")->windowTitle(), "Channel:  105");
}

// Its cell may swell, and whoever is in a hurry looks at no number.
TEST_F(Commands, SuspendIsForTheChannelThatWasStartedLastOrSaysThatNoneRuns)
{
    open();
    settings().Advanced_Start_Screen = 1;
    const StandIn start(dll::StartTestDLL, [](const auto *) {});
    setStates({{1, Selected}, {4, Completed}});
    desk->clickCell(4);
    click(chooseProcedure(), "StartBtn");
    click(desk->window, "mnuSusp");
    EXPECT_EQ(openWindow("selSuspend")->windowTitle(), "Channel:  102");

    desk->clickCell(4);
    click(desk->window, "mnuSusp");
    click(*openWindow("selSuspend"), "suspend");
    EXPECT_EQ(lastMessage(), "No test runs on channel 105.");
}

// Its box names the channel there, and Suspend asks nothing.
TEST_F(Commands, DetailedTurnsToTheChannelThatWasStartedThere)
{
    open();
    settings().Advanced_Start_Screen = 0;
    std::vector<int> stopped;
    const StandIn stop(dll::ChStopDLL, [&](int channel, int, int) { stopped.push_back(channel); });
    const StandIn start(dll::StartTestDLL, [](const auto *) { setStates({{1, Active}}); });
    setStates({{1, Selected}, {4, Active}});
    desk->showDetails(105);
    lab.user->willAnswer(Button::Yes); // 102 would start
    click(chooseProcedure(), "StartBtn");
    click(desk->window, "mnuSusp");
    EXPECT_THAT(stopped, ElementsAre(1));
}

// Nobody has turned to that cell.
TEST_F(Commands, AStartBehindALabelAddsNoQuestionToItsSuspend)
{
    open();
    settings().Advanced_Start_Screen = 1;
    std::vector<int> stopped;
    const StandIn stop(dll::ChStopDLL, [&](int channel, int, int) { stopped.push_back(channel); });
    const StandIn start(dll::StartTestDLL, [](const auto *) { setStates({{1, Active}}); });
    setStates({{1, Selected}, {4, Active}});
    QWidget &dialog = chooseProcedure();
    scan("00000105.CHANNEL\r");
    click(dialog, "StartBtn");
    EXPECT_EQ(state().CurrentChannel, 1);
    scan("SUSPEND.CMD\r");
    EXPECT_THAT(stopped, ElementsAre(4));
    EXPECT_THAT(lab.user->seen(), IsEmpty());
}

TEST_F(Commands, ForceStepGoesByTheChannelsStateAndOnlyOnceASecond)
{
    open();
    QStringList sent;
    const StandIn next(dll::ChForceStepDLL, [&](int) { sent << "next"; });
    const StandIn leave(dll::LeaveFRAStep, [&](int) { sent << "leave"; });
    const StandIn fromTo(dll::ChForceStepFromToDLL, [&](int, int from, int to, int, int) {
        sent << QString("%1-%2").arg(from).arg(to);
    });
    struct Case {
        ChannelState state;
        quint8 mode, RF2, flags;
        QString command;
    };
    for (const Case &c :
         {Case{Active, 1, 0, 0, "next"}, Case{Active, 1, 0, 2, "5-128"}, Case{Active, 1, 17, 0, ""},
          Case{Waiting, 22, 17, 2, "next"}, Case{EDA, 26, 17, 0, "leave"}}) {
        state().positions[0] = {.Stat = c.state, .Flags = c.flags};
        state().status[0] = {.RF1 = c.mode, .RF2 = c.RF2, .Step = 4};
        ForceStep().toNextStep(aimAt(0));
        EXPECT_EQ(std::exchange(sent, {}).join(""), c.command);
    }

    ForceStep force;
    force.toNextStep(aimAt(0));
    force.toNextStep(aimAt(0));
    EXPECT_EQ(lastMessage(), "Wait a second....  Force step not yet issued.");
    for (const char *answer : {"0", "128", "x", "127"}) {
        lab.user->willAnswer(Button::Ok, answer);
        ForceStep::toChosenStep(aimAt(0));
    }
    EXPECT_THAT(sent, ElementsAre("leave", "5-127"));
}

// A client archives the test meanwhile, and starts the next cell there.
TEST_F(Commands, ActOnNoTestThatHasTakenThePlaceOfTheOneAskedAbout)
{
    open();
    int commands = 0;
    const StandIn reset(dll::ResetChan, [&](int) { ++commands; });
    const StandIn jump(dll::ChForceStepFromToDLL, [&](int, int, int, int, int) { ++commands; });
    const auto replaceTest = [] { platform::setField(state().positions[1].DataFileName, u"Second.002"); };
    const StandIn question(dll::MsgBoxWithBarcodeShowModal, [&](const char *, const char *) {
        replaceTest();
        return 1;
    });
    setStates({{1, Active}});
    for (void (*const command)(const Aim &) : {stopAndReset, ForceStep::toChosenStep}) {
        platform::setField(state().positions[1].DataFileName, u"First.002");
        platform::setMessageHook([&](const platform::Message &, const auto &answered) {
            replaceTest();
            answered({Button::Ok, "3"});
        });
        command(aimAt(1));
    }
    // Or the test has called a procedure, which has another step under that number.
    platform::setMessageHook([](const platform::Message &, const auto &answered) {
        platform::setField(state().positions[1].ProcName, u"Called");
        answered({Button::Ok, "3"});
    });
    ForceStep::toChosenStep(aimAt(1));
    EXPECT_EQ(commands, 0);
}

// The last channel, which somebody may have suspended, is no better guess than any other.
TEST_F(Commands, ADigitTooManyNamesNoChannel)
{
    open();
    desk->showDetails(101);
    type(desk->window, "ChannelEdit", "1011");
    press(desk->window, Qt::Key_Tab);
    click(desk->window, "mnuToggleSelect");
    EXPECT_EQ(lastMessage(), "Enter the number of a channel first.");
    EXPECT_THAT(channelsIn(Selected), IsEmpty());

    click(desk->window, "ChannelEdit");       // which marks it whole
    for (const char *next : {"103", "104"}) { // in place of the one before it
        QTest::keyClicks(&child(desk->window, "ChannelEdit"), next);
        click(desk->window, "mnuToggleSelect");
    }
    EXPECT_THAT(channelsIn(Selected), ElementsAre(2, 3));
    for (const char *number : {"104", "1011"}) {
        type(desk->window, "ChannelEdit", number);
        click(desk->window, "StatusEdit");
        press(desk->window, Qt::Key_1);
        EXPECT_EQ(child<QLineEdit>(desk->window, "ChannelEdit").text(), "1") << "behind " << number;
    }
}

TEST_F(Commands, BarcodesReachTheChannelOnTheLabelOutsideTheTimer)
{
    lab.switchOn();
    desk.emplace();
    lab.startTest({4}, "Capacity");
    ASSERT_TRUE(lab.reaches(4, Active));

    desk->showDetails(102);
    auto &box = child<QLineEdit>(desk->window, "ChannelEdit");
    box.setFocus(); // the scanner types into it
    box.selectAll();
    scan("00000105.channel");
    EXPECT_EQ(desk->statusLine(), "Barcode = 00000105.CHANNEL");
    EXPECT_EQ(box.selectedText(), "102");
    desk->window.selectTab(MainStatus::Normal);
    scan("SUSPEND.CMD");
    ASSERT_TRUE(lab.reaches(4, Suspended));

    bool askedInBranch = true;
    const StandIn question(dll::MsgBoxWithBarcodeShowModal, [&](const char *, const char *) {
        askedInBranch = mainLoop().TimerBusy;
        return 1;
    });
    scan("STOP.CMD"); // needs a channel of its own
    EXPECT_EQ(stateOf(4), Suspended);
    scan("00000105.CHANNEL");
    scan("SSTTOOPP..CCMMDD");
    EXPECT_FALSE(askedInBranch);
    EXPECT_EQ(FindActiveFile(4), "");

    setStates({{0, Selected}});
    scan("00000108.CHANNEL");
    EXPECT_THAT(channelsIn(Selected), ElementsAre(7));
    EXPECT_TRUE(isStartDialogVisible());
    desk->window.main_menu(Command::ClearAll);
    EXPECT_THAT(lab.user->seen(), IsEmpty());
}

// Whoever stands at the cells doesn't see what others have left open.
TEST_F(Commands, AScannedSuspendReachesItsCellPastWhateverIsOpen)
{
    lab.switchOn();
    desk.emplace();
    widgets::installMessageBoxes();
    lab.startTest({1, 2, 4, 5}, "Capacity");
    ASSERT_TRUE(lab.reaches(5, Active) && lab.reaches(1, Active));
    std::vector<int> stopped, driven;
    const StandIn stop(dll::ChStopDLL, [&](int channel, int, int) { stopped.push_back(channel); });
    const StandIn resume(dll::ResumePosDLL, [&](int channel, int) { driven.push_back(channel); });
    const StandIn reset(dll::ResetChan, [&](int channel) { driven.push_back(channel); });
    const auto scanOne = [&] {
        for (const char *code : {"00000105.CHANNEL\r", "SUSPEND.CMD\r"}) {
            QWidget *active = QApplication::activeWindow(); // none for a moment, behind one that closes
            test::scan(active ? *active : desk->window, code, 10);
            processEventsFor(std::chrono::milliseconds(800));
        }
        EXPECT_THAT(std::exchange(stopped, {}), ElementsAre(4));
        EXPECT_THAT(driven, IsEmpty());
        for (QWidget *open : {QApplication::activePopupWidget(), QApplication::activeModalWidget()}) {
            if (open)
                open->close();
        }
    };
    desk->clickCell(1);
    for (const auto &[command, dialog] : {std::pair("mnuResu", "selResume"), {"mnuSusp", "selSuspend"}}) {
        click(desk->window, command);
        EXPECT_TRUE(eventually([&] { return openWindow(dialog)->isActiveWindow(); }));
        scanOne();
    }
    QContextMenuEvent rightClick(QContextMenuEvent::Mouse, desk->placeOf(2), desk->placeOf(2));
    QApplication::sendEvent(desk->grid().viewport(), &rightClick);
    scanOne();
    for (const char *box : {"messageBox", "inputBox", "TMsgBoxWithBarcodeForm"})
        onceOpen(box, [&](QWidget &) { scanOne(); });
    alert("The disk is nearly full.");
    platform::askText({}, "Enter the step you want to jump to.");
    click(desk->window, "mnuResetCh");
}

TEST_F(Commands, TheResumeDialogGoesWithTheCellThatItIsFor)
{
    open();
    setStates({{1, Suspended}, {3, Suspended}});
    desk->clickCell(1);
    const std::function<void()> turnsAway[] = {
        [&] { desk->clickCell(3); },
        [&] { desk->window.selectTab(MainStatus::Chart); },
        [&] { child<QLineEdit>(desk->window, "ChannelSpinEdit").setText("104"); },
        [&] { click(desk->window, "mnuMaint"); },
    };
    for (const auto &turnAway : turnsAway) {
        click(desk->window, "mnuResu");
        EXPECT_TRUE(eventually([&] { return openWindow("selResume") != nullptr; }));
        EXPECT_FALSE(QApplication::activeModalWidget()) << "or nothing could be suspended meanwhile";
        turnAway();
        EXPECT_TRUE(eventually([&] { return !openWindow("selResume"); }));
    }
}

TEST_F(Commands, TheRightLabelTurnsTheQuestionOfAResetToItsCell)
{
    open();
    std::vector<int> reset;
    const StandIn resetChan(dll::ResetChan, [&](int channel) { reset.push_back(channel); });
    setStates({{4, Active}, {5, Active}});
    scan("00000105.CHANNEL\r");
    for (const char *code : {"00000106.CHANNEL\r", "STOP.CMD\r"}) {
        onceOpen("TMsgBoxWithBarcodeForm", [code](QWidget &box) {
            EXPECT_TRUE(eventually([&] { return box.isActiveWindow(); }));
            test::scan(box, code);
        });
        scan("STOP.CMD\r");
    }
    EXPECT_TRUE(eventually([&] { return !reset.empty(); }));
    EXPECT_THAT(reset, ElementsAre(5));
}

// It has opened the question, too.
TEST_F(Commands, AResetIsConfirmedByASlowScannerAndByOneThatTypesEachLetterTwice)
{
    open();
    std::vector<int> reset;
    const StandIn resetChan(dll::ResetChan, [&](int channel) { reset.push_back(channel); });
    setStates({{4, Active}});
    for (const auto &[stop, gapMs] : {std::pair("STOP.CMD\r", 80), {"SSTTOOPP..CCMMDD\r", 10}}) {
        onceOpen("TMsgBoxWithBarcodeForm", [stop, gapMs](QWidget &box) {
            EXPECT_TRUE(eventually([&] { return box.isActiveWindow(); }));
            test::scan(box, stop, gapMs);
            if (box.isVisible())
                click(box, "CancelBtn");
        });
        scan("00000105.CHANNEL\r");
        scan(stop);
    }
    EXPECT_THAT(reset, ElementsAre(4, 4));
}

TEST_F(Commands, AScannedCommandIsForTheLabelBeforeIt)
{
    lab.switchOn();
    desk.emplace();
    lab.startTest({1, 4, 5}, "Capacity");
    ASSERT_TRUE(lab.reaches(5, Active) && lab.reaches(1, Active));
    std::vector<int> stopped;
    const StandIn stop(dll::ChStopDLL, [&](int channel, int, int) { stopped.push_back(channel); });

    // That of 106 can't be read, and a 0 was forgotten.
    scan("00000105.CHANNEL");
    test::scan(desk->window, "0000106.CHANNEL", 120);
    lab.runFor(std::chrono::milliseconds(600));
    scan("SUSPEND.CMD");
    EXPECT_THAT(stopped, IsEmpty());

    // Somebody looks at 102 meanwhile.
    desk->showDetails(102);
    auto &box = child<QLineEdit>(desk->window, "ChannelEdit");
    box.setFocus();
    test::scan(desk->window, "00000105.CHANNELSUSPEND.CMD"); // without a pause
    EXPECT_TRUE(lab.runUntil([&] { return !stopped.empty(); }, std::chrono::seconds(3)));
    EXPECT_THAT(std::exchange(stopped, {}), ElementsAre(4));
    EXPECT_EQ(box.text(), "102");

    // Or turns to it between the two.
    desk->window.selectTab(MainStatus::Normal);
    for (const int outlined : {4, 1}) {
        desk->clickCell(outlined);
        scan("00000106.CHANNEL");
        desk->clickCell(1);
        lab.user->willAnswer(Button::Yes);
        scan("SUSPEND.CMD");
        EXPECT_THAT(std::exchange(stopped, {}), ElementsAre(5, 1));
        EXPECT_EQ(lastMessage(),
                  "SUSPEND.CMD is for channel 106, whose label was scanned last. Suspend channel 102 "
                  "as well?");
    }
}

// The first channel's start was refused, so its dialog is still open.
TEST_F(Commands, AChannelsLabelTurnsTheStartDialogToThatChannel)
{
    lab.switchOn();
    desk.emplace();
    scan("00000103.CHANNEL");
    ASSERT_TRUE(isStartDialogVisible());
    QWidget &dialog = child(desk->window, "Initialize2");
    const auto &fileName = child<QComboBox>(dialog, "TestFileNameEdit");
    const QString proposed = fileName.currentText();

    test::scan(dialog, "STOP.CMD");
    ASSERT_TRUE(lab.runUntil([&] { return desk->statusLine().endsWith("STOP.CMD"); }));
    EXPECT_EQ(fileName.currentText(), proposed);
    test::scan(dialog, "00000105.CHANNEL");
    EXPECT_TRUE(lab.runUntil([&] { return channelsIn(Selected) == std::vector{4}; }));
    EXPECT_TRUE(lab.runUntil(isStartDialogVisible));
    EXPECT_EQ(fileName.currentText(), proposed);
}

// The operator stands at the cells and scans on, while a message waits on the screen.
TEST_F(Commands, ALabelThatAMessageSwallowsLeavesNoStartDialogForTheNextCell)
{
    lab.switchOn();
    desk.emplace();
    lab.startTest({4}, "Capacity");
    ASSERT_TRUE(lab.reaches(4, Active));
    widgets::installMessageBoxes();
    int messages = 0;
    const auto scanIntoMessage = [&](const char *label) {
        onceOpen("messageBox", [&messages, label](QWidget &box) {
            ++messages;
            EXPECT_TRUE(eventually([&] { return box.isActiveWindow(); }));
            test::scan(box, label, 90); // a slow scanner
            EXPECT_TRUE(box.isVisible());
            processEventsFor(std::chrono::milliseconds(200));
            press(box, Qt::Key_Return); // by hand
        });
    };
    scan("00000103.CHANNEL");
    ASSERT_TRUE(isStartDialogVisible());
    scanIntoMessage("00000106.CHANNEL\r");
    alert("The name exists.");
    EXPECT_FALSE(isStartDialogVisible());

    std::vector<int> stopped;
    const StandIn stop(dll::ChStopDLL, [&](int channel, int, int) { stopped.push_back(channel); });
    scan("00000105.CHANNEL");
    scanIntoMessage("0000000000110066..CCHHAANNNNEELL\r");
    alert("The disk is nearly full.");
    scan("SUSPEND.CMD");
    EXPECT_THAT(stopped, ElementsAre(5));

    const QDir archive(platform::nativePath(sample::sysPath + "\\Archive"));
    for (int file = 0; file <= 10'000; ++file)
        EXPECT_TRUE(QFile(archive.filePath(QString("Cell.%1").arg(file))).open(QIODevice::WriteOnly));
    scanIntoMessage("00000106.CHANNEL\r");
    scan("00000103.CHANNEL"); // the message comes before the dialog
    EXPECT_EQ(messages, 3);
    EXPECT_FALSE(isStartDialogVisible());
}

// Somebody went to lunch, and another one's cell swells.
TEST_F(Commands, SuspendReachesACellBesideWhatWasLeftOpen)
{
    lab.switchOn();
    desk.emplace();
    lab.startTest({4}, "Capacity");
    ASSERT_TRUE(lab.reaches(4, Active));
    setStates({{2, Selected}});
    desk->window.main_menu(Command::StartTest);
    desk->showDetails(105);
    click(desk->window, "mnuSusp");
    EXPECT_TRUE(lab.reaches(4, Suspended));

    for (const Command left : {Command::StartTest, Command::Maintenance}) {
        ResumeChannel(4);
        ASSERT_TRUE(lab.reaches(4, Active));
        desk->window.main_menu(left);
        for (const char *code : {"00000108.CHANNEL\r", "00000105.CHANNEL\r", "SUSPEND.CMD\r"})
            scan(code);
        EXPECT_TRUE(lab.reaches(4, Suspended));
        scan("00000105.CHANNEL\r");
        scan("RESUME.CMD\r");
        EXPECT_EQ(stateOf(4), Suspended) << "all else has to wait";
        EXPECT_THAT(channelsIn(Selected), ElementsAre(2));
        child(desk->window, "Initialize2").hide();
    }
    EXPECT_TRUE(child(desk->window, "Checkout").isVisible()) << "the Enter behind a code pressed a button";
    EXPECT_THAT(lab.user->seen(), IsEmpty());
}

// Whoever has clicked it wants to suspend it before it starts.
TEST_F(Commands, AClickOnACellThatIsStartingOpensNothingInFrontOfSuspend)
{
    open();
    setStates({{4, Start}});
    desk->clickCell(4);
    EXPECT_THAT(lab.user->seen(), IsEmpty());
    EXPECT_TRUE(desk->statusLine().endsWith("starts by itself.")) << desk->statusLine().toStdString();
}

TEST_F(Commands, AboutTellsTheMode)
{
    open();
    settings().SystemType = 9;
    click(desk->window, "mnuabout");
    EXPECT_THAT(lastMessage().toStdString(),
                testing::ContainsRegex("Unknown mode  9\r\n.*Total space = [1-9]"));
}

TEST_F(Commands, ServiceButtonsDoNothingWithoutAGoodAnswer)
{
    lab.load();
    state().debugSwitches.ShowDebugButtons = records::wordTrue;
    open();
    std::vector<int> switched;
    const StandIn relay(dll::SetIsoRelay, [&](int channel, int) { switched.push_back(channel); });
    for (const platform::Answer &answer :
         {platform::Answer{Button::Cancel, "103"}, {Button::Ok, "3"}, {Button::Ok, "108"}}) {
        lab.user->willAnswer(answer.button, answer.input);
        click(desk->window, "Command9");
    }
    EXPECT_THAT(switched, ElementsAre(7));
    EXPECT_TRUE(lab.user->seen().contains("The channel must be a number from 101 to 108."));

    state().AutoDisplayTable[1][15] = 255;
    click(desk->window, "ShowDispBtn");
    EXPECT_EQ(child<QTableView>(desk->window, "AutoBtnGrid").model()->index(15, 2).data(), "FF");
    lookAt(child(desk->window, "BtnFrame"));

    for (int count = 0; count < 2; ++count)
        click(desk->window, "Command7"); // crashes the engine
    EXPECT_TRUE(desk->window.isVisible());
}

TEST(DisplayTexts, AreSixteenBytesForTheBoardNamed)
{
    using namespace std::string_literals;
    const auto bytes = [](const Result<DisplayText> &text) {
        return text ? std::to_string(text->board) + ':' + std::string(text->row.begin(), text->row.end())
                    : "refused";
    };
    EXPECT_EQ(bytes(oneStringText("1/2")), "1:B 01; D 02      ");
    EXPECT_EQ(bytes(oneStringText("3/-1")), "3:One str to all  ");
    EXPECT_EQ(bytes(fourStringsText("3")), "3:D 03; B 03      ");
    EXPECT_EQ(bytes(readIdText("1/2")), "1:D 02; B 01ReadID");
    EXPECT_EQ(bytes(ledText("1/2/scan")), "1:SetLED \1\2 SCAN  ");
    EXPECT_EQ(bytes(ledText("1/2/255/0")), "1:SetLED \1\2\xFF\0     "s);
    EXPECT_EQ(bytes(ledText("1/2/256/0")), "refused");
    EXPECT_EQ(bytes(readIdText("17/0")), "refused");
}

} // namespace
