/*
 * Walks forward through a file's lines, with m_next as the one position that the methods share. A
 * take moves on only when the line matches, so callers ask for keys in the file's order and may
 * probe for optional ones.
 */
#include "formats/formation/keylines.h"

#include "platform/texts/text.h"

namespace formats {

bool KeyLines::takeTitle(QAnyStringView title)
{
    const bool found =
        !atEnd() && QAnyStringView::compare(m_lines.at(m_next), title, Qt::CaseInsensitive) == 0;
    m_next += found;
    return found;
}

bool KeyLines::takeVersion()
{
    // take passes a Version line whatever its value, so one that doesn't say 1 is given back here.
    const qsizetype before = m_next;
    const bool found = take("Version") == u"1";
    if (!found)
        m_next = before;
    if (!atEnd() && platform::trim(m_lines.at(m_next)).isEmpty())
        ++m_next;
    return found;
}

std::optional<QString> KeyLines::take(QAnyStringView key)
{
    if (atEnd())
        return std::nullopt;
    // The lines of a block begin with a tab.
    QStringView line = m_lines.at(m_next);
    if (line.startsWith(u'\t'))
        line = line.sliced(1);
    const QList<QStringView> fields = line.split(u'\t');
    if (fields.size() < 2 || QAnyStringView::compare(fields[0], key, Qt::CaseInsensitive) != 0)
        return std::nullopt;
    ++m_next;
    return platform::trim(fields[1]);
}

bool KeyLines::skipPast(QAnyStringView text)
{
    // Without a match the position ends up behind the last line.
    while (!atEnd()) {
        if (QAnyStringView::compare(platform::trim(next()), text, Qt::CaseInsensitive) == 0)
            return true;
    }
    return false;
}

} // namespace formats
