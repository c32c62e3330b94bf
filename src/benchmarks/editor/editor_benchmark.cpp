/*
 * Measures the procedure editor with the largest procedure and with folders of thousands of files.
 * The first test stores a procedure with every step and end filled, opens and checks it, then
 * edits one of its last ends repeatedly. The second times the open dialog, first with the plain
 * list and then with a master folder to compare against.
 */
#include "benchmarks/figures.h"
#include "platform/files/files.h"
#include "procedure_editor/check/syntaxcheck.h"
#include "procedure_editor/files/master.h"
#include "procedure_editor/windows/tests/editor.h"

using namespace editor;
using namespace test;

namespace {

constexpr double milliseconds = 1000;

Procedure largestProcedure()
{
    Procedure steps;
    for (int step = 1; step < records::maxProcedureSteps; ++step) {
        enter(steps, step, "Charge|Current|1.5|Voltage|4.2|||||Step Time|::10");
        // The limit depends on step and slot: step 3, slot 5 gives 4.8.
        for (int slot = 0; slot < shownEnds; ++slot)
            enter(steps, step, QString("Voltage|>=|4.%1").arg(slot + step), slot, Column::EndType);
    }
    enter(steps, records::maxProcedureSteps, "End");
    return steps;
}

TEST_F(Editor, TheLargestProcedure)
{
    start();
    const QString path = store(largestProcedure(), procedures + "Large.000");
    const double opening = bench::secondsOf([&] {
        form->OpenProcFile(path);
        EXPECT_FALSE(HasSyntaxErrors(procedure(), path));
        QApplication::processEvents();
    });
    bench::report("Editor: 128 steps of 16 ends opened, checked and shown", opening * milliseconds, 100,
                  "ms");

    clickCell(120, Column::EndValue, 15);
    int volts = 0;
    const double editing = bench::secondsOf([&] {
        // A new number each run makes every edit a real change, and the last one can be checked
        // below.
        typeKeys(QString::number(++volts));
        press(*form, Qt::Key_Return);
        QApplication::processEvents();
    });
    // The grid counts steps from 1 and the array from 0, so row 120 is StepInfo[119].
    EXPECT_EQ(procedure().StepInfo[119].Ends[15].EndValue.Value, volts);
    bench::report("Editor: an edit there repainted", editing * milliseconds, 16, "ms");
}

TEST_F(Editor, FiveThousandProcedures)
{
    constexpr int count = 5000;
    const QString master = "M:\\Procedur\\";
    start();
    const QByteArray content = contentOf(store(cycling(), master + "Cell 0.000"));
    // Number 0 overwrites the file stored above, so each folder ends up with exactly 5,000.
    for (int number = 0; number < count; ++number) {
        for (const QString &folder : {procedures, master})
            must(platform::replaceFileUnsynced(folder + QString("Cell %1.000").arg(number), content));
    }
    const auto untilListed = [&] {
        // Set up before the click that opens the dialog; it checks the rows and cancels, so the
        // time covers opening, listing and closing.
        onceOpen("frmOpenProc", [&](QWidget &dialog) {
            EXPECT_EQ(child<QTableView>(dialog, "Procedures").model()->rowCount(), count);
            click(dialog, "CancelBtn");
        });
        click(*form, "Open");
    };
    bench::report("Editor: 5,000 procedures listed", bench::secondsOf(untilListed, 3), 1, "s");
    gridSettings().ProcMasterPath = master;
    gridSettings().AutoSync = false;
    bench::report("Editor: 5,000 procedures compared with a master", bench::secondsOf(untilListed, 3), 2,
                  "s");
}

} // namespace
