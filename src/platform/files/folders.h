#pragma once

#include "platform/result.h"

#include <QStringList>

// The folders that the stored settings know from environment variables, in their stored form and without a
// separator at the end. All lie on drive C of the home folder.
namespace platform {

inline constexpr char systemDrive[] = "C:";                                     // SystemDrive and HOMEDRIVE
inline constexpr char programFilesFolder[] = "C:\\Program Files";               // ProgramW6432
inline constexpr char localAppDataFolder[] = "C:\\Users\\User\\AppData\\Local"; // LOCALAPPDATA

// The user's own folder on this machine, outside the drives.
QString personalFolder();

// The drives as folders of this machine. Looks at none of them: a share whose server is away may answer hours
// later.
QStringList driveFolders();

// nativePath() with every link followed, as far as the path exists: two names of one place give one text.
QString realPath(const QString &path);

// Opens the desktop's file manager at a folder, or at a file, which it selects where it can.
Result<void> showInFileManager(const QString &path);

// Opens a file with the program that the desktop has for its kind.
Result<void> openDocument(const QString &path);

} // namespace platform
