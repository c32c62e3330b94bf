#include "datamgmt/core/files/chartfile.h"

#include "platform/files.h"
#include "platform/localdates.h"
#include "platform/numbers.h"
#include "platform/text.h"

namespace datamgmt {
namespace {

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
    for (QChar &character : value) {
        if (character == u'\t' || character == u'\r' || character == u'\n')
            character = u' ';
    }
    return value;
}

Result<void> checkHead(const QStringList &lines, SaveMode mode)
{
    if (lines.value(0).section(u'\t', 0, 0) != bannerOf(mode))
        return failure(mode == SaveMode::Chart ? "Not a KVEL chart file" : "Not a KVEL template file");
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
    return fields.isEmpty() ? QString() : fields[std::min<qsizetype>(index, fields.size() - 1)];
}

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
    m_lines.last() += u'\t' + QString::number(part);
}

Result<std::vector<Section>> readChartFile(const QString &path, SaveMode mode)
{
    const Result<QStringList> lines = platform::readLines(path);
    if (!lines)
        return tl::unexpected(lines.error());
    if (const Result<void> head = checkHead(*lines, mode); !head)
        return tl::unexpected(head.error());

    std::vector<Section> sections;
    bool isInSection = false;
    QString group;
    for (qsizetype i = 4; i < lines->size(); ++i) {
        const QString &text = lines->at(i);
        QStringList fields = text.split(u'\t');
        if (!fields.first().isEmpty()) {
            isInSection = kinds.contains(fields.first());
            group.clear();
            if (isInSection)
                sections.push_back({fields.first(), platform::parseInt(fields.value(1)).value_or(0), {}});
        } else if (isInSection && fields.size() > 1) {
            if (!fields[1].isEmpty())
                group = fields[1];
            const QString key = fields[1].isEmpty() ? fields.value(2) : QString();
            sections.back().lines.push_back(
                {text, group, key, fields.mid(fields[1].isEmpty() ? 3 : 2), int(i + 1)});
        }
    }
    return sections;
}

Result<void> writeChartFile(const QString &path, SaveMode mode, const std::vector<QStringList> &sections)
{
    const QDateTime now = QDateTime::currentDateTime();
    const QString created = platform::dateText(now.date()) + u' ' + platform::timeText(now.time());
    QStringList lines{bannerOf(mode), "Version\t1.0", "Created:\t" + created, QString()};
    for (const QStringList &section : sections)
        lines << section;
    return platform::replaceLines(path, lines);
}

} // namespace datamgmt
