#pragma once

#include "formats/filenames.h"
#include "platform/result.h"

#include <QStringList>

// The names of a channel's test, and the files that go by them. GetProcDescFastVB is an export.
namespace engine::start {

using formats::procedureExtension, formats::waveformExtension;

QString MakeRandomTestName();

void SetChannelDataFileName(int channel, const QString &name);
void SetChannelComment(int channel, const QString &text);
void SetChannelProcName(int channel, const QString &fileName);
void SetChannelProcDesc(int channel, const QString &text);

// A name without a folder is one in the procedure folder. Empty when the file can't be read.
QString ProcFileDescription(const QString &name);

QString withoutExtension(const QString &name);
// As the files of regimes carry it: unlike FormatChannelNumber without the offset.
QString channelDigits(int channel);

QString inProcedureFolder(const QString &name);
QString inWaveformFolder(const QString &name);
QString inArchive(const QString &name);
QString dataFilePath(int channel);
QString archiveFolder();
QString archivedProceduresFolder();
QString activeProceduresFolder();

// The procedure that the start dialog has written for a jump.
QString jumpProcedurePath();

QByteArray presentContent(const QString &path); // empty when it can't be read

// For files that a test can do without: a failure is only noted.
void removeFiles(const QString &folder, const QStringList &names);

// The procedure as the test runs it, under the name of the channel's data file. Keeps nothing when `content`
// is empty, and notes a failure: the test can do without.
void keepProcedureCopy(int channel, const QByteArray &content);
QByteArray procedureCopyOf(int channel); // empty when there is none
QStringList activeProcedureCopies(int channel);
void DeleteActiveProcedureCopies(int channel);

} // namespace engine::start
