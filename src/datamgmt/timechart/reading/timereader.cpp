#include "datamgmt/timechart/reading/timereader.h"

#include "datamgmt/core/content/shownpart.h"

namespace datamgmt {
namespace {

bool showsScopeTraces(const TChartSettings &settings, const ShownRanges &shown)
{
    constexpr double widest = 2; // s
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
            std::ranges::copy(known->second->series(), std::back_inserter(plot->series));
            if (known->second->places().x)
                plot->recordPlaces[file.id] = known->second->places();
        }
    }
    keepPart(part, plot->series);
    return plot;
}

PlotPtr TimeReader::withScopeTraces(Plot plot, ShownRange part, const GoOn &goOn) const
{
    for (const auto &[id, file] : m_files) {
        const ScopeTraces traces = file->scopeTracesIn(part, [&] { return goOn(100); });
        makeRoomFor(traces, plot.series);
        std::ranges::copy(traces.lines, std::back_inserter(plot.series));
        plot.scopeTraces += traces.records.size();
    }
    return std::make_shared<Plot>(std::move(plot));
}

LoadOutcome TimeReader::load(const ChartContent &content, const ShownRanges &shown, LoadProgress progress)
{
    std::erase_if(m_files, [&](const auto &known) { return !content.file(known.first); });
    const ShownRange part = neededPart(content.settings.X, shown, 0);
    const auto show = [&] { progress.show(plotOf(content, part)); };
    TChartSettings settings = content.settings;
    settings.XUseDataPtTime |= UseTimeStamp;
    LoadOutcome outcome;
    for (const TDataFileRec &file : content.files) {
        if (file.isMissing)
            continue;
        std::unique_ptr<FileCurves> &known = m_files[file.id];
        if (!known || known->name() != file.DataFileName)
            known = std::make_unique<FileCurves>(file.DataFileName,
                                                 known ? known->series() : std::vector<Series>());
        const Result<bool> isWhole = known->update(file, settings, progress.goOn, show);
        if (!isWhole) {
            outcome.problems.push_back({file.id, isWhole.error()});
            m_files.erase(file.id);
        } else if (!*isWhole) {
            break;
        } else if (&file != &content.files.back()) {
            show();
        }
    }
    outcome.plot = plotOf(content, part);
    if (showsScopeTraces(content.settings, shown))
        outcome.plot = withScopeTraces(*outcome.plot, shown.X, progress.goOn);
    return outcome;
}

} // namespace datamgmt
