#include "datamgmt/frame/boxes.h"
#include "datamgmt/frame/childwindow.h"
#include "datamgmt/frame/sortorderform.h"
#include "datawindows/pickerdialog.h"
#include "platform/paths.h"
#include "platform/processes/programs.h"

namespace datamgmt {

void ChildWindow::Selectfiles1Click()
{
    m_shell.SelectFiles = fileNames();
}

void ChildWindow::Addselection1Click()
{
    setUnsaved();
    for (const QString &file : m_shell.SelectFiles)
        succeeded(AddFile(file));
}

void ChildWindow::addFileItems(QMenu *menu)
{
    addItem(menu, "Sortfiles1", "Sort &files", [this] { Sortfiles1Click(); });
    addItem(menu, "ShowDataFromFile1", "&Data Scope from File", [this] { ShowDataFromFile1Click(); });
}

std::optional<int> ChildWindow::pickFile(const QString &caption)
{
    QStringList names = fileNames();
    for (QString &name : names)
        name = platform::fileNameOf(name);
    if (names.isEmpty())
        return std::nullopt;
    const std::optional<int> picked = datawindows::TDataFilePickerDlg(names, caption, this).pick();
    return picked && *picked >= 0 ? picked : std::nullopt;
}

void ChildWindow::Sortfiles1Click()
{
    if (fileNames().isEmpty())
        return;
    if (const std::optional<FileOrder> order = askFileOrder(this))
        sortFiles(*order);
}

void ChildWindow::ShowDataFromFile1Click()
{
    if (const std::optional<int> file = pickFile("Select a data file"))
        succeeded(platform::startProgram("DataScope2", {fileNames()[*file]}));
}

} // namespace datamgmt
