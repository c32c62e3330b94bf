/*
 * Builds an XML text piece by piece. The stack of open names gives both the depth of indentation
 * and the end tags, so close() needs an open() before it.
 */
#include "formats/xmldocument.h"

namespace formats {
namespace {

bool isXmlCharacter(char32_t code)
{
    if (code < U' ')
        return code == U'\t' || code == U'\n' || code == U'\r';
    return !QChar::isSurrogate(code) && code != 0xFFFE && code != 0xFFFF;
}

QString asElementText(const QString &text)
{
    // In UTF-16 a character above 0xFFFF is two surrogates, which isXmlCharacter would drop.
    std::u32string codes = text.toStdU32String();
    std::erase_if(codes, std::not_fn(isXmlCharacter));
    QString clean = QString::fromStdU32String(codes);
    // The ampersand comes first, or those of "&lt;" would be escaped again.
    clean.replace(u'&', "&amp;").replace(u'<', "&lt;").replace(u'>', "&gt;");
    return clean.replace("\r\n", "\n").replace(u'\r', u'\n').replace(u'\n', "\r\n");
}

} // namespace

XmlDocument::XmlDocument(QLatin1StringView processingInstruction)
    : m_text(QString("%1\r\n%2").arg(xmlDeclaration, processingInstruction))
{}

void XmlDocument::open(const QString &name)
{
    newLine();
    m_text += u'<' + name + u'>';
    m_open.append(name);
    m_hasChildren = false;
}

void XmlDocument::close()
{
    // Taken off before newLine(), so that the end tag lines up with its start tag.
    const QString name = m_open.takeLast();
    if (m_hasChildren)
        newLine();
    m_text += "</" + name + u'>';
    // This now speaks for the element around the closed one.
    m_hasChildren = true;
}

void XmlDocument::add(const QString &name, const QString &text)
{
    open(name);
    m_text += asElementText(text);
    close();
}

void XmlDocument::newLine()
{
    m_text += "\r\n" + QString(2 * m_open.size(), u' ');
}

} // namespace formats
