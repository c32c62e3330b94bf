/*
 * Turns verification records into tab-separated lines, one for each point, reads them back, and
 * replaces the files on a background thread. write() leaves a snapshot in the shared Writer and
 * starts writeAll() unless it is already running; the mutex guards everything the two threads
 * share. load() reads both logs before the file with the constants, because a note can only be
 * attached to a record that is already there. Failures in the background stay in the Writer until
 * takeOutcome() fetches them.
 */
#include "calibration/core/results/verifylogs.h"

#include "platform/files/file.h"
#include "platform/files/files.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

#include <mutex>

namespace calibration {
namespace {

constexpr char currentLog[] = "Current Verify Log", voltageLog[] = "Voltage Verify Log",
               auxiliaryLog[] = "Auxiliary Verify Log";
// Both texts are written and also compared when a log is read. With another wording, as-left
// records in existing logs would be read as found.
constexpr char asLeft[] = "Post Calibration", noShunt[] = "Meter used as Ammeter";

// The titles follow the order in which addLines() writes and lineIn() reads: 22 fields and the
// uncertainty here, 17 and the uncertainty for voltages. A column added in one place has to be
// added in all of them.
constexpr char currentTitles[] =
    "Verify Type\tChannel\tRange\tPoint\tMode\tCommanded Value\tMeter Value\tChannel Value\tDate\tMaximum "
    "Current\t"
    "Operator\tOperator ID\tOperator Comment\tMeter Serial Number\tMeter Calibration Due Date\tMeter Comment "
    "1\t"
    "Meter Comment 2\tShunt Value\tShunt Calibrated By\tShunt Calibrated with\tEquipment Serial Number\t"
    "Equipment Calibration Due\tComb.Exp.Unc.(A)";
constexpr char voltageTitles[] = "Verify Type\tChannel\tPoint\tMode\tChannel Value\tMeter Value\tDifference "
                                 "(dV)\t% Error\t Voltage Scale\tDate\t"
                                 "Operator\tOperator ID\tOperator Comment\tMeter Serial Number\tMeter "
                                 "Calibration Due Date\tMeter Comment 1\t"
                                 "Meter Comment 2\tComb.Exp.Unc.(V)";

constexpr char constantsFile[] = "Verified Constants.txt";

QString nameOf(VerifyLog log)
{
    return log == VerifyLog::Current ? currentLog : voltageLog;
}

// One field, whatever somebody has typed into it.
QString fieldOf(const QString &text)
{
    // A tab in an operator's comment would shift all fields behind it, and a line break would
    // split the line, so either becomes a space.
    const auto isControl = [](QChar character) { return character < u' '; };
    if (std::none_of(text.cbegin(), text.cend(), isControl))
        return text;
    QString field = text;
    std::ranges::replace_if(field, isControl, QChar(u' '));
    return field;
}

QString operatorAndMeterOf(const VerifyParam &record)
{
    return fieldOf(record.Operator) + u'\t' + fieldOf(record.OperatorID) + u'\t'
           + fieldOf(record.OperatorComment) + u'\t' + fieldOf(record.MeterSerialNumber) + u'\t'
           + fieldOf(record.MeterCalibrationDueDate) + u'\t' + fieldOf(record.MeterComment1) + u'\t'
           + fieldOf(record.MeterComment2);
}

// What the lines of a record have in common follows their values.
QString commonOfCurrent(const VerifyParam &record)
{
    return record.Date + u'\t' + platform::shownNumber(u"0.000###", record.MaxVal) + u'\t'
           + operatorAndMeterOf(record) + u'\t';
}

QString shuntFields(const VerifyParam::UsedShunt &shunt)
{
    // The four tabs stand for the four empty fields behind the text, so that a line has as many
    // fields with a shunt as without.
    if (shunt.ShuntValue <= 0)
        return noShunt + QString(4, u'\t');
    return platform::localized(platform::formatGeneral(shunt.ShuntValue)) + u'\t'
           + fieldOf(shunt.ShuntCalibratedBy) + u'\t' + fieldOf(shunt.ShuntCalibratedWith) + u'\t'
           + fieldOf(shunt.EquipmentSerialNumber) + u'\t' + fieldOf(shunt.EquipmentCalibrationDue);
}

// As by the mask "0.0000######", which would take most of a full log's time.
QString value(double amperes)
{
    constexpr int fewestDecimals = 4, mostDecimals = 10;
    QString text = platform::shownNumber(amperes, mostDecimals);
    // Up to six zeros may go from the end: 1.5 is first "1.5000000000" and then "1.5000", while
    // 1.23456 keeps its five decimals.
    const qsizetype shortest = text.size() - (mostDecimals - fewestDecimals);
    qsizetype length = text.size();
    while (length > shortest && text[length - 1] == u'0')
        --length;
    text.truncate(length);
    return text;
}

QString valuesOfCurrent(const VerifyParam::Point &point)
{
    return value(point.SetVal) + u'\t' + value(point.MeasVal) + u'\t' + value(point.ChVal);
}

QString commonOfVoltage(const VerifyParam &record)
{
    return platform::localized(platform::formatGeneral(record.MaxVal)).leftJustified(6) + u'\t' + record.Date
           + u'\t' + operatorAndMeterOf(record);
}

QString valuesOfVoltage(const VerifyParam::Point &point, double fullScale)
{
    // The error is relative to full scale, not to the reading: 4.999 against 5.001 with a full
    // scale of 5 gives 0.002 and 0.04 %. Without a full scale the field says 100 instead of
    // dividing by zero.
    const double difference = std::abs(point.ChVal - point.MeasVal);
    return platform::localized(platform::formatGeneral(point.ChVal)) + u'\t'
           + platform::localized(platform::formatGeneral(point.MeasVal)) + u'\t'
           + platform::shownNumber(difference, 6) + u'\t'
           + (fullScale == 0 ? "100" : platform::shownNumber(difference / fullScale * 100, 6));
}

QString typeText(VerifyType type)
{
    return type == VerifyType::PreCal ? "Pre-Calibration" : asLeft;
}

// Writes one line for each of the three points, also for those without readings. What the points
// share is put together once, before the loop. Voltage lines have neither a range nor shunt
// fields, so for them `shunt` stays empty.
void addLines(QString &content, const VerifyData::Key &key, const VerifyParam &record)
{
    const Target &target = key.second;
    const QString beginning = QString("%1\t%2\t").arg(typeText(key.first)).arg(target.channel + 1)
                              + (target.isVoltage() ? QString() : QString("%1\t").arg(target.range));
    const QString common = target.isVoltage() ? commonOfVoltage(record) : commonOfCurrent(record);
    QString shunt;
    for (std::size_t index = 0; index < record.points.size(); ++index) {
        const VerifyParam::Point &point = record.points[index];
        // The text is made again only where a point has another shunt than the one before it;
        // otherwise the last text still fits.
        if (!target.isVoltage() && (index == 0 || record.shunts[index] != record.shunts[index - 1]))
            shunt = shuntFields(record.shunts[index]);
        content += beginning + QString::number(index + 1) + u'\t' + ModeName(target.charges) + u'\t'
                   + (target.isVoltage() ? valuesOfVoltage(point, record.MaxVal) : valuesOfCurrent(point))
                   + u'\t' + common + shunt;
        // Without an uncertainty the field is left out, not written as 0. The reader tells from
        // the number of fields whether there is one.
        if (point.UncComb != 0)
            content += u'\t' + platform::shownNumber(u"0.000E+00", point.UncComb);
        content += "\r\n";
    }
}

// Takes the fields of a line one after the other.
class Fields
{
public:
    explicit Fields(const QString &line) : m_fields(line.split(u'\t')) {}

    qsizetype count() const { return m_fields.size(); }
    // Past the last field this gives an empty text, and the position still moves on.
    QString text() { return m_fields.value(m_next++); }
    void skip(int fields) { m_next += fields; }
    double number()
    {
        const auto value = numberIn(text());
        // The mark is never taken back. Reading goes on with a substitute, so that lineIn() can
        // ask once at its end instead of after each field.
        m_isDamaged |= !value || !std::isfinite(*value);
        return value.value_or(0);
    }
    int whole(int from, int to)
    {
        const auto value = platform::parseInt(text());
        m_isDamaged |= !value || *value < from || *value > to;
        return value.value_or(0);
    }
    bool isDamaged() const { return m_isDamaged; }

private:
    QStringList m_fields;
    qsizetype m_next = 0;
    bool m_isDamaged = false;
};

// What one line tells: the record has the fields common to all points, but only this point's
// values and shunt. readVerifyLog() joins the lines of a key.
struct Line {
    VerifyData::Key key;
    int point = 0;
    VerifyParam record; // with that point
};

void readOperatorAndMeter(Fields &fields, VerifyParam &record)
{
    for (QString *text :
         {&record.Operator, &record.OperatorID, &record.OperatorComment, &record.MeterSerialNumber,
          &record.MeterCalibrationDueDate, &record.MeterComment1, &record.MeterComment2})
        *text = fields.text();
}

std::optional<Line> lineIn(const QString &text, VerifyLog log, int channelCount)
{
    const bool isCurrent = log == VerifyLog::Current;
    const int fewest = isCurrent ? 22 : 17; // one more with an uncertainty
    Fields fields(text);
    // Old current logs lack the channel's own value.
    const bool hasChannelValue = fields.count() >= fewest;
    // A current line has 21 fields without the channel's value, 22 with it and 23 with an
    // uncertainty too; a voltage line has 17 or 18. With any other number the fields can't be told
    // apart, and the line counts as damaged.
    if (fields.count() < fewest - (isCurrent ? 1 : 0) || fields.count() > fewest + 1)
        return std::nullopt;
    Line line;
    VerifyParam &record = line.record;
    line.key.first = fields.text() == asLeft ? VerifyType::PostCal : VerifyType::PreCal;
    Target &target = line.key.second;
    target.channel = fields.whole(1, channelCount) - 1;
    // Voltage lines have no range column, so nothing may be taken from the fields here, or the
    // point would be read from the wrong one.
    target.range = isCurrent ? fields.whole(1, fullRange) : voltageRange;
    line.point = fields.whole(1, int(record.points.size())) - 1;
    target.charges = fields.text().compare(u"charge", Qt::CaseInsensitive) == 0;
    VerifyParam::Point point;
    if (isCurrent) {
        point.SetVal = fields.number();
        point.MeasVal = fields.number();
        point.ChVal = hasChannelValue ? fields.number() : 0;
        record.Date = fields.text();
        record.MaxVal = fields.number();
        readOperatorAndMeter(fields, record);
        VerifyParam::UsedShunt &shunt = record.shunts[std::size_t(line.point)];
        const QString ohms = fields.text();
        // The text for no shunt becomes 0, from which shuntFields() makes the same text again. A
        // resistance that can't be read becomes 0 as well and doesn't mark the line as damaged.
        shunt.ShuntValue = ohms == noShunt ? 0 : numberIn(ohms).value_or(0);
        for (QString *field : {&shunt.ShuntCalibratedBy, &shunt.ShuntCalibratedWith,
                               &shunt.EquipmentSerialNumber, &shunt.EquipmentCalibrationDue})
            *field = fields.text();
    } else {
        point.ChVal = fields.number();
        // The voltage log holds no commanded value, so the meter's voltage serves for both.
        point.SetVal = point.MeasVal = fields.number();
        // Both are calculated anew from the two voltages and the full scale whenever the log is
        // written.
        fields.skip(2); // the difference and the error
        record.MaxVal = fields.number();
        record.Date = fields.text();
        readOperatorAndMeter(fields, record);
    }
    if (fields.count() == fewest + 1)
        point.UncComb = fields.number();
    if (fields.isDamaged())
        return std::nullopt;
    record.points[std::size_t(line.point)] = point;
    return line;
}

} // namespace

QByteArray verifyLogOf(const VerifyData &data, VerifyLog log)
{
    const bool isVoltage = log == VerifyLog::Voltage;
    QString content = QString(isVoltage ? voltageTitles : currentTitles) + "\r\n";
    // Room for three lines of 256 characters each. It only spares reallocations: longer lines
    // still fit, and records of the other log are counted too.
    constexpr qsizetype usualRecord = 3 * 256;
    content.reserve(qsizetype(data.all().size()) * usualRecord);
    for (const auto &[key, record] : data.all()) {
        if (key.second.isVoltage() == isVoltage)
            addLines(content, key, *record);
    }
    return platform::toAnsi(content);
}

int readVerifyLog(const QStringList &lines, VerifyLog log, int channelCount, VerifyData &data)
{
    int damaged = 0;
    struct Points {
        std::array<std::optional<VerifyParam::Point>, 3> points;
        std::array<VerifyParam::UsedShunt, 3> shunts;
    };
    // Points and shunts are gathered apart from the records, because each line's record replaces
    // the one before and knows just its own point. The common fields are thus those of the key's
    // last line, and of two lines for the same point the later one wins.
    std::map<VerifyData::Key, Points> read;
    std::map<VerifyData::Key, VerifyParam> records;
    // Leaves out the titles. The minimum keeps an empty file from being sliced beyond its end.
    for (const QString &text : lines.sliced(std::min<qsizetype>(1, lines.size()))) {
        if (text.isEmpty())
            continue;
        if (auto line = lineIn(text, log, channelCount)) {
            const auto index = std::size_t(line->point);
            Points &points = read[line->key];
            points.points[index] = line->record.points[index];
            points.shunts[index] = line->record.shunts[index];
            records[line->key] = std::move(line->record);
        } else {
            ++damaged;
        }
    }
    for (auto &[key, record] : records) {
        const Points &points = read[key];
        record.shunts = points.shunts;
        // With lines for points 1 and 3 only and a full scale of 5, point 2 gets a commanded value
        // of 5, a meter value of 0 and a channel value of 1, which hasReading() takes for no
        // reading.
        for (std::size_t index = 0; index < record.points.size(); ++index)
            record.points[index] =
                points.points[index].value_or(VerifyParam::Point{.SetVal = record.MaxVal}); // never passes
        data.replace(key.first, key.second, std::move(record));
    }
    return damaged;
}

// Shared by the caller's thread and the writing one. `waiting` has at most one snapshot for each
// log, with its folder, and `newest` is the latest data with its notes. There is room for one
// fault, so a later one replaces an earlier one.
struct VerifyLogs::Writer {
    std::mutex mutex; // of all below
    std::map<VerifyLog, std::pair<QString, VerifyData>> waiting;
    VerifyData newest;
    bool isWriting = false;
    QString fault;

    void writeAll();
};

namespace {

// Another program's records, which are all zeros here: it needs one for each channel.
Result<void> extendVerifyCfg(const QString &path, const VerifyData &data)
{
    constexpr qint64 recordSize = 7700;
    qint64 size = 0;
    for (const auto &[key, record] : data.all())
        size = std::max(size, (key.second.channel + 1) * recordSize);
    return platform::File::open(path, platform::File::Mode::UpdateOrCreate)
        .and_then([&](platform::File file) {
            return file.size().and_then(
                [&](qint64 present) { return present < size ? file.truncate(size) : Result<void>(); });
        });
}

// Begins as the logs do, so that the channels are renumbered in the same way.
Result<void> writeConstants(const QString &folder, const VerifyData &data)
{
    QStringList lines{"Verify Type\tChannel\tRange\tMode\tSlope, Offset and Output"};
    for (const auto &[key, record] : data.all())
        lines << QStringList{typeText(key.first), QString::number(key.second.channel + 1),
                             QString::number(key.second.range), ModeName(key.second.charges),
                             record->constants}
                     .join(u'\t');
    return platform::replaceLines(folder + u'\\' + constantsFile, lines);
}

Result<void> readConstants(const QString &folder, VerifyData &data)
{
    const QString path = folder + u'\\' + constantsFile;
    // Without the file the records just stay without notes, and load() then gives them the
    // constants of now.
    if (platform::isMissing(path))
        return {};
    return platform::readLines(path).map([&](const QStringList &lines) {
        for (const QString &line : lines) {
            const QStringList fields = line.split(u'\t');
            // The titles need no special case: "Channel" is no number and gives channel -1, for
            // which there is no record, so noteConstants() ignores the line. The same goes for
            // lines whose record is no longer in the logs.
            const Target target{fields.value(1).toInt() - 1, fields.value(3) == ModeName(true),
                                fields.value(2).toInt()};
            data.noteConstants({fields[0] == asLeft ? VerifyType::PostCal : VerifyType::PreCal, target},
                               fields.value(4));
        }
    });
}

Result<void> writeLog(const QString &folder, const VerifyData &data, VerifyLog log)
{
    // Verify.cfg is extended only after the log has been replaced; if that fails, its error is
    // returned and Verify.cfg isn't touched.
    return platform::replaceFile(folder + u'\\' + nameOf(log) + ".txt", verifyLogOf(data, log)).and_then([&] {
        return extendVerifyCfg(folder + "\\Verify.cfg", data);
    });
}

} // namespace

void VerifyLogs::Writer::writeAll()
{
    std::unique_lock lock(mutex);
    // The mutex is held while the next log is chosen and released during the file work, so that
    // write() and isIdle() don't wait for the disk. The entry is taken out first: a snapshot that
    // arrives meanwhile makes a new entry and gets a round of its own.
    while (!waiting.empty()) {
        const auto next = waiting.extract(waiting.begin());
        // With both logs waiting, the constants are written once, after the second. If that log
        // fails, they aren't written in this round.
        const bool isLast = waiting.empty();
        const VerifyData all = newest;
        lock.unlock();
        const QString &folder = next.mapped().first;
        auto written = writeLog(folder, next.mapped().second, next.key());
        // Behind both logs: a verification that lost its note in a power cut only has to be repeated.
        if (written && isLast)
            written = writeConstants(folder, all);
        lock.lock();
        // A failure doesn't end the loop, as the other log may still succeed.
        if (!written)
            fault = written.error();
    }
    // Cleared under the same lock under which `waiting` was found empty. A write() therefore
    // either adds its entry in time for the loop or sees that it has to start a new thread; no
    // entry is left behind.
    isWriting = false;
}

VerifyLogs::~VerifyLogs() = default; // the future waits for the last log

QStringList VerifyLogs::load(VerifyData &data)
{
    QStringList notes;
    for (const VerifyLog log : {VerifyLog::Current, VerifyLog::Voltage}) {
        const QString name = nameOf(log), path = m_tester.paths().SystemPath + u'\\' + name;
        // Loading again gives a log that has been repaired since then another chance to be
        // written.
        m_kept.erase(log);
        if (platform::isMissing(path + ".txt"))
            continue;
        const auto lines = platform::readLines(path + ".txt");
        const int damaged = lines ? readVerifyLog(*lines, log, m_tester.channelCount(), data) : 0;
        if (lines && damaged == 0)
            continue;
        // The copy has to be made here, before any write(): the next one replaces the log with
        // only what could be understood of it. If the copy fails too, m_kept makes write() refuse
        // this log.
        const auto copied = platform::copyFile(path + ".txt", path + "_Damaged.txt");
        if (!copied)
            m_kept.insert(log);
        notes << (lines ? QString("%1 lines of \"%2.txt\" are damaged, and their points count as failed.")
                              .arg(damaged)
                              .arg(name)
                        : lines.error())
                     + (copied ? QString(" \"%1_Damaged.txt\" is a copy of the log as it was.").arg(name)
                               : u' ' + copied.error());
    }
    // From now on it shows when the constants of an old verification are replaced.
    const QString &folder = m_tester.paths().SystemPath;
    // The order matters: stored notes go first, and only records that still lack one get the
    // present constants. The other way round, old records would seem to be verified with today's
    // constants. The file is written again only if a note was added.
    const auto noted = readConstants(folder, data).and_then([&] {
        return data.noteConstants(m_tester) ? writeConstants(folder, data) : Result<void>();
    });
    if (!noted)
        notes << noted.error();
    return notes;
}

void VerifyLogs::write(const VerifyData &data, VerifyLog log)
{
    if (!m_writer)
        m_writer = std::make_shared<Writer>();
    const std::lock_guard lock(m_writer->mutex);
    if (m_kept.contains(log)) {
        m_writer->fault =
            QString("\"%1.txt\" could be neither read nor copied, so it isn't replaced, and new "
                    "verifications are lost when this program ends. Repair the file, and start "
                    "this program again.")
                .arg(nameOf(log));
        return;
    }
    m_writer->newest = data;
    // The notes are made in this copy and on the caller's thread, as is the path below, so the
    // writing thread never uses the tester. The caller's own records stay without them.
    m_writer->newest.noteConstants(m_tester);
    m_writer->waiting[log] = {m_tester.paths().SystemPath, data};
    // Assigning the future waits for the previous thread if that is still ending. This can't
    // deadlock although the mutex is held, because that thread clears isWriting as its last step
    // under the mutex.
    if (!std::exchange(m_writer->isWriting, true))
        m_writing = std::async(std::launch::async, [writer = m_writer] { writer->writeAll(); });
}

bool VerifyLogs::isIdle() const
{
    if (!m_writer)
        return true;
    const std::lock_guard lock(m_writer->mutex);
    return !m_writer->isWriting;
}

void VerifyLogs::waitUntilIdle() const
{
    // Before the first write() there is no future to wait for. The mutex isn't taken, since the
    // writing thread needs it to finish.
    if (m_writing.valid())
        m_writing.wait();
}

Result<void> VerifyLogs::takeOutcome()
{
    if (!m_writer)
        return {};
    const std::lock_guard lock(m_writer->mutex);
    // Taking the fault also clears it, so each is reported once.
    const QString fault = std::exchange(m_writer->fault, {});
    return fault.isEmpty() ? Result<void>() : failure(fault);
}

void BackupOldVerifyLogs(const Tester &tester, const VerifyData &data)
{
    // One record stands for the whole calibration: the first channel's as-left charge in the full
    // range. Without it, or without its date, nothing is copied. Once it has been verified anew it
    // is recent, so this has to be called before that.
    const VerifyParam *last =
        data.find(VerifyType::PostCal, {.channel = 0, .charges = true, .range = fullRange});
    if (!last || last->Date.isEmpty() || isRecent(*last))
        return;
    for (const char *name : {currentLog, voltageLog, auxiliaryLog}) {
        const QString path = tester.paths().inSystem(name);
        // A log that doesn't exist is passed over, and a copy that fails is ignored, so neither
        // keeps the others from being copied.
        if (!platform::isMissing(path + ".txt"))
            std::ignore = platform::copyFile(path + ".txt", path + "_Old.txt");
    }
}

} // namespace calibration
