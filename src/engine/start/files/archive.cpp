#include "engine/start/files/archive.h"

#include "engine/base/events/guard.h"
#include "engine/base/recording/datafiles.h"
#include "engine/link/commands/outputs.h"
#include "engine/link/wire/frame.h"
#include "engine/start/events.h"
#include "engine/start/files/channelfiles.h"
#include "platform/files.h"
#include "platform/paths.h"

namespace engine::start {
namespace {

QString freeArchivePath(const QString &name)
{
    QString path = inArchive(name);
    for (int count = 1; platform::fileExists(path); ++count)
        path = inArchive(withoutExtension(name) + QString("(%1)").arg(count) + platform::extensionOf(name));
    return path;
}

Result<void> archiveDataFiles(int channel)
{
    Result<void> moved = base::writeHeldPoints(channel);
    FlushCloseDataFile(qint16(channel), base::closeDataFile);
    for (QString path; moved && !(path = base::findActiveDataFile(channel)).isEmpty();)
        moved = platform::moveFile(path, freeArchivePath(platform::fileNameOf(path)));
    return moved;
}

Result<void> archiveProcedureCopies(int channel)
{
    if (link::hasWideBoards()) {
        DeleteActiveProcedureCopies(channel);
        return {};
    }
    Result<void> moved = platform::makeFolders(archivedProceduresFolder());
    for (const QString &name : activeProcedureCopies(channel)) {
        const QString target = archivedProceduresFolder() + "\\" + name;
        moved = moved.and_then([&] { return platform::removeFile(target); }).and_then([&] {
            return platform::moveFile(activeProceduresFolder() + "\\" + name, target);
        });
    }
    return moved;
}

} // namespace

bool ArchiveChannelFiles(int channel)
{
    const bool archived = base::guarded(Place::ArchiveChannelFiles, [&] {
        link::ClearSavedDigitalOutputs(channel);
        return platform::makeFolders(archiveFolder()).and_then([&] { return archiveDataFiles(channel); });
    });
    if (archived)
        base::guarded(Place::ArchiveChannelFiles, [&] { return archiveProcedureCopies(channel); });
    return archived;
}

} // namespace engine::start
