#include "engine/start/files/archive.h"

#include "engine/base/events/guard.h"
#include "engine/base/recording/datafiles.h"
#include "engine/link/commands/outputs.h"
#include "engine/link/wire/frame.h"
#include "engine/start/events.h"
#include "engine/start/files/channelfiles.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"

namespace engine::start {
namespace {

Result<void> archiveDataFiles(int channel, const DataFileMover &move)
{
    Result<void> moved = base::writeHeldPoints(channel);
    FlushCloseDataFile(qint16(channel), base::closeDataFile);
    for (QString path; moved && !(path = base::findActiveDataFile(channel)).isEmpty();)
        moved = move(path);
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

QString freePathIn(const QString &folder, const QString &name)
{
    QString path = folder + "\\" + name;
    for (int count = 1; platform::fileExists(path); ++count)
        path =
            folder + "\\" + withoutExtension(name) + QString("(%1)").arg(count) + platform::extensionOf(name);
    return path;
}

Result<void> moveToArchive(const QString &path)
{
    return platform::moveFile(path, freePathIn(archiveFolder(), platform::fileNameOf(path)));
}

bool ArchiveChannelFiles(int channel)
{
    return archiveChannelFilesWith(channel, moveToArchive);
}

bool archiveChannelFilesWith(int channel, const DataFileMover &move)
{
    const bool archived = base::guarded(Place::ArchiveChannelFiles, [&] {
        link::ClearSavedDigitalOutputs(channel);
        return platform::makeFolders(archiveFolder()).and_then([&] {
            return archiveDataFiles(channel, move);
        });
    });
    if (archived)
        base::guarded(Place::ArchiveChannelFiles, [&] { return archiveProcedureCopies(channel); });
    return archived;
}

} // namespace engine::start
