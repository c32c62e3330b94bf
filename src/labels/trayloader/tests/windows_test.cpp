#include "formats/formation/trayload.h"
#include "labels/trayloader/windows/mainform.h"
#include "platform/files/files.h"
#include "platform/messages.h"
#include "testing/windows/lists.h"
#include "testing/windows/scan.h"
#include "widgets/program.h"
#include "widgets/windows/messageboxes.h"

#include <QLineEdit>
#include <QMessageBox>
#include <QSpinBox>
#include <QTimer>

using namespace trayloader;
using test::child;

namespace {

QString textOf(const QWidget &window, const char *field)
{
    return child<QLineEdit>(window, field).text();
}

class TrayLoader : public testing::Test
{
protected:
    TrayLoader()
    {
        widgets::applyLook();
        test::must(platform::makeFolders("C:\\Share"));
    }

    test::Operator person;
};

} // namespace

TEST_F(TrayLoader, IsSetUpAndKeepsWhatWasAccepted)
{
    test::putFile("C:\\Trevik\\Procedur\\RegimeFiles\\Both.QRF", "");
    const QString layout = test::putFile("C:\\Own.QTD", "");
    {
        TMainForm window;
        window.show();
        test::lookAt(window, "TrayLoader");
        test::click(window, "LoadCellsBtn");
        EXPECT_EQ(person.seen(), QStringList("The tray layout is not set yet."));

        test::onceOpen("SetupForm", [&](QWidget &form) {
            test::FileAnswers files({"C:\\Share", "C:\\Trevik\\Procedur\\RegimeFiles\\Both.QRF", layout});
            test::click(form, "ServerBtn");
            test::click(form, "RegimeBtn");
            test::pick(form, "TrayLayoutCombo", "IMPORT from file");
            test::lookAt(form);
            test::click(form, "OKBtn");
        });
        test::click(window, "SetupBtn");
        test::must(platform::removeFile(layout));
        test::click(window, "LoadCellsBtn");
        EXPECT_EQ(person.seen().last(), "The tray layout file; C:\\Own.QTD does not exist");
        test::onceOpen("SetupForm", [](QWidget &form) { test::click(form, "OKBtn"); });
        test::click(window, "SetupBtn");
        test::onceOpen("SetupForm", [](QWidget &form) {
            test::pick(form, "TrayLayoutCombo", "Tvk 8 flat pack");
            test::click(form, "CancelBtn");
        });
        test::click(window, "SetupBtn");
    }
    const SystemSettings stored = GetIni();
    EXPECT_EQ(stored.ServerPath, "C:\\Share\\");
    EXPECT_EQ(stored.RegimeFN, "Both.QRF");
    EXPECT_EQ(stored.TrayLayout, ImportedTrayLayout);
    EXPECT_EQ(stored.TrayLayoutFN, layout);
}

TEST_F(TrayLoader, CanGiveItsTraysNoRegimeAnyMore)
{
    test::must(SetIni({.ServerPath = "C:\\Share", .TrayLayout = FlatPacks8, .RegimeFN = "Old.QRF"}));
    TMainForm window;
    window.show();
    test::onceOpen("SetupForm", [](QWidget &form) {
        test::type(form, "RegimeEdit", "");
        test::click(form, "OKBtn");
    });
    test::click(window, "SetupBtn");
    EXPECT_EQ(GetIni().RegimeFN, "");
}

TEST_F(TrayLoader, PrintsLabelsOfNewTrays)
{
    TMainForm window;
    window.show();
    test::onceOpen("PrintLabelsForm", [](QWidget &form) {
        test::lookAt(form);
        test::pick(form, "LabelCB", "Avery A4 J8362");
        EXPECT_EQ(textOf(form, "edHW"), "3.902");
        EXPECT_EQ(child<QSpinBox>(form, "LabelNumSpinEdit").value(), 10);
        test::onceOpen("PreviewForm", [](QWidget &preview) {
            EXPECT_TRUE(preview.windowTitle().contains("1 page")) << preview.windowTitle().toStdString();
            test::press(preview, Qt::Key_Escape);
        });
        test::click(form, "PrintTrayBtn");
        test::click(form, "CloseBtn");
    });
    test::click(window, "PrintLabelsBtn");
}

TEST_F(TrayLoader, TakesAWholeTrayAtOneScanASecond)
{
    test::must(SetIni({.ServerPath = "C:\\Share", .TrayLayout = RoundCells128}));
    QStringList cells;
    for (int cell = 1; cell <= 128; ++cell)
        cells << QString("LOT4711-%1").arg(cell, 5, 10, QChar(u'0'));
    TMainForm window;
    window.show();
    test::onceOpen("LoadCellsForm", [&](QWidget &form) {
        test::scanSeveral(form, QStringList("463830041234.TRAY") + cells, 50, 1000);
        EXPECT_TRUE(test::eventually([&] { return textOf(form, "ScanEdit").isEmpty(); }));
        EXPECT_EQ(textOf(form, "LoadedTrayEdit"), "Loaded tray: 463830041234");
        EXPECT_EQ(textOf(form, "CommandEdit"), "Start scanning cells");
        test::lookAt(form);
        test::click(form, "SaveBtn");
        test::click(form, "CloseBtn");
    });
    test::click(window, "LoadCellsBtn");
    EXPECT_EQ(person.seen(), QStringList());

    const auto file = test::must(formats::readTrayLoadFile("C:\\Share\\Trays\\463830041234.TRAY"));
    ASSERT_EQ(file.cells.size(), 128u);
    for (const formats::TrayLoadFile::Cell &cell : file.cells)
        EXPECT_EQ(cell.barcode, cells[cell.cell - 1]);
}

// Somebody looks at the cell meanwhile.
TEST_F(TrayLoader, TakesABarcodeThatIsTypedWithAPause)
{
    constexpr int humanMs = 115, pauseMs = 4000;
    test::must(SetIni({.ServerPath = "C:\\Share", .TrayLayout = FlatPacks8}));
    TMainForm window;
    window.show();
    test::onceOpen("LoadCellsForm", [&](QWidget &form) {
        test::scan(form, "T1.TRAY\r");
        test::scanSeveral(form, {"4711", "0815\r"}, humanMs, pauseMs);
        EXPECT_TRUE(test::eventually([&] { return form.isWindowModified(); }));
        test::click(form, "SaveBtn");
        test::click(form, "CloseBtn");
    });
    test::click(window, "LoadCellsBtn");
    EXPECT_EQ(test::must(formats::readTrayLoadFile("C:\\Share\\Trays\\T1.TRAY")).cells.at(0).barcode,
              "47110815");
}

TEST_F(TrayLoader, KeepsTheOrderOfScansThatOvertakeAQuestion)
{
    test::must(SetIni({.ServerPath = "C:\\Share", .TrayLayout = FlatPacks8}));
    platform::MessageHook before = platform::setMessageHook(
        [](const platform::Message &, std::function<void(platform::Answer)> answered) {
            QTimer::singleShot(50, qApp, [answered] { answered({platform::Button::Yes, {}}); });
        });
    TMainForm window;
    window.show();
    test::onceOpen("LoadCellsForm", [&](QWidget &form) {
        test::scanSeveral(form, {"T1.TRAY\r", "CELL-A\r", "T2.TRAY\r", "CELL-B\r", "CELL-C\r"}, 5, 50);
        EXPECT_TRUE(test::eventually([&] { return textOf(form, "LoadedTrayEdit") == "Loaded tray: T2"; }));
        test::click(form, "CloseBtn");
    });
    test::click(window, "LoadCellsBtn");
    platform::setMessageHook(std::move(before));
    const auto barcodes = [](const char *tray) {
        QStringList found;
        for (const auto &cell :
             test::must(formats::readTrayLoadFile(QString("C:\\Share\\Trays\\") + tray)).cells)
            found << cell.barcode;
        return found;
    };
    EXPECT_EQ(barcodes("T1.TRAY"), QStringList("CELL-A"));
    EXPECT_EQ(barcodes("T2.TRAY"), QStringList({"CELL-B", "CELL-C"}));
}

TEST_F(TrayLoader, NamesTheCellsThatWereScannedBehindAQuestion)
{
    test::must(SetIni({.ServerPath = "C:\\Share", .TrayLayout = FlatPacks8}));
    widgets::installMessageBoxes();
    TMainForm window;
    window.show();
    QString told;
    const auto awaitFocus = [](QWidget &box) {
        EXPECT_TRUE(test::eventually([&] { return box.isActiveWindow(); }));
    };
    test::onceOpen("LoadCellsForm", [&](QWidget &form) {
        test::scanSeveral(form, {"T1.TRAY\r", "CELL-A\r"}, 5, 500);
        EXPECT_TRUE(test::eventually([&] { return form.isWindowModified(); }));
        test::onceOpen("messageBox", [&](QWidget &question) {
            awaitFocus(question);
            test::scanSeveral(question, {"CELL-B\r", "CELL-C"}, 5, 500);
            test::onceOpen("messageBox", [&](QWidget &box) {
                told = dynamic_cast<QMessageBox &>(box).text();
                box.close();
            });
            question.close();
        });
        test::click(form, "ClearBtn");
        EXPECT_TRUE(form.isWindowModified());
        test::click(form, "SaveBtn");
        test::click(form, "CloseBtn");
    });
    test::click(window, "LoadCellsBtn");
    EXPECT_TRUE(told.contains("CELL-B, CELL-C.")) << told.toStdString();
}
