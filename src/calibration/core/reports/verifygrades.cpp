/*
 * Picks the stored verifications of one kind, voltage or current, before or after calibration,
 * judges each by its criterion and turns the outcome into grid cells, a summary and text files.
 * gradeVerifications makes the sorted list that the grids, summaryOf and saveVerifyReports read.
 * The VerifyDisplay passed along with that list must be the one it was graded with, since it
 * decides how columns are counted. reportOf takes its cells from cellOf, so a change in the grid's
 * columns reaches the files too. copySkippedRecords stands apart and changes the VerifyData
 * itself.
 */
#include "calibration/core/reports/verifygrades.h"

#include "calibration/core/results/slopetable.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/channel.h"

namespace calibration {
namespace {

// A summary row needs six cells, because range 4 goes to index 5.
constexpr int pointCount = 3, columnsOfSummary = 6;

bool isBeforeCal(const VerifyDisplay &display)
{
    return display.type == VerifyType::PreCal;
}

// Channel, mode and, for currents, range.
int firstColumns(const VerifyDisplay &display)
{
    return display.isVoltage ? 2 : 3;
}

// For a voltage the set value isn't shown, which leaves the meter's and the tester's.
int valuesPerPoint(const VerifyDisplay &display)
{
    return display.isVoltage ? 2 : 3;
}

// Column 2 is asked for currents only, as cellOf sends here just the columns below firstColumns.
QString headOf(const GradedRecord &graded, int column)
{
    return column == 0   ? QString::number(graded.shownChannel)
           : column == 1 ? ModeName(graded.target.charges)
                         : QString::number(graded.target.range);
}

// The last cell is followed by a tab too, so a row of six cells has six tabs.
QStringList linesOf(const std::vector<QStringList> &rows)
{
    QStringList lines;
    for (const QStringList &row : rows)
        lines << row.join(u'\t') + u'\t';
    return lines;
}

// A file names the tester's voltage before the meter's, and a grid the other way round.
std::vector<int> columnsOfReport(const VerifyDisplay &display)
{
    // The position is the file's and the number the grid's, so 3 before 2 puts the tester's value
    // first. The status isn't listed: its grid column equals the size of the list, 8 here and 12
    // for currents, and reportOf counts on that.
    if (display.isVoltage)
        return {0, 1, 3, 2, 5, 4, 7, 6};
    std::vector<int> columns(12);
    std::iota(columns.begin(), columns.end(), 0);
    return columns;
}

QStringList reportOf(const VerifyDisplay &display, VerifyGrid grid, const std::vector<GradedRecord> &graded)
{
    const std::vector<int> columns = columnsOfReport(display);
    const bool hasStatus = grid == VerifyGrid::All;
    const QString ending = hasStatus ? "\t" : "";
    // Asked as for the passing grid, which has no "Status"; the file gets its own title
    // "Pass/Fail" below.
    QStringList titles = titlesOf(display, VerifyGrid::Passing);
    // These follow the swapped order of columnsOfReport and have to change together with it.
    if (display.isVoltage)
        titles = QStringList{"Channel", "Mode"}
                 + QString("V(tester) V(meter) ").repeated(pointCount).split(u' ', Qt::SkipEmptyParts);
    QStringList lines{titles.join(u'\t') + (hasStatus ? "\tPass/Fail" : "")};
    for (const GradedRecord &each : graded) {
        if (!belongsTo(grid, each))
            continue;
        QStringList cells;
        for (const int column : columns)
            cells << cellOf(display, grid, each, column);
        if (hasStatus)
            cells << cellOf(display, grid, each, int(columns.size()));
        lines << cells.join(u'\t');
    }
    // Only the titles are there, so no record belongs to this grid. The tabs fill the row: for
    // voltages the text and 7 tabs make 8 cells, and the ending adds the ninth for the status.
    if (lines.size() == 1)
        lines << placeholderOf(grid) + QString(qsizetype(columns.size()) - 1, u'\t') + ending;
    return lines;
}

} // namespace

QString reportNameOf(const VerifyDisplay &display)
{
    return QString("%1 - %2").arg(isBeforeCal(display) ? "As Found" : "As Left",
                                  display.isVoltage ? "Voltage" : "Current");
}

std::vector<GradedRecord> gradeVerifications(const Tester &tester, const VerificationPoints &points,
                                             const AdvancedVerify &advanced, const VerifyData &data,
                                             const VerifyDisplay &display)
{
    std::vector<GradedRecord> graded;
    for (const auto &[key, record] : data.all()) {
        const auto &[type, target] = key;
        // A channel that ExtParams lacks is dropped before isInForce and criterionFor are asked
        // about it. A record from before calibration stays whatever the present constants are.
        if (type != display.type || target.isVoltage() != display.isVoltage
            || !tester.ExtParams.has(target.channel)
            || (type == VerifyType::PostCal && !isInForce(tester, target, *record)))
            continue;
        const Criterion criterion = criterionFor(tester, points, advanced, type, target);
        graded.push_back(
            {target, record, passes(criterion, target, *record), tester.shownNumber(target.channel)});
    }
    // False sorts before true, so discharge comes before charge, the same order as the row pairs
    // of summaryOf.
    std::ranges::sort(graded, {}, [](const GradedRecord &each) {
        return std::tuple(each.target.channel, each.target.range, each.target.charges);
    });
    return graded;
}

bool belongsTo(VerifyGrid grid, const GradedRecord &graded)
{
    // For the failed grid the right side is false, which matches the records that don't pass.
    return grid == VerifyGrid::All || graded.passes == (grid == VerifyGrid::Passing);
}

QStringList titlesOf(const VerifyDisplay &display, VerifyGrid grid)
{
    QStringList titles{"Channel", "Mode"};
    if (!display.isVoltage)
        titles << "Range";
    for (int point = 0; point < pointCount; ++point)
        titles << (display.isVoltage ? QStringList{"V(Meas)", "V(tester)"}
                                     : QStringList{"I(set)", "I(meter)", "I(tester)"});
    if (grid == VerifyGrid::All)
        titles << "Status";
    return titles;
}

QString cellOf(const VerifyDisplay &display, VerifyGrid grid, const GradedRecord &graded, int column)
{
    const int first = firstColumns(display), perPoint = valuesPerPoint(display);
    if (column < first)
        return headOf(graded, column);
    if (column >= first + pointCount * perPoint)
        return graded.passes ? "Pass" : "Fail";
    // For a current, column 7 gives (7 - 3) / 3 = 1, the second point, and 4 % 3 = 1, its MeasVal.
    const VerifyParam::Point &point = graded.record->points[std::size_t((column - first) / perPoint)];
    const double values[] = {point.SetVal, point.MeasVal, point.ChVal};
    // The added 1 steps over SetVal for voltages: column 5 gives 3 % 2 + 1 = 2, the ChVal.
    const int value = (column - first) % perPoint + (display.isVoltage ? 1 : 0);
    return platform::shownNumber(grid == VerifyGrid::Passing ? u"0.0000######" : u"0.0000#####",
                                 values[value]);
}

QString placeholderOf(VerifyGrid grid)
{
    return grid == VerifyGrid::Passing  ? "No Passing Channels to Report"
           : grid == VerifyGrid::Failed ? "No Failed Channels to Report"
                                        : "No Channels to Report";
}

std::vector<QStringList> summaryOf(const VerifyDisplay &display, const Tester &tester,
                                   const std::vector<GradedRecord> &graded)
{
    std::vector<QStringList> rows{
        display.isVoltage ? QStringList{"Channel", "Mode", "Voltage", "", "", ""}
                          : QStringList{"Channel", "Mode", "Range 1", "Range 2", "Range 3", "Range 4"}};
    // Both rows exist even for a channel without a record; their mode and results then stay empty.
    for (int channel = 0; channel < tester.channelCount(); ++channel)
        rows.insert(rows.end(), 2,
                    QStringList{QString::number(tester.shownNumber(channel))}
                        + QStringList(columnsOfSummary - 1));
    for (const GradedRecord &each : graded) {
        const Target &target = each.target;
        // Row 0 holds the titles. Channel index 3 has rows 7 and 8, and charging takes the second,
        // 1 + 2 * 3 + 1 = 8.
        QStringList &row = rows.at(std::size_t(1 + 2 * target.channel + (target.charges ? 1 : 0)));
        row[1] = ModeName(target.charges);
        row[target.isVoltage() ? 2 : target.range + 1] = each.passes ? "Pass" : "Fail";
    }
    return rows;
}

Result<void> saveSummaryLog(const Tester &tester, const VerifyDisplay &display,
                            const std::vector<QStringList> &summary)
{
    // The name has no time in it, so a new summary takes the place of the last one of the same
    // kind.
    const QString path = QString("%1\\%2 %3 Summary Log.txt")
                             .arg(tester.paths().SystemPath, display.isVoltage ? "Voltage" : "Current",
                                  isBeforeCal(display) ? "Pre-Cal" : "Post-Cal");
    return platform::replaceFileUnsynced(path, platform::encodeLines(linesOf(summary)));
}

Result<void> saveVerifyReports(const Tester &tester, const VerifyDisplay &display,
                               const std::vector<GradedRecord> &graded)
{
    // The time is taken once, so the four files below carry the same minute even when saving runs
    // into the next. SaveSlopeOffset asks the clock itself.
    const QString folder = tester.paths().inSystem("Calibration Reports"), time = reportTimeText();
    const auto save = [&](const char *name, const QStringList &lines) {
        return platform::replaceLines(
            QString("%1\\%2 - %3 - %4.txt").arg(folder, reportNameOf(display), name, time), lines);
    };
    // The first failure ends the chain; what was saved before it stays in the folder.
    return platform::makeFolders(folder)
        .and_then([&] { return save("Failed Channels", reportOf(display, VerifyGrid::Failed, graded)); })
        .and_then([&] { return save("Passing Channels", reportOf(display, VerifyGrid::Passing, graded)); })
        .and_then([&] { return save("All Channels", reportOf(display, VerifyGrid::All, graded)); })
        .and_then([&] { return save("Summary Log", linesOf(summaryOf(display, tester, graded))); })
        .and_then([&] { return SaveSlopeOffset(tester); });
}

int copySkippedRecords(const Tester &tester, const AdvancedVerify &advanced, VerifyData &data)
{
    int copied = 0;
    // The loop runs over a copy because replace() changes data meanwhile.
    const VerifyData before = data;
    for (const auto &[key, record] : before.all()) {
        const auto &[type, target] = key;
        const auto board = std::size_t(tester.boardOf(target.channel));
        if (type != VerifyType::PreCal || board >= advanced.VerSets.size()
            || !isInForce(tester, target, *record))
            continue;
        const TVerSet &set = advanced.VerSets[board];
        // The kind stays OfFullScale. Neither isUsed nor AllowSkipCal is asked here, unlike in
        // skipCriterionFor, so that decision lies with the caller.
        const Criterion criterion{.percent = target.isVoltage() ? set.VSkip : set.CSkip,
                                  .TesterCmdFS = advanced.TesterCmdFS};
        if (passes(criterion, target, *record)) {
            data.replace(VerifyType::PostCal, target, *record);
            ++copied;
        }
    }
    return copied;
}

} // namespace calibration
