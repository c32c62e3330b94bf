#pragma once

#include "platform/result.h"
#include "platform/time/moment.h"

#include <optional>

namespace formats {
class TReadDataFile;
}

// Data files by their names and places.
namespace datastore {

// The extension as a number.
std::optional<int> extensionNumber(const QString &path);
int ChannelOfFile(const QString &path); // 0 without one
bool IsTvkProc(const QString &path);
bool IsTrevikFile(const QString &path);

// Whether any folder of the path is called "Active".
bool isInActiveFolder(const QString &path);

// Of the first header; nothing for what is no data file.
std::optional<platform::DateTime> FileStartDate(const QString &path);
bool isTestStartedAt(const QString &path, platform::DateTime StartDateTime);
// What tells the test of a file that has just been opened from others of its name. With a next-generation
// file that is the time of its first record; 0 until there is one.
platform::DateTime startOfTest(formats::TReadDataFile &reader);

// Where the test that was at `FileName` is now: the tester moves it between the Active and Archive folders.
// When it is nowhere and another file has taken its place, that one. Without its start time the name decides.
Result<QString> LocateDataFile(const QString &FileName, std::optional<platform::DateTime> StartDateTime);
// Never another test: then it fails as if there were no file.
Result<QString> LocateTest(const QString &FileName, std::optional<platform::DateTime> StartDateTime);

} // namespace datastore
