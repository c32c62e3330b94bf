#include "datamgmt/statistics/frame/statisticswindow.h"

#include "datamgmt/frame/boxes.h"
#include "datamgmt/frame/sortorderform.h"
#include "datamgmt/statistics/frame/gridmodel.h"
#include "datamgmt/statistics/frame/options/statsoptionsform.h"
#include "datastore/locate.h"
#include "formats/datafile/readdatafile.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

namespace datamgmt {

StatisticsWindow::StatisticsWindow(Shell &shell, const StatisticsKind &kind, StatisticsSettings &settings)
    : ChildWindow(shell, kind.sectionName, kind.caption),
      m_kind(kind),
      m_settings(settings),
      m_grid(gridView("StatsStringGrid", new GridModel))
{
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(makeHeader());
    layout->addWidget(m_grid, 1);
    makeMenus();
}

QWidget *StatisticsWindow::makeHeader()
{
    auto *left = new widgets::Form, *right = new widgets::Form;
    for (const HeaderLine &line : m_kind.headerLines) {
        QLabel *label = widgets::label(line.label);
        label->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
        m_labels.push_back((line.isOnTheRight ? right : left)->add(line.caption, label));
    }
    return widgets::row({left, right});
}

void StatisticsWindow::makeMenus()
{
    makeFileMenu({.afterSaving =
                      [this](QMenu *menu) {
                          addItem(menu, "SavethischartasMetafile1", "Save this chart as &Metafile",
                                  [] { tell("Not available yet."); });
                          addItem(menu, "Saveastext1", "Save as text",
                                  [this] { whenComplete("Saving", [this] { Saveastext1Click(); }); });
                      },
                  .afterPreview =
                      [this](QMenu *menu) {
                          addItem(menu, "Print2", "Print &this chart",
                                  [this] { whenComplete("Printing", [this] { Print2Click(); }); });
                      }});
    findChild<QAction *>("AutoRefresh1")->setToolTip("Set time intervals to auto refresh the grid.");
    QMenu *options = addMenu("Options1", "&Options");
    addItem(options, "Options2", "&Options", [this] { Options2Click(); });
    addFileItems(options, {.afterSorting =
                               [this](QMenu *menu) {
                                   addItem(menu, "Copytoclipboard1", "Copy to clipboard", [this] {
                                       whenComplete("Copying", [this] { Copytoclipboard1Click(); });
                                   });
                                   menu->addSeparator();
                               },
                           .afterDataScope = {}});
    makeHelpMenu();
}

Result<platform::DateTime> StatisticsWindow::checkFile(const QString &path)
{
    formats::TReadDataFile reader(path);
    if (const Result<void> opened = checkOpened(reader, path); !opened)
        return failure(opened.error());
    return datastore::startOfTest(reader);
}

Result<void> StatisticsWindow::AddFile(const QString &path)
{
    return checkFile(path).transform([&](platform::DateTime start) {
        m_files.push_back({++ListNum, path, start});
        m_settings.resetColumns();
        refresh();
    });
}

void StatisticsWindow::addStandardFile()
{
    m_files.push_back({.id = ++ListNum});
}

QStringList StatisticsWindow::fileNames() const
{
    QStringList names;
    for (const DataFile &file : m_files)
        names << file.DataFileName;
    return names;
}

void StatisticsWindow::Options2Click()
{
    TStatsOptionsForm options(fileNames(), m_settings, newOptionsPart(), this);
    if (!options.edit())
        return;
    std::vector<DataFile> kept;
    for (const int index : options.keptFiles())
        kept.push_back(m_files[size_t(index)]);
    m_files = std::move(kept);
    setUnsaved();
    refresh();
}

void StatisticsWindow::sortFiles(const FileOrder &order)
{
    std::ranges::stable_sort(m_files, order, [](const DataFile &file) {
        return FileOrder::File{file.DataFileName, file.StartDateTime};
    });
    refresh();
}

} // namespace datamgmt
