/*
 * Offers the chart's options menu and starts another program with a data file that the user picks
 * from those of the chart.
 */
#include "datamgmt/chart/chartwindow.h"
#include "datamgmt/frame/boxes.h"
#include "datawindows/pickerdialog.h"
#include "platform/paths.h"
#include "platform/processes/programs.h"

#include <QMenu>

namespace datamgmt {

void ChartWindow::makeOptionsMenu()
{
    QMenu *menu = addMenu("Options1", "&Options");
    menu->setToolTip("Chart and curve options");
    addItem(menu, "ShowDataFromFile1", "&Data Scope from File", [this] { ShowDataFromFile1Click(); });
}

std::optional<int> ChartWindow::pickFile(const QString &caption)
{
    if (m_content.files.empty())
        return std::nullopt;
    QStringList names;
    // The names stand in the order of m_content.files, so the picked number is an index there. A
    // negative one counts as no choice, and callers can use what they get without checking the
    // range.
    for (const TDataFileRec &file : m_content.files)
        names << platform::fileNameOf(file.DataFileName);
    const std::optional<int> picked = datawindows::TDataFilePickerDlg(names, caption, this).pick();
    return picked && *picked >= 0 ? picked : std::nullopt;
}

void ChartWindow::ShowDataFromFile1Click()
{
    if (const std::optional<int> file = pickFile("Select a data file"))
        succeeded(platform::startProgram("DataScope2", {m_content.files[*file].DataFileName}));
}

} // namespace datamgmt
