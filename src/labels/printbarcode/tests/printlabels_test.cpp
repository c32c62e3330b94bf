/*
 * Tests the label printer through its window: which buttons each kind of tester enables, what text
 * each button puts on paper, and how sizes are read. The tests write the configuration files
 * first, because the window reads them only in its constructor. Printing goes into a PDF, whose
 * first page is then compared.
 */
#include "labels/printbarcode/printlabelsform.h"

#include "printing/tests/support/printing.h"
#include "testing/windows/lists.h"
#include "widgets/program.h"

#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QSpinBox>
#include <QTableView>

using namespace labels;
using test::child;

namespace {

constexpr char systemFolder[] = "C:\\Trevik\\System\\Lab1\\";

class LabelPrinter : public testing::Test
{
protected:
    LabelPrinter() { widgets::applyLook(); }

    // The root configuration names the root folder and the system, which leads ReadSettings to the
    // System.ini written next.
    static void install(const QByteArray &systemIni)
    {
        test::putFile("C:\\DuvEzav.cfg", "\"C:\\Trevik\"\r\n\"Lab1\"\r\n");
        test::putFile(QString(systemFolder) + "System.ini", systemIni);
    }

    // The labels that the button puts on paper.
    QString printed(QWidget &window, const char *button)
    {
        test::printToFile();
        // The handlers must be in place before the click below, as the preview and the print
        // dialog open while that click is still being handled. Escape closes the preview, so that
        // the click can return and the PDF be read.
        test::onceOpen("PreviewForm", [](QWidget &preview) {
            test::onceOpen("PrintDialog", [](QWidget &dialog) { static_cast<QDialog &>(dialog).accept(); });
            test::click(preview, "btnPrint");
            test::press(preview, Qt::Key_Escape);
        });
        test::click(window, button);
        return test::Pdf(test::outputPath).text(1);
    }

    // Gives the answers to the program's questions and keeps the messages it has seen. An answer
    // must be set before the click that asks for it.
    test::Operator person;
};

} // namespace

TEST_F(LabelPrinter, OffersWhatTheLaboratoryUses)
{
    struct Case {
        const char *ini, *argument, *enabled;
    };
    // One case for each branch of offeredLabels that the settings can reach with BarcodeType 1,
    // and one for the Zelmo shell, which is offered the same as no shell at all.
    const Case cases[] = {
        {"", "", "Chan Proc Oper Custom Cmd"},
        {"[System_Settings]\r\nSystemType=1", "", "Proc TPos Oper Tray Custom Carrier Cmd"},
        {"", "LIMNAR_SHELL", "Chan Proc TPos Oper Tray Custom Cmd"},
        {"[J&V_Shell]\r\nCells_Per_Tray=128", "", "Proc Tray"},
        {"[YT_Shell]\r\nPulseTrainProc=P.000", "", "Chan Lot Cmd"},
        {"", "ZELMO_SHELL", "Chan Proc Oper Custom Cmd"},
    };
    // Stays the same for all cases, though its barcode type counts only in the one with SystemType
    // 1.
    test::putFile(QString(systemFolder) + "ShellSettings.cfg", "[Options]\r\nBarcodeType=1\r\n");
    for (const Case &c : cases) {
        // Overwrites System.ini, so a case inherits nothing from the one before.
        install(c.ini);
        const TPrintLabelsForm window(c.argument);
        QStringList enabled;
        for (const QPushButton *button : window.findChildren<QPushButton *>()) {
            // Cuts the name down to its kind: "PrintTPosBtn" loses "Print" and "Btn" and leaves
            // "TPos". The expected strings follow the order in which the buttons are made.
            if (button->objectName().startsWith("Print") && button->isEnabled())
                enabled << button->objectName().sliced(5).chopped(3);
        }
        EXPECT_EQ(enabled.join(u' '), c.enabled) << c.ini << c.argument;
    }
}

TEST_F(LabelPrinter, PrintsEachKindOfLabel)
{
    // Twelve channels with an offset of 100 must give labels from 101 to 112.
    install("[Hardware_Configuration]\r\nMax_Channels=12\r\n"
            "[System_Settings]\r\nSystemType=1\r\nChannelNumberOffset=100\r\n");
    // Barcode type 3 enables the channel and carrier buttons too, which types 1 and 2 would not.
    test::putFile(QString(systemFolder) + "ShellSettings.cfg",
                  "[SystemLayout]\r\nName=Line.QFD\r\n[Options]\r\nBarcodeType=3\r\n");
    test::putFile(
        QString(systemFolder) + "Shell\\System\\Line.QFD",
        "Formation system layout.\r\nVersion\t1\r\n\r\nTrayColumns\t4\r\nTrayRows\t3\r\nTraySwitch\tx\r\n");
    test::putFile("C:\\Trevik\\Procedur\\CYCLE1.000", "");
    test::putFile("C:\\Trevik\\Procedur\\C_Rate.000", "");
    test::putFile("C:\\Trevik\\Procedur\\RegimeFiles\\Both.QRF", "");
    TPrintLabelsForm window("");
    window.show();
    test::lookAt(window);
    // The proposed number is a full sheet, set by showType before the operator does anything.
    EXPECT_EQ(child<QSpinBox>(window, "LabelNumSpinEdit").value(), 30);

    const QString channels = printed(window, "PrintChanBtn");
    EXPECT_TRUE(channels.startsWith("00000101.CHANNEL") && channels.contains("00000112.CHANNEL"));
    EXPECT_TRUE(printed(window, "PrintCmdBtn").startsWith("Start.CMD Clear.CMD Suspend.CMD"));

    // Clicked directly and not through printed(), because the refused list never gets as far as a
    // preview.
    person.willAnswer(platform::Button::Ok, "1;4");
    test::click(window, "PrintTPosBtn");
    EXPECT_TRUE(person.seen().last().contains("is not clear")) << "it would be 14";
    person.willAnswer(platform::Button::Ok, "1-3,7");
    EXPECT_EQ(printed(window, "PrintTPosBtn").simplified(),
              "001.TrayLoc 002.TrayLoc 003.TrayLoc 007.TrayLoc");
    // "AB" and "XYZ" have fewer than 4 characters and are reported. "Line One" loses its space and
    // is printed, while the empty entry between the semicolons is neither printed nor reported.
    person.willAnswer(platform::Button::Ok, " AB; Line One ;;XYZ ");
    EXPECT_EQ(printed(window, "PrintOperBtn").simplified(), "LineOne.Oper");
    EXPECT_TRUE(person.seen().last().endsWith("AB, XYZ"));

    test::onceOpen("CustomLabelForm", [](QWidget &form) {
        test::pick(form, "LabelTypeCombo", "Cell type \".CELLT\"");
        // "ab c" shrinks to three characters without its space and is dropped, so only the second
        // line is printed.
        child<QPlainTextEdit>(form, "BCMemo").setPlainText("ab c\n  CELL 0001 ");
        test::lookAt(form);
        test::click(form, "PrintBtn");
    });
    EXPECT_EQ(printed(window, "PrintCustomBtn").simplified(), "CELL0001.CELLT");

    test::onceOpen("ProcPickForm", [](QWidget &form) {
        child<QTableView>(form, "ProcStringGrid").selectAll();
        test::click(form, "OKBtn");
    });
    // The regime file stands among the procedures, in the order that ignores case.
    EXPECT_EQ(printed(window, "PrintProcBtn").simplified(), "Both.QRF CYCLE1.000 C_Rate.000");
}

TEST_F(LabelPrinter, TakesSizesAsTheyAreTyped)
{
    TPrintLabelsForm window("");
    window.show();
    auto &number = child<QSpinBox>(window, "LabelNumSpinEdit");
    child<QRadioButton>(window, "QRC").click();
    // The sheet for QR codes holds more labels than the 30 for barcodes, so switching the symbol
    // must change the number.
    EXPECT_EQ(number.value(), 48);
    test::lookAt(window, "PrintLabelsFormQR");
    child<QRadioButton>(window, "BarC").click();

    number.setValue(2);
    const auto &sheet = child<SheetFields>(window, "");
    // A decimal comma is accepted as well as a point.
    test::type(window, "edHW", "2,5");
    EXPECT_EQ(sheet.sheet().width, 2.5);
    test::type(window, "edHW", "wide");
    // Text that is no number gives a width of 0.5 and doesn't keep the 2.5 from before.
    EXPECT_EQ(sheet.sheet().width, 0.5);
}
