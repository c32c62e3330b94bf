/*
 * Reads a chart's files side by side and puts their curves into one plot. In load() each file
 * updates its own FileCurves; when that has something to show, its series and places are copied
 * into m_files and plotOf() builds a plot from the copies of all files. Once all are done, those
 * that failed are dropped, and a narrow enough view gets its scope traces on top.
 */
#include "datamgmt/timechart/reading/timereader.h"

#include "datamgmt/core/content/shownpart.h"
#include "platform/sidebyside.h"

#include <mutex>

namespace datamgmt {
namespace {

bool showsScopeTraces(const TChartSettings &settings, const ShownRanges &shown)
{
    constexpr double widest = 2; // s
    // XScale brings the width back to seconds: at 60, a width of 0.03 is 1.8 s and qualifies.
    return settings.AllowScopeTrace && shown.isZoomed
           && timeXChoice(settings.X.Data).quantity == TimeXQuantity::Time
           && (shown.X.max - shown.X.min) * settings.XScale <= widest;
}

} // namespace

// All files as far as they are read; those that aren't finished yet keep their former curves.
PlotPtr TimeReader::plotOf(const ChartContent &content, ShownRange part) const
{
    auto plot = std::make_shared<Plot>();
    for (const TDataFileRec &file : content.files) {
        if (const auto known = m_files.find(file.id); known != m_files.end()) {
            std::ranges::copy(known->second.series, std::back_inserter(plot->series));
            if (known->second.places.x)
                plot->recordPlaces[file.id] = known->second.places;
        }
    }
    keepPart(part, plot->series);
    return plot;
}

// Takes the plot by value because makeRoomFor() changes its series, while the caller's plot stays
// as it was.
PlotPtr TimeReader::withScopeTraces(Plot plot, ShownRange part, const GoOn &goOn) const
{
    for (const auto &[id, file] : m_files) {
        const ScopeTraces traces = file.file->scopeTracesIn(part, [&] { return goOn(100); });
        makeRoomFor(traces, plot.series);
        std::ranges::copy(traces.lines, std::back_inserter(plot.series));
        plot.scopeTraces += traces.records.size();
    }
    return std::make_shared<Plot>(std::move(plot));
}

LoadOutcome TimeReader::load(const ChartContent &content, const ShownRanges &shown, LoadProgress progress)
{
    const ShownRange part = neededPart(content.settings.X, shown, 0);
    TChartSettings settings = content.settings;
    // Either the chart's setting or that of the reader is enough.
    settings.XUseDataPtTime |= UseTimeStamp;

    const auto files = filesToRead(content, m_files, [](KnownFile &known, const QString &path) {
        known.file = std::make_unique<FileCurves>(path, known.series);
    });
    std::vector<Result<bool>> results(files.size(), false);
    SharedProgress done(files.size(), progress.goOn);
    std::mutex showing;
    size_t left = files.size();
    platform::forEachOf(files.size(), [&](size_t i) {
        const auto &[file, known] = files[i];
        // Call it only with `showing` held: plotOf() reads the copies of all files while others
        // are still being updated.
        const auto take = [&] {
            known->series = known->file->series();
            known->places = known->file->places();
        };
        results[i] = known->file->update(*file, settings, done.of(i), [&] {
            const std::scoped_lock lock(showing);
            take();
            progress.show(plotOf(content, part));
        });
        done.of(i)(100); // also of one that can't be read
        const std::scoped_lock lock(showing);
        // After an error or a plain false the former copies stay.
        if (results[i].value_or(false))
            take();
        // `left` is counted under the lock, so just one file finds itself the last. It shows
        // nothing, as the final plot comes with the outcome.
        if (--left > 0)
            progress.show(plotOf(content, part));
    });
    LoadOutcome outcome;
    for (size_t i = 0; i < files.size(); ++i) {
        const int file = files[i].first->id;
        if (results[i]) {
            if (files[i].second->file->hasNewInputs(*files[i].first))
                outcome.withNewInputs.insert(file);
            if (const QString damage = files[i].second->file->damage(); !damage.isEmpty())
                outcome.damages.push_back({file, damage});
            continue;
        }
        outcome.problems.push_back({file, results[i].error()});
        // Has to happen before the final plotOf(), or the former curves of a file that failed
        // would stay in the plot.
        m_files.erase(file);
    }
    outcome.plot = plotOf(content, part);
    if (showsScopeTraces(content.settings, shown))
        outcome.plot = withScopeTraces(*outcome.plot, shown.X, progress.goOn);
    return outcome;
}

} // namespace datamgmt
