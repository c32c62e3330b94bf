/*
 * Checks what is typed into the settings forms, and converts rows of cells to and from
 * comma-separated lines. The entry functions return the text to store, or nothing once the
 * operator has been told of the refusal. VCOList uses the same number check and sorts after each
 * change, so its filled texts stay in front of the empty ones. Apart from these, infoList reads a
 * section of a file in the root folder and may write to that file.
 */
#include "datamgmt/reports/celltest/entries.h"

#include "datamgmt/frame/boxes.h"
#include "datamgmt/reports/core/rootfolder.h"
#include "platform/files/files.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "widgets/fields/form.h"

namespace datamgmt {
namespace {

constexpr char automatic[] = "Auto";

std::nullopt_t refuse(const QString &text)
{
    tell("Invalid entry \"" + text + '"', platform::Severity::Error);
    return std::nullopt;
}

bool isAutomatic(const QString &text)
{
    return text.compare(automatic, Qt::CaseInsensitive) == 0;
}

// Makes no exception for "Auto", unlike numberEntry, so the cut-off voltages get none either.
std::optional<QString> numberOnly(const QString &text)
{
    if (text.isEmpty())
        return text;
    if (!widgets::typedNumber(text))
        return refuse(text);
    return QString(text).replace(',', '.');
}

} // namespace

std::optional<QString> numberEntry(const QString &text)
{
    const QString trimmed = text.trimmed();
    // However its letters were typed, "Auto" is stored in this one spelling, while a number such
    // as 3,65 is stored as 3.65.
    return isAutomatic(trimmed) ? automatic : numberOnly(trimmed);
}

std::optional<QString> wholeNumberEntry(const QString &text, int least, int most)
{
    const QString trimmed = text.trimmed();
    if (trimmed.isEmpty() || isAutomatic(trimmed))
        return trimmed.isEmpty() ? trimmed : automatic;
    const std::optional<int> number = platform::parseInt(trimmed);
    // Both limits are allowed: from 0 to 10, 10 passes and 11 is refused.
    return number && *number >= least && *number <= most ? std::optional(QString::number(*number))
                                                         : refuse(text);
}

bool VCOList::store(int index, const QString &text)
{
    const std::optional<QString> entry = numberOnly(text.trimmed());
    if (!entry)
        return false;
    // The sorting may move the text to another index, so the caller has to show the whole list
    // again.
    m_texts[size_t(index)] = *entry;
    sort();
    return true;
}

void VCOList::sort()
{
    constexpr double last = -std::numeric_limits<double>::infinity();
    // A text without a number counts as minus infinity and goes to the end: "", "2.5", "3" become
    // "3", "2.5", "".
    std::ranges::stable_sort(m_texts, std::greater(),
                             [=](const QString &text) { return platform::parseFloat(text).value_or(last); });
}

std::vector<double> VCOList::values() const
{
    std::vector<double> values;
    for (const QString &text : m_texts) {
        if (const std::optional<double> value = platform::parseFloat(text))
            values.push_back(*value);
    }
    return values;
}

QStringList VCOList::lines() const
{
    QStringList lines;
    for (const QString &text : m_texts)
        lines << commaText({QString::number(lines.size() + 1), text});
    return lines;
}

void VCOList::takeLines(const QStringList &lines)
{
    m_texts = {};
    for (int i = 0; i < std::min(size, int(lines.size())); ++i) {
        // The first field is the row's number and isn't used, since sorting decides the place. A
        // line without a second field gives an empty text and leaves its place empty.
        const QString text = fieldsOf(lines[i]).value(1).trimmed().replace(',', '.');
        if (platform::parseFloat(text))
            m_texts[size_t(i)] = text;
    }
    sort();
}

QString commaText(const QStringList &cells)
{
    QStringList fields;
    for (const QString &cell : cells) {
        // Blanks and control characters need quotes too, because fieldsOf ends an unquoted field
        // at them. Quotes inside are doubled: a"b is written as "a""b".
        const bool needsQuotes =
            std::ranges::any_of(cell, [](QChar c) { return c <= u' ' || c == u',' || c == u'"'; });
        fields << (needsQuotes ? '"' + QString(cell).replace("\"", "\"\"") + '"' : cell);
    }
    return fields.join(',');
}

QStringList fieldsOf(const QString &line)
{
    QStringList fields;
    qsizetype at = 0;
    const auto skipBlanks = [&] {
        while (at < line.size() && line[at] <= u' ')
            ++at;
    };
    for (skipBlanks(); at < line.size();) {
        QString field;
        if (line[at] == u'"') {
            // A quote ends the field unless another one follows. Of such a pair the body adds the
            // first and steps over it, and the loop's own step passes the second.
            for (++at; at < line.size() && (line[at] != u'"' || line.sliced(at).startsWith(u"\"\"")); ++at) {
                field += line[at];
                at += line[at] == u'"';
            }
            ++at;
        } else {
            // A blank ends the field as well as a comma, so "a b" gives two fields.
            while (at < line.size() && line[at] > u' ' && line[at] != u',')
                field += line[at++];
        }
        fields << field;
        skipBlanks();
        // A comma at the very end stands for one more, empty field: "1," gives "1" and "".
        if (at < line.size() && line[at] == u',') {
            ++at;
            skipBlanks();
            if (at >= line.size())
                fields << QString();
        }
    }
    return fields;
}

QStringList infoList(const QString &fileName, const QString &section)
{
    if (rootFolder().isEmpty())
        return {};
    const QString path = rootFolder() + fileName, header = '[' + section.trimmed() + ']';
    const Result<QByteArray> content = platform::readFile(path);
    // A file that exists but can't be read is left alone. Otherwise the lines written below would
    // replace its content with the bare header.
    if (!content && !platform::isMissing(path))
        return {};
    const QByteArray known = content.value_or(QByteArray());
    QStringList lines = platform::decodeLines(known);
    const auto found = std::ranges::find_if(
        lines, [&](const QString &line) { return line.trimmed().compare(header, Qt::CaseInsensitive) == 0; });
    if (found == lines.end()) {
        lines << header;
        orComplain(platform::replaceFile(path, platform::encodeLines(lines, platform::encodingOf(known))));
        return {};
    }
    QStringList entries;
    // The section ends at the next line that starts with a bracket. The first entry loses its
    // leading blanks, and later ones keep theirs.
    for (auto line = found + 1; line != lines.end() && !line->startsWith('['); ++line) {
        if (!line->trimmed().isEmpty())
            entries << (entries.isEmpty() ? line->trimmed() : *line);
    }
    return entries;
}

} // namespace datamgmt
