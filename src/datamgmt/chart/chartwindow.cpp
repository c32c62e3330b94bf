#include "datamgmt/chart/chartwindow.h"

#include "datamgmt/chart/dialogs/settingscommands.h"
#include "datamgmt/chart/loadingnote.h"
#include "datamgmt/chart/output/outputcommands.h"
#include "datamgmt/chart/placing/placingcommands.h"
#include "datamgmt/frame/boxes.h"
#include "datamgmt/frame/sortorderform.h"
#include "datastore/locate.h"
#include "formats/datafile/headerdata.h"

#include <QVBoxLayout>

#include <ranges>

namespace datamgmt {

ChartWindow::ChartWindow(Shell &shell, std::unique_ptr<const ChartKind> kind)
    : ChildWindow(shell, kind->sectionName, kind->sectionName),
      m_kind(std::move(kind)),
      m_content{.settings = m_kind->newSettings()},
      m_view(new ChartView(m_content, *m_kind)),
      m_loadingNote(new LoadingNote(m_view)),
      m_reader(m_kind->makeReader())
{
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_view);
    makeFileMenu({.afterAutoRefresh =
                      [this](QMenu *menu) {
                          if (!m_kind->undoZoomCaption.isEmpty())
                              addItem(
                                  menu, "UndoZoom1", m_kind->undoZoomCaption, [this] { m_view->undoZoom(); },
                                  "Esc");
                      },
                  .afterSaving = [this](QMenu *menu) { addSavingItems(*this, menu); },
                  .afterPreview = [this](QMenu *menu) { addPrintItems(*this, menu); },
                  .autoRefreshCaption = m_kind->autoRefreshCaption});
    QMenu *options = addMenu("Options1", "&Options");
    addSettingsItems(*this, options);
    addFileItems(options, {.afterSorting =
                               [this](QMenu *menu) {
                                   addMassItem(*this, menu);
                                   addPlacingItems(*this, menu);
                               },
                           .afterDataScope = [this](QMenu *menu) { addTableItem(*this, menu); }});
    addNextAndPrior();
    makeHelpMenu();
    connect(m_view, &ChartView::pointerMoved, this,
            [this](const QString &readOut) { this->shell().showReadOut(readOut); });
    connect(m_view, &ChartView::zoomed, this, [this] { reload(); });
    connect(m_view, &ChartView::zoomRefused, this, [] { tell("Limits of graph zoom"); });
    connect(m_view, &ChartView::edited, this, &ChartWindow::setUnsaved);
}

Result<void> ChartWindow::AddFile(const QString &path)
{
    formats::TReadDataFile reader(path);
    if (const Result<void> opened = checkOpened(reader, path); !opened)
        return opened;
    addRecordOf(path, reader);
    reload();
    return {};
}

void ChartWindow::addStandardFile()
{
    formats::TReadDataFile none{QString()};
    addRecordOf({}, none);
}

void ChartWindow::addRecordOf(const QString &path, formats::TReadDataFile &reader)
{
    formats::THeaderData header;
    reader.GetHeaderData(header);
    TDataFileRec file{.id = ++ListNum, .DataFileName = path, .StartDateTime = datastore::startOfTest(reader)};
    file.Spec_Cap = file.E0Mass = header.Mass;
    file.Area = file.E0Area = header.Area;
    file.Volume = file.E0Volume = header.Volume;
    file.C_RateC = header.C_Rate;
    file.NumOfAux = header.AUXtot;
    file.NumOfSMB = header.SMBtot;
    file.NumOfCAN = header.CANtot;
    const auto before =
        std::ranges::find(std::views::reverse(m_content.files), false, &TDataFileRec::isMissing);
    m_kind->makeCurves(file, reader, header, before == m_content.files.rend() ? nullptr : &*before,
                       m_content.settings, m_colors);
    m_content.files.push_back(std::move(file));
}

QStringList ChartWindow::fileNames() const
{
    QStringList names;
    for (const TDataFileRec &file : m_content.files)
        names << file.DataFileName;
    return names;
}

void ChartWindow::sortFiles(const FileOrder &order)
{
    std::ranges::stable_sort(m_content.files, order, [](const TDataFileRec &file) {
        return FileOrder::File{file.DataFileName, file.StartDateTime};
    });
    reload();
}

void ChartWindow::paint(QPainter &painter, const QRect &target, QSize)
{
    m_view->paint(painter, target);
}

} // namespace datamgmt
