/*
 * Writes and checks the JSON text that stores a reading position. beginPosition starts it with
 * members that identify the file, further members can be added, and openPosition compares version,
 * file type and test name before it hands out the reader. The time stamp is written but not
 * compared.
 */
#include "formats/datafile/storedposition.h"

#include "platform/texts/text.h"
#include "platform/time/datetime.h"

#include <QJsonDocument>
#include <QLocale>

namespace formats {

namespace {

constexpr char positionVersion[] = "1.0";

// All that is not plain ASCII is escaped, so that any test name survives the 8-bit code page.
QString quoted(const QString &text)
{
    QString json = "\"";
    for (const QChar c : text) {
        if (c < u' ' || c > u'~' || c == u'"' || c == u'\\')
            json += QString("\\u%1").arg(int(c.unicode()), 4, 16, QChar('0'));
        else
            json += c;
    }
    return json + '"';
}

} // namespace

void JsonObjectWriter::add(const QString &name, const QString &text)
{
    addJson(name, quoted(text));
}

QString JsonObjectWriter::jsonOf(double number)
{
    // JSON has no infinity or NaN. The shortest form still reads back as the same double.
    return std::isfinite(number) ? QString::number(number, 'g', QLocale::FloatingPointShortest) : "null";
}

void JsonObjectWriter::addJson(const QString &name, const QString &json)
{
    m_members << quoted(name) + ':' + json;
}

void JsonObjectReader::expect(const QString &name, const QString &text)
{
    // For a missing member the code stays PositionIncomplete, which member() has just set.
    if (const QJsonValue value = member(name); !value.isUndefined() && value.toString() != text)
        m_result = PositionForeign;
}

QJsonValue JsonObjectReader::member(const QString &name)
{
    if (!has(name))
        m_result = PositionIncomplete;
    return m_object.value(name);
}

JsonObjectWriter beginPosition(const QString &fileType, const QString &TestName)
{
    JsonObjectWriter position;
    position.add("Version", positionVersion);
    position.add("File type", fileType);
    position.add("TimeStamp", platform::formatDateTime(u"yyyy-MMM-dd HH:mm:ss", platform::now()));
    position.add("TestName", platform::trim(TestName));
    return position;
}

std::optional<JsonObjectReader> openPosition(QByteArrayView text, const QString &fileType,
                                             const QString &TestName, PositionCode &result)
{
    const QJsonDocument document = QJsonDocument::fromJson(platform::fromAnsi(text).toUtf8());
    // One byte or less counts as empty, which covers a lone terminating zero.
    if (text.size() <= 1)
        result = PositionEmpty;
    else if (!text.startsWith('{') || !text.endsWith('}'))
        result = PositionNotBraced;
    else
        result = document.isObject() ? PositionDone : PositionNotJson;
    if (result != PositionDone)
        return std::nullopt;

    // From here on a reader is returned even when a check fails, so the result code has to be
    // looked at too.
    JsonObjectReader position(document.object(), result);
    position.expect("Version", positionVersion);
    position.expect("File type", fileType);
    position.expect("TestName", platform::trim(TestName));
    return position;
}

} // namespace formats
