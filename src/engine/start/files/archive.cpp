/*
 * Moves a channel's closed data files and its procedure copies into the archive folders.
 * archiveChannelFilesAs makes the archive folder, lets archiveDataFiles close and move the data
 * files, and turns to the procedure copies once that has worked. The moves made here go through
 * carryOut, which keeps the boards polled meanwhile unless keepsPolling is off.
 */
#include "engine/start/files/archive.h"

#include "engine/base/events/guard.h"
#include "engine/base/recording/datafiles.h"
#include "engine/link/commands/outputs.h"
#include "engine/link/polling/longwork.h"
#include "engine/link/wire/frame.h"
#include "engine/start/events.h"
#include "engine/start/files/channelfiles.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"

namespace engine::start {
namespace {

template<typename Work>
Result<void> carryOut(const Archiving &archiving, Work work)
{
    return archiving.keepsPolling ? link::whilePolling(std::move(work)) : work();
}

Result<void> moveDataFile(const QString &path, const Archiving &archiving)
{
    // The caller's own mover runs directly, not through carryOut, so keepsPolling has no effect on
    // it.
    if (archiving.move)
        return archiving.move(path);
    return carryOut(archiving, [path, folder = archiveFolder()] {
        return platform::moveFile(path, freePathIn(folder, platform::fileNameOf(path)));
    });
}

Result<void> moveReplacing(const QString &from, const QString &to, const QStringList &names)
{
    Result<void> moved = platform::makeFolders(to);
    for (const QString &name : names) {
        const QString target = to + "\\" + name;
        // After the first failure the remaining names are skipped; what was moved before stays in
        // the target folder.
        moved = moved.and_then([&] { return platform::removeFile(target); }).and_then([&] {
            return platform::moveFile(from + "\\" + name, target);
        });
    }
    return moved;
}

Result<void> archiveProcedureCopies(int channel, const Archiving &archiving)
{
    // With wide boards the copies are deleted, not archived.
    if (link::hasWideBoards()) {
        DeleteActiveProcedureCopies(channel);
        return {};
    }
    return carryOut(archiving,
                    [from = activeProceduresFolder(), to = archivedProceduresFolder(),
                     names = activeProcedureCopies(channel)] { return moveReplacing(from, to, names); });
}

} // namespace

Result<void> archiveDataFiles(int channel, const Archiving &archiving)
{
    Result<void> moved = base::writeHeldPoints(channel);
    FlushCloseDataFile(qint16(channel), base::closeDataFile);
    // Looks for an active file anew after each move, so a mover that reports success without
    // taking the file away would keep this loop running.
    for (QString path; moved && !(path = base::findActiveDataFile(channel)).isEmpty();)
        moved = moveDataFile(path, archiving);
    FlushCloseDataFile(qint16(channel), base::closeDataFile); // a poll may have looked it up meanwhile
    return moved;
}

QString freePathIn(const QString &folder, const QString &name)
{
    QString path = folder + "\\" + name;
    // The count goes behind the original name, not behind the last try: with run.x and run(1).x
    // taken, the result is run(2).x.
    for (int count = 1; platform::fileExists(path); ++count)
        path =
            folder + "\\" + withoutExtension(name) + QString("(%1)").arg(count) + platform::extensionOf(name);
    return path;
}

bool ArchiveChannelFiles(int channel)
{
    return archiveChannelFilesAs(channel, {});
}

bool archiveChannelFilesAs(int channel, const Archiving &archiving)
{
    const bool archived = base::guarded(Place::ArchiveChannelFiles, [&] {
        link::ClearSavedDigitalOutputs(channel);
        return carryOut(archiving, [folder = archiveFolder()] { return platform::makeFolders(folder); })
            .and_then([&] { return archiveDataFiles(channel, archiving); });
    });
    // Guarded apart from the data files: a failure here leaves the result true.
    if (archived)
        base::guarded(Place::ArchiveChannelFiles, [&] { return archiveProcedureCopies(channel, archiving); });
    return archived;
}

} // namespace engine::start
