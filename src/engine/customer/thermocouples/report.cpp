/*
 * Prints the outcome of a verification as a single page: date, time and barcode, a row of input
 * numbers above a row of their verdicts, and the overall verdict in large type. Positions are
 * counted in lines and columns and scaled to the page size the printer reports, so the page must
 * be drawn between beginning and ending the document.
 */
#include "engine/customer/thermocouples/report.h"

#include "platform/time/localdates.h"
#include "printing/printer/printer.h"

#include <QDateTime>

namespace engine::customer {
namespace {

using printing::Printer;

enum Line : int {
    DateLine = 5,
    TimeLine,
    BarcodeLine,
    NumbersLine = 9,
    InputsLine,
    VerdictLine = 13,
    LinesPerPage = 50
};

QString verdict(bool passed)
{
    return passed ? "PASS" : "FAIL";
}

void printPage(const QString &barcode, const TValues &results)
{
    const int margin = Printer().PageWidth() / 10;
    const int lineHeight = Printer().PageHeight() / LinesPerPage;
    // The inputs share the width between the margins. A page 5100 wide has margins of 510 and
    // columns of (5100 - 1020) / 16 = 255; rounding down keeps the last column inside the right
    // margin.
    const int columnWidth = (Printer().PageWidth() - 2 * margin) / verifiedInputs;
    const auto put = [&](int line, int column, const QString &text) {
        Printer().Canvas().TextOut({margin + column * columnWidth, line * lineHeight}, text);
    };
    // Read once, so that date and time belong to the same moment even around midnight.
    const QDateTime now = QDateTime::currentDateTime();
    Printer().Canvas().Font = {.Size = 8};
    put(DateLine, 0, "Date: " + platform::dateText(now.date()));
    put(TimeLine, 0, "Time: " + platform::timeText(now.time()));
    put(BarcodeLine, 0, "Barcode: " + barcode);
    for (int input = 0; input < verifiedInputs; ++input) {
        put(NumbersLine, input, QString::number(input + 1));
        put(InputsLine, input, verdict(results[input].isWithinLimits));
    }
    Printer().Canvas().Font = {.Size = 24};
    put(VerdictLine, 0, verdict(allPass(results)));
}

} // namespace

Result<void> printVerification(const QString &barcode, const TValues &results)
{
    Printer().Title = "Trevik Thermocouple Board Test Report of: " + barcode;
    // An error from beginning skips the page and is returned as it is. A document that was not
    // begun, without an error, counts as success and prints nothing.
    return Printer().BeginDoc().and_then([&](bool begun) -> Result<void> {
        if (!begun)
            return {};
        printPage(barcode, results);
        return Printer().EndDoc();
    });
}

} // namespace engine::customer
