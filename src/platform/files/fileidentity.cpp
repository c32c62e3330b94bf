/*
 * Asks the system about the file behind the path, following symbolic links, so a link and its
 * target compare equal; a path that can't be examined has no identity.
 */
#include "platform/files/fileidentity.h"

#include "platform/posix.h"

#include <sys/stat.h>

namespace platform {

std::optional<FileIdentity> identityOf(const QString &path)
{
    struct stat status;
    if (::stat(posix::encodedPath(path).constData(), &status) != 0)
        return std::nullopt;
    return FileIdentity{status.st_dev, status.st_ino};
}

} // namespace platform
