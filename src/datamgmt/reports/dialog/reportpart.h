#pragma once

#include "datamgmt/frame/shell.h"
#include "datamgmt/reports/core/reportreading.h"
#include "datamgmt/reports/paper/reportjob.h"
#include "widgets/windows/longwork.h"

#include <QWidget>

class QListWidget;

namespace datamgmt {

// What the dialog shows and does for one report. Its widgets, if it has any, stand below the choice of files.
class ReportPart : public QWidget
{
public:
    explicit ReportPart(Shell &shell) : m_shell(shell) {}

    // The files are chosen. False when nothing can be printed from them.
    virtual bool takeFiles(const QStringList &files)
    {
        m_files = files;
        return true;
    }
    // "Print" was pressed. False keeps the dialog open: the operator was told what to mend.
    virtual bool takeEntries() { return true; }
    // The dialog is closed.
    virtual void print(bool preview, QWidget *parent) = 0;

protected:
    Shell &shell() const { return m_shell; }
    const QStringList &files() const { return m_files; }

private:
    Shell &m_shell;
    QStringList m_files;
};

// One without widgets of its own lists the files that were chosen.
class FileListPart : public ReportPart
{
public:
    explicit FileListPart(Shell &shell);
    bool takeFiles(const QStringList &files) override;

private:
    QListWidget *m_list;
};

struct ReportKind {
    QString name; // in the dialog's list
    int mostFiles;
    std::function<ReportPart *(Shell &)> makePart;
    bool takesSelection = true; // with "Add selection"
};

void tellProblems(const ReportReading &reading);

// Runs `load` on a thread while a window shows the progress, and tells the operator of the files that can't
// be read. Nothing when it was cancelled, or there was no file that could be.
template<typename Record>
std::optional<Record> loadRecord(QWidget *parent, const QStringList &files,
                                 const std::function<Record(ReportReading &)> &load)
{
    std::optional<ReportReading> reading;
    std::optional<Record> record = widgets::runLongWork(parent, "Reading data files", [&](auto &progress) {
        reading.emplace(files, [&progress](double done) {
            progress.done = done;
            return !progress.cancelled;
        });
        return load(*reading);
    });
    if (record)
        tellProblems(*reading);
    return record && reading->hasReadAny() ? std::move(record) : std::nullopt;
}

// A report without widgets is these two functions. `load` runs on a thread; a failure of `write` ends the job
// without a page.
template<typename Record>
struct PlainReport {
    QString name;
    int mostFiles;
    std::function<Record(ReportReading &reading)> load;
    std::function<Result<void>(const Record &record, printing::TMWPrintObject &Prn)> write;
};

template<typename Record>
class PlainReportPart : public FileListPart
{
public:
    PlainReportPart(Shell &shell, PlainReport<Record> report)
        : FileListPart(shell), m_report(std::move(report))
    {}

    void print(bool preview, QWidget *parent) override
    {
        if (const std::optional<Record> record = loadRecord<Record>(parent, files(), m_report.load))
            printReport({.title = m_report.name, .preview = preview, .parent = parent},
                        [&](printing::TMWPrintObject &Prn) { return m_report.write(*record, Prn); });
    }

private:
    const PlainReport<Record> m_report;
};

template<typename Record>
ReportKind kindOf(PlainReport<Record> report)
{
    return {report.name, report.mostFiles,
            [report](Shell &shell) { return new PlainReportPart<Record>(shell, report); }};
}

} // namespace datamgmt
