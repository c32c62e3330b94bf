#pragma once

#include "platform/result.h"

// The names of a channel's test, and the files that go by them.
namespace engine::start {

inline constexpr QLatin1String procedureExtension(".000");

QString MakeRandomTestName();

void SetChannelDataFileName(int channel, const QString &name);
void SetChannelComment(int channel, const QString &text);
void SetChannelProcName(int channel, const QString &fileName);
void SetChannelProcDesc(int channel, const QString &text);

// Of a file in the procedure folder; empty when it can't be read.
QString ProcFileDescription(const QString &name);

QString procedurePath(int channel);
QString dataFilePath(int channel);
QString archiveFolder();
QString archivedProceduresFolder();

// Keeps the procedure as it was at the start beside the channel's data file.
Result<void> copyProcedure(int channel);
void DeleteActiveProcedureCopies(int channel);

// Moves the channel's data file and procedure copy to the archive. No archived data file is overwritten.
void ArchiveChannelFiles(int channel);

} // namespace engine::start
