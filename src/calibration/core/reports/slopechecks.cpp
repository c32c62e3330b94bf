/*
 * Looks for slopes and offsets that are out of line, from two sources. checkPresentSlopes and
 * presentConstants read the constants in force in the tester, while IdentifyOutliers and
 * CompareSlopesOffsets read the two newest tables saved in the reports folder. Outliers are found
 * by quartiles among the channels of the same mode and range, and changes by comparing a line with
 * the one for the same target in the older table. Findings go to text files in the system's
 * folder.
 */
#include "calibration/core/reports/slopechecks.h"

#include "calibration/core/constants/constants.h"
#include "calibration/core/settings/settings.h"
#include "platform/texts/numbers.h"

#include <QRegularExpression>

namespace calibration {
namespace {

// A line of a table of slopes and offsets, with its texts as they stand.
struct SlopeLine {
    Target target;
    // The messages quote mode and range from here, in the table's own words.
    QStringList fields;
    double slope = 0, offset = 0;
};

// Expects channel, kind, mode, range, slope and offset; further fields are ignored. "3 Current
// Charge 2 1.001 0.0005" gives channel index 2, charging, range 2. Nothing comes back if a number
// can't be read or channel or range is out of bounds.
std::optional<SlopeLine> slopeLineIn(const QString &text, int channelCount)
{
    static const QRegularExpression blanks("\\s+"), blanksAndCommas("[\\s,]+");
    constexpr qsizetype fieldCount = 6;
    // Between tabs, a comma belongs to a number.
    const QStringList fields =
        text.split(text.contains(u'\t') ? blanks : blanksAndCommas, Qt::SkipEmptyParts);
    if (fields.size() < fieldCount)
        return std::nullopt;
    const bool isCurrent = fields[1] == u"Current";
    const auto channel = platform::parseInt(fields[0]);
    // On a voltage line the fourth field isn't read as a number, since voltage has a single range.
    const auto range = isCurrent ? platform::parseInt(fields[3]) : voltageRange;
    const auto slope = numberIn(fields[4]), offset = numberIn(fields[5]);
    if (!channel || *channel < 1 || *channel > channelCount || !range
        || (isCurrent && (*range < 1 || *range > fullRange)) || !slope || !offset)
        return std::nullopt;
    // A mode other than exactly "Charge" counts as discharge.
    return SlopeLine{{*channel - 1, fields[2] == u"Charge", *range}, fields, *slope, *offset};
}

using SlopeTable = std::vector<SlopeLine>;

Result<SlopeTable> readTable(const Tester &tester, const QString &path, const char *listName)
{
    return platform::readLines(path).and_then([&](const QStringList &texts) -> Result<SlopeTable> {
        SlopeTable table;
        for (int index = 0; const QString &text : texts) {
            const auto line = slopeLineIn(text, tester.channelCount());
            // One unreadable line rejects the whole table, so that no channel silently drops out
            // of the statistics. Empty lines are skipped but counted, which keeps the index in the
            // message equal to the line's place in the file, from 0.
            if (!line && !text.isEmpty())
                return failure(QString("Problem reading in %1[ %2]: %3").arg(listName).arg(index).arg(text));
            if (line)
                table.push_back(*line);
            ++index;
        }
        return table;
    });
}

struct TablePaths {
    QString present, old; // the same while there is only one
};

// Goes by the files' times, not their names. One time that can't be read fails the whole search,
// as the order would be uncertain.
Result<TablePaths> newestTables(const Tester &tester)
{
    const QString folder = tester.paths().inSystem("Calibration Reports");
    std::vector<std::pair<platform::DateTime, QString>> tables;
    for (const QString &name : platform::findFiles(folder, "Slope And Offsets*.txt")) {
        const QString path = folder + u'\\' + name;
        const auto time = platform::fileTime(path);
        if (!time)
            return failure(time.error());
        tables.emplace_back(*time, path);
    }
    if (tables.empty())
        return failure(
            QString("%1 has no table of slopes and offsets yet. Save the verify reports first.").arg(folder));
    std::ranges::stable_sort(tables, std::greater(), &std::pair<platform::DateTime, QString>::first);
    // With a single table the index is min(1, 0) = 0, so both paths are the same. Comparisons then
    // find no change and no new outlier.
    return TablePaths{tables.front().second, tables[std::min<std::size_t>(1, tables.size() - 1)].second};
}

// Needs sorted values and at least one of them, or the size minus 1 wraps around. Four values
// average indexes 1 and 2; three take index 1 twice.
double medianOf(std::span<const double> sorted)
{
    const std::size_t last = sorted.size() - 1;
    return (sorted[last / 2] + sorted[(last + 1) / 2]) / 2;
}

// The index in values must be the channel. The tabs matter too: withoutValue counts them to cut
// off the value.
void LogOutliers(const Tester &tester, const std::vector<double> &values, const Target &target,
                 const char *kind, QStringList &outliers)
{
    for (const std::size_t channel : outliersIn(values))
        outliers << QString("Chn\t%1\t%2\t%3\t%4\tRange\t%5\tValue\t%6")
                        .arg(tester.shownNumber(int(channel)))
                        .arg(target.isVoltage() ? "Voltage" : "Current", target.charges ? "Charge" : "Dischg",
                             kind, target.isVoltage() ? "N/A" : QString::number(target.range),
                             platform::localized(platform::formatGeneral(values[channel])));
}

// Channels that the table lacks take part with 0.
QStringList outliersOf(const Tester &tester, const SlopeTable &table)
{
    struct Values {
        std::vector<double> slopes, offsets;
    };
    // The key is whether it charges, and the range.
    std::map<std::pair<bool, int>, Values> all;
    const auto count = std::size_t(tester.channelCount());
    for (const bool charges : {false, true}) {
        // Full-length vectors are laid out beforehand, so the lines can come in any order and be
        // stored by channel. If a target occurs twice, the later line wins.
        for (int range = voltageRange; range <= fullRange; ++range)
            all[{charges, range}] = {std::vector<double>(count), std::vector<double>(count)};
    }
    for (const SlopeLine &line : table) {
        Values &values = all[{line.target.charges, line.target.range}];
        values.slopes[std::size_t(line.target.channel)] = line.slope;
        values.offsets[std::size_t(line.target.channel)] = line.offset;
    }
    QStringList outliers;
    for (const auto &[place, values] : all) {
        // Channel 0 merely fills the place; LogOutliers takes the channel from the index.
        const Target target{0, place.first, place.second};
        LogOutliers(tester, values.slopes, target, "Slope", outliers);
        LogOutliers(tester, values.offsets, target, "Offset", outliers);
    }
    outliers.sort(Qt::CaseInsensitive);
    return outliers;
}

// Keeps the seven parts from "Chn" to the range. The value changes from table to table, and with
// it no outlier would be recognized again.
QString withoutValue(const QString &outlier)
{
    return outlier.section(u'\t', 0, 6);
}

// An outlier already in the old table, for the same channel, mode, range and kind, is taken as
// known, even if its value has moved.
QStringList suspectedOf(const QStringList &present, const QStringList &old)
{
    QStringList known, suspected;
    for (const QString &line : old)
        known << withoutValue(line);
    std::ranges::copy_if(present, std::back_inserter(suspected),
                         [&](const QString &line) { return !known.contains(withoutValue(line)); });
    return suspected;
}

QString notCalibrated(const Tester &tester, const SlopeLine &line)
{
    const QStringList &fields = line.fields;
    const QString number = QString::number(tester.shownNumber(line.target.channel));
    return line.target.isVoltage()
               ? QString(
                     "Channel %1 %2 Voltage New Value appears not to have been calibrated during the most "
                     "recent session. Do you want to quit Outlier check to first Calibrate?")
                     .arg(number, fields[2])
               : QString("Channel %1 Range %2 %3 appears not to have been calibrated during the most recent "
                         "session. Do you want to quit Outlier check to first Calibrate?")
                     .arg(number, fields[3], fields[2]);
}

struct Change {
    QString text;
    bool ofSlope = false, ofOffset = false;
};

// Measures against the old value: a slope going from 1.000 to 1.021 has changed, one going to
// 1.019 has not. The offset's bound is made absolute because offsets can be negative; from an old
// offset of 0, any difference counts.
Change changeOf(const Tester &tester, const SlopeLine &present, const SlopeLine &old)
{
    constexpr double most = 0.02;
    const QStringList &fields = old.fields;
    const QString number = QString::number(tester.shownNumber(old.target.channel));
    const QString place = old.target.isVoltage()
                              ? QString("Channel %1 Voltage %2").arg(number, fields[2])
                              : QString("Channel %1 Current %2 Range %3").arg(number, fields[2], fields[3]);
    Change change;
    change.ofSlope = std::abs(present.slope - old.slope) > most * old.slope;
    change.ofOffset = std::abs(present.offset - old.offset) > std::abs(most * old.offset);
    if (change.ofSlope)
        change.text = place + " Slope changed more than 2%.";
    if (change.ofOffset)
        change.text += u' ' + place + " Offset changed more than 2%.";
    return change;
}

QString presentSlopesPath(const Tester &tester)
{
    return tester.paths().inSystem("PresentSlopeOffset.txt");
}

// The member pointer picks slope or offset. An empty table gives 0 instead of a division by zero.
double meanOf(const std::vector<SlopeLine> &lines, double SlopeLine::*value)
{
    double sum = 0;
    for (const SlopeLine &line : lines)
        sum += line.*value;
    return lines.empty() ? 0 : sum / double(lines.size());
}

} // namespace

// Leaves the file as checkPresentSlopes does when it finds nothing to report.
Result<void> emptyPresentSlopes(const Tester &tester)
{
    return platform::replaceLines(presentSlopesPath(tester), {});
}

// Goes through the channels and ranges without asking whether a board can use them, and replaces
// the file even if there is nothing to list, so old findings disappear.
Result<void> checkPresentSlopes(const Tester &tester, const SlopeLimits &limits)
{
    QStringList lines;
    const auto check = [&](const Target &target, bool isSlope, double value, double min, double max) {
        // The limits are rounded to single precision like the constants. A constant of 0.9 is kept
        // as about 0.89999998 and would fall below a double limit of 0.9.
        if (value >= float(min) && value <= float(max))
            return;
        // The files keep single precision, which holds seven digits.
        const QString shown = platform::localized(platform::formatGeneral(value, 7));
        const QString range = target.isVoltage() ? "Voltage" : QString("Range %1").arg(target.range);
        // True for the first check of a channel in the loops below; its value gets at least four
        // decimals.
        const bool isFirst = target.range == 1 && target.charges && isSlope;
        lines << QString("Channel %1 %2 %3 %4 is %5")
                     .arg(tester.shownNumber(target.channel))
                     .arg(range, ModeName(target.charges), isSlope ? "slope" : "offset",
                          isFirst ? platform::shownNumber(u"0.0000#####", numberIn(shown).value_or(value))
                                  : shown);
    };
    for (int channel = 0; channel < tester.channelCount(); ++channel) {
        for (const int range : {1, 2, 3, 4, voltageRange}) {
            for (const bool charges : {true, false}) {
                const Target target{channel, charges, range};
                const SlopeOffset constants = slopeOffsetOf(tester, target);
                check(target, true, constants.slope, limits.minSlope, limits.maxSlope);
                check(target, false, constants.offset, limits.minOffset, limits.maxOffset);
            }
        }
    }
    return platform::replaceLines(presentSlopesPath(tester), lines);
}

// Channels whose board lacks the range are left out, so a position in the result is not
// necessarily a channel number. The voltage and full ranges are taken from every channel.
std::vector<double> presentConstants(const Tester &tester, bool charges, int range, bool isSlope)
{
    std::vector<double> values;
    for (int channel = 0; channel < tester.channelCount(); ++channel) {
        const Ranges has = usableRanges(tester.settings.SystemType, tester.boardTypeOf(channel));
        if (range != voltageRange && range != fullRange && !has[std::size_t(range)])
            continue;
        const SlopeOffset constants = slopeOffsetOf(tester, {channel, charges, range});
        values.push_back(isSlope ? constants.slope : constants.offset);
    }
    return values;
}

std::vector<std::size_t> outliersIn(const std::vector<double> &values)
{
    constexpr std::size_t fewest = 2; // or there are no quartiles
    if (values.size() < fewest)
        return {};
    // Sorting a copy keeps the returned indexes valid for the caller's own order.
    std::vector<double> sorted = values;
    std::ranges::sort(sorted);
    // For 1 to 7 and 30 the halves have four values each: Q1 is 2.5, Q3 is 6.5 and the fence 6, so
    // values below -3.5 or above 12.5 are outliers, and 30 is one.
    const std::size_t half = sorted.size() / 2; // an odd middle belongs to neither
    const double Q1 = medianOf(std::span(sorted).first(half)), Q3 = medianOf(std::span(sorted).last(half));
    const double fence = 1.5 * (Q3 - Q1);
    std::vector<std::size_t> outliers;
    for (std::size_t index = 0; index < values.size(); ++index) {
        // A value exactly on the fence still belongs. If both quartiles are equal the fence is 0,
        // and whatever differs from them is an outlier.
        if (values[index] < Q1 - fence || values[index] > Q3 + fence)
            outliers.push_back(index);
    }
    return outliers;
}

// An empty text means that the operator chose to quit, which happens before any file is written.
Result<QString> IdentifyOutliers(const Tester &tester, const std::function<bool(const QString &)> &quits)
{
    const auto paths = newestTables(tester);
    if (!paths)
        return failure(paths.error());
    const auto present = readTable(tester, paths->present, "NewLogList");
    if (!present)
        return failure(present.error());
    for (const SlopeLine &line : *present) {
        // An offset of 0 or a slope of 1 is taken as a sign of constants that were not calibrated.
        // The question comes up again for each such line until quits returns true.
        if ((line.offset == 0 || line.slope == 1) && quits(notCalibrated(tester, line)))
            return QString();
    }
    const auto save = [&](const char *name, const QStringList &lines) {
        return platform::replaceLines(tester.paths().inSystem(name), lines);
    };
    const QStringList outliers = outliersOf(tester, *present);
    // Saved before the old table is read, so the present outliers are on disk even if that table
    // turns out unreadable.
    if (const auto saved = save("Outliers-Present.txt", outliers); !saved)
        return failure(saved.error());
    const auto old = readTable(tester, paths->old, "OldLogList");
    if (!old)
        return failure(old.error());
    const QStringList oldOutliers = outliersOf(tester, *old);
    if (const auto saved = save("Outliers-Old.txt", oldOutliers); !saved)
        return failure(saved.error());
    const QStringList suspected = suspectedOf(outliers, oldOutliers);
    // None found means none that is new; those shared with the old table are in the other two
    // files.
    if (suspected.isEmpty())
        return QString("Outlier check is complete.  No outliers found.");
    // Tabs become blanks for the message alone; the file keeps them.
    return save("Outliers-Suspected.txt", suspected).map([&] {
        return "Outlier check is complete. Suspected outliers:\n\n"
               + suspected.join(u'\n').replace(u'\t', "  ")
               + "\n\nView Old, Present, and Suspected outliers in\n"
               + tester.paths().inSystem("Outliers-Old.txt") + " and\n"
               + tester.paths().inSystem("Outliers-Present.txt") + " and\n"
               + tester.paths().inSystem("Outliers-Suspected.txt");
    });
}

// Reports a constant when it has both moved more than 2% since the old table and lies more than
// 10% from the present average. With an average slope of 1, a move from 1.00 to 1.15 is listed,
// one to 1.05 is not.
Result<void> CompareSlopesOffsets(const Tester &tester)
{
    const auto paths = newestTables(tester);
    if (!paths)
        return failure(paths.error());
    const auto present = readTable(tester, paths->present, "NewLogList"),
               old = readTable(tester, paths->old, "OldLogList");
    for (const auto *table : {&present, &old}) {
        if (!*table)
            return failure(table->error());
    }
    constexpr double farOff = 0.1;
    // The averages run over the whole present table, with currents, voltages, modes and ranges
    // together.
    const double slope = meanOf(*present, &SlopeLine::slope), offset = meanOf(*present, &SlopeLine::offset);
    QStringList comparison;
    for (const SlopeLine &line : *present) {
        // Channel, mode and range must all match. A target that the old table lacks has nothing to
        // be compared with and is passed over.
        const auto before = std::ranges::find(*old, line.target, &SlopeLine::target);
        if (before == old->end())
            continue;
        const Change change = changeOf(tester, line, *before);
        // The text names both changes if both constants moved, so a target can give two lines that
        // differ in their last sentence.
        if (change.ofSlope && std::abs(line.slope - slope) > farOff * slope)
            comparison << change.text + " Slope differed from average more than 10%.";
        if (change.ofOffset && std::abs(line.offset - offset) > std::abs(farOff * offset))
            comparison << change.text + " Offset differed from average more than 10%.";
    }
    return platform::replaceLines(tester.paths().inSystem("Slope and Offset Comparison.txt"), comparison);
}

} // namespace calibration
