#pragma once

#include <QStringList>

namespace formats {

inline constexpr char xmlDeclaration[] = R"(<?xml version="1.0" encoding="UTF-8"?>)";

// Elements indented by two blanks a level, one a line. QXmlStreamWriter can't give this layout: CR LF, and
// quotation marks left as they are.
class XmlDocument
{
public:
    explicit XmlDocument(QLatin1StringView processingInstruction);

    void open(const QString &name);
    void close();
    void add(const QString &name, const QString &text); // without the characters that XML can't hold

    QByteArray bytes() const { return m_text.toUtf8() + "\r\n"; }

private:
    void newLine();

    QString m_text;
    QStringList m_open;
    bool m_hasChildren = false;
};

} // namespace formats
