#pragma once

#include "platform/result.h"

// A regime is a list of procedures that a channel runs one after another, each into a data file of its own.
// The list and its procedures are copied at the start, so that later edits don't reach it.
namespace engine::start {

inline constexpr QLatin1String firstRegimeSuffix("_000");

QString inActiveRegimeFolder(const QString &name);

// `testName` is that of the first data file, with its suffix. Goes on after a procedure that can't be copied,
// or needs what wasn't entered for the channel, and then fails.
Result<void> CopyRegimeProcedures(int channel, const QString &regime, const QString &testName);

// The copy of the procedure in the channel's present line.
QString regimeEntryPath(int channel);
// In place of that copy, which the channel can't run.
void replaceRegimeEntry(int channel, const QByteArray &procedure);

void DeleteRegimeEntryFiles(int channel);

} // namespace engine::start
