/*
 * Saves the child windows to a chart file or a template, and makes the default template anew.
 * saveAllTo collects a section from each window and writes them together; SaveAll and
 * SaveAllDefaultTemplate find the path for it. Marks of unsaved data are cleared after a
 * successful write of a chart, so a failure or a template leaves them.
 */
#include "datamgmt/frame/boxes.h"
#include "datamgmt/shell/mainwindow.h"
#include "platform/files/files.h"
#include "platform/files/folderlisting.h"

namespace datamgmt {

bool TMainForm::saveAllTo(const QString &path, SaveMode mode)
{
    std::vector<QStringList> sections;
    QList<ChildWindow *> children = childWindows();
    std::ranges::reverse(children); // the front window stands first
    // Sections are numbered from 1, in the order in which openSections expects them.
    for (const ChildWindow *child : std::as_const(children))
        sections.push_back(child->section(mode, int(sections.size() + 1)));
    if (!orComplain(writeChartFile(path, mode, sections)))
        return false;
    for (ChildWindow *child : std::as_const(children)) {
        child->showFileName(path);
        if (mode == SaveMode::Chart)
            child->LocalUnsaved = false;
        else
            child->tellWhatATemplateKeeps();
    }
    return true;
}

void TMainForm::SaveAll(SaveMode mode)
{
    const std::optional<QString> path = askChartName(mode);
    if (!path || !saveAllTo(*path, mode))
        return;
    if (mode == SaveMode::Chart)
        UnSavedData = false;
    offerChartsPath(*path);
}

void TMainForm::SaveAllDefaultTemplate()
{
    if (const std::optional<QString> path = askDefaultTemplate())
        saveAllTo(*path, SaveMode::Template);
}

const WindowKind &TMainForm::standardKind() const
{
    // Needs a kind with this section name in m_kinds, as the result is dereferenced directly.
    return *std::ranges::find(m_kinds, "Cycle Chart", &WindowKind::sectionName);
}

// What a new cycle chart with one file saves as a template.
void TMainForm::RestoreDefaultTemplate1Click()
{
    const std::optional<QString> path = askDefaultTemplate();
    if (!path)
        return;
    // A temporary window that doesn't go through addWindow; it is gone when the function ends.
    const std::unique_ptr<ChildWindow> child(standardKind().make(*this));
    child->addStandardFile();
    // An existing file must first become writable; if that fails, nothing is written.
    if (!platform::fileExists(*path) || orComplain(platform::makeWritable(*path)))
        orComplain(writeChartFile(*path, SaveMode::Template, {child->section(SaveMode::Template, 1)}));
}

} // namespace datamgmt
