#pragma once

#include <QStringList>

namespace formats {

// The lines at the head of a tray layout or a formation definition: a key, a tab, a value. An optional line
// may be missing: the line in its place is tried as the next key.
class KeyLines
{
public:
    explicit KeyLines(QStringList lines) : m_lines(std::move(lines)) {}

    // Whether the next line is the file's first one, whose text is given.
    bool takeTitle(QAnyStringView title);
    // Whether version 1 is declared; the empty line behind it is passed over.
    bool takeVersion();
    // The value of the next line; nothing when it has another key.
    std::optional<QString> take(QAnyStringView key);

    bool atEnd() const { return m_next >= m_lines.size(); }
    QString next() { return atEnd() ? QString() : m_lines.at(m_next++); }
    // Goes on behind the next line that, but for blanks and letter case, has this text.
    bool skipPast(QAnyStringView text);

private:
    QStringList m_lines;
    qsizetype m_next = 0;
};

} // namespace formats
