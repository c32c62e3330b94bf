#pragma once

#include <QByteArray>
#include <QString>

// What the readers and the writer of XML procedures share.
namespace formats {

inline constexpr char procedureInstruction[] = R"(<?trevik-application progid="Trevik Procedure File"?>)";
inline constexpr char veskEngMode[] = "VESK_ENG";

// Whether the content has the two first lines, the root's start tag and `lastTag`, all in any letter case.
bool isXmlProcedure(const QByteArray &content, QByteArrayView lastTag = "</treviktestprocedure>");

// Editors up to 1.5.0.149 wrote in the code page, and put texts in quotes instead of escaping them.
bool isOldEditorVersion(int major, int minor, int release, int build);
bool isFromOldEditor(const QByteArray &content);
QByteArray repairOldProcedure(const QByteArray &content); // as proper UTF-8 XML

// The five predefined entities.
QString XmlEscape(QString text);
QString XmlUnescape(QString text);

} // namespace formats
