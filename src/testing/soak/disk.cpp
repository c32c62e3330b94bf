/*
 * Mounts a tmpfs over a folder in a mount namespace of its own, and makes it full or roomy by
 * remounting it with another size limit instead of writing data.
 */
#include "testing/soak/disk.h"

#include <QFile>

#include <sched.h>
#include <sys/mount.h>
#include <sys/statvfs.h>

namespace soak {
namespace {

constexpr qint64 capacity = 4LL << 30; // it takes up no more than its files

QByteArray sizeOption(qint64 bytes)
{
    return "size=" + QByteArray::number(bytes);
}

} // namespace

Disk::Disk(const QString &folder) : m_folder(QFile::encodeName(folder))
{
    // The order matters: the namespace comes first, and its mounts turn private before the tmpfs
    // is added, or that would show outside too. Threads that already run keep the old namespace.
    if (unshare(CLONE_NEWNS) != 0 || mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr) != 0
        || mount("none", m_folder.constData(), "tmpfs", 0, sizeOption(capacity).constData()) != 0)
        throw std::runtime_error("The long run needs a disk of its own, and so the private network.");
}

Disk::~Disk()
{
    umount2(m_folder.constData(), MNT_DETACH);
}

void Disk::fillUpTo(qint64 freeBytes)
{
    // Whoever writes meanwhile makes the size that was found too small.
    for (struct statvfs disk{}; statvfs(m_folder.constData(), &disk) == 0;) {
        const qint64 used = qint64(disk.f_blocks - disk.f_bfree) * qint64(disk.f_frsize);
        // The kernel refuses a limit below what is in use, and then the next round measures again.
        if (resize(used + freeBytes))
            return;
    }
    throw std::runtime_error("The disk can't be filled.");
}

void Disk::makeRoom()
{
    if (!resize(capacity))
        throw std::runtime_error("The disk can't be freed.");
}

bool Disk::resize(qint64 bytes)
{
    return mount(nullptr, m_folder.constData(), nullptr, MS_REMOUNT, sizeOption(bytes).constData()) == 0;
}

} // namespace soak
