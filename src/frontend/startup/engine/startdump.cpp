/*
 * Appends the steps of a start to a text file, each with the system's tick count, and removes that
 * file again; failures of either are ignored, so that they can't hinder the start.
 */
#include "frontend/startup/engine/startdump.h"

#include "platform/files/files.h"
#include "platform/texts/text.h"
#include "platform/time/clock.h"

namespace frontend {
namespace {

constexpr char startDumpPath[] = "C:\\Trevik\\StartDump.txt";

} // namespace

void AppendStartDump(const QString &text)
{
    const QString line = QString("\"%1ms; %2\"\r\n").arg(platform::tick32()).arg(text);
    (void)platform::appendToFile(startDumpPath, platform::toAnsi(line));
}

void removeStartDump()
{
    (void)platform::removeFile(startDumpPath);
}

} // namespace frontend
