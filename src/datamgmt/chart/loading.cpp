/*
 * Loads the files of a chart window and brings the result back into its plot. refresh() gathers
 * requests into one startLoad(), which gives a copy of the content to work started through
 * m_loads. That work finds the files, runs the reader and posts moved places, progress and partial
 * plots back to the window. takeOutcome() then settles what to tell the user, keeps the former
 * curves of files that failed and may ask for a further load when a file has new inputs.
 */
#include "datamgmt/chart/chartwindow.h"
#include "datamgmt/chart/loadingnote.h"
#include "datamgmt/frame/boxes.h"
#include "formats/datafile/headerdata.h"

namespace datamgmt {
namespace {

LoadOutcome load(ChartReader &reader, const ChartContent &content, const ShownRanges &shown,
                 const LoadProgress &progress)
{
    try {
        return reader.load(content, shown, progress);
    } catch (const std::bad_alloc &) {
        // The plot is empty but not null, because takeOutcome() dereferences it. With each file
        // listed as a problem, withLost() can bring back the curves of the last plot.
        LoadOutcome outcome{.plot = std::make_shared<Plot>()};
        for (const TDataFileRec &file : content.files)
            outcome.problems.push_back({file.id, "There is not enough memory for this chart."});
        return outcome;
    }
}

} // namespace

// A curve whose axis no longer shows its quantity stays off until the user switches it on again.
void ChartWindow::dropUnfittingCurves()
{
    for (TDataFileRec &file : m_content.files) {
        for (TCurveSettings &curve : file.curves) {
            // The order of the conditions matters: Yaxis is checked against YAxisCount before it
            // serves as an index. A curve that is off stays off, whatever its axis shows.
            curve.Plotted = curve.Plotted && curve.Yaxis < YAxisCount
                            && m_kind->fits(curve, m_content.settings.Y[curve.Yaxis].Data);
        }
    }
}

// Several files may be added in a row; they need one load.
void ChartWindow::refresh(bool isAutomatic)
{
    // exchange() gives the former value, so only the first request sets the timer. Those that
    // follow before startLoad() find the flag set and add nothing. With an interval of 0 the load
    // starts once control is back in the event loop.
    if (!std::exchange(m_loadIsAsked, true))
        QTimer::singleShot(0, this, [this, isAutomatic] { startLoad(isAutomatic); });
}

Result<QString> ChartWindow::locateFile(int index)
{
    TDataFileRec &file = m_content.files.at(index);
    // transform() runs only when the search succeeds, so a failed one leaves the stored name as it
    // was and passes its error on.
    return locateTest(file.DataFileName, file.StartDateTime).transform([&](const QString &place) {
        return file.DataFileName = place;
    });
}

void ChartWindow::fileHasMoved(int id, const QString &place)
{
    // The file is sought by id, not by index, since the list may have changed while the work ran.
    // If the id is gone, nothing happens.
    const auto file = std::ranges::find(m_content.files, id, &TDataFileRec::id);
    if (file != m_content.files.end())
        file->DataFileName = place;
}

void ChartWindow::startLoad(bool isAutomatic)
{
    // Cleared before the content is copied, so that a change made after this point gets a load of
    // its own.
    m_loadIsAsked = false;
    m_loadingNote->begin();
    dropUnfittingCurves();
    // The work gets a copy and so doesn't touch the window's content. The general time stamp
    // setting is added to the copy alone and doesn't end up in the chart's own settings.
    ChartContent asked = m_content;
    asked.settings.XUseDataPtTime |= shell().GeneralSettings.UseTimeStamp;
    const auto work = [this, reader = m_reader, content = std::move(asked),
                       shown = m_view->shownRanges()](const WorkTicket &ticket) mutable {
        std::vector<LoadOutcome::Problem> gone;
        for (TDataFileRec &file : content.files) {
            // A file already marked as missing isn't searched for; its name passes as its place
            // and the reader gets it as it is.
            const Result<QString> place =
                file.isMissing ? file.DataFileName : locateTest(file.DataFileName, file.StartDateTime);
            if (!place) {
                gone.push_back({file.id, place.error()});
                file.isMissing = true; // another test may have its name
            } else if (*place != file.DataFileName) {
                // This load uses the new place at once through the copy, while the window's own
                // record changes by the posted call.
                file.DataFileName = *place;
                ticket.post([this, id = file.id, place = *place] { fileHasMoved(id, place); });
            }
        }
        std::atomic<int> told = 0;
        const LoadProgress progress{
            .goOn =
                [&](int percent) {
                    // Only a changed percentage is posted: 0, 0, 1, 1, 2 gives two posts, since
                    // told starts at 0. The returned value lets the reader stop once the load is
                    // no longer wanted.
                    if (told.exchange(percent) != percent)
                        ticket.post([this, percent] { m_loadingNote->tell(percent); });
                    return ticket.isWanted();
                },
            .show =
                [&](const PlotPtr &soFar) {
                    // When this runs, m_toldProblems still holds the failures of the load before,
                    // so their kept curves stay in view while the new plot grows.
                    ticket.post([this, soFar] { m_view->setPlot(withLost(*soFar, m_toldProblems)); });
                }};
        LoadOutcome outcome = load(*reader, content, shown, progress);
        // What the search found comes first, before the problems of the reader.
        outcome.problems.insert(outcome.problems.begin(), gone.begin(), gone.end());
        return outcome;
    };
    m_loads.start(work, [this, isAutomatic](LoadOutcome outcome) {
        m_loadingNote->end();
        takeOutcome(std::move(outcome), isAutomatic);
        loadingEnded();
    });
}

// A file that can't be read any more keeps the curves that it had.
PlotPtr ChartWindow::withLost(const Plot &plot, const std::set<int> &files) const
{
    // Works on a copy, since the given plot stays unchanged. A file that has at least one series
    // in the new plot is skipped, so that no former curve is added beside its new one.
    auto whole = std::make_shared<Plot>(plot);
    for (const int file : files) {
        if (std::ranges::find(plot.series, file, &Series::file) != plot.series.end())
            continue;
        std::ranges::copy_if(m_lastPlot->series, std::back_inserter(whole->series),
                             [file](const Series &former) { return former.file == file; });
        if (const auto known = m_lastPlot->tableRecords.find(file); known != m_lastPlot->tableRecords.end())
            whole->tableRecords.insert(*known);
        if (const auto known = m_lastPlot->recordPlaces.find(file); known != m_lastPlot->recordPlaces.end())
            whole->recordPlaces.insert(*known);
    }
    // Brings the added series back among the others in the order of the file list. Being stable,
    // the sort keeps the order within a file; series whose file is no longer listed go to the end.
    std::ranges::stable_sort(whole->series, {}, [&](const Series &series) {
        return std::ranges::find(m_content.files, series.file, &TDataFileRec::id);
    });
    return whole;
}

// A restart has given the test more inputs. Their curves move others in the list, so that the file gets a new
// id: what was read for the old places counts no more.
void ChartWindow::offerNewInputs(TDataFileRec &file)
{
    formats::TReadDataFile reader(file.DataFileName);
    formats::THeaderData header;
    reader.GetHeaderData(header);
    // Curves and colors are tried out on copies. If the file offers no more curves than it has,
    // both are dropped and no load follows, which keeps an unchanged file from being loaded again
    // and again.
    TDataFileRec offered = file;
    AutoColors colors = m_colors;
    m_kind->makeCurves(offered, reader, header, &file, m_content.settings, colors);
    if (offered.curves.size() <= file.curves.size())
        return;
    // Curves known by type and number keep their present settings; the others keep those that
    // makeCurves() gave them.
    for (TCurveSettings &curve : offered.curves) {
        const auto known = std::ranges::find_if(file.curves, [&](const TCurveSettings &former) {
            return former.CurveType == curve.CurveType && former.Number == curve.Number;
        });
        if (known != file.curves.end())
            curve = *known;
    }
    offered.id = ++ListNum;
    file = std::move(offered);
    refresh(true);
}

void ChartWindow::takeOutcome(LoadOutcome outcome, bool isAutomatic)
{
    // Parts are added but not taken away: a count of 3 for a curve with one part adds two in the
    // curve's color, while a count of 1 leaves three parts alone.
    for (TDataFileRec &file : m_content.files) {
        for (TCurveSettings &curve : file.curves) {
            if (const size_t count = outcome.partCounts[file.id]; count > curve.parts.size())
                curve.parts.resize(count, {.CurveColor = curve.CurveColor});
        }
    }
    QStringList sentences;
    std::set<int> failed;
    for (const auto &[file, sentence] : outcome.problems) {
        if (!m_content.file(file))
            continue; // removed meanwhile
        // Noted even when nothing is said, because this set replaces m_toldProblems. A file that
        // can be read again thus drops out, and its next failure is told anew.
        failed.insert(file);
        if (!isAutomatic || !m_toldProblems.contains(file))
            sentences << sentence;
    }
    // A damage is told once for each wording, also when the user asked for the load.
    for (const auto &[file, sentence] : outcome.damages) {
        if (m_content.file(file) && m_toldDamages.insert(sentence).second)
            sentences << sentence;
    }
    m_toldProblems = std::move(failed);
    // withLost() needs the new set of failures but still the old m_lastPlot, so the set is
    // replaced before and the plot only with the result.
    m_lastPlot = withLost(*outcome.plot, m_toldProblems);
    m_view->setPlot(m_lastPlot);
    for (TDataFileRec &file : m_content.files) {
        if (outcome.withNewInputs.contains(file.id))
            offerNewInputs(file);
    }
    // Several files can bring the same sentence, as they do when memory runs out.
    sentences.removeDuplicates();
    if (!sentences.isEmpty())
        platform::notify({.text = listedLines(sentences), .severity = platform::Severity::Warning});
}

} // namespace datamgmt
