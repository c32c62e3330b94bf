/*
 * Puts the jump procedure in the place of the test's own file by two moves, and undoes that. The
 * only state is whether the waiting file exists, so `restoreOwnProcedure` can be called at any
 * time, and the swap itself calls it before it starts and after a failure.
 */
#include "engine/start/files/jumpswap.h"

#include "engine/start/files/channelfiles.h"
#include "platform/files.h"

namespace engine::start {
namespace {

QString waitingPath(const QString &procedurePath)
{
    return procedurePath + ".JumpStart";
}

} // namespace

QString jumpProcedurePath()
{
    return activeProceduresFolder() + "\\JumpStart.9999";
}

Result<ProcedureFile> swapInJumpProcedure(const QString &procedurePath)
{
    const QString jumpPath = jumpProcedurePath();
    Result<ProcedureFile> jump = readProcedureFile(jumpPath);
    if (!jump)
        return jump;
    // A file still waiting from an earlier swap goes back first, or the earlier jump procedure
    // would be set aside as the test's own.
    const Result<void> swapped =
        restoreOwnProcedure(procedurePath)
            .and_then([&] { return platform::moveFile(procedurePath, waitingPath(procedurePath)); })
            .and_then([&] { return platform::moveFile(jumpPath, procedurePath); });
    if (!swapped)
        return failure(restoreOwnProcedure(procedurePath).and_then([&] { return swapped; }).error());
    return jump;
}

Result<void> restoreOwnProcedure(const QString &procedurePath)
{
    if (!platform::fileExists(waitingPath(procedurePath)))
        return {};
    return platform::removeFile(procedurePath).and_then([&] {
        return platform::moveFile(waitingPath(procedurePath), procedurePath);
    });
}

} // namespace engine::start
