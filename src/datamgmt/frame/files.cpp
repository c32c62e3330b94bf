#include "datamgmt/frame/boxes.h"
#include "datamgmt/frame/childwindow.h"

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

} // namespace datamgmt
