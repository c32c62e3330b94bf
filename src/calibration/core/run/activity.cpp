#include "calibration/core/run/activity.h"

#include "platform/texts/namedbynumber.h"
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

std::set<int> Activity::failedChannels() const
{
    std::map<Target, const SummaryRow *> last;
    for (const SummaryRow &row : summary) {
        const bool isVerdict = row.phase == Phase::Calibrate || row.passed; // all points may be switched off
        const SummaryRow *&known = last[row.target];
        if (isVerdict && (!known || known->phase < row.phase))
            known = &row;
    }
    std::set<int> failed;
    for (const auto &[target, row] : last) {
        if (row && !row->passed.value_or(true))
            failed.insert(target.channel);
    }
    return failed;
}

QString outcomeText(const Activity &activity, const Tester &tester)
{
    const double minutes = double(activity.started.msecsTo(QDateTime::currentDateTime())) / 60'000;
    const QString elapsed = "Time elapsed " + platform::shownNumber(u"####.##", minutes) + " Minutes";
    std::vector<qint64> numbers;
    for (const int channel : activity.failedChannels())
        numbers.push_back(tester.shownNumber(channel));
    return numbers.empty() ? elapsed
                           : elapsed + "\r\n\r\nFailed: " + platform::namedByNumber("channel", numbers) + '.';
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
