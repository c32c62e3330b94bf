/*
 * Takes a file from its path to the grid on the screen. showFile reads the header and starts a
 * load, while reload and catchUp first locate the file again, since it may have moved or hold
 * another test by now. The load runs in m_loads; either watchLoad polls it from a timer or catchUp
 * waits for it, and both end in endLoad, which shows the grid and tells what was found. m_load
 * describes the latest load and decides what happens to its result.
 */
#include "viewer/windows/main/mainwindow.h"

#include "formats/datafile/headerdata.h"
#include "platform/files/paths.h"
#include "viewer/core/store.h"
#include "viewer/windows/boxes.h"
#include "viewer/windows/dialogs/checklist.h"
#include "viewer/windows/grid/recordgrid.h"
#include "viewer/windows/main/headerpanel.h"
#include "viewer/windows/main/progressform.h"
#include "widgets/windows/longwork.h"

namespace viewer {

using namespace std::chrono_literals;
using formats::TReadDataFile;

namespace {

constexpr auto watchInterval = 10ms;
constexpr qint64 patienceMs = 300; // a load that is done by then needs no progress window
constexpr int repairedRangeRatio = 24;

QString readingText(const QString &path)
{
    return "Reading " + platform::fileNameOf(path);
}

QString whyRefused(const TReadDataFile &reader, const QString &path)
{
    // An unknown file counts as another kind only if its note says that it isn't valid; other
    // troubles are told with their own reason.
    const bool otherKind =
        reader.FileType() == formats::ExportedTextFile
        || (reader.FileType() == formats::UnknownFile && reader.StatusNote().startsWith(u"Not valid"));
    if (otherKind)
        return "Data Scope can not open ASCII, Excel and txt file. Please open Trevik raw binary file or "
               "index file.";
    return "Error: " + healthOf(reader, path).error() + " while loading header";
}

} // namespace

void TDataScope2Form::OpenFile(const QString &path)
{
    showFile(platform::storedPath(platform::nativePath(path)), true);
}

void TDataScope2Form::showFile(const QString &path, bool hidesColumns)
{
    FileName = path;
    if (!ShowFileHeader())
        return;
    if (hidesColumns) { // which is no change by the user
        // Changed in both copies, so that the settings in use don't differ from the stored ones
        // because of it.
        for (Settings *settings : {&m_settings, &m_storedSettings})
            HideColumnsForFileType(settings->OptionalDataSettings, m_header->FileType);
    }
    startLoad({.opens = true, .keepsPlace = false});
}

// Nothing of the file before stays, whether this one is accepted or not.
bool TDataScope2Form::ShowFileHeader(bool isAutomatic)
{
    // The old load must end first, or its result could appear under the new file's name.
    m_loadWatch.stop();
    m_loads.cancel();
    m_progress->hide();
    m_header.reset();
    FoundValueRow = -1;
    const TReadDataFile reader(FileName);
    const FileFacts file = factsOf(reader);
    // The header is kept only for a file that opened. m_header thus also tells whether there is a
    // file to load, and startLoad relies on it.
    if (reader.Status() == TReadDataFile::Open)
        m_header = file.header;
    m_size = sizeOf(file.header);
    m_panel->setSmbHeader(file.smbHeader);
    mnuSTOptions->setVisible(file.offersScopeTraces());
    m_folder.LoadFilesInDir(FileName);
    Next1->setEnabled(!m_folder.isEmpty());
    Prior1->setEnabled(!m_folder.isEmpty());
    showGrid(nullptr);

    if (!m_header)
        tellFailure(whyRefused(reader, FileName), isAutomatic);
    else if (reader.GetNoBugs() == repairedRangeRatio)
        tell("Recovery Mode. Data file is corrupted due to invalid channel ratio.");
    return m_header.has_value();
}

void TDataScope2Form::tellFailure(const QString &sentence, bool isAutomatic)
{
    // The sentence is remembered in any case. An automatic refresh that fails in the same way
    // again stays silent, while a new reason or a command by the user is told.
    if (std::exchange(m_toldFailure, sentence) != sentence || !isAutomatic)
        tell(sentence);
}

bool TDataScope2Form::LocateDataFile(bool isAutomatic)
{
    // The start time, when known, helps to recognise the test if the file is no longer at its
    // place.
    const Result<QString> place =
        viewer::LocateDataFile(FileName, m_header ? std::optional(m_header->StartDateTime) : std::nullopt);
    if (!place) {
        tellFailure(place.error(), isAutomatic);
        return false;
    }
    FileName = *place;
    // The same path may hold another test by now, and then everything is read anew. Otherwise only
    // the channel is taken again, as the name may have changed.
    if (!m_header || !isTestStartedAt(FileName, m_header->StartDateTime))
        return ShowFileHeader(isAutomatic);
    m_header->TestChan = ChannelOfFile(FileName);
    return true;
}

void TDataScope2Form::reload(const Load &load)
{
    if (LocateDataFile(load.isAutomatic))
        startLoad(load);
}

// For a command that needs all of the file as it is now. Null when it failed, or the user wouldn't wait.
GridPtr TDataScope2Form::catchUp(const Load &load)
{
    if (!LocateDataFile())
        return nullptr;
    startLoad(load);
    // The timer must not run during the wait, or watchLoad could take the outcome first and leave
    // none for this call.
    m_loadWatch.stop();
    m_progress->hide();
    widgets::runInBackground(this, readingText(FileName), [this](widgets::Progress &progress) {
        // Waiting in short steps lets a cancellation be noticed within about 10 ms.
        while (!m_loads.waitFor(watchInterval) && !progress.cancelled)
            progress.done = m_loads.percentDone() / 100.0;
    });
    if (const auto outcome = m_loads.takeOutcome())
        return endLoad(*outcome);
    // Giving up the wait doesn't stop the load: the timer takes over again and shows the grid when
    // it is done.
    m_loadWatch.start();
    return nullptr;
}

void TDataScope2Form::startLoad(const Load &load)
{
    m_load = load;
    if (!load.keepsPlace)
        FoundValueRow = -1;
    // Needs a header; callers come here only after ShowFileHeader or LocateDataFile returned true.
    m_size = sizeInUse(m_size, sizeOf(*m_header));
    m_loads.start({FileName,
                   {m_settings.OptionalDataSettings, m_settings.CurrSigned, m_size},
                   m_settings.Filters,
                   m_scopeTraces,
                   m_system.ShowLostRec,
                   m_tolerances});
    m_loadTime.start();
    m_loadWatch.start(watchInterval);
    m_progress->ProgressLabel->setText(readingText(FileName));
}

void TDataScope2Form::watchLoad()
{
    if (const auto outcome = m_loads.takeOutcome()) {
        endLoad(*outcome);
        return;
    }
    // Only a newly opened file is shown while it grows. A reload leaves the former grid in place
    // until the new one is whole.
    if (GridPtr soFar = m_loads.takeGridSoFar(); soFar && m_load.opens)
        showGrid(std::move(soFar));
    m_progress->ProgressBar->setValue(m_loads.percentDone());
    if (m_loadTime.hasExpired(patienceMs))
        m_progress->show();
}

GridPtr TDataScope2Form::endLoad(const Result<GridPtr> &outcome)
{
    m_loadWatch.stop();
    m_progress->hide();
    // After a failure the grid on the screen stays as it was.
    if (!outcome) {
        tellFailure(outcome.error(), m_load.isAutomatic);
        return nullptr;
    }
    // After a success, the same failure counts as new and is told again.
    m_toldFailure.clear();
    showGrid(*outcome);
    if (m_load.selectsLastRow)
        m_grid->jumpTo((*outcome)->rows.size() - 1);
    if (m_load.tellsFindings)
        tellFindings(**outcome);
    return *outcome;
}

void TDataScope2Form::tellFindings(const Grid &grid)
{
    if (grid.traceRefusals.waveform)
        tell("Scope Trace is not available for Waveform steps in R821.");
    // The flag is raised only when there is a refusal to tell, so a load without one doesn't use
    // up the notice.
    if (grid.traceRefusals.noSamples && !std::exchange(STAmlpRmd, true))
        tell("Scope Trace is NOT avaliable for AMLP Step.");
    if (grid.traceRefusals.noColumns && !std::exchange(STShowRmd, true))
        tell("Please select Test Time or Step Time AND Current or Voltage in Options for Scope Trace data.");
    // The total is the number of the last record, not the count of those present: with 3 missing
    // and a last number of 500, it tells 3 out of 500.
    if (grid.missingTotal > 0)
        tell(QString("%1 records out of %2 were missing")
                 .arg(grid.missingTotal)
                 .arg(grid.store.records.last().RecNum));
    if (grid.anyFlagged || grid.checkCompleted)
        m_checkList->show();
}

void TDataScope2Form::showGrid(GridPtr grid)
{
    // Worked out before the grid is moved away below. A grid still being loaded gets no status
    // line and no check list, as both speak for the whole file.
    const bool complete = grid && grid->complete;
    m_panel->setTexts(headerTexts());
    m_panel->setStatusLine(complete ? grid->statusLine() : QString());
    m_checkList->setGrid(complete ? grid : nullptr);
    m_grid->setGrid(std::move(grid), m_load.keepsPlace);
    UpdateStatusBar();
}

HeaderTexts TDataScope2Form::headerTexts() const
{
    return m_header ? headerTextsOf(*m_header, m_size) : HeaderTexts();
}

} // namespace viewer
