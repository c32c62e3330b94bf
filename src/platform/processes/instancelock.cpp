/*
 * Holds a name by keeping a descriptor open: a file carries a write lock, while an adapter is a
 * bound socket. Taking one ends in a lock, in nothing when somebody else has it, or in an error.
 * Copies share the descriptor, and the last one closes it, which frees the name.
 */
#include "platform/processes/instancelock.h"

#include "platform/posix.h"

#include <fcntl.h>
#include <sys/socket.h>
#include <sys/un.h>

namespace platform {

using posix::Descriptor;

Result<std::optional<InstanceLock>> InstanceLock::tryAcquire(const QString &name)
{
    const QByteArray path = posix::meetingPlace("locks", name);
    if (!posix::makeFolders(posix::parentOf(path)))
        return posix::cannot("take the lock", name);
    return acquire(path, name);
}

Result<std::optional<InstanceLock>> InstanceLock::tryAcquireFile(const QString &path)
{
    return acquire(posix::encodedPath(path), path);
}

// A name without a file belongs to the network that the program is in, as the adapter does.
Result<std::optional<InstanceLock>> InstanceLock::tryAcquireAdapter(const QString &name)
{
    // The leading zero byte makes this an abstract name, which leaves nothing on disk and vanishes
    // with its socket.
    const QByteArray socketName = '\0' + ("trevik-adapter-" + name).toUtf8();
    sockaddr_un address{.sun_family = AF_UNIX};
    if (socketName.size() > qsizetype(sizeof address.sun_path))
        return posix::cannot("take the adapter", name, ENAMETOOLONG);
    std::ranges::copy(socketName, address.sun_path);
    // Each byte within the length belongs to an abstract name, so the unused rest stays out:
    // "eth0" gives 1 + 15 + 4 = 20 bytes after the offset.
    const auto size = socklen_t(offsetof(sockaddr_un, sun_path) + size_t(socketName.size()));
    Descriptor socket(::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0));
    if (!socket || ::bind(socket.get(), reinterpret_cast<const sockaddr *>(&address), size) != 0) {
        if (errno == EADDRINUSE)
            return std::nullopt;
        return posix::cannot("take the adapter", name);
    }
    InstanceLock lock;
    lock.m_descriptor = std::make_shared<Descriptor>(std::move(socket));
    return lock;
}

Result<std::optional<InstanceLock>> InstanceLock::acquire(const QByteArray &path, const QString &subject)
{
    // The file is never deleted, or two programs could each lock a file of this name.
    Descriptor file(::open(path.constData(), O_RDWR | O_CREAT | O_CLOEXEC, posix::fileMode));
    // Start and length of 0 cover the whole file. F_OFD_SETLK ties the lock to this opening of it,
    // so a second try in the same process is refused too.
    flock whole{.l_type = F_WRLCK};
    if (!file || ::fcntl(file.get(), F_OFD_SETLK, &whole) != 0) {
        if (errno == EAGAIN)
            return std::nullopt;
        return posix::cannot("take the lock", subject);
    }
    InstanceLock lock;
    lock.m_descriptor = std::make_shared<Descriptor>(std::move(file));
    return lock;
}

bool InstanceLock::isHeld(const QString &name)
{
    // Not made when missing: then nobody holds it. F_OFD_GETLK replaces `whole` by a lock in the
    // way, or sets F_UNLCK.
    const Descriptor file(::open(posix::meetingPlace("locks", name).constData(), O_RDONLY | O_CLOEXEC));
    flock whole{.l_type = F_WRLCK};
    return file && ::fcntl(file.get(), F_OFD_GETLK, &whole) == 0 && whole.l_type != F_UNLCK;
}

} // namespace platform
