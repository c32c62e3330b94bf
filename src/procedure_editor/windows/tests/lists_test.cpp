#include "platform/files/files.h"
#include "printing/tests/support/printing.h"
#include "procedure_editor/windows/print/printouts.h"
#include "procedure_editor/windows/tests/editor.h"

using namespace test;
using editor::gridSettings;
using platform::Button;

namespace {

const QString master = "M:\\Procedur\\";

QStringList localFiles()
{
    return platform::findFiles(procedures, "*.000");
}

void openWith(QWidget &form, std::function<void(QWidget &)> act)
{
    onceOpen("frmOpenProc", std::move(act));
    click(form, "Open");
}

TEST_F(Editor, TheListOpensTheFileThatItShowsAlsoWithoutItsMaster)
{
    start();
    store(cycling(), procedures + "Aging.000");
    store(cycling(), procedures + "Rate.000");
    gridSettings().OpenProcPath = "C:\\Trevik";
    gridSettings().ProcMasterPath = master;
    openWith(*form, [](QWidget &dialog) {
        press(dialog, Qt::Key_R);
        lookAt(dialog);
        press(dialog, Qt::Key_Return);
    });
    EXPECT_TRUE(user.seen().value(0).contains("cannot be reached"));
    EXPECT_EQ(procedure().FileName, procedures + "Rate.000");
}

TEST_F(Editor, AMisspeltNameOpensNoProcedure)
{
    start();
    store(cycling(), procedures + "Capacity.000");
    store(cycling(), procedures + "Quick.000");
    bool isOpen = false;
    openWith(*form, [&](QWidget &dialog) {
        for (const Qt::Key key : {Qt::Key_Q, Qt::Key_I, Qt::Key_Return})
            press(dialog, key);
        isOpen = dialog.isVisible();
        for (const Qt::Key key : {Qt::Key_Backspace, Qt::Key_U, Qt::Key_Return})
            press(dialog, key);
    });
    EXPECT_TRUE(isOpen) << "no name begins so";
    EXPECT_EQ(procedure().FileName, procedures + "Quick.000");
}

TEST_F(Editor, TheMasterReplacesLocalProceduresOnlyWithConsent)
{
    start();
    store(cycling(), procedures + "Mine.000");
    store(cycling(), master + "Approved.000");
    store(cycling(), master + "Formation.000");
    gridSettings().ProcMasterPath = master;
    user.willAnswer(Button::No);
    click(*form, "Open");
    EXPECT_TRUE(user.seen().value(0).startsWith("1 procedure(s) and 0 FRA"));

    gridSettings().AutoSync = false;
    user.willAnswer(Button::No);
    user.willAnswer(Button::No);
    openWith(*form, [](QWidget &dialog) {
        click(dialog, "SyncButton");
        lookAt(dialog, "BesideTheMaster");
        click(dialog, "SyncAllButton");
        child<QTableView>(dialog, "Procedures").selectRow(2); // "Mine.000"
        click(dialog, "SyncButton");
        click(dialog, "CancelBtn");
    });
    EXPECT_EQ(localFiles(), (QStringList{"Approved.000", "Mine.000"}));
    EXPECT_EQ(user.seen().size(), 3);

    gridSettings().AutoSync = true;
    openWith(*form, [](QWidget &dialog) { click(dialog, "OpenBtn"); });
    EXPECT_EQ(localFiles(), (QStringList{"Approved.000", "Formation.000"}));
    EXPECT_EQ(procedure().FileName, procedures + "Approved.000");
}

TEST_F(Editor, DeletedProceduresGoToTheTrash)
{
    start();
    qputenv("HOME", platform::homeFolder().toLocal8Bit());
    qputenv("XDG_DATA_HOME", platform::homeFolder().toLocal8Bit());
    store(cycling(), procedures + "A.000");
    store(cycling(), procedures + "B.000");
    onceOpen("frmDeleteProc", [](QWidget &dialog) {
        lookAt(dialog);
        click(dialog, "DeleteBtn");
        EXPECT_EQ(child<QPushButton>(dialog, "CancelBtn").text(), "E&xit");
        click(dialog, "CancelBtn");
    });
    click(*form, "DeleteProcedure");
    EXPECT_EQ(localFiles(), QStringList("B.000"));
    EXPECT_TRUE(platform::fileExists(platform::homeFolder() + "/Trash/files/A.000"));

    editor::systemSettings().Special_GUI = "VESK";
    form->takeArgument("VESK_ENG_MODE");
    click(*form, "DeleteProcedure");
    EXPECT_EQ(user.seen().last(), "You are not allowed to delete procedures.");
}

// As on a disk of its own, at whose top the user may make no folder.
TEST_F(Editor, ProceduresThatNoTrashTakesAreDeletedForGood)
{
    start();
    for (const char *folder : {"HOME", "XDG_DATA_HOME"})
        qputenv(folder, platform::homeFolder().toLocal8Bit());
    putFile(platform::homeFolder() + "/Trash", "in the folder's place");
    store(cycling(), procedures + "A.000");
    onceOpen("frmDeleteProc", [](QWidget &dialog) {
        click(dialog, "DeleteBtn");
        click(dialog, "CancelBtn");
    });
    click(*form, "DeleteProcedure");
    EXPECT_EQ(localFiles(), QStringList()) << user.seen().join(u'\n').toStdString();
}

TEST_F(Editor, AWideProcedureIsPrintedInBandsWhoseRowsLineUp)
{
    start();
    editor::Procedure steps = cycling();
    std::fill_n(steps.StepInfo.begin() + 5, 30, steps.StepInfo[2]);
    steps.StepInfo[34].StepNote = "Last";
    form->OpenProcFile(store(steps, procedures + "Wide.000"));
    const auto print = [&](const QPageRanges &pages) {
        printToFile();
        PrintProcedure(form.get(), procedure(), {grid().fittedColumnWidths(), 96, pages});
        return Pdf(outputPath);
    };

    const Pdf all = print({});
    ASSERT_EQ(all.pageCount(), 4);
    keepPicture(all.picture(1, 80), "ProcedureBand1");
    keepPicture(all.picture(3, 80), "ProcedureBand2");
    EXPECT_THAT(all.text(1).toStdString(),
                testing::AllOf(testing::HasSubstr("3 Charge Current 0.5C Voltage 4.2"),
                               testing::HasSubstr("Comment: C/2 cycling")));
    EXPECT_THAT(all.placeOf("Last", 4).top(), Near(all.placeOf("35", 2).top()));

    const Pdf some = print(QPageRanges::fromString("2-3"));
    EXPECT_EQ(some.text(2), all.text(2));
    EXPECT_TRUE(some.text(1).contains("Page 1") && !some.text(1).contains("Charge"));

    printing::Printer().SetOrientation(printing::poLandscape); // as "Print Setup" does
    const QSizeF turned = print({}).pageSize();
    EXPECT_GT(turned.width(), turned.height());
}

} // namespace
