/*
 * Runs the statistics by cycle: it reads the chosen files, turns their cycles into a grid and sums
 * up their headers. newCalculation() packs a copy of the settings and the shared readers into a
 * function that touches no member of the window, so it can work on another thread while the user
 * edits. The other methods connect the same DataSettings to stored sections and to the options
 * page.
 */
#include "datamgmt/statistics/cyclestats/statsform.h"

#include "datamgmt/statistics/cyclestats/cyclegrid.h"
#include "datamgmt/statistics/cyclestats/cyclespart.h"
#include "platform/files/paths.h"
#include "platform/time/datetime.h"

namespace datamgmt {
namespace {

constexpr HeaderLine headerLines[] = {
    headerlines::name,        headerlines::channel, headerlines::tester,  headerlines::procedure,
    headerlines::description, headerlines::started, headerlines::comment,
};

constexpr StatisticsKind cycleStatistics{.sectionName = "Cycle Statistics Chart",
                                         .caption = "Statistics - Secondary",
                                         .openedCaption = "Statistics Secondary",
                                         .printTitle = "KVEL Cycle Statistics",
                                         .headerLines = headerLines};

// The entries point into the readers and own no cycles, so the readers must outlive them.
std::vector<CellCycles> cellsOf(const std::vector<const FileCyclesReader *> &files)
{
    std::vector<CellCycles> cells;
    for (const FileCyclesReader *file : files)
        cells.push_back({platform::fileNameOf(file->name()), &file->cycles()});
    return cells;
}

// The last file, and the earliest start.
StatisticsHeader headerOf(const std::vector<const FileCyclesReader *> &files)
{
    StatisticsHeader header;
    std::optional<platform::DateTime> start;
    for (const FileCyclesReader *file : files) {
        header.take(file->cycles().header);
        // For the first file value_or() yields that file's own start. Starts of 10:00, 08:00 and
        // 09:00 give 08:00.
        start = std::min(start.value_or(file->cycles().header.StartDateTime),
                         file->cycles().header.StartDateTime);
    }
    // Set after the loop, so that no take() of a later file can replace it.
    if (start)
        header.started = platform::dateTimeText(*start);
    return header;
}

} // namespace

TStatsForm::TStatsForm(Shell &shell) : StatisticsWindow(shell, cycleStatistics, DataSettings) {}

StatisticsWindow::Calculation TStatsForm::newCalculation()
{
    return [settings = DataSettings, readers = m_readers](const std::vector<DataFilePlace> &files,
                                                          const WorkTicket &ticket) -> Statistics {
        using enum CycleCurve;
        // Step ends are asked for only if a plotted column shows DCRES; other choices do without
        // them.
        const bool withStepEnds = std::ranges::any_of(settings.ColumnSettings, [](const auto &column) {
            return column.Plotted && cycleCurves()[size_t(column.CurveType)].curve == DCRES;
        });
        const auto read = readers->read(files, [&](FileCyclesReader &file) {
            return file.readOn(withStepEnds, [&](int) { return ticket.isWanted(); });
        });
        // A read that is not whole gives an empty result instead of a grid with some of the files.
        if (!read.isWhole)
            return {};
        return {.grid = std::make_shared<StatisticsGrid>(cycleGrid(cellsOf(read.files), settings)),
                .header = headerOf(read.files),
                .problems = read.problems};
    };
}

void TStatsForm::writeSettings(SectionWriter &writer) const
{
    cycleStatisticsKeys().write(writer, DataSettings);
}

bool TStatsForm::readSetting(const QString &key, const QString &value)
{
    return cycleStatisticsKeys().read(key, value, DataSettings) != KeyTable<CycleStatisticsSettings>::Bad;
}

OptionsPart *TStatsForm::newOptionsPart()
{
    return new CyclesPart(DataSettings);
}

} // namespace datamgmt
