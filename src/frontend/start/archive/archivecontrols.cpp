/*
 * Lets a start take its data from an archived test: either the initial values alone, or what is
 * needed to append to that test. Ticking the box runs appendChanged and beginAppend, which choose
 * the file, its procedure and the restart point; the buttons repeat single steps of that.
 * FillFromRestartPoint keeps the point and hands it to the panel and the page. At the end fill()
 * writes the choices into the start record.
 */
#include "frontend/start/archive/archivecontrols.h"

#include "frontend/start/advanced/advancedpanel.h"
#include "frontend/start/archive/disprecordsform.h"
#include "frontend/start/archive/selectarchtestform.h"
#include "frontend/start/dialog/procedurelist.h"
#include "frontend/start/pages/generalpage.h"
#include "frontend/start/rules/fieldtexts.h"
#include "frontend/start/rules/folders.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/state/state.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "records/devices/chambermode.h"
#include "widgets/fields/controls.h"

#include <QVBoxLayout>

namespace frontend::start {
namespace {

// So many records are read for the operator to choose from.
constexpr int listedRecords = 20;

bool loadRefreshSettings(int channel, const QString &path)
{
    // Holds the characters that the engine reads through the pointer, so it has to live until the
    // call returns.
    const QByteArray name = platform::toAnsi(path);
    const char *const characters = name.constData();
    return dll::LoadSettingsFromVB(qint16(channel), &characters);
}

// Returns whether it went well, or else tells why not.
template<typename T>
bool orAlert(const Result<T> &result)
{
    if (!result)
        alert(result.error());
    return result.has_value();
}

} // namespace

ArchiveControls::ArchiveControls(ProcedureList &procedures, GeneralPage &page)
    : m_procedures(procedures),
      m_page(page),
      StartArchTestCheck(widgets::checkBox("StartArchTestCheck", "Append to archived test")),
      UseSMBRefreshCB(widgets::checkBox("UseSMBRefreshCB", "Use SMB Refresh from file")),
      GetInitDataBtn(widgets::button("GetInitDataBtn", "Get initial data from data file",
                                     [this] { takeInitialData(); })),
      GetProcBtn(widgets::button("GetProcBtn", "Get procedure from data file", [this] { takeProcedure(); })),
      RemLastRecsBtn(
          widgets::button("RemLastRecsBtn", "Remove last record(s)", [this] { removeLastRecords(); }))
{
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(widgets::row(
        {StartArchTestCheck, widgets::stretch, UseSMBRefreshCB, GetInitDataBtn, GetProcBtn, RemLastRecsBtn}));
    // setChecked from the code comes here too, whenever it changes the box, so m_panel must be
    // there before that.
    connect(StartArchTestCheck, &QCheckBox::toggled, this, &ArchiveControls::appendChanged);
}

void ArchiveControls::reset(bool jump)
{
    switchOff();
    offerAppend(true);
    // Unticking a box that wasn't ticked sends no signal, so the buttons are set here in any case.
    showButtons();
    setHidden(jump || settings().hasWideBoards());
}

void ArchiveControls::switchOff()
{
    StartArchTestCheck->setChecked(false);
    UseSMBRefreshCB->setChecked(false);
    UseSMBRefreshCB->hide();
}

void ArchiveControls::offerAppend(bool offered)
{
    // A disabled box can still be ticked, and fill() would go on appending.
    if (!offered)
        StartArchTestCheck->setChecked(false);
    StartArchTestCheck->setEnabled(offered);
}

void ArchiveControls::restorePoint()
{
    // The point is also kept after taking initial data, when nothing is appended; the box tells
    // the two apart.
    if (StartArchTestCheck->isChecked() && m_point)
        m_panel->showPoint(*m_point);
}

void ArchiveControls::fill(records::TAdvancedStartData &record) const
{
    const bool appends = StartArchTestCheck->isChecked();
    record.AppendToArchive = records::wordBool(appends);
    record.UseSMBRefresh = records::wordBool(UseSMBRefreshCB->isChecked());
    // When appending, 0 stands for the last record, and 480 for record 480.
    record.SelectedRecord = appends ? RestartRecordNumber : 0;
    record.AddShelfTime = records::wordBool(appends && ShelfTimeChoice);
}

int ArchiveControls::chamberBefore() const
{
    const bool isTold = StartArchTestCheck->isChecked() && m_point
                        && settings().Environmental_Chamber != records::CanChamberPerChannel;
    return isTold ? m_point->chamber : 0;
}

void ArchiveControls::appendChanged(bool on)
{
    // Cleared before either branch, so that no point of an earlier file is left if the new choice
    // fails.
    m_point.reset();
    RestartRecordNumber = 0;
    ShelfTimeChoice = false;
    if (on && !beginAppend()) {
        // This calls appendChanged again with false, and that call does the clearing up below.
        StartArchTestCheck->setChecked(false);
    } else if (!on) {
        m_page.setAppendedFile({});
        m_page.chamberList()->propose();
        m_page.chamberList()->setNeededByCaller(false);
        m_panel->resetCounters();
        showButtons();
    }
}

bool ArchiveControls::beginAppend()
{
    m_fileName = selectArchivedTest(this);
    // Reading the name first shows whether the file can be read, before anything on the page
    // changes.
    if (m_fileName.isEmpty() || !orAlert(GetDataFileProcName(inArchive(m_fileName))))
        return false;
    showButtons();
    m_page.setAppendedFile(m_fileName);
    UseSMBRefreshCB->setChecked(false);
    UseSMBRefreshCB->hide();
    takeProcedure();
    // Fills m_point, which the lines below use without asking.
    if (!FillFromRestartPoint(0))
        return false;
    if (settings().Environmental_Chamber != records::CanChamberPerChannel)
        m_page.chamberList()->propose(m_point->chamber);
    // The caller needs the chamber if the test had one and stopped in a subroutine. A level that
    // can't be read counts as 0, outside a subroutine.
    m_page.chamberList()->setNeededByCaller(settings().Environmental_Chamber != records::NoChambers
                                            && m_point->chamber != 0
                                            && GetDataFileSubLevel(inArchive(m_fileName)).value_or(0) > 0);
    if (m_point->regimeLine > 0)
        alert(QString("This test is line %1 of a regime. If it goes on, it ends with its own procedure: no "
                      "further line of the regime follows.")
                  .arg(m_point->regimeLine));
    return true;
}

void ArchiveControls::showButtons()
{
    const bool appends = StartArchTestCheck->isChecked();
    GetInitDataBtn->setVisible(!appends);
    GetProcBtn->setVisible(appends);
    RemLastRecsBtn->setVisible(appends);
}

void ArchiveControls::takeProcedure()
{
    const QString path = inArchive(m_fileName);
    const Result<QString> name = GetDataFileProcName(path);
    if (!orAlert(name))
        return;
    if (m_procedures.choose(*name)) {
        alert(
            "Only the procedure name has been extracted from the data file and the procedure itself may have "
            "been changed.");
        if (GetDataFileSubLevel(path).value_or(0) > 0)
            alert(m_fileName + " was stopped when executing a subroutine. If the procedure " + *name
                  + " is selected, the test will resume the subroutine sequence.");
    } else {
        // Else the procedure chosen before would stay, and look like the one from the file.
        m_procedures.chooseNone();
        alert("The procedure " + *name
              + " does not exist in the Procedur folder. Please select a procedure.");
    }
    alert("NOTE! Specific values and rates are extracted and used from this data file.");
}

void ArchiveControls::takeInitialData()
{
    // A cancelled choice empties m_fileName. The buttons that need it are shown while appending,
    // and beginAppend sets it anew before that.
    m_fileName = selectArchivedTest(this);
    if (m_fileName.isEmpty())
        return;
    const QString path = inArchive(m_fileName);
    const Result<QString> name = GetDataFileProcName(path);
    if (!orAlert(name))
        return;
    if (!m_procedures.choose(*name))
        m_procedures.chooseNone();
    if (!FillFromRestartPoint(0))
        return;

    // The box is ticked, and then shown, only if the engine reports that it loaded the settings.
    UseSMBRefreshCB->setChecked(loadRefreshSettings(m_panel->channel(), path));
    if (UseSMBRefreshCB->isChecked())
        UseSMBRefreshCB->show();
    m_page.proposeFileName(platform::baseNameOf(m_fileName));
}

void ArchiveControls::removeLastRecords()
{
    // No record is deleted here: the choice is kept as a number, which fill() passes on.
    const auto records = readLastRecords(inArchive(m_fileName), listedRecords);
    if (!orAlert(records))
        return;
    DispRecordsForm form(*records, this);
    // The order matters: the shelf time is taken only after the chosen point has been read.
    if (widgets::runModal(form) && form.SelectedRecord() > 0 && FillFromRestartPoint(form.SelectedRecord()))
        ShelfTimeChoice = form.AddShelfTime();
}

bool ArchiveControls::FillFromRestartPoint(int recordNumber)
{
    const Result<RestartPoint> point = ReadRestartPoint(inArchive(m_fileName), recordNumber);
    if (!orAlert(point))
        return false;
    // Reached only after a good read; otherwise the former point and record number stay together.
    m_point = *point;
    RestartRecordNumber = recordNumber;
    m_panel->showPoint(*point);
    m_page.showRates(*point);
    alert(recordNumber < 1 ? "Initial data from the last data record"
                           : "Initial data from data record " + signedText(recordNumber));
    return true;
}

} // namespace frontend::start
