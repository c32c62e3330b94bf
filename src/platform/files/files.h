#pragma once

#include "platform/result.h"
#include "platform/time/moment.h"

#include <QStringList>

namespace platform {

bool fileExists(const QString &path);
bool folderExists(const QString &path);
bool isMissing(const QString &path); // surely not there, as against there or out of reach
Result<qint64> fileSize(const QString &path);
Result<DateTime> fileTime(const QString &path); // of the last write

// Sorted names without their folder. Only "*" and "?" are wildcards, letter case is ignored and
// "*.*" takes names without a dot too. A missing folder holds nothing.
QStringList findFiles(const QString &folder, const QString &mask);
QStringList findFolders(const QString &folder, const QString &mask);

Result<QByteArray> readFile(const QString &path);
bool fileHolds(const QString &path, QByteArrayView content); // exactly; not one that can't be read
// 8-bit lines, or UTF-8 or UTF-16 behind a byte order mark; CR LF, LF and CR end a line.
Result<QStringList> readLines(const QString &path);

// By temporary file, sync and rename: whoever reads finds the old content or the new, also after a crash.
// A read-only file is not replaced.
Result<void> replaceFile(const QString &path, QByteArrayView content);
// The same without waiting for the disk, for a file whose loss in a power cut would be no harm.
Result<void> replaceFileUnsynced(const QString &path, QByteArrayView content);
// By `pieces`, one after the other, and only if the file still holds `known`: what somebody else has saved
// meanwhile is not lost.
Result<void> replaceUnchangedFile(const QString &path, QByteArrayView known,
                                  std::initializer_list<QByteArrayView> pieces);
Result<void> replaceLines(const QString &path, const QStringList &lines); // 8-bit, CR LF
// The same for other people's programs, which want one encoding in a file: 8-bit, or UTF-8 behind a mark as
// soon as a letter needs it.
Result<void> saveLines(const QString &path, const QStringList &lines);
// Creates a missing file. A write that fails leaves nothing of `content` behind.
Result<void> appendToFile(const QString &path, QByteArrayView content);

Result<void> copyFile(const QString &from,
                      const QString &to); // replaces the target, keeps the time of writing
// A second name for the same file, which replaces the target. For files that are only ever replaced as a
// whole; fails where the file system has no links.
Result<void> linkFile(const QString &from, const QString &to);
Result<void> moveFile(const QString &from, const QString &to); // fails when the target exists
Result<void> removeFile(const QString &path);                  // a missing file is no failure
Result<void> moveToTrash(const QString &path);                 // the desktop's; else the file stays
Result<void> makeFolders(const QString &path);

struct DiskSpace {
    quint64 available = 0; // to this user
    quint64 free = 0;
    quint64 total = 0;
};
Result<DiskSpace> diskSpace(const QString &path);

} // namespace platform
