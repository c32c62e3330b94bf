/*
 * Turns the text lines of a page's file into sections and back, and prepares the list of file
 * names to keep. Entries and names are compared without their outer spaces, but with their letter
 * case.
 */
#include "frontend/start/history/historyfile.h"

#include "platform/files/files.h"
#include "platform/texts/text.h"

namespace frontend::start {
namespace {

// Behind a line end that was copied with an entry, the rest of the list would be lost.
QString asLine(QString entry)
{
    // Line ends are replaced before the trimming, so "A\r\n" becomes "A", and an entry of nothing
    // but line ends becomes blank and is left out.
    return withoutSpaces(entry.replace(u'\r', u' ').replace(u'\n', u' '));
}

} // namespace

std::vector<HistorySection> readHistory(const QString &path)
{
    // The section without a heading takes entries that stand before the first heading, so back()
    // is valid from the first line on.
    std::vector<HistorySection> sections(1);
    for (const QString &line : platform::readLines(path).value_or(QStringList())) {
        if (line.startsWith(u'\t'))
            sections.back().entries << line.sliced(1);
        else
            sections.push_back({withoutSpaces(line), {}});
    }
    return sections;
}

QStringList entriesUnder(const std::vector<HistorySection> &sections, const QString &heading)
{
    QStringList entries;
    for (const HistorySection &section : sections) {
        if (section.heading.compare(heading, Qt::CaseInsensitive) == 0)
            entries << section.entries;
    }
    return entries;
}

Result<void> writeHistory(const QString &path, const std::vector<HistorySection> &sections)
{
    QStringList lines;
    for (const HistorySection &section : sections) {
        lines << section.heading;
        for (const QString &entry : section.entries) {
            if (const QString text = asLine(entry); !text.isEmpty())
                lines << u'\t' + text;
        }
    }
    return platform::replaceFileUnsynced(path, platform::encodeLines(lines));
}

// From A, B and a typed C, a limit of 2 leaves C, B. A name that is held already keeps its place,
// and RANDOM isn't added in any letter case.
QStringList newestNames(QStringList list, const QString &typed, int limit)
{
    if (!holdsEntry(list, typed) && withoutSpaces(typed).toUpper() != u"RANDOM")
        list << typed;
    list.removeIf([](const QString &name) { return withoutSpaces(name).isEmpty(); });
    std::ranges::reverse(list);
    // A negative limit must become 0, as mid() takes a negative length for the whole rest.
    return list.mid(0, std::max(limit, 0));
}

QString withoutSpaces(QStringView text)
{
    while (text.startsWith(u' '))
        text = text.sliced(1);
    while (text.endsWith(u' '))
        text.chop(1);
    return text.toString();
}

bool holdsEntry(const QStringList &list, const QString &text)
{
    return std::ranges::count(list, withoutSpaces(text), withoutSpaces) > 0;
}

} // namespace frontend::start
