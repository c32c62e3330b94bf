#include "calibration/core/run/activity.h"

#include "platform/texts/numbers.h"

namespace calibration {
namespace {

QString rangeText(const Target &target)
{
    return target.isVoltage() || target.isExternal() ? "NA" : QString::number(target.range);
}

} // namespace

SummaryRow &Activity::begin(const Target &target, Phase phase)
{
    const auto found = std::ranges::find_if(
        summary, [&](const SummaryRow &row) { return row.target == target && row.phase == phase; });
    SummaryRow &row = found == summary.end() ? summary.emplace_back() : *found;
    row = {.target = target, .phase = phase, .started = QTime::currentTime()};
    return row;
}

QStringList summaryTitles()
{
    QStringList titles{"Channel", "Range", "Mode", "Action", "Pass/Fail"};
    for (int point = 1; point <= 3; ++point)
        titles << QString("Tolerance %1").arg(point) << QString("Error %1").arg(point)
               << QString("% Error %1").arg(point);
    return titles << "Start Time";
}

QStringList cellsOf(const SummaryRow &row, int channelNumber)
{
    const QString action = row.phase == Phase::Calibrate ? "Calibrat" : "Verify";
    const QString done = row.phase == Phase::Calibrate ? "Calibrated" : "Verified";
    QStringList cells{QString::number(channelNumber), row.target.isVoltage() ? "All" : rangeText(row.target),
                      ModeName(row.target.charges), row.isDone ? done : action + "ing",
                      row.passed ? (*row.passed ? "Pass" : "Fail") : ""};
    for (const SummaryRow::Point &point : row.points)
        cells << point.tolerance << point.error << point.percentError;
    return cells << row.started.toString("HH:mm:ss");
}

QStringList cellsOf(const ReadingRow &row, int channelNumber)
{
    const auto number = [](double value) { return platform::shownNumber(u"0.00######", value); };
    return {QString::number(channelNumber),
            row.target.isExternal() ? (row.target.charges ? "ECC" : "ELC") : ModeName(row.target.charges),
            rangeText(row.target),
            number(row.command),
            number(row.meter),
            number(row.tester)};
}

} // namespace calibration
