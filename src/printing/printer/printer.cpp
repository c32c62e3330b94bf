/*
 * Keeps the list of printers, the selected one with its settings, and the document in progress. A
 * job runs from BeginDoc through any number of NewPage calls to EndDoc or Abort. Its pages are
 * collected one by one on m_sheet and added to a PDF in memory, which EndDoc writes to a file or
 * hands to the spooler. Selecting another printer resets the settings, and m_paper, a geometry
 * worked out on demand, has to be dropped whenever paper or orientation changes.
 */
#include "printing/printer/printer.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "widgets/windows/filedialogs.h"

#include <QApplication>
#include <QBuffer>
#include <QLocale>
#include <QPainter>
#include <QPdfWriter>

namespace printing {
namespace {

constexpr char noPrinter[] = "There are no printers installed.";

// Proposes the document's name, as far as a file can bear it.
QString askPdfName(QString title)
{
    // Each character is tried behind an "x", so that it is judged as part of a name and not as a
    // whole name. What fails becomes a blank, and simplified() then tidies up the blanks.
    std::ranges::replace_if(
        title, [](QChar c) { return !platform::isPlainFileName(QString("x") + c); }, u' ');
    const QString name = title.simplified();
    const widgets::FileRequest request{.title = "Save Print Output As",
                                       .start = name.isEmpty() ? QString() : "C:\\" + name + ".pdf",
                                       .filters = {"PDF files (*.pdf)"},
                                       .defaultSuffix = "pdf"};
    // Giving up the dialog leads to an empty string, on which BeginDoc starts no document.
    return widgets::chooseFileToSave(QApplication::activeWindow(), request).value_or(QString());
}

QMargins guttersOf(const QMarginsF &millimetres, TPrinterOrientation orientation)
{
    const QMargins upright = (millimetres * (printerResolution / 25.4)).toMargins();
    if (orientation == poPortrait)
        return upright;
    // Which way round a printer turns the page is its own affair.
    const int sides = std::max(upright.top(), upright.bottom());
    // Opposite sides both get the larger border, so the gutters suit either turn. Borders of 10 at
    // the top, 30 at the bottom, 5 at the left and 8 at the right give 30 at left and right and 8
    // at top and bottom.
    const int ends = std::max(upright.left(), upright.right());
    return {sides, ends, sides, ends};
}

} // namespace

// One job's PDF, built up in memory: add takes the pages in turn, and finish closes the painting
// and gives the bytes.
class TPrinter::Document
{
public:
    Document(const QString &title, const QString &path) : title(title), path(path)
    {
        m_buffer.open(QIODevice::WriteOnly);
        m_writer.setTitle(title);
        // The same resolution as in TPrinter::paper(), so that a pixel of the geometry is a pixel
        // of the PDF.
        m_writer.setResolution(printerResolution);
    }

    void add(const Sheet &sheet, const QPageLayout &layout, const PaperGeometry &paper)
    {
        // The layout has to be set before the page begins. The painter's begin opens the first
        // page by itself, so newPage is needed only from the second on.
        m_writer.setPageLayout(layout);
        // One failure spoils the whole document: the flag never becomes true again, later pages
        // are not painted and finish reports it.
        m_isSound &= m_painter.isActive() ? m_writer.newPage() : m_painter.begin(&m_writer);
        if (m_isSound)
            sheet.print(m_painter, paper);
    }

    Result<QByteArray> finish()
    {
        // The painter has to end before the buffer is read, because the PDF is completed only
        // then.
        if (!m_isSound || !m_painter.end())
            return failure("The pages could not be prepared for the printer.");
        return m_buffer.data();
    }

    const QString title;
    const QString path; // empty: for the spooler

private:
    // The order matters for the destruction, which runs backwards: first the painter, then the
    // writer it paints on, last the buffer that the writer fills.
    QBuffer m_buffer;
    QPdfWriter m_writer{&m_buffer};
    QPainter m_painter;
    bool m_isSound = true;
};

// Both stand here because the unique_ptr to Document can only destroy a complete type.
TPrinter::TPrinter() = default;
TPrinter::~TPrinter() = default;

TPrinter &Printer()
{
    static auto *const printer = new TPrinter; // never destroyed: that would be after the application object
    return *printer;
}

const QStringList &TPrinter::Printers()
{
    if (!m_listed)
        Refresh();
    return m_names;
}

bool TPrinter::Refresh()
{
    // While the spooler is away its queues stay listed, so that printing on them fails in the open.
    const Result<spooler::Queues> queues = spooler::queues();
    if (queues)
        m_queues = *queues;
    m_listed = true;
    m_names = m_queues.names;
    if (m_offersFile)
        m_names << pdfPrinterName;
    // None of the network's: what prints without a dialog would come out anywhere in the house.
    const QString byDefault = m_names.contains(m_queues.preferred) ? m_queues.preferred : m_names.value(0);
    // A printer that came from a dialog and not from the spooler's list would otherwise vanish
    // with each refresh.
    if (!m_found.isEmpty() && !m_names.contains(m_found))
        m_names << m_found;
    // A choice lasts as long as its printer is listed; after that the default takes over. During a
    // job it has to wait, since EndDoc submits to m_current.
    m_chosen = m_chosen && m_names.contains(m_current);
    if (!m_chosen && !Printing())
        select(byDefault);
    return queues.has_value();
}

void TPrinter::offerFile(bool offers)
{
    m_offersFile = offers;
    m_listed = false;
}

int TPrinter::PrinterIndex()
{
    const QStringList &names = Printers();
    return int(names.indexOf(m_current));
}

Result<void> TPrinter::SetPrinterIndex(int index)
{
    if (Printing())
        return failure("The printer cannot be changed while it prints.");
    // An index of -1 stands for the default printer, which Refresh then selects. The message
    // counts from 1, so index 4 is called number 5.
    if (index < -1 || index >= Printers().size())
        return failure(QString("There is no printer number %1.").arg(index + 1));
    m_chosen = index >= 0;
    if (m_chosen)
        select(m_names[index]);
    else
        Refresh();
    return {};
}

bool TPrinter::printsToFile() const
{
    return m_current == pdfPrinterName;
}

void TPrinter::select(const QString &name)
{
    // Selecting the same printer again must not lose its settings and options.
    if (name == m_current)
        return;
    m_current = name;
    m_options.clear();
    m_settings = {};
    // Stays in force for the PDF file and without a printer; a real queue puts its own default
    // paper in its place.
    m_settings.setPaper(QLocale().measurementSystem() == QLocale::ImperialUSSystem ? PAPER_LETTER : PAPER_A4);
    if (!name.isEmpty() && !printsToFile())
        m_settings.setPageSize(spooler::defaultPaper(name));
    m_settings.isPrintersPaper = true;
    m_printersPaper = m_settings.pageSize();
    m_paper.reset();
}

PrinterSettings TPrinter::withPrintersPaper(PrinterSettings settings) const
{
    // Settings may come from another printer. If they only asked for the printer's own paper, they
    // get that of the current one.
    if (settings.isPrintersPaper) {
        settings.setPageSize(m_printersPaper);
        settings.isPrintersPaper = true;
    }
    return settings;
}

Result<PrinterSettings> TPrinter::settings()
{
    if (PrinterIndex() < 0)
        return failure(noPrinter);
    return m_settings;
}

Result<void> TPrinter::setSettings(const PrinterSettings &settings)
{
    if (PrinterIndex() < 0)
        return failure(noPrinter);
    if (settings.copies < 1 || !settings.pageSize().isValid() || settings.pageSize().sizePoints().isEmpty())
        return failure("The printer needs a paper size and at least one copy.");
    const PrinterSettings taken = withPrintersPaper(settings);
    // A change in the number of copies alone leaves the geometry valid.
    if (taken.pageLayout() != m_settings.pageLayout())
        m_paper.reset();
    m_settings = taken;
    return {};
}

void TPrinter::SetOrientation(TPrinterOrientation orientation)
{
    // Comes first because it may select a printer, which resets the settings and would undo the
    // orientation.
    Printers();
    m_settings.orientation = orientation;
    m_paper.reset();
}

PaperGeometry TPrinter::paper()
{
    Printers();
    if (!m_paper) {
        const QPageSize size = m_settings.pageSize();
        const QMarginsF border = printsToFile() ? QMarginsF() : spooler::unprintableBorder(m_current, size);
        // The size is turned before it becomes pixels: 8.5 by 11 inches in landscape is 11 wide
        // and 8.5 high.
        const QSizeF inches = oriented(size.size(QPageSize::Inch), m_settings.orientation);
        m_paper = {(inches * printerResolution).toSize(), guttersOf(border, m_settings.orientation)};
    }
    return *m_paper;
}

// False means that no file name was given, which is no failure; in that case no document is
// started.
Result<bool> TPrinter::BeginDoc()
{
    if (Printing())
        return failure("The printer is busy with another document.");
    if (PrinterIndex() < 0)
        return failure(noPrinter);
    QString path;
    if (printsToFile()) {
        // A file name set beforehand serves for one document only; the next one asks again.
        path = m_outputFile.isEmpty() ? askPdfName(Title) : std::exchange(m_outputFile, {});
        if (path.isEmpty())
            return false;
    }
    m_document = std::make_unique<Document>(Title, path);
    m_pageNumber = 1;
    m_sheet.setScale(1);
    m_sheet.clear();
    return true;
}

void TPrinter::NewPage()
{
    if (!Printing())
        return;
    const PaperGeometry geometry = paper();
    // The sheet has to be added before it is cleared for the next page.
    m_document->add(m_sheet, m_settings.pageLayout(), geometry);
    m_sheet.clear();
    ++m_pageNumber;
}

Result<void> TPrinter::EndDoc()
{
    if (!Printing())
        return failure("No document is being printed.");
    // Adds the page in progress, so even a document without drawings has one page.
    NewPage();
    // Taken out before Abort, which would destroy it. The printer is thus free again even if the
    // finishing or the submitting fails, while m_current, m_settings and m_options stay for the
    // spooler.
    const std::unique_ptr<Document> document = std::move(m_document);
    Abort();
    // If finish fails, its message is passed on and nothing is written or submitted.
    return document->finish().and_then([&](const QByteArray &pdf) {
        if (!document->path.isEmpty())
            return platform::replaceFile(document->path, pdf);
        return spooler::submit({m_current, document->title, m_settings, m_options, pdf});
    });
}

void TPrinter::Abort()
{
    m_document.reset();
    m_sheet.clear();
    m_sheet.resetStyle();
    m_pageNumber = 0;
}

} // namespace printing
