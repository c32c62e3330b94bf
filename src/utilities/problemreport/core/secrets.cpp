#include "utilities/problemreport/core/secrets.h"

#include "platform/files/paths.h"
#include "platform/texts/text.h"

#include <QStringConverter>

namespace problemreport {
namespace {

using platform::TextEncoding;

// In each section whose name begins so: the key, or all of them.
struct Secret {
    QLatin1StringView section, key;
};
constexpr Secret secrets[] = {
    {QLatin1StringView("Passwords"), {}},
    {QLatin1StringView("User"), QLatin1StringView("PasswordKey")}, // "User1" of the remote control
    {QLatin1StringView("TvkNotify"), QLatin1StringView("SMTPPassword")},
    {QLatin1StringView("TvkNotify"), QLatin1StringView("Passcode")},
};

bool isSecret(const QString &section, const QString &key)
{
    return std::ranges::any_of(secrets, [&](const Secret &secret) {
        return section.startsWith(secret.section, Qt::CaseInsensitive)
               && (secret.key.isEmpty() || key.compare(secret.key, Qt::CaseInsensitive) == 0);
    });
}

bool isWide(TextEncoding encoding)
{
    return encoding == TextEncoding::Utf16 || encoding == TextEncoding::Utf16BigEndian;
}

// One character for each byte, or for two.
QString unitsOf(const QByteArray &content, TextEncoding encoding)
{
    if (!isWide(encoding))
        return QString::fromLatin1(content);
    return QStringDecoder(encoding == TextEncoding::Utf16 ? QStringConverter::Utf16LE
                                                          : QStringConverter::Utf16BE,
                          QStringConverter::Flag::ConvertInitialBom)(content);
}

struct Range {
    qsizetype begin, end;
};

std::vector<Range> secretsIn(const QString &text, qsizetype begin)
{
    std::vector<Range> found;
    QString section;
    while (begin < text.size()) {
        qsizetype end = begin;
        while (end < text.size() && text[end] != u'\r' && text[end] != u'\n')
            ++end;
        const QStringView line = QStringView(text).sliced(begin, end - begin);
        const QString bare = platform::trim(line);
        const qsizetype equals = line.indexOf(u'=');
        if (const qsizetype close = bare.lastIndexOf(u']'); bare.startsWith(u'[') && close > 0)
            section = platform::trim(bare.sliced(1, close - 1));
        else if (equals >= 0 && isSecret(section, platform::trim(line.first(equals))))
            found.push_back({begin + equals + 1, end});
        begin = end + 1;
    }
    return found;
}

} // namespace

bool mayHoldSecrets(const QString &path)
{
    return platform::fileNameOf(path).contains(".ini", Qt::CaseInsensitive); // "System.ini.BAK" too
}

QByteArray withoutSecrets(const QByteArray &content)
{
    const TextEncoding encoding = platform::encodingOf(content);
    const qsizetype unit = isWide(encoding) ? 2 : 1, mark = encoding == TextEncoding::Utf8 ? 3 : unit - 1;
    QByteArray kept;
    qsizetype done = 0;
    for (const Range &secret : secretsIn(unitsOf(content, encoding), mark)) {
        kept += content.sliced(done, secret.begin * unit - done);
        done = secret.end * unit;
    }
    return kept + content.sliced(done);
}

bool isUsersFile(const QString &name)
{
    return name.compare(u"Perm.dat", Qt::CaseInsensitive) == 0
           || name.compare(u"Perm.tmp", Qt::CaseInsensitive) == 0;
}

} // namespace problemreport
