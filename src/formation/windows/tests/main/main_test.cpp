#include "formation/core/files/trayfiles.h"
#include "formation/core/tests/laboratory.h"
#include "formation/windows/common/locationlabel.h"
#include "formation/windows/main/alarms.h"
#include "formation/windows/main/dialogs/aboutbox.h"
#include "formation/windows/main/dialogs/inputtime.h"
#include "formation/windows/main/dialogs/startproblemform.h"
#include "formation/windows/main/mainform.h"
#include "formation/windows/openings.h"
#include "platform/files/paths.h"
#include "platform/processes/instancelock.h"
#include "testing/windows/scan.h"
#include "testing/windows/windows.h"

#include <QDateTimeEdit>
#include <QFile>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMenuBar>
#include <QPlainTextEdit>
#include <QTableView>
#include <QTest>
#include <QTimer>

#include <sys/stat.h>

namespace formation {
namespace {

using memshare::RemoteRequest, platform::Button, testing::ElementsAre, testing::IsEmpty;

// The start dialog takes no key before there is a first pause.
bool listens(QWidget &window)
{
    struct : QObject {
        bool eventFilter(QObject *, QEvent *event) override
        {
            hasHeard = hasHeard || event->type() == QEvent::KeyPress;
            return false;
        }
        bool hasHeard = false;
    } ear;
    QWidget *control = window.focusWidget() ? window.focusWidget() : &window;
    control->installEventFilter(&ear);
    QTest::keyClick(control, Qt::Key_Shift);
    return ear.hasHeard;
}

class MainStatus : public testing::Test
{
protected:
    MainStatus() { lab.settings.SafetySettings.UPSDelay = 1; }

    void open()
    {
        window.reset();
        shell.reset();
        shell = test::must(Shell::open({lab.settings, lab.layout}));
        window = std::make_unique<TMainForm>(*shell);
        window->show();
    }

    const Tray &tray(int column) const { return *shell->state().trayAt({column, 1}); }
    bool becomes(int column, TrayStatus status)
    {
        return test::eventually([&] { return tray(column).GenStatus == status; });
    }
    bool takes(RemoteRequest request, size_t count)
    {
        std::set<int> channels;
        return test::eventually([&] {
            std::ranges::copy(tester.take(request), std::inserter(channels, channels.end()));
            return channels.size() == count;
        });
    }
    bool becomesReady(int column)
    {
        return test::eventually([&] { return tray(column).isReady(); });
    }

    void putScannedTray(const QByteArray &barcode) const
    {
        test::putFile("C:\\Codes\\Trays\\T17.TRAY",
                      "Tray load DateTime\tMonday\r\nRegime file name\tOne.QRF\r\nRegimeProc\tForm.000\r\n"
                      "Cell\tColumn\tRow\tBarcode\r\n2\t1\t0\t"
                          + barcode + "\r\n");
    }

    // One after the other, each into the window in front. What is still open behind them is closed.
    void scanInFront(const QStringList &codes)
    {
        constexpr std::chrono::milliseconds pause(1100); // in which a dialog forgets what was typed
        bool isDone = false;
        qsizetype next = 0;
        QTimer scanner;
        scanner.callOnTimeout([&] {
            QWidget *modal = QApplication::activeModalWidget();
            QWidget &inFront = modal ? *modal : *window;
            if (next == codes.size() && modal)
                modal->close();
            else if (next == codes.size())
                isDone = true;
            else if ((next == 0 || hasOpened(codes[next - 1])) && listens(inFront))
                test::scan(inFront, codes[next++] + u'\r');
        });
        scanner.start(pause);
        EXPECT_TRUE(test::eventually([&] { return isDone; }));
    }

    // The start dialog, which the label of a location that is ready opens.
    bool hasOpened(const QString &label) const
    {
        const int location = TrayPosNoOn(label).value_or(0);
        if (!location || !tray(location).isReady())
            return true;
        const QWidget *dialog = test::openWindow("StartForm");
        return dialog && test::child<QLineEdit>(*dialog, "TrayNoEdit").text().toInt() == location;
    }

    FormationLaboratory lab;
    Tester tester;
    std::optional<platform::InstanceLock> running =
        test::must(platform::InstanceLock::tryAcquire("TvkTest32"));
    std::unique_ptr<Shell> shell;
    std::unique_ptr<TMainForm> window;
};

// The start dialog takes no key before there is a first pause.
void typeOnceItListens(QWidget &dialog, const QString &field, const QString &text)
{
    EXPECT_TRUE(test::eventually([&] {
        test::processEventsFor(std::chrono::milliseconds(500));
        test::type(dialog, field, text);
        return test::child<QLineEdit>(dialog, field).text() == text;
    }));
}

TEST_F(MainStatus, StartsAScannedTray)
{
    lab.settings.BarcodeType = 4;
    lab.settings.BarcodePath = "C:\\Codes";
    putScannedTray("B-2");
    open();
    ASSERT_TRUE(becomesReady(2));
    test::onceOpen("StartForm", [&](QWidget &dialog) {
        test::scan(dialog, "7.TRAY\r"); // the end of a code that began in the main window
        typeOnceItListens(dialog, "FileNameEdit", "Lot 7 ");
        test::type(dialog, "CommentEdit", "by hand");
        test::processEventsFor(std::chrono::milliseconds(1100));
        test::scan(dialog, "T17.TRAY\r");
        ASSERT_TRUE(test::eventually(
            [&] { return test::child<QLineEdit>(dialog, "ProcEdit").text() == u"Form.000"; }));
        EXPECT_TRUE(dialog.isVisible());
        EXPECT_EQ(test::child<QLineEdit>(dialog, "CommentEdit").text(), "by hand");
        test::onceOpen("ProcPickForm", [](QWidget &picker) { // the same one again
            test::child<QTableView>(picker, "ProcStringGrid").selectRow(0);
            test::click(picker, "OKBtn");
        });
        test::click(dialog, "ProcButton");
        test::lookAt(dialog);
        test::child(dialog, "FileNameEdit").setFocus();
        test::scan(dialog, "start.cmd\r");
        test::processEventsFor({});
        test::scan(dialog, "Start.CMD\r");
    });
    test::scan(*window, "2.TrayLoc\r");
    const QString command = lab.settings.remoteFolder() + "\\RemStart.0010";
    ASSERT_TRUE(test::eventually([&] { return platform::fileExists(command); }));
    EXPECT_TRUE(test::contentOf(command).endsWith("\r\nB-2\r\n"));
    EXPECT_TRUE(test::eventually([&] { return tray(2).run.TrayBarcode == u"T17.TRAY"; }));
    EXPECT_EQ(tray(2).run.TestName, "Lot 7");
    EXPECT_EQ(tray(2).run.Comment, "by hand\tOperator: ");
    EXPECT_EQ(tray(2).run.RegimeName, "One.QRF");
    EXPECT_TRUE(test::eventually([] { return platform::fileExists("C:\\Codes\\Trays\\T17.0.TRAY_BC"); }));
}

TEST_F(MainStatus, GoesOnWithARegimeWhoseProcedureIsChosenAgain)
{
    lab.settings.BarcodeType = 4;
    lab.settings.BarcodePath = "C:\\Codes";
    test::putFile(lab.settings.procedureFolder() + "\\Other.000", "");
    putScannedTray("B-2");
    open();
    ASSERT_TRUE(becomesReady(2));
    QStringList regimes;
    test::onceOpen("StartForm", [&](QWidget &dialog) {
        typeOnceItListens(dialog, "CommentEdit", "x");
        test::processEventsFor(std::chrono::milliseconds(1100));
        test::scan(dialog, "T17.TRAY\r");
        const auto &regime = test::child<QLineEdit>(dialog, "RegimeEdit");
        EXPECT_TRUE(test::eventually([&] { return regime.text() == u"One.QRF"; }));
        for (const int row : {1, 0}) { // the wrong one, and back
            test::onceOpen("ProcPickForm", [row](QWidget &picker) {
                test::child<QTableView>(picker, "ProcStringGrid").selectRow(row);
                test::click(picker, "OKBtn");
            });
            test::click(dialog, "ProcButton");
            regimes << regime.text();
        }
        test::processEventsFor(std::chrono::milliseconds(1100));
        test::scan(dialog, "Other.000\r"); // for this step alone
        EXPECT_TRUE(test::eventually(
            [&] { return test::child<QLineEdit>(dialog, "ProcEdit").text() == u"Other.000"; }));
        regimes << regime.text();
        test::click(dialog, "CancelBtn");
    });
    test::scan(*window, "2.TrayLoc\r");
    EXPECT_TRUE(test::eventually([&] { return regimes.size() == 3; }));
    EXPECT_THAT(regimes, ElementsAre("", "One.QRF", "One.QRF"));
}

TEST_F(MainStatus, ADoubleClickOnTheProcedureOpensThePicker)
{
    open();
    ASSERT_TRUE(becomesReady(1));
    bool isOpened = false;
    test::onceOpen("StartForm", [&](QWidget &dialog) {
        test::onceOpen("ProcPickForm", [&](QWidget &picker) {
            isOpened = true;
            test::click(picker, "CancelBtn");
        });
        QTest::mouseDClick(&test::child(dialog, "ProcEdit"), Qt::LeftButton);
        EXPECT_TRUE(test::eventually([&] { return isOpened; }));
        test::click(dialog, "CancelBtn");
    });
    test::scan(*window, "1.TrayLoc\r");
    EXPECT_TRUE(test::eventually([&] { return isOpened; }));
}

// Who scans it before the tray doesn't look at its field again.
TEST_F(MainStatus, AsksBeforeATrayReplacesTheProcedureThatWasScanned)
{
    lab.settings.BarcodeType = 4;
    lab.settings.BarcodePath = "C:\\Codes";
    const QString procedures = lab.settings.procedureFolder();
    test::putFile(procedures + "\\Other.000", test::contentOf(procedures + "\\Form.000"));
    putScannedTray("B-2");
    open();
    ASSERT_TRUE(becomesReady(2));
    test::Operator person;
    person.willAnswer(Button::Yes);
    scanInFront({"2.TrayLoc", "Other.000", "T17.TRAY", "Start.CMD"});
    EXPECT_TRUE(test::eventually([&] { return tray(2).run.TrayBarcode == u"T17.TRAY"; }));
    EXPECT_EQ(tray(2).run.ProcName, "Other.000");
    EXPECT_EQ(tray(2).run.RegimeName, "One.QRF");
}

TEST_F(MainStatus, TakesShortCodesOfALot)
{
    lab.settings.BarcodeType = 2;
    open();
    ASSERT_TRUE(becomesReady(1));
    QStringList texts;
    test::onceOpen("StartForm", [&](QWidget &dialog) {
        typeOnceItListens(dialog, "FileNameEdit", "Lot ");
        constexpr int humanMs = 45;
        for (const auto &[code, gap] : {std::pair("CP88\r", 5), {"L124\r", 30}, {"four\r", humanMs}}) {
            test::processEventsFor(std::chrono::milliseconds(400)); // he takes the scanner
            test::scan(dialog, code, gap);
        }
        test::processEventsFor(std::chrono::milliseconds(300));
        for (const char *field : {"CellTypeEdit", "ManuCodeEdit", "FileNameEdit"})
            texts << test::child<QLineEdit>(dialog, field).text();
        test::click(dialog, "CancelBtn");
    });
    test::scan(*window, "1.TrayLoc\r");
    EXPECT_TRUE(test::eventually([&] { return !texts.isEmpty(); }));
    EXPECT_THAT(texts, ElementsAre("CP88", "L124", "Lot four"));
}

// The result would have the name of the tray before.
TEST_F(MainStatus, SaysThatAScannedTrayHasNoData)
{
    lab.settings.BarcodeType = 1;
    lab.settings.BarcodePath = "C:\\Codes";
    lab.settings.SafetySettings.UseDefStartInfo = true;
    lab.settings.CurrentStartInfo = {.manufacturingCode = "Tray T16.TRAY", .comment = "Lot 4"};
    putScannedTray("B-2");
    open();
    ASSERT_TRUE(becomesReady(1));
    test::Operator person;
    QStringList names;
    test::onceOpen("StartForm", [&](QWidget &dialog) {
        typeOnceItListens(dialog, "FileNameEdit", "x");
        test::processEventsFor(std::chrono::milliseconds(400));
        const auto &name = test::child<QLineEdit>(dialog, "ManuCodeEdit");
        names << name.text() << test::child<QLineEdit>(dialog, "CommentEdit").text();
        test::scan(dialog, "T17.TRAY\r");
        EXPECT_TRUE(test::eventually([&] { return name.text() == u"Tray T17.TRAY"; }));
        test::scan(dialog, "X77.TRAY\r");
        EXPECT_TRUE(test::eventually([&] { return !person.seen().isEmpty(); }));
        names << name.text() << test::child<QLineEdit>(dialog, "CommentEdit").text();
        test::click(dialog, "CancelBtn");
    });
    test::scan(*window, "1.TrayLoc\r");
    EXPECT_TRUE(test::eventually([&] { return !names.isEmpty(); }));
    EXPECT_EQ(person.seen(), QStringList("Could not locate the TRAY file"));
    EXPECT_EQ(names, QStringList({"", "Lot 4", "", ""}));
}

TEST_F(MainStatus, TheStartDialogHearsScansWhileChineseIsWritten)
{
    open();
    ASSERT_TRUE(becomesReady(1));
    std::vector<bool> isWritten;
    test::onceOpen("StartForm", [&](QWidget &dialog) {
        auto &name = test::child<QLineEdit>(dialog, "FileNameEdit");
        for (const auto &[key, text] : {std::pair(Qt::Key_Dead_Acute, ""), {Qt::Key_E, "e"}}) {
            QKeyEvent typed(QEvent::KeyPress, key, {}, text);
            QApplication::sendEvent(&name, &typed);
        }
        EXPECT_EQ(name.text(), "é");
        name.clear(); // before it counts as a text that stays
        EXPECT_TRUE(test::eventually([&] { // once it listens
            test::processEventsFor(std::chrono::milliseconds(1200));
            test::scan(dialog, "4711230815");
            return name.text() == "4711230815"; // which it doesn't know
        }));
        test::processEventsFor(std::chrono::milliseconds(1200));
        isWritten.push_back(test::takesInputMethod(name));
        test::click(dialog, "FileNameEdit");
        isWritten.push_back(test::takesInputMethod(name));
        test::click(dialog, "CancelBtn");
    });
    test::scan(*window, "1.TrayLoc\r");
    EXPECT_TRUE(test::eventually([&] { return !isWritten.empty(); }));
    EXPECT_THAT(isWritten, ElementsAre(false, true));
}

// As in Russia, where a scanner's letters arrive as Russian ones.
TEST_F(MainStatus, ReadsCodesWhereOtherLettersAreWritten)
{
    open();
    ASSERT_TRUE(becomesReady(1));
    QString name;
    test::onceOpen("StartForm", [&](QWidget &dialog) {
        typeOnceItListens(dialog, "FileNameEdit", "Lot 7 ");
        test::processEventsFor(std::chrono::milliseconds(1200));
        test::typeAbroad(dialog, "B-17/4\r", "И-17.4\r"); // which it doesn't know
        test::processEventsFor({});
        name = test::child<QLineEdit>(dialog, "FileNameEdit").text();
        test::typeAbroad(dialog, "Cancel.CMD\r", "СфтсудюСЬВ\r");
        EXPECT_TRUE(test::eventually([&] { return !dialog.isVisible(); }));
    });
    test::typeAbroad(*window, "1.TrayLoc\r", "1юЕкфнДщс\r");
    EXPECT_TRUE(test::eventually([&] { return !name.isEmpty(); }));
    EXPECT_EQ(name, "Lot 7 B-17/4");
}

// Somebody has left the start dialog of location 1 open.
TEST_F(MainStatus, GivesAScannedTrayToTheLocationThatWasScannedLast)
{
    lab.settings.BarcodeType = 4;
    lab.settings.BarcodePath = "C:\\Codes";
    putScannedTray("B-2");
    open();
    ASSERT_TRUE(becomesReady(1) && becomesReady(2));
    scanInFront({"1.TrayLoc", "1.TrayLoc", "2.TrayLoc", "T17.TRAY", "Start.CMD"});
    EXPECT_TRUE(test::eventually([&] { return tray(2).run.TrayBarcode == u"T17.TRAY"; }));
    EXPECT_EQ(tray(1).run.TrayBarcode, "");
}

TEST_F(MainStatus, SuspendsAScannedTrayWhicheverWindowWasLeftOpen)
{
    open();
    ASSERT_TRUE(becomesReady(1));
    tester.publishAll(9, 16, ChannelState::Active);
    ASSERT_TRUE(becomes(2, TrayStatus::Active));
    scanInFront({"1.TrayLoc", "2.TrayLoc", "Suspend.CMD"});
    EXPECT_TRUE(takes(RemoteRequest::Stop, 8)) << "beside the start dialog";

    tester.publishAll(1, 8, ChannelState::Active);
    ASSERT_TRUE(becomes(1, TrayStatus::Active));
    scanInFront({"1.TrayLoc"});
    test::onceOpen("DetailForm", [](QWidget &detail) { test::child(detail, "FileNameEdit").setFocus(); });
    QTimer::singleShot(0, window.get(), [&] { test::click(*window, "DetailedBtn"); });
    scanInFront({"2.TrayLoc", "Suspend.CMD"});
    EXPECT_THAT(tester.take(RemoteRequest::Stop), ElementsAre(9, 10, 11, 12, 13, 14, 15, 16));
}

// A wireless scanner was out of reach for a moment.
TEST_F(MainStatus, SuspendsAScannedTrayBehindACommandInPieces)
{
    open();
    tester.publishAll(9, 16, ChannelState::Active);
    ASSERT_TRUE(becomes(2, TrayStatus::Active));
    scanInFront({"2.TrayLoc", "Suspe", "nd.CMD", "Suspend.CMD"});
    EXPECT_TRUE(takes(RemoteRequest::Stop, 8));
}

// Its operator stands before a tray that charges on.
TEST_F(MainStatus, SuspendsARunningTrayThatTheStartDialogRefuses)
{
    lab.settings.BarcodeType = 4;
    lab.settings.BarcodePath = "C:\\Codes";
    putScannedTray("B-2");
    test::putFile(lab.activeFile("Lot7.Tray.001"),
                  formats::encodeFormationFile({.ProcName = "Form.000", .TrayBarcode = "T17.TRAY"}));
    open();
    tester.publishAll(1, 8, ChannelState::Active);
    ASSERT_TRUE(becomes(1, TrayStatus::Active) && becomesReady(2));
    test::Operator person;
    scanInFront({"2.TrayLoc", "T17.TRAY", "Miller.Oper", "Suspend.CMD"});
    EXPECT_THAT(tester.take(RemoteRequest::Stop), IsEmpty());
    scanInFront({"2.TrayLoc", "T17.TRAY", "Suspend.CMD"});
    EXPECT_TRUE(takes(RemoteRequest::Stop, 8));
    EXPECT_EQ(person.seen().size(), 2);
}

TEST_F(MainStatus, SuspendsTheTrayThatDetailHasShownLast)
{
    open();
    tester.publishAll(1, 16, ChannelState::Active);
    ASSERT_TRUE(becomes(1, TrayStatus::Active) && becomes(2, TrayStatus::Active));
    auto &grid = test::child<TrayGrid>(*window, "TrayStringGrid");
    grid.setCurrentPlace({1, 1});
    test::onceOpen("DetailForm", [](QWidget &detail) {
        test::click(detail, "NextBtn");
        test::click(detail, "MainBtn");
    });
    test::click(*window, "DetailedBtn");
    test::scan(*window, "Suspend.CMD\r");
    std::vector<int> suspended;
    EXPECT_TRUE(test::eventually([&] {
        suspended = tester.take(RemoteRequest::Stop);
        return !suspended.empty();
    }));
    EXPECT_THAT(suspended, ElementsAre(9, 10, 11, 12, 13, 14, 15, 16));
}

// In Taiwan it was "B14:30", which the field itself didn't take back.
TEST_F(MainStatus, ShowsALoadTimeWithoutWords)
{
    QLocale::setDefault(QLocale("zh_TW"));
    const auto restored = qScopeGuard([] { QLocale::setDefault(QLocale::c()); });
    open();
    ASSERT_TRUE(becomesReady(1));
    std::string shown;
    test::onceOpen("StartForm", [&](QWidget &dialog) {
        shown = test::child<QDateTimeEdit>(dialog, "LoadTimePicker").text().toStdString();
        test::click(dialog, "CancelBtn");
    });
    test::scan(*window, "1.TrayLoc\r");
    ASSERT_TRUE(test::eventually([&] { return !shown.empty(); }));
    EXPECT_THAT(shown, testing::MatchesRegex("[0-9]+:[0-9]+"));
}

TEST_F(MainStatus, StartsNoTrayWithABarcodeThatWasCorrectedMeanwhile)
{
    lab.settings.BarcodeType = 4;
    lab.settings.BarcodePath = "C:\\Codes";
    putScannedTray("OLD");
    open();
    ASSERT_TRUE(becomesReady(2));
    test::Operator person;
    test::onceOpen("StartForm", [&](QWidget &dialog) {
        typeOnceItListens(dialog, "FileNameEdit", "Lot 7");
        test::processEventsFor(std::chrono::milliseconds(1100));
        for (const char *barcode : {"NEW", "NEW"}) {
            test::scan(dialog, "T17.TRAY\r");
            test::processEventsFor(std::chrono::milliseconds(300));
            putScannedTray(barcode);
            test::click(dialog, "StartBtn");
        }
    });
    test::scan(*window, "2.TrayLoc\r");
    const QString command = lab.settings.remoteFolder() + "\\RemStart.0010";
    ASSERT_TRUE(test::eventually([&] { return platform::fileExists(command); }));
    EXPECT_TRUE(test::contentOf(command).contains("NEW"));
    EXPECT_EQ(person.seen().first(), "The data of this TRAY have been changed. Scan it again.");
}

TEST_F(MainStatus, AsksBeforeACellMissesAStepOfItsRegime)
{
    lab.settings.BarcodeType = 4;
    lab.settings.BarcodePath = "C:\\Codes";
    lab.settings.XMLPushPath = "C:\\Push";
    test::putFile("C:\\Codes\\Trays\\T17.TRAY",
                  "Tray load DateTime\tMonday\r\nRegime file name\tTwo.QRF\r\nRegimeProc\tFirst.000\r\n"
                  "RegimeProc\tForm.000\r\nCell\tColumn\tRow\tBarcode\r\n"
                  "1\t0\t0\tA\r\n2\t1\t0\tB\r\n3\t2\t0\tC\r\n");
    test::putFile("C:\\Codes\\Trays\\T17.0.TRAY_BC",
                  "FileName:\tLot6.Tray.002.XML\r\nTray load DateTime:\tMonday\r\n");
    test::putFile(
        "C:\\Push\\Lot6.Tray.002.XML",
        "<TrevikFormFile><TrayData><RegimeName>Two.QRF</RegimeName><RegimeProcedures>First.000\t"
        "Form.000\t</RegimeProcedures><RegimeStep>1</RegimeStep></TrayData><CellData><Cell><Barcode>A"
        "</Barcode></Cell><Cell><Barcode></Barcode></Cell></CellData></TrevikFormFile>");
    open();
    ASSERT_TRUE(becomesReady(1));
    test::Operator person;
    person.willAnswer(Button::No);
    test::onceOpen("StartForm", [&](QWidget &dialog) {
        typeOnceItListens(dialog, "FileNameEdit", "Lot 7");
        test::processEventsFor(std::chrono::milliseconds(1100));
        test::scan(dialog, "T17.TRAY\r");
        const auto &procedure = test::child<QLineEdit>(dialog, "ProcEdit");
        EXPECT_TRUE(test::eventually([&] { return procedure.text() == u"Form.000"; }));
        test::click(dialog, "StartBtn");
        ASSERT_TRUE(dialog.isVisible());
        shell->system().markChannels({{.channel = 2, .MarkEmpty = true}, {.channel = 3, .MarkBad = true}});
        EXPECT_TRUE(test::eventually([&] { return shell->state().cells[3].MarkBad; }));
        test::click(dialog, "StartBtn");
    });
    test::scan(*window, "1.TrayLoc\r");
    EXPECT_TRUE(test::eventually([&] { return tray(1).isInUse(); }));
    ASSERT_FALSE(person.seen().isEmpty());
    EXPECT_TRUE(person.seen().first().contains("had no part in the last procedure of this tray: B, C. "));
}

TEST_F(MainStatus, AsksWhetherATrayThatRunsElsewhereIsMeant)
{
    lab.settings.BarcodePath = "C:\\Codes";
    lab.settings.CurrentProc = "Formation LFP 20 Ah to 3.65 V.000";
    putScannedTray("B-2");
    test::putFile(lab.activeFile("Lot7.Tray.001"),
                  formats::encodeFormationFile({.ProcName = "Form.000", .TrayBarcode = "T17"}));
    for (const int type : {1, 2}) {
        lab.settings.BarcodeType = type;
        open();
        ASSERT_TRUE(becomesReady(2));
        test::Operator person;
        bool isAsked = false;
        test::onceOpen("StartForm", [&](QWidget &dialog) {
            auto &procedure = test::child<QLineEdit>(dialog, "ProcEdit");
            EXPECT_EQ(procedure.cursorPositionAt(procedure.rect().topRight()), procedure.text().size());
            typeOnceItListens(dialog, "CommentEdit", "x");
            test::processEventsFor(std::chrono::milliseconds(1100));
            for (const Button answer : {Button::No, Button::Yes}) {
                person.willAnswer(answer);
                test::scan(dialog, "T17.TRAY\r");
                EXPECT_TRUE(
                    test::eventually([&] { return person.seen().size() == 1 + (answer == Button::Yes); }));
                EXPECT_EQ(test::child<QLineEdit>(dialog, "TrayBarcodeEdit").text().isEmpty(),
                          answer == Button::No);
            }
            test::lookAt(dialog, "StartForm-Long");
            isAsked = true;
            test::click(dialog, "CancelBtn");
        });
        test::scan(*window, "2.TrayLoc\r");
        EXPECT_TRUE(test::eventually([&] { return isAsked; })) << type;
    }
}

TEST_F(MainStatus, GivesNoTrayTheProcedureOfAnother)
{
    lab.settings.BarcodeType = 4;
    lab.settings.BarcodePath = "C:\\Codes";
    lab.settings.CurrentProc = "Form.000";
    test::putFile("C:\\Codes\\Trays\\T17.TRAY",
                  "Tray load DateTime\tMonday\r\nRegime file name\tOne.QRF\r\nRegimeProc\tFirst.000\r\n");
    test::putFile("C:\\Codes\\Trays\\T18.TRAY", "Tray load DateTime\tMonday\r\n");
    open();
    ASSERT_TRUE(becomesReady(1));
    bool isAsked = false;
    test::onceOpen("StartForm", [&](QWidget &dialog) {
        isAsked = true;
        typeOnceItListens(dialog, "CommentEdit", "x");
        const auto &procedure = test::child<QLineEdit>(dialog, "ProcEdit");
        test::processEventsFor(std::chrono::milliseconds(1100)); // it forgets that key
        struct Case {
            const char *code, *procedure;
        };
        // This tester has none of the scanned ones.
        for (const Case &c : {Case{"T17.TRAY\r", "First.000"}, Case{"T18.TRAY\r", "Form.000"},
                              Case{"T17.TRAY\r", "First.000"}, Case{"Second.000\r", "Second.000"}}) {
            test::scan(dialog, c.code);
            EXPECT_TRUE(test::eventually([&] { return procedure.text() == QLatin1StringView(c.procedure); }))
                << c.code << procedure.text().toStdString();
        }
        test::scan(dialog, "T18.TRAY\r");
        test::scan(dialog, "5.000\r"); // it may be a typed weight
        test::processEventsFor(std::chrono::milliseconds(300));
        EXPECT_EQ(procedure.text(), "Second.000");
        test::click(dialog, "CancelBtn");
    });
    test::scan(*window, "1.TrayLoc\r");
    EXPECT_TRUE(test::eventually([&] { return isAsked; }));
}

TEST_F(MainStatus, KeepsATypedWeightThatEndsLikeAProceduresLabel)
{
    lab.settings.SafetySettings.UseDefStartInfo = true;
    lab.settings.CurrentStartInfo.weight = "31.5"; // of the last start
    open();
    ASSERT_TRUE(becomesReady(1));
    QString weight;
    test::onceOpen("StartForm", [&](QWidget &dialog) {
        typeOnceItListens(dialog, "CellTypeEdit", "LFP"); // right before it
        auto &field = test::child<QLineEdit>(dialog, "WeightEdit");
        field.setFocus();
        field.selectAll();
        constexpr int humanMs = 110;
        test::scan(dialog, "25.000\r", humanMs);
        test::processEventsFor(std::chrono::milliseconds(300));
        weight = field.text();
        test::click(dialog, "CancelBtn");
    });
    test::scan(*window, "1.TrayLoc\r");
    EXPECT_TRUE(test::eventually([&] { return !weight.isEmpty(); }));
    EXPECT_EQ(weight, "25.000");
}

// The last procedure is proposed for each tray.
TEST_F(MainStatus, AsksBeforeItStartsWithoutATray)
{
    lab.settings.BarcodeType = 4;
    lab.settings.BarcodePath = "C:\\Codes";
    test::must(platform::makeFolders("C:\\Codes"));
    lab.settings.SafetySettings.UseDefProc = true;
    lab.settings.CurrentProc = "Form.000";
    open();
    ASSERT_TRUE(becomesReady(1));
    test::Operator person;
    test::onceOpen("StartForm", [&](QWidget &dialog) {
        typeOnceItListens(dialog, "FileNameEdit", "x");
        test::processEventsFor(std::chrono::milliseconds(1100));
        constexpr int humanMs = 110;
        test::scan(dialog, "T17.TRY\r", humanMs);
        ASSERT_TRUE(dialog.isVisible());
        EXPECT_THAT(person.seen(), IsEmpty());
        person.willAnswer(Button::No);
        test::click(dialog, "StartBtn");
        ASSERT_TRUE(dialog.isVisible());
        person.willAnswer(Button::No);
        test::scan(dialog, "7.CARRIER\r");
        test::scan(dialog, "Start.CMD\r");
        EXPECT_TRUE(test::eventually([&] { return person.seen().size() == 2; }));
        EXPECT_TRUE(dialog.isVisible());
        person.willAnswer(Button::Yes);
        test::click(dialog, "StartBtn");
    });
    test::child<TrayGrid>(*window, "TrayStringGrid").setCurrentPlace({1, 1});
    test::click(*window, "StartBtn");
    EXPECT_TRUE(test::eventually([&] { return tray(1).isInUse(); }));
}

TEST_F(MainStatus, TakesAScannerOnlyWhereOneIsMeant)
{
    open();
    ASSERT_TRUE(becomesReady(1));
    test::scan(*window, "0000001\r"); // a cell, and not the first tray location
    test::processEventsFor(std::chrono::milliseconds(500));
    EXPECT_FALSE(test::openWindow("StartForm"));
    test::child<TrayGrid>(*window, "TrayStringGrid").setCurrentPlace({1, 1});
    test::onceOpen("StartForm", [&](QWidget &dialog) {
        typeOnceItListens(dialog, "CommentEdit", "x");
        test::scan(dialog, "4006381333931\r"); // a label that means nothing here
        test::processEventsFor(std::chrono::milliseconds(300));
        EXPECT_TRUE(dialog.isVisible());
        test::click(dialog, "CancelBtn");
    });
    test::scan(*window, "1.TrayLoc\r");
    ASSERT_TRUE(test::eventually([&] { return !test::openWindow("StartForm") && !tray(1).isInUse(); }));

    tester.publishAll(1, 8, ChannelState::Active);
    ASSERT_TRUE(becomes(1, TrayStatus::Active));
    test::onceOpen("ConfirmForm", [&](QWidget &dialog) {
        test::lookAt(dialog);
        test::scan(dialog, "4006381333931\r");
        EXPECT_TRUE(test::child<TrayGrid>(*window, "TrayStringGrid").currentIndex().isValid());
        test::scan(dialog, "1.TrayLoc\r");
        EXPECT_TRUE(dialog.isVisible());
        test::click(dialog, "CancelBtn");
    });
    test::click(*window, "SuspendBtn");
    test::scan(*window, "Suspend.CMD\r"); // for the location whose label went into the dialog
    EXPECT_TRUE(takes(RemoteRequest::Stop, 8));
    test::scan(*window, "1.TrayLoc\r");
    test::scan(*window, "Suspend.CMD");
    EXPECT_TRUE(takes(RemoteRequest::Stop, 8));
}

TEST_F(MainStatus, TakesALabelThatIsTypedWithAPause)
{
    constexpr int humanMs = 115, pauseMs = 4000;
    open();
    tester.publishAll(9, 16, ChannelState::Active);
    ASSERT_TRUE(becomes(2, TrayStatus::Active));
    const auto &grid = test::child<TrayGrid>(*window, "TrayStringGrid");
    test::scanSeveral(*window, {"01", "2.TrayLoc\r"}, humanMs, pauseMs); // the twelfth, and there is none
    EXPECT_TRUE(test::eventually([&] { return !grid.currentIndex().isValid(); }, std::chrono::seconds(3)));
}

TEST_F(MainStatus, TakesAScannedCommandForNoOtherTrayThanTheOneScanned)
{
    open();
    tester.publishAll(1, 8, ChannelState::Active);
    ASSERT_TRUE(becomes(1, TrayStatus::Active));
    test::scan(*window, "Suspend.CMD\r"); // nobody has chosen one since the program start
    test::processEventsFor(std::chrono::milliseconds(300));
    EXPECT_THAT(tester.take(RemoteRequest::Stop), IsEmpty());
    tester.publishAll(1, 16, ChannelState::Suspended);
    ASSERT_TRUE(becomes(1, TrayStatus::Suspended) && becomes(2, TrayStatus::Suspended));
    Q_EMIT shell->contactsMove({1, 1}, 20);
    ASSERT_TRUE(test::openWindow("StartWaitForm"));
    EXPECT_FALSE(QApplication::activeModalWidget()); // it would keep the next codes from the main window
    test::scan(*window, "1.TrayLoc\r");
    test::scan(*window, "7.TrayLoc\r"); // of another tester
    test::processEventsFor(std::chrono::milliseconds(300));
    auto &grid = test::child<TrayGrid>(*window, "TrayStringGrid");
    grid.clearFocus();
    grid.setFocus(); // as when another window was in front
    test::scan(*window, "Stop.CMD\r");
    test::processEventsFor(std::chrono::milliseconds(300));
    test::onceOpen("ConfirmForm", [](QWidget &dialog) {
        test::lookAt(dialog);
        test::press(dialog, Qt::Key_Return);
    });
    test::click(*window, "SuspendBtn"); // in a hurry, and no location is selected
    EXPECT_TRUE(takes(RemoteRequest::Stop, 16));
    test::scan(*window, "2.TrayLoc\r");
    test::scan(*window, "Stop.CMD\r");
    EXPECT_TRUE(becomes(2, TrayStatus::Stopping));
    EXPECT_EQ(tray(1).GenStatus, TrayStatus::Suspended);
}

TEST_F(MainStatus, TakesAScannedCommandForTheTrayWhoseLabelCameLast)
{
    test::putFile(lab.activeFile("Lot7.Tray.001"),
                  formats::encodeFormationFile({.ProcName = "Form.000", .TrayBarcode = "T17.TRAY"}));
    open();
    tester.publishAll(1, 16, ChannelState::Active);
    ASSERT_TRUE(becomes(1, TrayStatus::Active) && becomes(2, TrayStatus::Active));
    auto &grid = test::child<TrayGrid>(*window, "TrayStringGrid");
    for (const char *slip : {"001.TrayLo\r", "001.trayloc\r", "T17.TRY\r"}) {
        grid.setCurrentPlace({2, 1});
        test::scan(*window, slip);
        test::scan(*window, "Suspend.CMD\r");
        test::processEventsFor(std::chrono::milliseconds(300));
        EXPECT_THAT(tester.take(RemoteRequest::Stop), IsEmpty()) << slip;
    }
    const auto &events = test::child<QListWidget>(*window, "LastEvents");
    EXPECT_TRUE(events.item(events.count() - 1)->text().contains("Suspend.CMD"));
    grid.setCurrentPlace({2, 1});
    test::scan(*window, "T17.TRAY\r");
    test::scan(*window, "Stop.CMD\r");
    EXPECT_TRUE(becomes(1, TrayStatus::Stopping));
    EXPECT_EQ(tray(2).GenStatus, TrayStatus::Active);
}

TEST_F(MainStatus, SaysThatAMisspeltCommandDoesNothingAndKeepsItsTray)
{
    open();
    tester.publishAll(9, 16, ChannelState::Active);
    ASSERT_TRUE(becomes(2, TrayStatus::Active));
    const auto &events = test::child<QListWidget>(*window, "LastEvents");
    test::scan(*window, "2.TrayLoc\r");
    for (const char *slip : {"xSuspend.CMD", "suspend.cmd"}) {
        test::scan(*window, QString(slip) + u'\r');
        EXPECT_TRUE(test::eventually([&] {
            return events.count() && events.item(events.count() - 1)->text().contains(QString(slip));
        })) << slip;
    }
    EXPECT_THAT(tester.take(RemoteRequest::Stop), IsEmpty());
    test::scan(*window, "Suspend.CMD\r");
    EXPECT_TRUE(takes(RemoteRequest::Stop, 8));
}

// It may have been typed before the command.
TEST_F(MainStatus, WritesNoPasswordIntoItsLog)
{
    constexpr int humanMs = 150;
    open();
    test::click(*window, "ViewEventsItem");
    QWidget *other = test::openWindow("EventViewForm");
    ASSERT_TRUE(other);
    test::child(*other, "EventsMemo").setFocus();
    test::scan(*other, "secret\r", humanMs);
    test::scan(*other, "Supsend.CMD\r", humanMs);
    const auto &events = test::child<QListWidget>(*window, "LastEvents");
    const auto last = [&] { return events.count() ? events.item(events.count() - 1)->text() : QString(); };
    EXPECT_TRUE(test::eventually([&] { return last().contains("does nothing"); }));
    EXPECT_FALSE(last().contains("secret")) << last().toStdString();
}

TEST_F(MainStatus, SuspendsAScannedTrayFromEachWindow)
{
    open();
    tester.publishAll(1, 16, ChannelState::Active);
    ASSERT_TRUE(becomes(1, TrayStatus::Active) && becomes(2, TrayStatus::Active));
    test::child<TrayGrid>(*window, "TrayStringGrid").setCurrentPlace({1, 1});
    test::click(*window, "ViewEventsItem");
    QWidget *events = test::openWindow("EventViewForm");
    ASSERT_TRUE(events);
    test::child(*events, "EventsMemo").setFocus();
    test::scan(*events, "002.TrayLoc\r");
    test::processEventsFor(std::chrono::milliseconds(400));
    test::scan(*events, "Suspend.CMD\r");
    std::vector<int> suspended;
    EXPECT_TRUE(test::eventually(
        [&] {
            suspended = tester.take(RemoteRequest::Stop);
            return !suspended.empty();
        },
        std::chrono::seconds(3)));
    EXPECT_THAT(suspended, ElementsAre(9, 10, 11, 12, 13, 14, 15, 16));

    QMenu &menu = *window->menuBar()->actions().front()->menu();
    menu.popup({});
    test::scan(menu, "001.TrayLoc\r");
    EXPECT_TRUE(test::eventually([&] { return !menu.isVisible(); }));
    openings().systemSetup(*shell, window.get());
    QWidget *settings = test::openWindow("SystemForm");
    test::child(*settings, "VSHiEdit").setFocus();
    for (const int gapMs : {0, 150}) { // by a scanner and by hand
        for (const char *noSuspend : {"Stop.CMD\r", "suspend.cmd\r"})
            test::scan(*settings, noSuspend, gapMs);
        test::processEventsFor(std::chrono::milliseconds(300));
        EXPECT_THAT(tester.take(RemoteRequest::Stop), IsEmpty());
        test::scan(*settings, "Suspend.CMD\r", gapMs);
        EXPECT_TRUE(takes(RemoteRequest::Stop, 8));
    }
    test::child(*settings, "SetSafeBtn").setFocus();
    for (const auto &[slip, gapMs] : {std::pair("002.TrayLo\r", 0), {"002.trayloc\r", 150}}) {
        test::child<TrayGrid>(*window, "TrayStringGrid").setCurrentPlace({1, 1});
        test::scan(*settings, slip, gapMs);
        test::scan(*settings, "Suspend.CMD\r", gapMs); // not for the tray before it
        test::processEventsFor(std::chrono::milliseconds(300));
        EXPECT_THAT(tester.take(RemoteRequest::Stop), IsEmpty()) << slip;
    }
    EXPECT_EQ(tray(1).GenStatus, TrayStatus::Active);
    EXPECT_EQ(test::child<QLineEdit>(*settings, "VSHiEdit").text(), "4.5000");
}

TEST_F(MainStatus, StartsWithItsOwnProceduresWhenTheMasterFolderHangs)
{
    lab.settings.ProcMasterFolder = "C:\\Master";
    test::must(platform::makeFolders("C:\\Master"));
    const QByteArray silent = platform::nativePath("C:\\Master\\New.000").toUtf8();
    ASSERT_EQ(mkfifo(silent, 0600), 0); // nobody writes to it, so whoever reads it waits
    open();
    ASSERT_TRUE(becomesReady(1));
    bool isAsked = false;
    test::onceOpen("SyncProgressForm", [&](QWidget &window) {
        EXPECT_TRUE(test::eventually([&] {
            return test::child<QLabel>(window, "SyncLabel").text() == u"Connecting to master directory...";
        }));
        test::lookAt(window);
        tester.publishAll(9, 16, ChannelState::Active);
        EXPECT_TRUE(becomes(2, TrayStatus::Active)); // the supervision goes on
        test::onceOpen("StartForm", [&](QWidget &dialog) {
            isAsked = true;
            test::click(dialog, "CancelBtn");
        });
        test::click(window, "CancelBtn");
    });
    test::scan(*window, "1.TrayLoc\r");
    EXPECT_TRUE(test::eventually([&] { return isAsked; }));
    QFile writer(silent);
    EXPECT_TRUE(writer.open(QFile::WriteOnly)); // the reader ends
}

TEST_F(MainStatus, CommandsOneTrayOrAll)
{
    open();
    tester.publishAll(1, 8, ChannelState::Active);
    tester.publishAll(9, 16, ChannelState::Completed);
    ASSERT_TRUE(becomes(1, TrayStatus::Active) && becomes(2, TrayStatus::Complete));
    test::lookAt(*window);
    bool isOpened = false;
    test::onceOpen("DetailForm", [&](QWidget &detail) {
        isOpened = true;
        test::click(detail, "MainBtn");
    });
    auto &grid = test::child<TrayGrid>(*window, "TrayStringGrid");
    QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, {20, 20});
    QTest::mouseDClick(grid.viewport(), Qt::LeftButton, {}, {20, 20});
    EXPECT_TRUE(isOpened);

    test::Operator person;
    test::click(*window, "ClearBtn");
    EXPECT_THAT(person.seen(), ElementsAre("Tray location1 is not completed."));

    const auto answer = [](const char *button) {
        test::onceOpen("ConfirmForm", [=](QWidget &dialog) { test::click(dialog, button); });
    };
    answer("AllBtn");
    person.willAnswer(Button::Ok, "wrong");
    test::click(*window, "StopBtn");
    EXPECT_EQ(person.seen().last(), "Incorrect password");
    answer("AllBtn");
    test::click(*window, "SuspendBtn");
    EXPECT_TRUE(takes(RemoteRequest::Stop, 8));
}

TEST_F(MainStatus, AsksForATrayWhereACommandNeedsOne)
{
    open();
    test::Operator person;
    for (const char *command : {"DetailedBtn", "ClearBtn", "MarkChannelsPopup"})
        test::click(*window, command);
    const char *advice = "Choose a tray location first.";
    EXPECT_THAT(person.seen(), ElementsAre(advice, advice, advice));
}

// Somebody may have his hands in it.
TEST_F(MainStatus, AsksBeforeItResumesATrayWithAllOthersThatWasSuspendedByItself)
{
    tester.publishAll(1, 16, ChannelState::Active);
    open();
    ASSERT_TRUE(becomes(1, TrayStatus::Active));
    test::scan(*window, "1.TrayLoc\r");
    test::scan(*window, "Suspend.CMD\r");
    ASSERT_TRUE(takes(RemoteRequest::Stop, 8));
    tester.publishAll(1, 16, ChannelState::Suspended);
    open(); // the next shell
    ASSERT_TRUE(becomes(1, TrayStatus::Suspended) && becomes(2, TrayStatus::Suspended));
    test::Operator person;
    test::onceOpen("ConfirmForm", [](QWidget &dialog) {
        test::scan(dialog, "Suspend.CMD\r"); // he goes on with his work
        test::processEventsFor(std::chrono::milliseconds(100));
        test::click(dialog, "ThisBtn");
    });
    test::child<TrayGrid>(*window, "TrayStringGrid").setCurrentPlace({1, 1});
    test::click(*window, "ResumeBtn");
    EXPECT_EQ(person.seen().size(), 1);
    EXPECT_THAT(tester.take(RemoteRequest::Resume), IsEmpty());
    for (const Button answer : {Button::No, Button::Yes}) {
        person.willAnswer(answer);
        test::onceOpen("ConfirmForm", [](QWidget &dialog) { test::click(dialog, "AllBtn"); });
        test::click(*window, "ResumeBtn");
        EXPECT_TRUE(takes(RemoteRequest::Resume, answer == Button::Yes ? 16 : 8));
        EXPECT_EQ(person.seen().size(), answer == Button::Yes ? 3 : 2);
    }
    test::onceOpen("ConfirmForm", [](QWidget &dialog) {
        for (const char *ofAnotherTray : {"002.TrayLoc\r", "Suspend.CMD\r"})
            test::scan(dialog, ofAnotherTray);
        test::processEventsFor(std::chrono::milliseconds(100));
        test::click(dialog, "ThisBtn");
    });
    test::child<TrayGrid>(*window, "TrayStringGrid").setCurrentPlace({1, 1});
    test::click(*window, "ResumeBtn");
    EXPECT_TRUE(takes(RemoteRequest::Resume, 8));
}

TEST_F(MainStatus, ShowsNoTrayAsActiveWhileTheTesterIsSilent)
{
    lab.settings.WatchdogTime = 1;
    lab.settings.tester.ChannelNumberOffset = 256;
    tester.publishAll(1, 16, ChannelState::Active);
    open();
    const auto &grid = test::child<TrayGrid>(*window, "TrayStringGrid");
    EXPECT_TRUE(test::eventually([&] { return grid.tile(0).ground == QColor(Qt::gray); }));
    EXPECT_EQ(grid.tile(0).lines[1].text, "Ch. 257 to 264");
    EXPECT_EQ(grid.tile(0).lines.back().text, "Tester not responding");
    test::lookAt(*window, "MainForm-Silent");
}

TEST_F(MainStatus, NamesTheCellsThatWaitInATrayThatLooksEnded)
{
    open();
    tester.publishAll(1, 6, ChannelState::Completed);
    tester.publishAll(7, 8, ChannelState::Suspended);
    ASSERT_TRUE(becomes(1, TrayStatus::CompleteWithFaults));
    const auto &grid = test::child<TrayGrid>(*window, "TrayStringGrid");
    EXPECT_TRUE(
        test::eventually([&] { return grid.tile(0).lines.back().text == u"2 cells wait for Resume"; }));
    test::lookAt(*window, "MainForm-Interrupted");
    test::onceOpen("DetailForm", [&](QWidget &detail) {
        EXPECT_EQ(test::child<QLineEdit>(detail, "TrayStatusEdit").text(),
                  "Compl. w. faults, 2 cells wait for Resume");
        test::lookAt(detail, "DetailForm-Interrupted");
        test::click(detail, "MainBtn");
    });
    test::child<TrayGrid>(*window, "TrayStringGrid").setCurrentPlace({1, 1});
    test::click(*window, "DetailedBtn");
}

// What is asked for would begin whenever somebody starts the tester.
TEST_F(MainStatus, ResumesAndStartsNothingWithoutATester)
{
    lab.settings.SafetySettings.UseDefProc = true;
    lab.settings.CurrentProc = "Form.000";
    open();
    tester.publishAll(1, 8, ChannelState::Suspended);
    ASSERT_TRUE(becomes(1, TrayStatus::Suspended) && becomesReady(2));
    test::Operator person;
    test::onceOpen("StartForm", [&](QWidget &dialog) {
        typeOnceItListens(dialog, "FileNameEdit", "Lot 7");
        running.reset(); // somebody closes it behind the dialog
        test::click(dialog, "StartBtn");
    });
    test::scan(*window, "2.TrayLoc\r");
    EXPECT_TRUE(test::eventually([&] { return person.seen().size() == 1; }, std::chrono::seconds(3)));
    EXPECT_FALSE(tray(2).isInUse());
    test::scan(*window, "1.TrayLoc\r");
    test::scan(*window, "Resume.CMD\r");
    EXPECT_TRUE(test::eventually([&] { return person.seen().size() == 2; }, std::chrono::seconds(3)));
    EXPECT_THAT(tester.take(RemoteRequest::Resume), IsEmpty());
    test::onceOpen("StartForm", [](QWidget &dialog) { test::click(dialog, "CancelBtn"); });
    test::scan(*window, "2.TrayLoc\r");
    EXPECT_TRUE(test::eventually([&] { return person.seen().size() == 3; }, std::chrono::seconds(3)));
}

TEST_F(MainStatus, TellsWhoSuspendsWithoutATesterThatCellsGoOn)
{
    open();
    tester.publishAll(1, 8, ChannelState::Active);
    ASSERT_TRUE(becomes(1, TrayStatus::Active));
    running.reset();
    test::Operator person;
    test::scan(*window, "1.TrayLoc\r");
    test::scan(*window, "Suspend.CMD\r");
    EXPECT_TRUE(test::eventually([&] { return person.seen().size() == 1; }));
    EXPECT_TRUE(takes(RemoteRequest::Stop, 8)); // as soon as it runs

    person.willAnswer(Button::Cancel);
    window->close();
    EXPECT_TRUE(person.seen().back().contains("the cells go on"));
}

TEST_F(MainStatus, EndsTheTesterWhenTheCellsRest)
{
    open();
    tester.publishAll(1, 8, ChannelState::Start);
    ASSERT_TRUE(test::eventually([&] { return shell->state().cells[8].state == ChannelState::Start; }));
    test::Operator person;
    person.willAnswer(Button::Ok);
    person.willAnswer(Button::Ok, "zuplek");
    window->close();
    ASSERT_TRUE(takes(RemoteRequest::Stop, 8));
    test::processEventsFor(std::chrono::milliseconds(1500));
    EXPECT_TRUE(window->isVisible());
    EXPECT_FALSE(tester.isRaised(memshare::ShutDownTester));

    tester.publishAll(1, 8, ChannelState::Suspended);
    ASSERT_TRUE(test::eventually([&] { return !window->isVisible(); }));
    EXPECT_TRUE(test::eventually([&] { return tester.isRaised(memshare::ShutDownTester); }));
}

TEST_F(MainStatus, EndsAStopBeforeTheTester)
{
    open();
    tester.publishAll(1, 8, ChannelState::Suspended);
    ASSERT_TRUE(test::eventually([&] { return shell->state().cells[8].state == ChannelState::Suspended; }));
    shell->system().StopFormation(Target::of(TrayPlace{1, 1}));
    test::Operator person;
    person.willAnswer(Button::Ok);
    person.willAnswer(Button::Ok, "zuplek");
    window->close();
    test::processEventsFor(std::chrono::milliseconds(1500));
    EXPECT_TRUE(window->isVisible());
    ASSERT_TRUE(takes(RemoteRequest::Stop, 8));
    EXPECT_TRUE(takes(RemoteRequest::Reset, 8));
    EXPECT_TRUE(test::eventually([&] { return !window->isVisible(); }));
}

TEST_F(MainStatus, SuspendsTheSystemWhenTheBatteriesRunLong)
{
    lab.settings.SafetySettings.UPSDelay = 60;
    open();
    tester.publishAll(1, 16, ChannelState::Active);
    ASSERT_TRUE(becomes(2, TrayStatus::Active));
    test::Operator person;
    const auto &events = test::child<QListWidget>(*window, "LastEvents");
    const auto alarm = [](int code) { platform::broadcast(memshare::alarmMessage, 10, code); };
    const auto isLogged = [&](const char *event) {
        return test::eventually(
            [&] { return events.count() && events.item(events.count() - 1)->text().endsWith(event); });
    };
    alarm(OnBatteries);
    ASSERT_TRUE(isLogged("Safety shutdown initiated"));
    test::lookAt(*test::openWindow("SafetySDForm"));
    alarm(PowerRestored);
    ASSERT_TRUE(isLogged("Safety shutdown cancelled"));
    EXPECT_THAT(tester.take(RemoteRequest::Stop), IsEmpty());

    lab.settings.SafetySettings.UPSDelay = 1;
    test::must(shell->system().SetIni(lab.settings));
    alarm(OnBatteries);
    ASSERT_TRUE(isLogged("System safety shutdown"));
    EXPECT_TRUE(takes(RemoteRequest::Stop, 16));
    EXPECT_THAT(person.seen(), ElementsAre("System shut down"));
    EXPECT_EQ(events.count(), 4);

    test::click(*window, "ViewEventsItem");
    QWidget *log = test::openWindow("EventViewForm");
    ASSERT_TRUE(log);
    EXPECT_EQ(test::child<QPlainTextEdit>(*log, "EventsMemo").blockCount(), 7);
    test::lookAt(*log);
}

TEST(SmallWindows, FitTheirTexts)
{
    TAboutBox about(nullptr);
    test::lookAt(about);
    TStartProblemForm problems({{"Tray 1", "Cell 17 has the wrong polarity"}}, nullptr);
    test::lookAt(problems);
    TStartWaitForm wait(nullptr);
    wait.wait(2);
    test::lookAt(wait);
    TInputTime time(nullptr);
    test::onceOpen("InputTime", [](QWidget &window) {
        test::lookAt(window);
        test::type(window, "TimeEdit", "00123000");
        test::click(window, "OKBtn");
    });
    EXPECT_TRUE(time.ask());
    EXPECT_DOUBLE_EQ(time.Hours, 12.5);
}

} // namespace
} // namespace formation
