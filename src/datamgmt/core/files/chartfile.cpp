/*
 * Reads and writes the text of chart files and templates. Tabs carry the structure: a section
 * begins at the start of a line, a group behind one tab and a key behind two. readChartFile checks
 * size and head first, then sorts the lines into sections, whose SectionLine methods interpret the
 * fields. In the other direction a SectionWriter gathers the lines of one section, and
 * writeChartFile puts the head before them all. Both directions must agree on the tabs and on the
 * four lines of the head.
 */
#include "datamgmt/core/files/chartfile.h"

#include "platform/files/file.h"
#include "platform/files/files.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "platform/time/localdates.h"

namespace datamgmt {
namespace {

// Written by SectionWriter and recognized by isStartTime.
constexpr char startTimeKey[] = "StartDateTime";

const QStringList kinds{"Time Chart",
                        "Cycle Chart",
                        "Impedance Chart",
                        "Cycle Statistics Chart",
                        "Primary Statistics Chart",
                        "Database Type 1 Chart"};

QString bannerOf(SaveMode mode)
{
    return mode == SaveMode::Chart ? "**********Trevik Chart File**********"
                                   : "*********Trevik Template File*********";
}

QString plain(QString value)
{
    // A tab in a value would be read back as another field, and a line break as another line.
    for (QChar &character : value) {
        if (character == u'\t' || character == u'\r' || character == u'\n')
            character = u' ';
    }
    return value;
}

tl::unexpected<QString> wrongFile(SaveMode mode)
{
    return failure(mode == SaveMode::Chart ? "Not a KVEL chart file" : "Not a KVEL template file");
}

// Keeps files out that would fill the memory.
Result<void> checkSize(const QString &path, SaveMode mode)
{
    // 512 MiB.
    constexpr qint64 headSize = 256, largest = 512 << 20;
    const Result<platform::File> file = platform::File::open(path, platform::File::Mode::Read);
    if (!file)
        return tl::unexpected(file.error());
    const Result<QByteArray> head = file->readAt(0, headSize);
    if (!head)
        return tl::unexpected(head.error());
    // Without its null bytes a head in UTF-16 matches as well. The exact comparison follows in
    // checkHead, once the lines are decoded.
    if (!QByteArray(*head).replace('\0', "").contains(bannerOf(mode).toLatin1()))
        return wrongFile(mode);
    if (file->size().value_or(0) > largest)
        return failure(QString("%1 is too large for a file of charts. It must be damaged.").arg(path));
    return {};
}

Result<void> checkHead(const QStringList &lines, SaveMode mode)
{
    if (lines.value(0).section(u'\t', 0, 0) != bannerOf(mode))
        return wrongFile(mode);
    // value gives an empty text for what is absent, so a file of one line fails here with a
    // message.
    const QStringList version = lines.value(1).split(u'\t');
    if (version.value(0) != u"Version" || version.value(1) != u"1.0") {
        return failure(
            QString("Cannot read version %1 chart files. Upgrade KVEL client").arg(version.value(1)));
    }
    return {};
}

} // namespace

QString SectionLine::field(int index) const
{
    // With the fields "3" and "1", field(0) is "3", and field(1) and field(5) are both "1".
    return fields.isEmpty() ? QString() : fields[std::min<qsizetype>(index, fields.size() - 1)];
}

std::optional<size_t> SectionLine::element(size_t count) const
{
    // With one field there is just a value and no place before it.
    const std::optional<int> place = fields.size() < 2 ? std::nullopt : platform::parseInt(fields[0]);
    // Files count from 1: "AUXDataWidth\t3\t1" means element 2 if count is at least 3. The test
    // for 1 comes before the cast, which would turn a negative place into a huge one.
    return place && *place >= 1 && size_t(*place) <= count ? std::optional(size_t(*place - 1)) : std::nullopt;
}

bool SectionLine::isStartTime() const
{
    return group == u"Curve" && key == QLatin1StringView(startTimeKey);
}

std::optional<platform::DateTime> Section::startTimeBehind(const SectionLine &fileName) const
{
    // Just the very next line of the file counts, so the start time of another file further down
    // isn't taken for this one.
    const auto next = std::ranges::find(lines, fileName.number + 1, &SectionLine::number);
    return next != lines.end() && next->isStartTime() ? platform::parseFloat(next->field(0)) : std::nullopt;
}

// No tab in front: that is how the reader knows the beginning of a section.
SectionWriter::SectionWriter(const QString &kind, int number)
    : m_lines{kind + u'\t' + QString::number(number)}
{}

void SectionWriter::group(const QString &name, int number)
{
    m_lines << u'\t' + name + (number > 0 ? u'\t' + QString::number(number) : QString());
}

void SectionWriter::key(const QString &key, const QString &value)
{
    m_lines << "\t\t" + key + u'\t' + plain(value);
}

void SectionWriter::key(const QString &key, int number, const QString &value)
{
    m_lines << "\t\t" + key + u'\t' + QString::number(number) + u'\t' + plain(value);
}

void SectionWriter::key(const QString &key, int number, const QString &value, int part)
{
    this->key(key, number, value);
    // Extends the line that the call above has just added.
    m_lines.last() += u'\t' + QString::number(part);
}

void SectionWriter::startTime(platform::DateTime start)
{
    // So many significant digits bring a double back unchanged, so the time can be compared after
    // reading.
    constexpr int exactly = 17;
    // Call it right after the key with the file name, as startTimeBehind looks nowhere else.
    if (start > 0)
        key(startTimeKey, platform::formatGeneral(start, exactly));
}

Result<ChartFile> readChartFile(const QString &path, SaveMode mode)
{
    constexpr qsizetype longestLine = 100'000;
    constexpr size_t mostSections = 200; // each opens a window
    // Comes before readLines, so a file that is too large is refused before its text is loaded.
    if (const Result<void> size = checkSize(path, mode); !size)
        return tl::unexpected(size.error());
    const Result<QStringList> lines = platform::readLines(path);
    if (!lines)
        return tl::unexpected(lines.error());
    if (const Result<void> head = checkHead(*lines, mode); !head)
        return tl::unexpected(head.error());

    ChartFile file;
    std::vector<Section> &sections = file.sections;
    bool isInSection = false;
    QString group;
    // Skips the banner, version, creation time and empty line that writeChartFile puts first.
    for (qsizetype i = 4; i < lines->size(); ++i) {
        const QString &text = lines->at(i);
        if (text.size() > longestLine) {
            // A bad line is reported and left out, but its section goes on. Messages count lines
            // from 1.
            file.badLines << QString("line %1").arg(i + 1);
            continue;
        }
        QStringList fields = text.split(u'\t');
        if (!fields.first().isEmpty()) {
            // An unknown kind, or a section beyond the limit, ends the current section; the lines
            // below it are dropped until the next accepted one. Of these two, the one beyond the
            // limit is reported.
            isInSection = kinds.contains(fields.first()) && sections.size() < mostSections;
            if (kinds.contains(fields.first()) && !isInSection)
                file.badLines << QString("line %1: %2").arg(i + 1).arg(fields.first());
            group.clear();
            if (isInSection)
                sections.push_back({fields.first(), platform::parseInt(fields.value(1)).value_or(0), {}});
        } else if (isInSection && fields.size() > 1) {
            // The group holds for the key lines below it, until the next group or section.
            if (!fields[1].isEmpty())
                group = fields[1];
            // "\t\tWidth\t3\t1" splits into two empty fields, "Width", "3" and "1", so the key is
            // "Width" and the fields begin at 3. In "\tCurve\t2" the group stands at 1, the key is
            // empty and the fields begin at 2.
            const QString key = fields[1].isEmpty() ? fields.value(2) : QString();
            sections.back().lines.push_back(
                {text, group, key, fields.mid(fields[1].isEmpty() ? 3 : 2), int(i + 1)});
        }
    }
    return file;
}

Result<void> writeChartFile(const QString &path, SaveMode mode, const std::vector<QStringList> &sections)
{
    const QDateTime now = QDateTime::currentDateTime();
    const QString created = platform::dateText(now.date()) + u' ' + platform::timeText(now.time());
    // Only for people: the letters of a Greek time don't make a UTF-8 file of it.
    QStringList lines{bannerOf(mode), "Version\t1.0",
                      "Created:\t" + platform::fromAnsi(platform::toAnsi(created)), QString()};
    // The empty line at the end of SectionWriter::lines parts the sections; the reader passes over
    // it, as it has a single field.
    for (const QStringList &section : sections)
        lines << section;
    return platform::saveLines(path, lines);
}

} // namespace datamgmt
