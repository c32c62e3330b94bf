/*
 * Builds the grid of cycle statistics, with a column for each cycle that occurs in any file.
 * shownOf walks through one file and picks the plotted values of the cycles in range. cycleGrid
 * merges the cycles of all files into one sorted list, and rowsOf spreads each file's values over
 * it, leaving gaps where a file lacks a cycle. The files are worked on side by side in two rounds,
 * because the second needs the merged list. StatisticsGrid then adds the summary.
 */
#include "datamgmt/statistics/cyclestats/cyclegrid.h"

#include "datamgmt/cycles/cyclevalues.h"
#include "datamgmt/statistics/core/keptfiles.h"
#include "formats/cyclerange.h"
#include "platform/texts/numbers.h"

namespace datamgmt {
namespace {

// When a restarted test counts its cycles from the first again, these are others than before.
struct Cycle {
    // Compared in this order, so cycle 5 before a restart comes ahead of cycle 1 after it.
    int restarts, number;
    auto operator<=>(const Cycle &) const = default;
};

// What the grid shows of one file.
struct ShownCycles {
    std::vector<Cycle> cycles;
    std::vector<double> values; // of each cycle, in the order of the plotted columns
};

std::optional<double> valueOf(const CycleValues &at, const TColumnSettings &column)
{
    const CycleCurveInfo &curve = cycleCurves()[size_t(column.CurveType)];
    // A column applies either to charge or to discharge; in the other one it has nothing to say.
    if (curve.ofCharge != at.isCharge())
        return std::nullopt;
    const std::optional<double> value = at.valueOf(curve.curve);
    using enum CycleCurve;
    // A missing value of these two becomes 0, returned before scale and offset are applied.
    if (!value && (curve.curve == CF || curve.curve == DF)) // the voltage stayed
        return 0;
    if (!value || (curve.curve == DCRES && *value == 0)) // not measured
        return std::nullopt;
    return *value * column.YScale + column.YOffset;
}

ShownCycles shownOf(const FileCycles &file, const CycleStatisticsSettings &settings,
                    const std::vector<TColumnSettings> &columns)
{
    const formats::CycleRange range(settings.XCapRangeStr);
    CycleValues at(file, {.UsePCycle = settings.ShowPCycle,
                          .FadeRateInitCyc = settings.FadeRateInitCyc,
                          .DCResStep = settings.DCResStep});
    ShownCycles shown;
    Cycle cycle{0, 0};
    while (at.next()) {
        // A falling number means a restart: 1, 2, 3, 1 give {0, 1}, {0, 2}, {0, 3}, {1, 1}. This
        // comes before the range check, so that restarts among the skipped cycles count too.
        cycle = {cycle.restarts + (at.cycle() < cycle.number), at.cycle()};
        if (!range.holds(cycle.number))
            continue;
        // Several steps of `at` may belong to one cycle; they share one set of values.
        if (shown.cycles.empty() || shown.cycles.back() != cycle) {
            shown.cycles.push_back(cycle);
            shown.values.resize(shown.cycles.size() * columns.size(), noValue);
        }
        // Taken anew in each pass, as the resize may have moved the values.
        double *const values = shown.values.data() + shown.values.size() - columns.size();
        // A column without a value in this step keeps what an earlier step of the same cycle gave
        // it.
        for (size_t i = 0; i < columns.size(); ++i)
            values[i] = valueOf(at, columns[i]).value_or(values[i]);
    }
    return shown;
}

std::vector<double> rowsOf(const ShownCycles &shown, const std::vector<Cycle> &cycles, size_t lines)
{
    // The first line is that of the file's name and stays empty. With 3 cycles, the first column's
    // value for the second cycle goes to 1 * 3 + 1 = 4.
    std::vector<double> rows((lines + 1) * cycles.size(), noValue);
    auto place = cycles.begin();
    for (size_t i = 0; i < shown.cycles.size(); ++i) {
        // Both lists ascend, so each search can begin where the last one ended. The cycle is found
        // exactly, as `cycles` holds those of every file.
        place = std::lower_bound(place, cycles.end(), shown.cycles[i]);
        for (size_t line = 0; line < lines; ++line)
            rows[(line + 1) * cycles.size() + size_t(place - cycles.begin())] =
                shown.values[i * lines + line];
    }
    return rows;
}

} // namespace

StatisticsGrid cycleGrid(const std::vector<CellCycles> &files, const CycleStatisticsSettings &settings)
{
    std::vector<TColumnSettings> columns;
    std::ranges::copy_if(settings.ColumnSettings, std::back_inserter(columns), &TColumnSettings::Plotted);
    std::vector<ShownCycles> shown(files.size());
    // Each call writes to its own element of a vector already at full size, so no lock is needed.
    platform::forEachOf(files.size(),
                        [&](size_t i) { shown[i] = shownOf(*files[i].cycles, settings, columns); });

    std::vector<Cycle> cycles;
    for (const ShownCycles &each : shown)
        cycles.insert(cycles.end(), each.cycles.begin(), each.cycles.end());
    std::ranges::sort(cycles);
    // Unique removes just neighbours that are equal, hence the sorting before it.
    cycles.erase(std::ranges::unique(cycles).begin(), cycles.end());

    QStringList titles;
    // The title leaves out the restarts, so a restarted test can have two columns named "Cycle 1".
    for (const Cycle &cycle : cycles)
        titles << QString("Cycle %1").arg(cycle.number);
    std::vector<FileRows> rows(files.size());
    platform::forEachOf(files.size(), [&](size_t i) {
        rows[i] = {files[i].name, rowsOf(shown[i], cycles, columns.size())};
    });
    // Milli goes before micro if both are set; 0 keeps the grid's own number format.
    const double scale = settings.ShowMilli ? 1e3 : settings.ShowMicro ? 1e6 : 0;
    if (scale == 0)
        return {settings, titles, std::move(rows)};
    // Scales the text alone: 0.0123 reads "12.30" in milli, while value() still returns 0.0123.
    return {settings, titles, std::move(rows),
            [scale](double value, int) { return platform::formatFixed(value * scale, 2); }};
}

} // namespace datamgmt
