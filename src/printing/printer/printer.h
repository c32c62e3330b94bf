#pragma once

#include "printing/canvas/sheet.h"
#include "printing/printer/spooler.h"

#include <QPageRanges>

#include <memory>

class QPrintDialog;
class QPrinter;
class QWidget;

namespace printing {

// The printer on which a program prints, with or without a print object.
//
//     if (const Result<bool> begun = Printer().BeginDoc(); begun && *begun) {
//         Printer().Canvas().TextOut({0, 0}, text);
//         const Result<void> printed = Printer().EndDoc();
class TPrinter
{
public:
    TPrinter();
    ~TPrinter();

    QString Title;

    // The spooler's queues and a PDF file. Last, a printer of the network, if somebody has chosen one.
    const QStringList &Printers();
    bool Refresh();              // asks the spooler again; whether it has answered
    void offerFile(bool offers); // whether the list has the PDF file
    int PrinterIndex();          // -1 without a printer
    // -1 is the default printer. Another printer comes with its own paper.
    Result<void> SetPrinterIndex(int index);
    // For the next document that goes to the PDF file, which then doesn't ask for a name.
    void setOutputFile(const QString &path) { m_outputFile = path; }

    Result<PrinterSettings> settings();
    Result<void> setSettings(const PrinterSettings &settings); // also for the page in hand
    void SetOrientation(TPrinterOrientation orientation);
    PaperGeometry paper();
    int PageWidth() { return paper().printableSize().width(); }
    int PageHeight() { return paper().printableSize().height(); }

    // Both return nothing when cancelled. With `pageCount` 0 the dialog offers no range of pages.
    std::optional<QPageRanges> runPrintDialog(int pageCount = 0, QWidget *parent = nullptr);
    bool runSetupDialog(QWidget *parent = nullptr);

    Result<bool> BeginDoc(); // false when the operator gave no name for the PDF file
    printing::Canvas &Canvas() { return m_sheet; }
    void NewPage();
    Result<void> EndDoc(); // only now does anything leave the program
    void Abort();
    bool Printing() const { return m_document != nullptr; }
    int PageNumber() const { return m_pageNumber; }

private:
    class Document;

    bool printsToFile() const;
    void select(const QString &name);
    PrinterSettings withPrintersPaper(PrinterSettings settings) const; // if they have no other
    spooler::PrintersForQt offeredPrinters();
    void describeTo(QPrinter &printer);
    std::unique_ptr<QPrintDialog> dialogFor(QPrinter &printer, bool offersPages, QWidget *parent);
    void takeOver(QPrintDialog &dialog);

    bool m_listed = false;
    bool m_offersFile = true;
    bool m_chosen = false; // until then the printer follows the spooler's default
    spooler::Queues m_queues;
    QStringList m_names;
    QString m_current;
    QString m_found; // the computer has found it in the network: it has no queue of its own
    QString m_outputFile;
    PrinterSettings m_settings;
    QPageSize m_printersPaper;
    spooler::Options m_options;
    std::optional<PaperGeometry> m_paper;

    Sheet m_sheet;
    std::unique_ptr<Document> m_document;
    int m_pageNumber = 0;
};

TPrinter &Printer();

inline constexpr char pdfPrinterName[] = "PDF file"; // no queue has a blank in its name

} // namespace printing
