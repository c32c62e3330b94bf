#pragma once

#include <QString>

// Paths keep the form in which the system stores them ("C:\Trevik\System\Lab1\active"). Every function of
// the platform layer that takes a path takes that form, and this machine's own absolute paths too.
namespace platform {

// The one setting: TREVIK_HOME, or else "Trevik" in the user's data folder. It holds the drives
// ("drives/c"), the per-user store and the meeting places of the running programs.
QString homeFolder();
void setHomeFolder(const QString &nativeFolder);

// Of the running program; the other programs and the libraries of the system lie there too.
QString programFolder();

// Where a path lies on this machine. Each component is found without regard to letter case;
// those that don't exist keep their spelling. ".." never leads out of a drive, whose folder is made on
// demand.
// "\\server\share" is "network/server/share" in the home folder (mount or link it there), "\a" lies on
// drive C, and a relative path starts at the working folder.
QString nativePath(const QString &path);
// The way back: the stored form of a place on a drive or share; any other stays as it is.
QString storedPath(const QString &native);

// Pure text work; "\" and "/" both separate.
QString fileNameOf(const QString &path);  // "C:\a\b.001" gives "b.001"
QString baseNameOf(const QString &path);  // "b"
QString extensionOf(const QString &path); // ".001", empty without one
QString folderOf(const QString &path);    // "C:\a"; a root keeps its separator

// Whether outside input can stand as one component of a path without leading elsewhere.
bool isPlainFileName(QStringView name);
// Names are kept in UTF-8, and their limit counts bytes.
bool isTooLongFileName(QStringView name);

} // namespace platform
