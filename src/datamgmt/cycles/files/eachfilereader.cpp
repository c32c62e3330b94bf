#include "datamgmt/cycles/files/eachfilereader.h"

#include "datamgmt/core/content/shownpart.h"

#include <cstring>

namespace datamgmt {
namespace {

template<typename T>
bool areSame(const NumbersPtr<T> &one, const NumbersPtr<T> &other)
{
    if (!one || !other)
        return !one && !other;
    return one->size() == other->size()
           && std::memcmp(one->data(), other->data(), one->size() * sizeof(T)) == 0;
}

// What hasn't changed is handed out again, so that the chart needn't look at it.
void keepKnown(std::vector<Series> &series, const std::vector<Series> &former)
{
    for (size_t i = 0; i < std::min(series.size(), former.size()); ++i) {
        Series &now = series[i];
        const Series &known = former[i];
        if (now.curve == known.curve && now.part == known.part && areSame(now.x, known.x)
            && areSame(now.y, known.y) && areSame(now.records, known.records)) {
            now.x = known.x;
            now.y = known.y;
            now.records = known.records;
        }
    }
}

} // namespace

// What there is so far. The files that are still to come keep their curves meanwhile.
PlotPtr EachFileReader::withFormer(Plot plot, const ChartContent &content) const
{
    const int last = plot.series.empty() ? 0 : plot.series.back().file;
    auto file = std::ranges::find(content.files, last, &TDataFileRec::id);
    for (file += file != content.files.end(); file != content.files.end(); ++file) {
        if (const auto known = m_files.find(file->id); known != m_files.end())
            plot.series.insert(plot.series.end(), known->second.series.begin(), known->second.series.end());
    }
    return std::make_shared<Plot>(std::move(plot));
}

LoadOutcome EachFileReader::load(const ChartContent &content, const ShownRanges &shown, LoadProgress progress)
{
    std::erase_if(m_files, [&](const auto &known) { return !content.file(known.first); });
    const ShownRange part = neededPart(content.settings.X, shown);
    Plot plot;
    LoadOutcome outcome;
    for (const TDataFileRec &file : content.files) {
        if (file.isMissing)
            continue;
        KnownFile &known = m_files[file.id];
        if (!known.file || known.file->name() != file.DataFileName)
            known = {m_open(file.DataFileName), {}};
        const Result<bool> isWhole = known.file->readOn(file, progress.goOn);
        if (!isWhole) {
            outcome.problems.push_back({file.id, isWhole.error()});
            continue;
        }
        if (!*isWhole)
            break;
        FilePlot ofFile = known.file->plot(file, content.settings, part);
        keepKnown(ofFile.series, known.series);
        known.series = std::move(ofFile.series);
        outcome.partCounts[file.id] = ofFile.partCount;
        plot.series.insert(plot.series.end(), known.series.begin(), known.series.end());
        plot.tableRecords[file.id] =
            std::make_shared<const std::vector<TableRecord>>(std::move(ofFile.tableRecords));
        progress.show(withFormer(plot, content));
    }
    outcome.plot = std::make_shared<Plot>(std::move(plot));
    return outcome;
}

} // namespace datamgmt
