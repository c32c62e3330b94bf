/*
 * Tabulates what cells had delivered at each end voltage, if wanted for one cycle.
 * newCalculation() completes the settings in the window, then returns a function that reads the
 * files on, passes their discharges to endVoltageGrid() and adds the header and the problems. That
 * function works on copied settings and shared readers, so later edits of DataSettings do not
 * reach a running calculation.
 */
#include "datamgmt/statistics/endvoltages/statsprimform.h"

#include "datamgmt/statistics/endvoltages/endvoltagegrid.h"
#include "datamgmt/statistics/frame/options/endvoltagepart.h"
#include "platform/time/datetime.h"

namespace datamgmt {
namespace {

constexpr HeaderLine ended{&StatisticsHeader::ended, "EndLabel", "Data end date:", "Ended",
                           "Test end date:",         true};
constexpr HeaderLine cycle{&StatisticsHeader::cycle, "CycleLabel", "Cycle:", "Cycle", "Cycle:", false};
constexpr HeaderLine headerLines[] = {headerlines::name,
                                      headerlines::channel,
                                      headerlines::tester,
                                      headerlines::procedure,
                                      headerlines::description,
                                      headerlines::started,
                                      ended,
                                      headerlines::comment,
                                      cycle};
constexpr StatisticsKind primaryStatistics{.sectionName = "Primary Statistics Chart",
                                           .caption = "Statistics - Primary",
                                           .openedCaption = "Statistics Primary",
                                           .printTitle = "KVEL Primary Statistics",
                                           .headerLines = headerLines};

// The last file, from the earliest start to the latest record.
StatisticsHeader headerOf(const std::vector<const FileDischargeReader *> &files)
{
    StatisticsHeader header;
    std::optional<FileDischarge::Times> times;
    for (const FileDischargeReader *file : files) {
        const FileDischarge &discharge = file->discharge();
        // Taken from every file, also from one without times, which then adds nothing to the span.
        header.take(discharge.header);
        if (!discharge.times)
            continue;
        // The span begins at the start in the file's header, not at the first record: a start at
        // 09:00 with records from 09:05 to 11:00 counts as 09:00 to 11:00.
        const FileDischarge::Times ofFile{discharge.header.StartDateTime, discharge.times->last};
        times = times ? FileDischarge::Times{std::min(times->first, ofFile.first),
                                             std::max(times->last, ofFile.last)}
                      : ofFile;
    }
    if (times) {
        header.started = platform::dateTimeText(times->first);
        header.ended = platform::dateTimeText(times->last);
    }
    return header;
}

} // namespace

// DataSettings is constructed after the base class, so the base constructor may keep the reference
// but must not read through it.
TStatsPrimForm::TStatsPrimForm(Shell &shell) : StatisticsWindow(shell, primaryStatistics, DataSettings) {}

StatisticsWindow::Calculation TStatsPrimForm::newCalculation()
{
    // Changes the window's own settings, so that writeSettings() and a new options page get the
    // completed values too.
    DataSettings.complete();
    return [settings = DataSettings,
            options = DataSettings.dischargeOptions(shell().GeneralSettings.UseTimeStamp),
            readers = m_readers](const std::vector<DataFilePlace> &places,
                                 const WorkTicket &ticket) -> Statistics {
        const auto read = readers->read(places, [&](FileDischargeReader &file) {
            return file.readOn(options, [&](int) { return ticket.isWanted(); });
        });
        if (!read.isWhole)
            return {};
        std::vector<DischargedFile> files;
        // The discharges stay in the readers; these pointers only serve to build the grid, which
        // gets its own numbers.
        for (const FileDischargeReader *file : read.files)
            files.push_back({file->name(), &file->discharge()});
        StatisticsHeader header = headerOf(read.files);
        // Comes from the settings, which headerOf() does not see. A ShowCycle of 0 leaves it
        // false.
        header.withCycle = settings.ShowCycle > 0;
        return {.grid = std::make_shared<StatisticsGrid>(endVoltageGrid(files, settings)),
                .header = header,
                .problems = read.problems};
    };
}

void TStatsPrimForm::writeSettings(SectionWriter &writer) const
{
    endVoltageKeys(EndVoltageWindow::Primary).write(writer, DataSettings);
}

bool TStatsPrimForm::readSetting(const QString &key, const QString &value)
{
    // Only the result Bad is reported as a failure; whatever else read() returns counts as
    // accepted.
    return endVoltageKeys(EndVoltageWindow::Primary).read(key, value, DataSettings)
           != KeyTable<EndVoltageSettings>::Bad;
}

OptionsPart *TStatsPrimForm::newOptionsPart()
{
    return new EndVoltagePart(DataSettings, EndVoltagePart::WithCycle);
}

} // namespace datamgmt
