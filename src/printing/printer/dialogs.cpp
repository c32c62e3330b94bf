#include "printing/printer/printer.h"

#include "platform/files/paths.h"
#include "widgets/windows/dialog.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QLineEdit>
#include <QPrintDialog>
#include <QPrintEngine>
#include <QPrinter>
#include <QPrinterInfo>
#include <QPushButton>
#include <QRadioButton>

namespace printing {
namespace {

// What the operator chose beyond paper, orientation, copies and range.
spooler::Options furtherChoices(const QPrinter &printer)
{
    constexpr auto spoolerOptionsKey =
        QPrintEngine::PrintEnginePropertyKey(0xfe00); // names and values in turn
    const QStringList list = printer.printEngine()->property(spoolerOptionsKey).toStringList();
    spooler::Options options;
    for (qsizetype name = 0; name + 1 < list.size(); name += 2)
        options[list[name]] = list[name + 1];
    options.remove("page-ranges"); // the document holds only the chosen pages
    if (printer.duplex() == QPrinter::DuplexLongSide)
        options["sides"] = "two-sided-long-edge";
    if (printer.duplex() == QPrinter::DuplexShortSide)
        options["sides"] = "two-sided-short-edge";
    if (printer.pageOrder() == QPrinter::LastPageFirst)
        options["outputorder"] = "reverse";
    options["Collate"] = printer.collateCopies() ? "True" : "False";
    return options;
}

// Empty: all. Newer dialogs tell only the spooler, and a PDF file not at all, of pages like "1,3".
QPageRanges chosenPages(const QPrintDialog &dialog)
{
    const auto *asTyped = dialog.findChild<QRadioButton *>("pagesRadioButton");
    if (const auto *field = dialog.findChild<QLineEdit *>("pagesLineEdit"); field && asTyped->isChecked())
        return QPageRanges::fromString(field->text());
    const QPrinter &printer = *dialog.printer();
    return printer.printRange() == QPrinter::PageRange ? printer.pageRanges() : QPageRanges();
}

// Left alone, the dialog hands back the queue's default paper in place of the one that it was given.
bool operatorChosePaper(QPrintDialog &dialog, const QPageSize &given)
{
    const QPrinter &printer = *dialog.printer();
    const QPageSize paper = printer.pageLayout().pageSize();
    const auto isAcceptedProperties = [](const QDialog *child) {
        return child->inherits("QPrintPropertiesDialog") && child->result() == QDialog::Accepted;
    };
    return std::ranges::any_of(dialog.findChildren<QDialog *>(), isAcceptedProperties)
           || (printer.outputFormat() == QPrinter::NativeFormat && !paper.isEquivalentTo(given)
               && !paper.isEquivalentTo(QPrinterInfo(printer).defaultPageSize()));
}

// The file name that somebody typed into the dialog. One that only the dialog proposed is no reason to write
// a file without asking, nor to ask whether that may be overwritten.
class ChosenFile
{
public:
    explicit ChosenFile(QPrintDialog &dialog)
    {
        auto *field = dialog.findChild<QLineEdit *>("filename");
        auto *buttons = dialog.findChild<QDialogButtonBox *>();
        if (!field || !buttons)
            return;
        QObject::connect(field, &QLineEdit::textChanged, &dialog, [&](const QString &name) {
            if (dialog.isVisible())
                m_name = name;
        });
        // Between these two signals Qt checks the name, if its field is enabled.
        QObject::connect(buttons, &QDialogButtonBox::clicked, &dialog, [=, this](QAbstractButton *button) {
            m_isPassedOver = !m_name && field->isEnabled() && button == buttons->button(QDialogButtonBox::Ok);
            if (m_isPassedOver)
                field->setEnabled(false);
        });
        QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, [=, this] {
            if (m_isPassedOver)
                field->setEnabled(true);
        });
    }
    const std::optional<QString> &name() const { return m_name; }

private:
    std::optional<QString> m_name;
    bool m_isPassedOver = false;
};

} // namespace

void TPrinter::describeTo(QPrinter &printer)
{
    if (printsToFile()) {
        printer.setOutputFileName(m_outputFile.isEmpty() ? QString() : platform::nativePath(m_outputFile));
        printer.setOutputFormat(QPrinter::PdfFormat); // last: an empty name goes back to the spooler
    } else {
        printer.setPrinterName(m_current);
    }
    printer.setPageSize(m_settings.pageSize());
    printer.setPageOrientation(m_settings.pageLayout().orientation());
    printer.setCopyCount(m_settings.copies);
}

spooler::PrintersForQt TPrinter::offeredPrinters()
{
    const bool isThere = Refresh();
    return {isThere ? std::optional(m_queues) : std::nullopt, printsToFile() ? QString() : m_current};
}

std::unique_ptr<QPrintDialog> TPrinter::dialogFor(QPrinter &printer, bool offersPages, QWidget *parent)
{
    describeTo(printer);
    auto dialog = std::make_unique<QPrintDialog>(&printer, parent ? parent : QApplication::activeWindow());
    describeTo(printer); // again: making the dialog turns a PDF file into the default queue
    if (auto *pages = dialog->findChild<QWidget *>("gbPrintRange")) // its option leaves it as it is
        pages->setEnabled(offersPages);
    return dialog;
}

void TPrinter::takeOver(QPrintDialog &dialog)
{
    const QPrinter &printer = *dialog.printer();
    PrinterSettings chosen = m_settings;
    if (operatorChosePaper(dialog, m_settings.pageSize()))
        chosen.setPageSize(printer.pageLayout().pageSize());
    chosen.orientation =
        printer.pageLayout().orientation() == QPageLayout::Portrait ? poPortrait : poLandscape;
    chosen.copies = printer.copyCount();

    const bool toFile = printer.outputFormat() == QPrinter::PdfFormat;
    const QString name = toFile ? pdfPrinterName : printer.printerName();
    if (!m_names.contains(name)) {
        m_found = name;
        m_names << name;
    }
    const QPageSize paperBefore = m_printersPaper;
    select(name);
    m_chosen = true;
    if (toFile) // it has none of its own
        m_printersPaper = paperBefore;
    m_settings = withPrintersPaper(chosen);
    m_options = furtherChoices(printer);
    m_paper.reset();
}

std::optional<QPageRanges> TPrinter::runPrintDialog(int pageCount, QWidget *parent)
{
    const spooler::PrintersForQt printers = offeredPrinters();
    QPrinter printer(QPrinter::HighResolution);
    const auto dialog = dialogFor(printer, pageCount > 0, parent);
    dialog->setObjectName("PrintDialog");
    if (pageCount > 0) {
        dialog->setMinMax(1, pageCount);
        dialog->setFromTo(1, pageCount);
    }
    if (!widgets::runModal(*dialog))
        return std::nullopt;
    takeOver(*dialog);
    m_outputFile = printer.outputFileName();

    QPageRanges ranges = chosenPages(*dialog);
    if (ranges.isEmpty())
        ranges.addRange(1, std::max(pageCount, 1));
    return ranges;
}

// Qt's page set-up can't choose a printer, its print dialog can do both.
bool TPrinter::runSetupDialog(QWidget *parent)
{
    const spooler::PrintersForQt printers = offeredPrinters();
    QPrinter printer(QPrinter::HighResolution);
    const auto dialog = dialogFor(printer, false, parent);
    dialog->setObjectName("PrinterSetupDialog");
    dialog->setWindowTitle("Print Setup");
    dialog->setOptions(QAbstractPrintDialog::PrintToFile | QAbstractPrintDialog::PrintShowPageSize);
    if (auto *buttons = dialog->findChild<QDialogButtonBox *>())
        buttons->button(QDialogButtonBox::Ok)->setText("OK");
    const ChosenFile file(*dialog);
    if (!widgets::runModal(*dialog))
        return false;
    takeOver(*dialog);
    if (file.name())
        m_outputFile = *file.name();
    return true;
}

} // namespace printing
