/*
 * Prints labels into a PDF file and reads them back, to prove that the symbols can be scanned and
 * lie where the sheet has its labels. The fixture plays the operator in the preview and the print
 * dialog, then opens the output. One test covers the listed sheets, one the change to a second
 * page, and one the refusals, where messages are compared instead of pages.
 */
#include "labels/sheets/labelrun.h"

#include "labels/vocabulary/labeltexts.h"
#include "printing/symbols/tests/scanner.h"
#include "printing/tests/support/printing.h"
#include "testing/windows/windows.h"

using namespace labels;
using test::Near;

namespace {

class LabelRun : public testing::Test
{
protected:
    // Through the preview onto paper, as the operator does it.
    test::Pdf print(const std::function<void()> &run)
    {
        test::printToFile();
        // The answers must be lined up before run(), and the one for the print dialog before the
        // click that opens it, because the output is read as soon as run() returns.
        test::onceOpen("PreviewForm", [](QWidget &preview) {
            test::onceOpen("PrintDialog", [](QWidget &dialog) { static_cast<QDialog &>(dialog).accept(); });
            test::click(preview, "btnPrint");
            test::press(preview, Qt::Key_Escape);
        });
        run();
        return test::Pdf(test::outputPath);
    }

    // Records the messages shown during a test, so that both silence and the exact refusals can be
    // checked.
    test::Operator person;
};

LabelSheet sheetOf(Symbol symbol, int type)
{
    const SheetType &chosen = sheetTypes(symbol)[size_t(type)];
    const auto inches = [](const char *text) { return QString(text).toDouble(); };
    // Filled by position: the order must stay that of LabelSheet's members, and the row count of
    // the sheet type is left out.
    return {inches(chosen.top),  inches(chosen.verticalSpacing),   inches(chosen.height),
            inches(chosen.left), inches(chosen.horizontalSpacing), inches(chosen.width),
            chosen.columns};
}

// Each label of the page cut out and read by two scanners.
void expectReadable(const test::Pdf &pdf, const LabelSheet &sheet, const QStringList &texts, bool isQR)
{
    constexpr int dotsPerInch = 300;
    const QImage page = pdf.picture(1, dotsPerInch);
    QList<QImage> cuts;
    for (qsizetype label = 0; label < texts.size(); ++label) {
        const double x = sheet.x(int(label) % sheet.columns);
        // The integer division comes first and gives the row. Label 7 on three columns is in
        // column 1 and row 2; on the first barcode sheet that is x = 0.2 + 2.745 and y = 0.5 + 2 *
        // 1.
        const double y = sheet.top + int(label) / sheet.columns * (sheet.height + sheet.verticalSpacing);
        const QRectF place(x, y, sheet.width, sheet.height);
        // Each scan sees one label only, and a symbol that ran over its label would be cut off.
        cuts << page.copy(QRectF(place.topLeft() * dotsPerInch, place.size() * dotsPerInch).toRect());
        EXPECT_TRUE(place.contains(pdf.placeOf(texts[label]))) << texts[label].toStdString();
    }
    // Trimmed because the symbol holds the filled text. This loop only shows that nothing wrong
    // was read; the count after it shows that no label was missed.
    for (QString line : QString(scanner::zbar(cuts)).split(u'\n'))
        EXPECT_TRUE(texts.contains(line.trimmed())) << line.toStdString();
    EXPECT_EQ(QString(scanner::zbar(cuts)).count(u'\n') + 1, texts.size());
    const QString read = scanner::run("ZXingReader", {"-1", "-format", isQR ? "QRCode" : "Code128"}, cuts);
    // Looks from the other side: each text must turn up in what the second scanner read.
    for (const QString &text : texts)
        EXPECT_TRUE(read.contains(text)) << text.toStdString() << "\n" << read.toStdString();
}

} // namespace

TEST_F(LabelRun, PutsReadableSymbolsOnEverySheet)
{
    // Thirteen texts stay below the 16 places of the smallest sheet used here, so one page is
    // enough for each.
    const QStringList texts =
        QStringList{"Ok.CMD",      "A.TrayLoc",  "00000101.CHANNEL", "001-005.CHANNEL",      "LineOne.Oper",
                    "LOT4711.LOT", "CYCLE1.000", "NMC622.CELLT",     "AgeingAt45DegC_1C.000"}
        + serialLabels(463'830'041'234, 4, trayEnding);
    for (const Symbol symbol : {Symbol::Code128, Symbol::QR}) {
        const bool isQR = symbol == Symbol::QR;
        for (const int type : {0, 1}) {
            SCOPED_TRACE(sheetTypes(symbol)[size_t(type)].name);
            const LabelSheet sheet = sheetOf(symbol, type);
            const test::Pdf pdf = print([&] {
                isQR ? PrintQRLabels(texts, sheet, sheetTypes(symbol)[size_t(type)].moduleWidth, nullptr)
                     : PrintBarcodeLabels(texts, sheet, nullptr);
            });
            EXPECT_EQ(pdf.pageCount(), 1);
            expectReadable(pdf, sheet, texts, isQR);
            test::keepPicture(pdf.picture(1, 100), QString("Sheet%1%2").arg(isQR ? "QR" : "").arg(type));
        }
    }
    EXPECT_EQ(person.seen(), QStringList());
}

TEST_F(LabelRun, GoesOnAtTheFirstPlaceOfTheNextSheet)
{
    auto settings = test::must(printing::Printer().settings());
    // Barcode runs leave the paper as it is set, and the page break depends on its height.
    settings.setPaper(printing::PAPER_LETTER);
    test::must(printing::Printer().setSettings(settings));
    // One more than the 3 * 10 places of the sheet. Ten rows end at 10.5 inches; an eleventh would
    // end at 11.5, beyond letter paper.
    const QStringList texts = serialLabels(463'830'041'234, 31, trayEnding);
    const LabelSheet sheet = sheetOf(Symbol::Code128, 0);
    const test::Pdf pdf = print([&] { PrintBarcodeLabels(texts, sheet, nullptr); });
    ASSERT_EQ(pdf.pageCount(), 2);
    // Index 29 is the last place of the first page, column 2 of row 9: two steps of 2.625 + 0.12
    // to the right and nine rows of 1 inch down.
    const QRectF first = pdf.placeOf(texts.first()), last = pdf.placeOf(texts[29]);
    EXPECT_THAT(last.left() - first.left(), Near(2 * 2.745));
    EXPECT_THAT(last.top() - first.top(), Near(9));
    EXPECT_EQ(pdf.placeOf(texts.last(), 2).topLeft(), first.topLeft());
    // Without texts the job still runs and gives one page.
    EXPECT_EQ(print([&] { PrintBarcodeLabels({}, sheet, nullptr); }).pageCount(), 1);
}

TEST_F(LabelRun, RefusesWhatWouldGiveLabelsWithoutSymbols)
{
    const LabelSheet sheet = sheetOf(Symbol::Code128, 0);
    LabelSheet low = sheet, outside = sheet;
    // The insets leave 0.08 inches of this height, less than the line of text needs.
    low.height = 0.1;
    outside.left = -1;
    // The first text is fine, so this also shows that one bad text stops the whole list.
    PrintBarcodeLabels({"CELL-0815", QString("Caf\u00e9.CELLT")}, sheet, nullptr);
    // Lower case letters need the byte mode of QR codes, whose largest symbol holds 2953 of them.
    PrintQRLabels({QString(3000, u'x')}, sheet, 4, nullptr);
    PrintBarcodeLabels({"CELL-0815"}, low, nullptr);
    PrintQRLabels({"CELL-0815"}, outside, 4, nullptr);
    // One message for each call. No answer for a preview is lined up here, as none of these runs
    // should get that far.
    ASSERT_EQ(person.seen().size(), 4);
    EXPECT_TRUE(person.seen()[0].startsWith(QString("The label \"Caf\u00e9.CELLT\" can't be printed")));
    EXPECT_TRUE(person.seen()[1].startsWith("The label \"xxx"));
    EXPECT_TRUE(person.seen()[2].startsWith("The labels are too small"));
    EXPECT_TRUE(person.seen()[3].startsWith("The margins"));
}
