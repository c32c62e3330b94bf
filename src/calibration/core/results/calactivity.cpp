/*
 * Writes and reads the logs of the folder "Cal Activity". During a run, logBadCalibration and
 * LogVerifyProblem append lines of fields parted by tabs; afterwards badCalsNotSaved and
 * verifyProblemChannels read them back through entriesOf and pick fields by position, so writer
 * and reader must change together. beginCalActivity has to come before a run, or the messages
 * would still name channels of the last one. saveActivity adds to the day's file and clears out
 * old logs, and RecentCalActivity goes by the times of the files alone.
 */
#include "calibration/core/results/calactivity.h"

#include "platform/files/files.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"

#include <QDateTime>

namespace calibration {
namespace {

constexpr char badCals[] = "Bad Cals Not Saved.log", badCalsBackup[] = "Bad Cals Backup.log",
               problems[] = "Verify Problem Channels.log";
constexpr int daysKept = 548;

QString folderOf(const Tester &tester)
{
    return tester.paths().inSystem("Cal Activity");
}

QString pathOf(const Tester &tester, const char *name)
{
    return folderOf(tester) + u'\\' + name;
}

Result<void> append(const QString &path, const QStringList &fields)
{
    return platform::appendToFile(path, platform::toAnsi(fields.join(u'\t') + "\r\n"));
}

// Those that name one of the tester's channels, each with its fields; repeated lines once.
std::vector<QStringList> entriesOf(const Tester &tester, const char *name)
{
    std::vector<QStringList> entries;
    // A log that can't be read counts as empty.
    for (const QString &line : platform::readLines(pathOf(tester, name)).value_or(QStringList())) {
        QStringList fields = line.split(u'\t');
        // "Chn 12" gives 12. Text without a number gives 0, which the check below drops.
        const int channel = fields.front().section(u' ', 1, 1).toInt();
        // The logs count channels from 1 in the tester's own order; the number people know is put
        // in only here, on reading.
        fields.front() = QString("Channel %1").arg(tester.shownNumber(channel - 1));
        // Only neighbours are compared, so a line that comes back after a different one is listed
        // again.
        if (channel >= 1 && channel <= tester.channelCount() && (entries.empty() || entries.back() != fields))
            entries.push_back(fields);
    }
    return entries;
}

} // namespace

Result<void> logBadCalibration(const Tester &tester, const Target &target, const SlopeOffset &constants)
{
    return platform::makeFolders(folderOf(tester)).and_then([&] {
        // badCalsNotSaved reads fields 1, 2, 4 and 5 of this line; the text in field 3 isn't shown
        // to the operator.
        return append(pathOf(tester, badCals),
                      {QString("Chn %1").arg(target.channel + 1),
                       target.isExternal()  ? QString(target.charges ? "ECC" : "ELC")
                       : target.isVoltage() ? QString("Voltage")
                                            : QString("Range %1").arg(target.range),
                       target.charges ? "Charge" : "Dischg",
                       target.range == fullRange && target.charges ? "Slope & Offset not saved:"
                                                                   : "Slope & Offset not saved: ",
                       platform::shownNumber(constants.slope, 3),
                       platform::shownNumber(constants.offset, 1)});
    });
}

Result<void> LogVerifyProblem(const Tester &tester, const Target &target, const QString &error)
{
    return platform::makeFolders(folderOf(tester)).and_then([&] {
        return append(pathOf(tester, problems),
                      {QString("Chn %1").arg(target.channel + 1),
                       target.isVoltage() ? "Voltage" : QString("Current Range %1").arg(target.range),
                       ModeName(target.charges), "Error: " + error});
    });
}

Result<void> beginCalActivity(const Tester &tester)
{
    const QString log = pathOf(tester, badCals);
    const auto keepBadCals = [&]() -> Result<void> {
        if (platform::isMissing(log))
            return {};
        const auto content = platform::readFile(log);
        // The time of the last entry heads the copied block, so it has to be read before the log
        // is removed.
        const auto time = platform::fileTime(log);
        if (!content || !time)
            return failure(content ? time.error() : content.error());
        const QByteArray head = platform::toAnsi(platform::dateTimeText(*time) + "\r\n");
        // The log goes only after the backup has taken its content, so a failed append loses
        // nothing.
        return platform::appendToFile(pathOf(tester, badCalsBackup), head + *content + "\r\n").and_then([&] {
            return platform::removeFile(log);
        });
    };
    // The problems go first: if their file can't be removed, the bad calibrations stay where they
    // are.
    return platform::makeFolders(folderOf(tester))
        .and_then([&] { return platform::removeFile(pathOf(tester, problems)); })
        .and_then(keepBadCals);
}

QString badCalsNotSaved(const Tester &tester)
{
    QString list;
    for (const QStringList &fields : entriesOf(tester, badCals))
        list += QString("%1 %2 %3 slope, offset: %4, %5\r\n")
                    .arg(fields[0], fields.value(1), fields.value(2), fields.value(4), fields.value(5));
    if (list.isEmpty())
        return {};
    return "These calibrations may not have been saved:\r\n" + list
           + "\r\nReference: " + tester.paths().SystemID + "\\Cal Activity\\" + badCals
           + "\r\nMin/Max allowable slopes and offsets can be adjusted in System.ini.";
}

QString verifyProblemChannels(const Tester &tester)
{
    if (platform::isMissing(pathOf(tester, problems)))
        return {};
    QStringList lines;
    for (const QStringList &fields : entriesOf(tester, problems)) {
        const QString line = QString("%1 %2 %3\r\n").arg(fields[0], fields.value(1), fields.value(2));
        // entriesOf compares the error text as well, which isn't shown here. Two points of one
        // channel and range that failed with different errors would otherwise give the same line
        // twice.
        if (lines.isEmpty() || lines.last() != line)
            lines << line;
    }
    return "Possible bad connections:\r\n" + lines.join(QString())
           + "\r\nReference: " + tester.paths().SystemID + "\\Cal Activity\\" + problems;
}

Result<void> saveActivity(const Tester &tester, const QList<QStringList> &rows)
{
    QString content;
    for (const QStringList &row : rows)
        content += row.join(u'\t') + "\t\r\n";
    // A slash can't be part of a file name, and some locales write their short dates with it.
    const QString date = QLocale().toString(QDate::currentDate(), QLocale::ShortFormat).replace(u'/', u'-');
    return platform::makeFolders(folderOf(tester)).and_then([&] {
        const auto saved =
            platform::appendToFile(folderOf(tester) + u'\\' + date + ".log", platform::toAnsi(content));
        // The age is that of the last write, and the pattern covers every log in the folder, the
        // bad calibrations and their backup included.
        for (const QString &name : platform::findFiles(folderOf(tester), "*.log")) {
            const QString path = folderOf(tester) + u'\\' + name;
            if (const auto time = platform::fileTime(path); time && *time < platform::now() - daysKept)
                std::ignore = platform::removeFile(path);
        }
        // Only the append decides the result; an old log that can't be removed is left for the
        // next time.
        return saved;
    });
}

bool RecentCalActivity(const Tester &tester)
{
    // Any log counts, so a bad calibration or a verify problem written within the day is enough. A
    // file whose time can't be read doesn't count.
    return std::ranges::any_of(platform::findFiles(folderOf(tester), "*.log"), [&](const QString &name) {
        const auto time = platform::fileTime(folderOf(tester) + u'\\' + name);
        return time && *time > platform::now() - 1;
    });
}

} // namespace calibration
