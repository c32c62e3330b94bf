/*
 * Prints a list of texts as sheets of labels with a barcode or a QR code each. Both public print
 * functions hand print() a function that turns one text into an image. It works out the symbol's
 * box, draws the symbols of the whole list, and only then starts the print job, so that a refused
 * size or text leaves no job half done. layOut() then places image and text label by label, and
 * the run ends in the preview.
 */
#include "labels/sheets/labelrun.h"

#include "labels/vocabulary/labeltexts.h"
#include "platform/messages.h"
#include "platform/texts/text.h"
#include "printing/printer/printer.h"
#include "printing/printobject.h"
#include "printing/symbols/barcode.h"
#include "printing/symbols/qrcode.h"

#include <QPainter>

namespace labels {
namespace {

using printing::TMWPrintObject;

struct Label {
    QString text;
    QImage symbol;
};

// All or nothing: the first text whose symbol fails is reported and ends the run, since leaving it
// out would move the later labels one place on. An empty list isn't a failure; it gives an empty
// vector.
std::optional<std::vector<Label>> drawLabels(const QStringList &texts,
                                             const std::function<Result<QImage>(const QString &)> &draw)
{
    std::vector<Label> labels;
    for (const QString &text : texts) {
        Result<QImage> symbol = draw(text);
        if (!symbol) {
            platform::complain(
                QString("The label \"%1\" can't be printed: its symbol can't hold this text.\n%2")
                    .arg(text, symbol.error()));
            return std::nullopt;
        }
        labels.push_back({text, *std::move(symbol)});
    }
    return labels;
}

// In inches; what a printer can't reach holds no label.
double printableHeight()
{
    return double(printing::Printer().PageHeight()) / printing::printerResolution;
}

// What would run over its label's edge starts further left, and is written smaller if that isn't enough.
void writeText(TMWPrintObject &PRN, double x, double y, const QString &text, double usualLeft, double width)
{
    constexpr double leastMargin = 0.05; // of the label, on each side
    const double room = width * (1 - 2 * leastMargin);
    const int usualSize = PRN.GetFontSize();
    // The width is measured again at each size. A text that fits at once keeps its size; from size
    // 6 the steps are 5, 4, 3, 2 and 1, and at 1 the loop ends even if the text is still too wide.
    for (int size = usualSize - 1; size > 0 && PRN.GetTextWidthInches(text) > room; --size)
        PRN.SetFontSize(size);
    // On a label 1 inch wide with a usual start at 0.2, a text of 0.8 inches may start at 0.95 -
    // 0.8 = 0.15 at the latest, so it moves left to there.
    const double latestLeft = width * (1 - leastMargin) - PRN.GetTextWidthInches(text);
    PRN.WriteLine(x + std::min(usualLeft, latestLeft), y, text);
    // Without this the next label would start from the reduced size.
    PRN.SetFontSize(usualSize);
}

void layOut(TMWPrintObject &PRN, const std::vector<Label> &labels, const LabelSheet &sheet,
            const SymbolBox &box, double textLeft)
{
    // Keeps a row that ends right at the printable edge on its page in spite of rounding.
    constexpr double tolerance = 0.002;
    const double pageLimit = printableHeight() + tolerance;
    double y = sheet.top;
    int column = 0;
    for (const Label &label : labels) {
        // Tested before a label is drawn, not after a full row, so a list that just fills a sheet
        // adds no blank page. The rows of a page follow from its height alone. y grows only when a
        // row is full, so column is 0 here.
        if (pageLimit < y + sheet.height) {
            PRN.NewPage();
            y = sheet.top;
        }
        const double x = sheet.x(column);
        PRN.PrintGraphic(x + box.left, y + box.top, box.width, box.height, label.symbol);
        writeText(PRN, x, y + box.top + box.height, label.text, textLeft, sheet.width);
        if (++column == sheet.columns) {
            column = 0;
            y += sheet.height + sheet.verticalSpacing;
        }
    }
}

void print(Symbol kind, const QStringList &texts, const std::function<Result<QImage>(const QString &)> &draw,
           const LabelSheet &sheet, QWidget *window)
{
    TMWPrintObject PRN(window);
    const Result<SymbolBox> box = symbolBox(sheet, PRN.GetLineHeightInches());
    if (!box)
        return platform::complain(box.error());
    const auto labels = drawLabels(texts, draw);
    if (!labels)
        return;

    const bool isQR = kind == Symbol::QR;
    PRN.GetPrinterSpecs();
    if (isQR)
        PRN.SetPaperSize(printing::PAPER_LETTER); // sheets for square labels come in no other size
    if (!PRN.Start())
        return;
    PRN.Preview = true;
    PRN.SetPageMargins(0, 0, 0, 0);
    if (isQR)
        PRN.SetFontSize(6);
    // A barcode's text starts flush with its symbol. The QR picture brings its own margin, so its
    // text starts twice as far in.
    layOut(PRN, *labels, sheet, *box, isQR ? 2 * box->left : box->left);
    PRN.Quit();
}

} // namespace

// A pixel for each module, in a single row: the label stretches it.
Result<QImage> barcodeOf(const QString &text)
{
    if (!platform::fitsAnsi(text))
        return failure("It has characters that a barcode doesn't know.");
    printing::TAsBarcode BC;
    BC.SetTyp(printing::bcCode128B);
    BC.SetRatio(1);
    BC.SetHeight(1);
    // Only the symbol gets the filled text; the line printed below it shows the text as it was
    // passed in.
    BC.SetText(platform::toAnsi(filled(text)));
    const Result<int> width = BC.GetWidth();
    if (!width)
        return failure(width.error());
    QImage picture(*width, 1, QImage::Format_RGB32);
    // A new QImage has undefined pixels, so the background must be painted before the bars.
    picture.fill(Qt::white);
    QPainter painter(&picture);
    return BC.DrawBarcode(painter).map([&] { return picture; });
}

Result<QImage> qrCodeOf(const QString &text, int moduleWidth)
{
    printing::TQRCode QRCode;
    QRCode.marginPixels = 10;
    QRCode.moduleWidth = moduleWidth;
    QRCode.processTilde = true;
    QRCode.code = filled(text);
    // The first pass has no painter: it reports a text that can't be encoded, and gives the size
    // that the picture needs before the second pass can draw into it.
    if (const Result<void> encoded = QRCode.paintBarcode(nullptr); !encoded)
        return failure(encoded.error());
    QImage picture(QRCode.CurrentX(), QRCode.CurrentY(), QImage::Format_RGB32);
    picture.fill(Qt::white);
    QPainter painter(&picture);
    return QRCode.paintBarcode(&painter).map([&] { return picture; });
}

void PrintBarcodeLabels(const QStringList &texts, const LabelSheet &sheet, QWidget *window)
{
    print(Symbol::Code128, texts, barcodeOf, sheet, window);
}

void PrintQRLabels(const QStringList &texts, const LabelSheet &sheet, int moduleWidth, QWidget *window)
{
    // The lambda may refer to moduleWidth because print() is done with it when it returns.
    print(
        Symbol::QR, texts, [&](const QString &text) { return qrCodeOf(text, moduleWidth); }, sheet, window);
}

} // namespace labels
