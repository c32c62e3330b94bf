/*
 * Recognises procedure XML, tells by its version whether an old editor wrote it, and converts such
 * content to UTF-8 with properly escaped texts. All of this is done by searching the raw text,
 * because it has to work before an XML parser sees the content, and on a mere head of a file as
 * well.
 */
#include "formats/procedure/xmltext.h"

#include "formats/xmldocument.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

namespace formats {
namespace {

int versionPart(const QByteArray &content, const QByteArray &name)
{
    const QByteArray startTag = '<' + name + '>';
    const qsizetype tag = content.indexOf(startTag);
    const qsizetype start = tag + startTag.size();
    const qsizetype end = content.indexOf("</" + name + '>');
    // A missing closing tag gives end -1, which is below start too. The -1 returned keeps the
    // version from counting as old.
    if (tag < 0 || end < start)
        return -1;
    return platform::parseInt(QString::fromLatin1(content.sliced(start, end - start))).value_or(-1);
}

} // namespace

bool isXmlProcedure(const QByteArray &content, QByteArrayView lastTag)
{
    const QByteArray lower = content.toLower();
    return lower.contains(QByteArray(xmlDeclaration).toLower())
           && lower.contains(QByteArray(procedureInstruction).toLower())
           && lower.contains("<treviktestprocedure>") && lower.lastIndexOf(lastTag) >= 0;
}

bool isOldEditorVersion(int major, int minor, int release, int build)
{
    return major == 1 && minor >= 0 && minor <= 5 && release == 0 && build >= 0 && build <= 149;
}

bool isFromOldEditor(const QByteArray &content)
{
    return isOldEditorVersion(versionPart(content, "major"), versionPart(content, "minor"),
                              versionPart(content, "release"), versionPart(content, "build"));
}

QByteArray repairOldProcedure(const QByteArray &content)
{
    const QString text = platform::fromAnsi(content.mid(content.indexOf('<')));
    QString repaired;
    qsizetype done = 0;
    for (;;) {
        // For an element a whose text is x&y in quotation marks, opening is 3 and closing 7; the
        // marks are dropped and the text between them is escaped. Once no pair is found, the rest
        // is copied unchanged.
        const qsizetype opening = text.indexOf(u">\"", done) + 1;
        const qsizetype closing = text.indexOf(u"\"</", done);
        if (opening == 0 || closing < opening)
            break;
        repaired += QStringView(text).sliced(done, opening - done);
        // A text that is one quotation mark opens and closes nothing.
        repaired += XmlEscape(closing == opening ? "\"" : text.sliced(opening + 1, closing - opening - 1));
        done = closing + 1;
    }
    return repaired.append(QStringView(text).sliced(done)).toUtf8();
}

QString XmlEscape(QString text)
{
    // The ampersand has to come first, or those of the other entities would be escaped again.
    text.replace(u'&', "&amp;").replace(u'<', "&lt;").replace(u'>', "&gt;");
    return text.replace(u'"', "&quot;").replace(u'\'', "&apos;");
}

// Numeric character references stay as they are; only the five named entities are decoded.
QString XmlUnescape(QString text)
{
    if (!text.contains(u'&'))
        return text;
    text.replace("&lt;", "<").replace("&gt;", ">").replace("&quot;", "\"").replace("&apos;", "'");
    return text.replace("&amp;", "&"); // last, so that nothing is decoded twice
}

} // namespace formats
