/*
 * Reads the files of a chart side by side and turns each into series and table records. load()
 * gets the files to read, and a task for each reads on, plots and puts the result into m_files,
 * from which plotOf() gathers the whole chart. A mutex guards the replacing of entries and the
 * gathering of intermediate plots. The outcome is put together once the tasks are done.
 */
#include "datamgmt/cycles/files/eachfilereader.h"

#include "datamgmt/core/content/shownpart.h"
#include "platform/sidebyside.h"

#include <cstring>
#include <mutex>

namespace datamgmt {
namespace {

template<typename T>
bool areSame(const NumbersPtr<T> &one, const NumbersPtr<T> &other)
{
    if (!one || !other)
        return !one && !other;
    // Compares bytes, so a NaN equals the same NaN, which == would call different. An empty vector
    // may have a null data(), which memcmp must not get.
    return one->size() == other->size()
           && (one->empty() || std::memcmp(one->data(), other->data(), one->size() * sizeof(T)) == 0);
}

// What hasn't changed is handed out again, so that the chart needn't look at it.
void keepKnown(std::vector<Series> &series, const std::vector<Series> &former)
{
    for (size_t i = 0; i < std::min(series.size(), former.size()); ++i) {
        Series &now = series[i];
        const Series &known = former[i];
        // Series are matched by their position, so one that has moved counts as new even with
        // equal numbers.
        if (now.curve == known.curve && now.part == known.part && areSame(now.x, known.x)
            && areSame(now.y, known.y) && areSame(now.records, known.records)) {
            now.x = known.x;
            now.y = known.y;
            now.records = known.records;
        }
    }
}

} // namespace

// Files that are still to come have their former curves.
PlotPtr EachFileReader::plotOf(const ChartContent &content) const
{
    auto plot = std::make_shared<Plot>();
    for (const TDataFileRec &file : content.files) {
        // Going by the content keeps the series in the order of its files, whichever was read
        // first.
        const auto known = m_files.find(file.id);
        if (file.isMissing || known == m_files.end())
            continue;
        std::ranges::copy(known->second.series, std::back_inserter(plot->series));
        if (known->second.tableRecords)
            plot->tableRecords[file.id] = known->second.tableRecords;
    }
    return plot;
}

LoadOutcome EachFileReader::load(const ChartContent &content, const ShownRanges &shown, LoadProgress progress)
{
    const ShownRange part = neededPart(content.settings.X, shown);
    const auto files = filesToRead(
        content, m_files, [this](KnownFile &known, const QString &path) { known.file = m_open(path); });
    std::vector<Result<bool>> results(files.size(), false);
    SharedProgress done(files.size(), progress.goOn);
    std::mutex showing;
    size_t left = files.size();
    platform::forEachOf(files.size(), [&](size_t i) {
        const auto &[file, known] = files[i];
        results[i] = known->file->readOn(*file, done.of(i));
        done.of(i)(100); // also of one that can't be read
        KnownFile now;
        if (results[i].value_or(false)) {
            FilePlot plot = known->file->plot(*file, content.settings, part);
            keepKnown(plot.series, known->series);
            now = {.series = std::move(plot.series),
                   .tableRecords =
                       std::make_shared<const std::vector<TableRecord>>(std::move(plot.tableRecords)),
                   .partCount = plot.partCount,
                   .hasNewInputs = plot.hasNewInputs};
        }
        const std::scoped_lock lock(showing);
        // A result of false means cancelled, and the entry keeps its former curves. After an error
        // `now` is still empty, so the former curves go and only the open file stays.
        const bool isCancelled = !results[i].value_or(true);
        if (!isCancelled) {
            // The file has to move over first, or the assignment would drop it with the old entry.
            now.file = std::move(known->file);
            *known = std::move(now);
        }
        // The last file needs no intermediate plot, as the outcome brings the full one.
        if (--left > 0)
            progress.show(plotOf(content));
    });
    LoadOutcome outcome{.plot = plotOf(content)};
    for (size_t i = 0; i < files.size(); ++i) {
        const auto &[file, known] = files[i];
        if (!results[i])
            outcome.problems.push_back({file->id, results[i].error()});
        else if (*results[i])
            outcome.partCounts[file->id] = known->partCount;
        if (known->hasNewInputs)
            outcome.withNewInputs.insert(file->id);
    }
    return outcome;
}

} // namespace datamgmt
