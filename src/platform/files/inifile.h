#pragma once

#include "platform/result.h"
#include "platform/texts/text.h"

#include <QStringList>

#include <vector>

namespace platform {

// Letter case of sections and keys is ignored and the first match wins. Order, comments and unknown
// keys survive a rewrite. A value that is missing or can't be read gives the default. Blanks and one
// pair of quotes around a value are not part of it.
class IniFile
{
public:
    // A missing file is an empty one; one that can't be read is a failure.
    static Result<IniFile> load(const QString &path);
    static IniFile fromBytes(QByteArrayView content);

    QStringList sections() const;
    QStringList keys(QStringView section) const;
    bool hasSection(QStringView section) const;
    bool hasKey(QStringView section, QStringView key) const;

    QString readString(QStringView section, QStringView key, const QString &fallback = {}) const;
    qint32 readInt(QStringView section, QStringView key, qint32 fallback) const;
    double readFloat(QStringView section, QStringView key, double fallback) const;
    bool readBool(QStringView section, QStringView key, bool fallback) const; // any integer but 0 is true

    void writeString(QStringView section, QStringView key, const QString &value);
    void writeInt(QStringView section, QStringView key, qint64 value);
    void writeFloat(QStringView section, QStringView key, double value);
    void writeBool(QStringView section, QStringView key, bool value); // "1" or "0"
    void removeKey(QStringView section, QStringView key);
    void removeSection(QStringView section);

    // A letter that Windows-1252 lacks makes its line UTF-8, since 8-bit programs read most of these files.
    // One that only our programs read is turned into UTF-16 instead.
    void keepAllLetters() { m_keepsAllLetters = true; }

    QByteArray toBytes() const;
    Result<void> save(const QString &path) const; // atomically

private:
    struct Line {
        QString text; // as it stands in the file
        QString key;  // empty on a comment or blank line
        QString value;
        QByteArray bytes; // as an 8-bit file holds it, or else empty: an editor may have saved it as UTF-8
    };
    struct Section {
        QString name; // empty for the lines before the first section
        Line heading;
        std::vector<Line> lines;
    };

    const Section *findSection(QStringView name) const;
    const Line *findLine(QStringView section, QStringView key) const;

    std::vector<Section> m_sections;
    TextEncoding m_encoding = TextEncoding::Ansi;
    bool m_keepsAllLetters = false;
};

// The per-user store that stands in for the registry: one INI file a key, such as "KVEL_Server".
QString userStorePath(const QString &key);

} // namespace platform
