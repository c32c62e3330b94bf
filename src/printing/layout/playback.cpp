/*
 * Plays recorded pages onto a canvas other than the current one, either a sheet that becomes a
 * picture or the printer. ScopedCanvas redirects the object for as long as that takes, and
 * PrintPage does the drawing, which it refuses outside Mode::Replaying. PrintFromPreview settles
 * the printer settings and the page ranges, and printRecording runs the print job from BeginDoc to
 * EndDoc or Abort.
 */
#include "printing/layout/failures.h"
#include "printing/printer/printer.h"
#include "printing/printobject.h"
#include "widgets/windows/longwork.h"

#include <QApplication>
#include <QScopeGuard>
#include <QScopedValueRollback>

namespace printing {

// While it lives, the object draws on another canvas and measures by that one's paper.
class TMWPrintObject::ScopedCanvas
{
public:
    // The members save the old resolution and paper before ReadPageMetrics overwrites them, and
    // their destructors put everything back, also after an exception.
    ScopedCanvas(TMWPrintObject &object, Canvas &canvas)
        : m_canvas(object.m_canvas, &canvas),
          m_resolution(object.m_pixelsPerInch),
          m_paper(object.m_paper),
          m_scale(object.m_scale, 1.0)
    {
        object.ReadPageMetrics();
    }

private:
    QScopedValueRollback<Canvas *> m_canvas;
    QScopedValueRollback<int> m_resolution;
    QScopedValueRollback<PaperGeometry> m_paper;
    QScopedValueRollback<double> m_scale;
};

// Played exactly as for the printer, and only then brought to size.
QImage TMWPrintObject::pictureOfPage(int number, QSize size)
{
    // Declared before the scope, so that the sheet outlives the pointer to it. A page that is not
    // found leaves the sheet blank.
    Sheet sheet;
    const ScopedCanvas drawing(*this, sheet);
    if (const TMWPageList *page = m_pages ? m_pages->Get(number) : nullptr)
        PrintPage(*page, number, true);
    return sheet.toImage(m_paper, size);
}

void TMWPrintObject::PrintFromPreview()
{
    if (m_mode != Mode::Replaying || !m_printingOk)
        return;
    writePrinterSettings(m_jobPaper);
    std::optional<QPageRanges> ranges = QPageRanges();
    ranges->addRange(m_pages->FromPage, m_pages->ToPage);
    if (ShowPrintDialog) {
        ranges = m_pages->SetPrintOptions();
        if (!ranges)
            return;
        // The dialog may have changed the printer's settings, so paper and copies are read back
        // from there.
        GetPrinterSpecs();
        m_jobPaper = m_chosenPaper;
        Copies = Printer().settings().value_or(PrinterSettings()).copies;
    }
    try {
        if (const Result<void> printed = printRecording(*ranges); !printed)
            tellFailure(printed.error());
    } catch (const std::exception &exception) {
        tellFailure(exception.what());
    }
    clearProgressCaption();
}

Result<void> TMWPrintObject::printRecording(const QPageRanges &ranges)
{
    if (m_pages->FromPage > m_pages->ToPage)
        return failure(QString("The report has no page %1.").arg(m_pages->FromPage));
    if (BeforePrint)
        BeforePrint();
    TPrinter &printer = Printer();
    printer.Title = Title.isEmpty() ? "***" : Title;
    // An answer of false ends the job without an error; a real error is passed on to the caller.
    if (const Result<bool> begun = printer.BeginDoc(); !begun.value_or(false))
        return begun.map([](bool) {});
    // From here on every early way out, by cancelling or by an exception, aborts the print job;
    // only the dismissal below prevents it.
    auto abandon = qScopeGuard([&] { printer.Abort(); });

    const ScopedCanvas drawing(*this, printer.Canvas());
    widgets::ProgressBox progress(QApplication::activeWindow(), "Printing");
    const double count = m_pages->ToPage - m_pages->FromPage + 1;
    for (int number = m_pages->FromPage; number <= m_pages->ToPage && m_printingOk; ++number) {
        if (!ranges.contains(number))
            continue;
        if (number > m_pages->FromPage && AutoPageFeed)
            printer.NewPage();
        PrintPage(*m_pages->Get(number), number, true);
        QCoreApplication::processEvents();
        // With pages 3 to 6, the bar stands at 2 / 4 after page 4. Cancelling counts as success,
        // so no message follows.
        if (!progress.goOn((number - m_pages->FromPage + 1) / count))
            return {};
    }
    abandon.dismiss();
    // AfterPrint runs only if EndDoc succeeds.
    return printer.EndDoc().map([this] {
        if (AfterPrint)
            AfterPrint();
    });
}

} // namespace printing
