/*
 * Lays out discharges with a block of rows for each file and a column for each end voltage.
 * endVoltageGrid() first fixes the columns by the file that reached the most end voltages, then
 * valuesOf() fills a block of that width for each file. A block starts with a row for OCV and CCV,
 * followed by a row for each plotted column of the settings.
 */
#include "datamgmt/statistics/endvoltages/endvoltagegrid.h"

#include "platform/files/paths.h"
#include "platform/texts/numbers.h"

namespace datamgmt {
namespace {

constexpr size_t voltageColumns = 2; // OCV and CCV

size_t reachedCount(const DischargedFile &file)
{
    if (!file.discharge)
        return 0;
    const std::vector<EndPoint> &endPoints = file.discharge->walk.endPoints();
    // Counts up to the first end point that was not found: found, found, not found gives 2, and
    // all found gives the size.
    return size_t(std::ranges::find(endPoints, false, &EndPoint::Found) - endPoints.begin());
}

double valueOf(const TData &at, const TColumnSettings &column)
{
    constexpr double secondsPerMinute = 60;
    const auto [unit, member] = endVoltageKind(column);
    const double value = at.*member;
    switch (unit) {
    case EndVoltageKind::Time:
        // 5400 s are 90 minutes; the hour scale of 1/60 makes this 1.5, before the offset.
        return value / secondsPerMinute * column.YScale + column.YOffset;
    case EndVoltageKind::Charge:
        return value * column.YScale + column.YOffset;
    default:
        return value;
    }
}

std::vector<double> valuesOf(const DischargedFile &file, const EndVoltageSettings &settings,
                             size_t columnCount)
{
    std::vector<TColumnSettings> lines;
    std::ranges::copy_if(settings.ColumnSettings, std::back_inserter(lines), &TColumnSettings::Plotted);
    std::vector<double> values((lines.size() + 1) * columnCount, noValue);
    if (!file.discharge)
        return values;
    size_t column = 0;
    if (settings.ShowOCV_CCV) {
        values[0] = file.discharge->OCV.value_or(noValue) * settings.unitFactor();
        values[1] = file.discharge->CCV.value_or(noValue) * settings.unitFactor();
        column = voltageColumns;
    }
    const size_t reached = reachedCount(file);
    for (const EndPoint &each : std::span(file.discharge->walk.endPoints()).first(reached)) {
        const TData at = each.PlotData();
        for (size_t line = 0; line < lines.size(); ++line)
            values[(line + 1) * columnCount + column] = valueOf(at, lines[line]);
        ++column;
    }
    return values;
}

} // namespace

QString MinutesToDHMS(double minutes)
{
    constexpr qint64 minute = 60, hour = 60 * minute, day = 24 * hour;
    // Rounded before it is split, so no part can show 60. 1505.5 minutes are 90330 s, which is one
    // day and 3930 s: "1d 01:05:30".
    const qint64 seconds = std::llround(std::abs(minutes) * minute);
    // -0.001 minutes round to 0 s and get no sign.
    const QString sign = minutes < 0 && seconds > 0 ? "-" : "";
    const QString days = seconds >= day ? QString("%1d ").arg(seconds / day) : QString();
    return sign + days
           + QString::asprintf("%02d:%02d:%02d", int(seconds % day / hour), int(seconds % hour / minute),
                               int(seconds % minute));
}

StatisticsGrid endVoltageGrid(const std::vector<DischargedFile> &files, const EndVoltageSettings &settings)
{
    QStringList titles;
    if (settings.ShowOCV_CCV && !files.empty())
        titles << "OCV"
               << "CCV";
    const DischargedFile *deepest = nullptr;
    for (const DischargedFile &file : files) {
        if (!deepest || reachedCount(file) > reachedCount(*deepest))
            deepest = &file;
    }
    // A file without discharge counts 0, so its null pointer is not followed here. The titles fit
    // all files only if these were read with the same end voltages.
    for (size_t i = 0; deepest && i < reachedCount(*deepest); ++i) {
        const double EndV = deepest->discharge->walk.endPoints()[i].EndV;
        titles << platform::shownNumber(EndV, 3) + " V";
    }

    std::vector<FileRows> rows;
    for (const DischargedFile &file : files)
        rows.push_back({platform::fileNameOf(file.path), valuesOf(file, settings, size_t(titles.size()))});
    if (settings.TimeBase != EndVoltageOptions::DaysAndClock)
        return {settings, titles, std::move(rows)};
    return {settings, titles, std::move(rows), [legends = settings.legends()](double value, int line) {
                return line > 0 && legends[line - 1].contains("Time") ? MinutesToDHMS(value)
                                                                      : gridNumber(value);
            }};
}

} // namespace datamgmt
