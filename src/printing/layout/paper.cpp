/*
 * Keeps three things in step: the paper the program has chosen, the paper of the running job, and
 * the geometry that the conversions use. A choice lands in m_chosenPaper; takeChosenPaper copies
 * it to m_jobPaper, writes it to the printer unless the output is an image, notes its size in
 * inches in m_pages and ends in ReadPageMetrics, which refreshes m_pixelsPerInch and m_paper.
 * Printer settings are read, altered and written back as a whole, and a failure there is reported
 * through tell.
 */
#include "platform/texts/numbers.h"
#include "printing/layout/failures.h"
#include "printing/printer/printer.h"
#include "printing/printobject.h"

namespace printing {

void TMWPrintObject::SetPaperSize(PaperSizes size)
{
    m_chosenPaper.size = size;
    followChosenPaper();
}

void TMWPrintObject::SetOrientation(TPrinterOrientation orientation)
{
    m_chosenPaper.orientation = orientation;
    followChosenPaper();
}

QString TMWPrintObject::GetPaperSizeArea() const
{
    // Inches go through the mask, while other measures lose their fraction: 8.5 inches in mtMM are
    // 215.9 and come out as 215.
    const auto written = [this](double inches) {
        const double length = ConvertMeasure(inches, mtInches, m_measure, 1);
        return m_measure == mtInches ? platform::formatMask(u"##0.0", length)
                                     : QString::number(truncated(length));
    };
    const QSizeF size = oriented(paperInches(PaperSize()), Orientation());
    return "(" + written(size.width()) + " X " + written(size.height()) + ")";
}

void TMWPrintObject::GetPrinterSpecs()
{
    if (m_mode == Mode::Image)
        return;
    const Result<PrinterSettings> settings = Printer().settings();
    if (!settings)
        return tell("Error reading default printer properties.");
    m_chosenPaper = {paperOfCode(settings->paperCode).value_or(PaperSize()), settings->orientation};
    followChosenPaper();
}

void TMWPrintObject::SetPrinterSpecs()
{
    if (m_mode == Mode::Image)
        return;
    writePrinterSettings(m_chosenPaper);
    if (m_mode == Mode::Direct)
        ReadPageMetrics();
}

void TMWPrintObject::writePrinterSettings(Paper paper)
{
    // A failed read skips the lambda, so nothing is written, and both kinds of failure end in the
    // one message below.
    const Result<void> written = Printer().settings().and_then([&](PrinterSettings settings) {
        if (!paperInches(paper.size).isEmpty()) // else the printer's own paper serves
            settings.setPaper(paper.size);
        settings.orientation = paper.orientation;
        settings.copies = Copies;
        if (UseQualitySetting)
            settings.quality = PrintQuality;
        return Printer().setSettings(settings);
    });
    if (!written)
        tell("Error setting printer properties for printing.");
}

// The exchange empties m_printersOwnSettings, so a second call changes nothing.
void TMWPrintObject::restorePrinterSettings()
{
    std::optional<PrinterSettings> own = std::exchange(m_printersOwnSettings, {});
    if (!own)
        return;
    own->copies = 1;
    if (UseQualitySetting)
        own->quality = pqHIGH;
    if (!Printer().setSettings(*own))
        tell("Error setting printer properties for printing.");
}

void TMWPrintObject::takeChosenPaper()
{
    m_jobPaper = m_chosenPaper;
    m_recordedOrientation = m_jobPaper.orientation;
    QSizeF inches = paperInches(m_jobPaper.size);
    if (m_mode != Mode::Image) {
        // The settings go out first, because for a size without dimensions of its own the printer
        // is then asked for its page.
        writePrinterSettings(m_jobPaper);
        if (inches.isEmpty())
            inches = Printer().settings().value_or(PrinterSettings()).pageSize().size(QPageSize::Inch);
    }
    m_pages->tPageWidth = inches.width();
    m_pages->tPageHeight = inches.height();
    ReadPageMetrics();
}

void TMWPrintObject::followChosenPaper()
{
    if (!m_printingOk || m_hasOutput || m_mode == Mode::Image)
        return;
    const auto printableCorner = [this] {
        const QMargins &gutters = m_paper.gutters;
        return QPointF(m_paper.size.width() - gutters.right(), m_paper.size.height() - gutters.bottom())
               / m_pixelsPerInch;
    };
    // Has to be measured before takeChosenPaper, which overwrites the geometry this corner comes
    // from.
    const QPointF before = printableCorner();
    takeChosenPaper();
    const QPointF after = printableCorner();

    // Callers reckon with the paper's true size, or with the rounded one of our list.
    constexpr double tolerance = 0.05;
    // With an old edge of 8.268 and a new one of 11.693, a margin at 8.27 moves to 11.693, while
    // one at 7.5 stays.
    const auto moved = [](double position, double oldEdge, double newEdge) {
        return std::abs(position - oldEdge) < tolerance ? newEdge : position;
    };
    Corners lines = m_state.margins;
    lines.X2 = moved(lines.X2, before.x(), after.x());
    lines.Y2 = moved(lines.Y2, before.y(), after.y());
    setMarginInches(lines);
    m_state.detail.bottom = moved(m_state.detail.bottom, before.y(), after.y());
    record(commDetailArea, m_state.detail);
    record(commSetY, m_state.last.y());
}

QSizeF TMWPrintObject::recordedPaperInches() const
{
    return m_pages ? oriented({m_pages->tPageWidth, m_pages->tPageHeight}, m_recordedOrientation) : QSizeF();
}

void TMWPrintObject::ReadPageMetrics()
{
    m_pixelsPerInch = m_canvas->pixelsPerInch();
    // The resolution must be set by now, as wholePixels uses it. A picture of 800 x 600 with left
    // and top margins of 0.5 inches at 100 pixels an inch gives a page of 750 x 550.
    if (m_mode == Mode::Image) {
        // Here the page is what the left and top margins leave of the picture.
        const QSize size = static_cast<const ImageCanvas *>(m_canvas)->image().size();
        m_paper = {size - QSize(wholePixels(m_state.margins.X1), wholePixels(m_state.margins.Y1))};
    } else if (m_canvas == &Printer().Canvas()) {
        m_paper = Printer().paper();
    } else {
        const QSizeF size = recordedPaperInches() * m_pixelsPerInch;
        m_paper = {{truncated(size.width()), truncated(size.height())}};
    }
}

// Replaying passes over this command, since PrintPage sets the measure to inches itself.
void TMWPrintObject::SetMeasure(MeasureType measure)
{
    record(commMeasure, int(measure));
    m_measure = measure;
}

// The canvas and the conversions must hold the same factor, so both are set here.
void TMWPrintObject::SetScale(double factor)
{
    m_scale = factor;
    m_canvas->setScale(factor);
}

} // namespace printing
