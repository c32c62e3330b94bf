/*
 * Parses INI text into sections of lines, answers look-ups from them and writes them back. Each
 * line keeps its text beside the parsed key and value, so comments and unknown keys pass through
 * untouched. In an 8-bit file it also keeps its original bytes, until a write changes the line and
 * drops them. Reads of numbers and switches go through readString(), and writes through
 * writeString(), so quoting and line breaks are handled in one place. Nothing reaches the disk
 * before save().
 */
#include "platform/files/inifile.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"

namespace platform {
namespace {

bool same(QStringView a, QStringView b)
{
    return a.compare(b, Qt::CaseInsensitive) == 0;
}

// Both ends must be the same quote character, and a lone quote is not a pair.
bool isQuoted(QStringView value)
{
    return value.size() >= 2 && value.front() == value.back() && (value[0] == u'"' || value[0] == u'\'');
}

// Trims before it strips the quotes, so blanks inside them survive.
QString valueOf(QStringView text)
{
    const QString value = trim(text);
    return isQuoted(value) ? value.sliced(1, value.size() - 2) : value;
}

// A line break would let a value add keys of its own.
QString onOneLine(QStringView text)
{
    return text.toString().replace(u'\r', u' ').replace(u'\n', u' ');
}

// The same ones as decodeLines() finds.
QByteArrayList linesIn(QByteArray content)
{
    // CR LF must be replaced first, or it would count as two line ends and the bytes would no
    // longer match their decoded lines.
    return content.replace("\r\n", "\n").replace('\r', '\n').split('\n');
}

void addOnce(QStringList &names, const QString &name)
{
    if (!name.isEmpty() && !names.contains(name, Qt::CaseInsensitive))
        names << name;
}

} // namespace

Result<IniFile> IniFile::load(const QString &path)
{
    // Only a file that is surely missing counts as empty. One out of reach has to fail in
    // readFile(), or a later save could replace its content with almost nothing.
    if (isMissing(path))
        return IniFile();
    return readFile(path).map(fromBytes);
}

IniFile IniFile::fromBytes(QByteArrayView content)
{
    IniFile file;
    file.m_encoding = encodingOf(content);
    const QByteArrayList stored =
        file.m_encoding == TextEncoding::Ansi ? linesIn(content.toByteArray()) : QByteArrayList();
    for (qsizetype number = 0; const QString &text : decodeLines(content)) {
        const QByteArray bytes = stored.value(number++);
        const QString bare = trim(text);
        // The last bracket closes the name, and what follows it stays only in the text: "[Video] ;
        // main" gives "Video".
        if (const qsizetype end = bare.lastIndexOf(u']'); bare.startsWith(u'[') && end > 0) {
            file.m_sections.push_back({trim(bare.sliced(1, end - 1)), {text, {}, {}, bytes}, {}});
            continue;
        }
        // Lines before the first heading go into a section without name or heading text, for which
        // toBytes() writes no heading.
        if (file.m_sections.empty())
            file.m_sections.emplace_back();
        Line line{text, {}, {}, bytes};
        // The first equals sign divides, so "a=b=c" has the key "a" and the value "b=c". A line
        // that starts with one, such as "=x", gets no key.
        if (const qsizetype equals = bare.indexOf(u'='); equals > 0 && !bare.startsWith(u';'))
            line = {text, trim(bare.first(equals)), valueOf(bare.sliced(equals + 1)), bytes};
        file.m_sections.back().lines.push_back(line);
    }
    return file;
}

const IniFile::Section *IniFile::findSection(QStringView name) const
{
    const auto found = std::ranges::find_if(m_sections, [&](const Section &s) { return same(s.name, name); });
    return found == m_sections.end() ? nullptr : &*found;
}

const IniFile::Line *IniFile::findLine(QStringView section, QStringView key) const
{
    // Comments and blank lines have an empty key, so a search for an empty key would find one of
    // them.
    const Section *place = findSection(section);
    if (!place || key.isEmpty())
        return nullptr;
    const auto found =
        std::ranges::find_if(place->lines, [&](const Line &line) { return same(line.key, key); });
    return found == place->lines.end() ? nullptr : &*found;
}

QStringList IniFile::sections() const
{
    QStringList names;
    for (const Section &section : m_sections)
        addOnce(names, section.name);
    return names;
}

QStringList IniFile::keys(QStringView section) const
{
    QStringList names;
    if (const Section *place = findSection(section)) {
        for (const Line &line : place->lines)
            addOnce(names, line.key);
    }
    return names;
}

bool IniFile::hasSection(QStringView section) const
{
    return findSection(section) != nullptr;
}

bool IniFile::hasKey(QStringView section, QStringView key) const
{
    return findLine(section, key) != nullptr;
}

QString IniFile::readString(QStringView section, QStringView key, const QString &fallback) const
{
    const Line *line = findLine(section, key);
    return line ? line->value : fallback;
}

qint32 IniFile::readInt(QStringView section, QStringView key, qint32 fallback) const
{
    return parseInt(readString(section, key)).value_or(fallback);
}

double IniFile::readFloat(QStringView section, QStringView key, double fallback) const
{
    return parseDecimal(readString(section, key)).value_or(fallback);
}

bool IniFile::readBool(QStringView section, QStringView key, bool fallback) const
{
    return readInt(section, key, fallback) != 0;
}

// Replaces the first line with this key, or else adds one, and adds the section at the end if it
// is missing.
void IniFile::writeString(QStringView section, QStringView key, const QString &value)
{
    QString stored = onOneLine(value);
    // Reading strips one pair of quotes, so a value with its own gets a second pair: "x" in quotes
    // is stored in double quotes twice and comes back with one pair.
    if (isQuoted(trim(stored)))
        stored = u'"' + stored + u'"';
    if (auto *line = const_cast<Line *>(findLine(section, key))) {
        // The key keeps the spelling of the file. The text is compared as a whole, so writing 1
        // over "a = 1" makes it "a=1". The emptied bytes make toBytes() encode the new text; an
        // equal line keeps its old bytes.
        if (const QString text = line->key + u'=' + stored; text != line->text)
            *line = {text, line->key, valueOf(stored), {}};
        return;
    }

    auto *place = const_cast<Section *>(findSection(section));
    if (!place)
        place = &m_sections.emplace_back(
            Section{section.toString(), {u'[' + onOneLine(section) + u']', {}, {}, {}}, {}});
    // Blank lines and comments at the end of a section introduce the next one.
    auto end = place->lines.end();
    // With the lines "a=1", "" and "; sound", the new key goes right after "a=1".
    while (end != place->lines.begin() && std::prev(end)->key.isEmpty())
        --end;
    place->lines.insert(end, {onOneLine(key) + u'=' + stored, key.toString(), valueOf(stored), {}});
}

void IniFile::writeInt(QStringView section, QStringView key, qint64 value)
{
    writeString(section, key, QString::number(value));
}

void IniFile::writeFloat(QStringView section, QStringView key, double value)
{
    writeString(section, key, formatGeneral(value));
}

void IniFile::writeBool(QStringView section, QStringView key, bool value)
{
    writeInt(section, key, value);
}

// Erases every line with the key in the first matching section, since a duplicate left behind
// would become the valid one. An empty key would match all comments and blank lines, so it is
// refused.
void IniFile::removeKey(QStringView section, QStringView key)
{
    if (auto *place = const_cast<Section *>(findSection(section)); place && !key.isEmpty())
        std::erase_if(place->lines, [&](const Line &line) { return same(line.key, key); });
}

// Removes all sections of that name, with their comments; otherwise a later one would take the
// place of the first.
void IniFile::removeSection(QStringView section)
{
    std::erase_if(m_sections, [&](const Section &s) { return same(s.name, section); });
}

// Builds the text and the 8-bit form side by side and picks one at the end. A file that came with
// a byte order mark keeps its encoding. An 8-bit one returns the stored bytes of its unchanged
// lines, unless keepAllLetters() was called and some line doesn't fit, which turns the whole file
// into UTF-16.
QByteArray IniFile::toBytes() const
{
    QStringList texts;
    QByteArray bytes;
    const auto add = [&](const Line &line) {
        texts << line.text;
        bytes += (line.bytes.isEmpty() ? toAnsi(line.text) : line.bytes) + "\r\n";
    };
    for (const Section &section : m_sections) {
        if (!section.heading.text.isEmpty())
            add(section.heading);
        std::ranges::for_each(section.lines, add);
    }
    if (m_encoding != TextEncoding::Ansi)
        return encodeLines(texts, m_encoding);
    const bool tooNarrow = m_keepsAllLetters && !std::ranges::all_of(texts, fitsAnsi);
    return tooNarrow ? encodeLines(texts, TextEncoding::Utf16) : bytes;
}

Result<void> IniFile::save(const QString &path) const
{
    return replaceFile(path, toBytes());
}

QString userStorePath(const QString &key)
{
    const QString folder = homeFolder() + "/user";
    (void)makeFolders(folder); // a failure shows when the file is saved
    // Encoding keeps a key within one file name: "A/B c" becomes "A%2FB c.ini".
    return folder + u'/' + QString::fromLatin1(key.toUtf8().toPercentEncoding(" ")) + ".ini";
}

} // namespace platform
