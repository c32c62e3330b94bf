/*
 * Opens chart files and templates as child windows of the main window. The click handlers ask for
 * the paths; openSections reads the file, makes a window for each section whose kind it knows, and
 * gathers what the windows find in one OpeningReport. tellFindings then turns that report into a
 * single message. Without a report the file could not be read, and the callers tell no findings.
 * OpenTemplate first tries to restore a missing default template, and does without it if that
 * fails.
 */
#include "datamgmt/frame/boxes.h"
#include "datamgmt/shell/mainwindow.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "widgets/windows/filedialogs.h"

#include <QMdiSubWindow>

namespace datamgmt {

// Each list that isn't empty adds its sentence, so one warning covers the whole opening, and an
// empty report shows nothing.
void TMainForm::tellFindings(const OpeningReport &report)
{
    QStringList sentences;
    if (!report.missingFiles.isEmpty())
        sentences << "Cannot find " + listed(report.missingFiles);
    if (!report.unreadableFiles.isEmpty())
        sentences << listed(report.unreadableFiles);
    if (!report.movedFiles.isEmpty())
        sentences << listed(report.movedFiles) + " has been moved. Please remember to save your chart.";
    if (!report.otherTests.isEmpty())
        sentences << "In place of the saved test another one of the same name is shown: "
                         + listed(report.otherTests);
    if (!report.doubtfulTests.isEmpty())
        sentences
            << "The saved file is away, and the one found elsewhere may be another test of the same name: "
                   + listed(report.doubtfulTests);
    if (!report.badLines.isEmpty())
        sentences << "These values can't be read and were left at their defaults: " + listed(report.badLines);
    if (!sentences.isEmpty())
        tell(sentences.join("\n"), platform::Severity::Warning);
}

void TMainForm::OpenChart1Click()
{
    const std::optional<QString> path =
        widgets::chooseFileToOpen(this, {.title = "Select chart file",
                                         .start = GeneralSettings.ChartsPath,
                                         .filters = {"Trevik Chart File (*.QCF)", "All files (*)"}});
    if (!path)
        return;
    const auto report = openSections(*path, SaveMode::Chart, {});
    if (!report)
        return;
    // Set after openSections, which clears the flag when it replaces all windows.
    UnSavedData = true;
    tellFindings(*report);
    offerChartsPath(*path);
}

void TMainForm::OpenTemplate1Click()
{
    const std::optional<QString> path =
        widgets::chooseFileToOpen(this, {.title = "Select template file",
                                         .start = GeneralSettings.ChartsPath,
                                         .filters = {"Trevik Chart Template (*.QCT)", "All files (*)"}});
    // An empty list stands for no template as well as for no data files, so `path` holds a value
    // below the check.
    const QStringList files = path ? chooseDataFiles() : QStringList();
    if (files.isEmpty())
        return;
    OpenTemplate(*path, files);
    offerChartsPath(*path);
    offerDataPath(files.first());
}

QStringList TMainForm::chooseDataFiles()
{
    return widgets::chooseFilesToOpen(this,
                                      {.title = "Select data file(s)", .start = GeneralSettings.DataPath});
}

void TMainForm::OpenTemplate(const QString &path, const QStringList &dataFiles)
{
    // Looks at the disk on each call, because it is asked before and after the restoring. Just the
    // file name counts, in any folder and any case.
    const auto lacksDefault = [&] {
        return !platform::fileExists(path)
               && platform::fileNameOf(path).compare(defaultTemplateName, Qt::CaseInsensitive) == 0;
    };
    if (lacksDefault())
        RestoreDefaultTemplate1Click();
    if (lacksDefault()) // whoever may only read gets what it would open
        return addWindow(standardKind())->addEach(dataFiles);
    if (const auto report = openSections(path, SaveMode::Template, dataFiles))
        tellFindings(*report);
}

std::optional<OpeningReport> TMainForm::openSections(const QString &path, SaveMode mode,
                                                     const QStringList &dataFiles, bool inPlaceOfAll)
{
    // Read before any window is closed: a file that can't be read leaves the open windows and
    // UnSavedData as they were.
    const Result<ChartFile> charts = readChartFile(path, mode);
    if (!orComplain(charts))
        return std::nullopt;
    if (inPlaceOfAll) {
        closeChildWindows();
        UnSavedData = false;
    }
    glbBrowse = glbBrowse || !GeneralSettings.BulkSettings.Template.isEmpty();
    OpeningReport report{.badLines = charts->badLines};
    QList<QMdiSubWindow *> opened;
    for (const Section &section : charts->sections) {
        // A section of an unknown kind is passed over and leaves no trace in the report.
        const auto kind = std::ranges::find(m_kinds, section.kind, &WindowKind::sectionName);
        if (kind == m_kinds.end())
            continue;
        ChildWindow *child = addWindow(*kind);
        // Prepended, so that the list runs from back to front: sections A, B, C give C, B, A, and
        // raising them in that order below leaves A on top.
        opened.prepend(qobject_cast<QMdiSubWindow *>(child->parentWidget()));
        // The first data file goes in with the section and the others follow through addEach: of
        // a, b, c, `open` gets a, and addEach gets b and c. With an empty list, as for a chart,
        // value(0) is an empty string and mid(1) an empty list.
        child->open(section, mode, dataFiles.value(0), report);
        if (mode == SaveMode::Chart)
            child->showFileName(path, true);
        child->addEach(dataFiles.mid(1));
    }
    // The front window stands first in the file.
    for (QMdiSubWindow *frame : std::as_const(opened)) {
        frame->raise();
        // Minimized windows are raised too but not activated, so the frontmost of the others ends
        // up active.
        if (!frame->isMinimized())
            m_area->setActiveSubWindow(frame);
    }
    return report;
}

} // namespace datamgmt
