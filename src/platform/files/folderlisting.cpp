/*
 * Lists a folder's regular files with size, time of writing and read-only flag, and gives a file's
 * owner write access. Entries are looked up by name below one open folder, and links are followed.
 * One whose look-up fails, such as a file removed meanwhile, is left out.
 */
#include "platform/files/folderlisting.h"

#include "platform/posix.h"

#include <fcntl.h>
#include <sys/stat.h>

namespace platform {

std::vector<ListedFile> listFiles(const QString &folder)
{
    const QByteArray native = posix::encodedPath(folder);
    const posix::Descriptor parent(::open(native.constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    std::vector<ListedFile> files;
    posix::forEachEntry(native, [&](const char *name) {
        struct stat status;
        if (QByteArrayView(name).startsWith(posix::temporaryPrefix)
            || ::fstatat(parent.get(), name, &status, 0) != 0 || !S_ISREG(status.st_mode))
            return;
        files.push_back({QString::fromUtf8(name), status.st_size,
                         status.st_mtim.tv_sec * 1000 + status.st_mtim.tv_nsec / 1'000'000,
                         !(status.st_mode & (S_IWUSR | S_IWGRP | S_IWOTH))});
    });
    return files;
}

// Adds the owner's write bit and keeps the other permissions: 0444 becomes 0644, which listFiles()
// no longer reports as read-only.
Result<void> makeWritable(const QString &path)
{
    const QByteArray native = posix::encodedPath(path);
    struct stat status;
    if (::stat(native.constData(), &status) == 0
        && ::chmod(native.constData(), (status.st_mode & ACCESSPERMS) | S_IWUSR) == 0)
        return {};
    return failure(QString("Cannot change \"%1\": %2.").arg(path, posix::reason(errno)));
}

} // namespace platform
