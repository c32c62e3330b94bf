/*
 * Wraps a file descriptor for reading and writing at explicit offsets. open() records the device
 * and inode along with the path, so that it can be told later whether the path still leads to the
 * same file. Failures come back as results that name the path. Exactly one object owns a
 * descriptor: moving hands it over, and destruction closes it.
 */
#include "platform/files/file.h"

#include "platform/posix.h"

#include <fcntl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {

using posix::cannot;
using posix::retry;

static int flagsOf(File::Mode mode)
{
    switch (mode) {
    case File::Mode::Read:
        break;
    case File::Mode::Update:
        return O_RDWR;
    case File::Mode::UpdateOrCreate:
        return O_RDWR | O_CREAT;
    case File::Mode::Create:
        return O_RDWR | O_CREAT | O_TRUNC;
    }
    return O_RDONLY;
}

Result<File> File::open(const QString &path, Mode mode)
{
    File file;
    file.m_path = path;
    file.m_nativePath = posix::encodedPath(path);
    file.m_descriptor = retry(
        [&] { return ::open(file.m_nativePath.constData(), flagsOf(mode) | O_CLOEXEC, posix::fileMode); });
    struct stat status;
    // If the open failed, fstat() is skipped and errno still holds its reason. If fstat() failed,
    // the destructor of `file` closes the descriptor.
    if (!file.isOpen() || ::fstat(file.m_descriptor, &status) != 0)
        return cannot(mode == Mode::Create ? "create" : "open", path);
    // The system lets a folder be opened for reading, so it has to be refused here. No call has
    // failed at this point, hence the explicit error code.
    if (S_ISDIR(status.st_mode))
        return cannot("open", path, EISDIR);
    file.m_device = status.st_dev;
    file.m_inode = status.st_ino;
    return file;
}

File::File(File &&other) noexcept
{
    *this = std::move(other);
}

File &File::operator=(File &&other) noexcept
{
    if (this == &other)
        return *this;
    // Closes the file held so far, which would otherwise leak. The other object is left with -1,
    // so its destructor doesn't close the descriptor now owned here.
    close();
    m_descriptor = std::exchange(other.m_descriptor, -1);
    m_path = std::move(other.m_path);
    m_nativePath = std::move(other.m_nativePath);
    m_device = other.m_device;
    m_inode = other.m_inode;
    return *this;
}

File::~File()
{
    close();
}

void File::close()
{
    // The member is already -1 when the system call runs, so a second close() does nothing.
    if (isOpen())
        ::close(std::exchange(m_descriptor, -1));
}

Result<qint64> File::size() const
{
    struct stat status;
    if (::fstat(m_descriptor, &status) != 0)
        return cannot("find the size of", m_path);
    return status.st_size;
}

Result<qint64> File::readAt(qint64 offset, std::span<char> buffer) const
{
    qint64 done = 0;
    while (!buffer.empty()) {
        // One call may deliver less than asked for. With a buffer of 100 and 60 bytes delivered,
        // the next round reads 40 at offset + 60.
        const auto count =
            retry([&] { return ::pread(m_descriptor, buffer.data(), buffer.size(), offset + done); });
        if (count < 0)
            return cannot("read", m_path);
        if (count == 0)
            break;
        done += count;
        buffer = buffer.subspan(size_t(count));
    }
    return done;
}

Result<QByteArray> File::readAt(qint64 offset, qint64 count) const
{
    if (offset < 0 || count < 0)
        return cannot("read", m_path, EINVAL);
    return size().and_then([&](qint64 total) {
        // The size limits the memory: of a file of 100 bytes, offset 90 and count 50 give 10
        // bytes, and offset 120 gives none. The check above keeps the upper limit from being
        // negative, which clamp doesn't allow.
        QByteArray bytes(std::clamp<qint64>(total - offset, 0, count), Qt::Uninitialized);
        return readAt(offset, std::span(bytes.data(), size_t(bytes.size()))).map([&](qint64 read) {
            // The file may have shrunk since its size was taken; this drops the part of the buffer
            // that was never filled.
            bytes.truncate(read);
            return bytes;
        });
    });
}

Result<void> File::writeAt(qint64 offset, QByteArrayView bytes)
{
    // A call may write only a part, so offset and view move on by what was taken until nothing is
    // left.
    while (!bytes.isEmpty()) {
        const auto count =
            retry([&] { return ::pwrite(m_descriptor, bytes.data(), size_t(bytes.size()), offset); });
        if (count < 0)
            return cannot("write", m_path);
        offset += count;
        bytes = bytes.sliced(count);
    }
    return {};
}

Result<void> File::truncate(qint64 size)
{
    if (retry([&] { return ::ftruncate(m_descriptor, size); }) != 0)
        return cannot("set the size of", m_path);
    return {};
}

Result<void> File::sync() const
{
    // Flushes the content and the size needed to read it back, but not necessarily the timestamps.
    if (retry([&] { return ::fdatasync(m_descriptor); }) != 0)
        return cannot("write", m_path);
    return {};
}

std::optional<qint64> File::sizeIfStillAtPath() const
{
    struct stat status;
    // Asks about the path, not the descriptor: the descriptor would still lead to the old file
    // after a rename or a replacement.
    if (!isOpen() || ::stat(m_nativePath.constData(), &status) != 0 || status.st_dev != m_device
        || status.st_ino != m_inode)
        return std::nullopt;
    return status.st_size;
}

void raiseOpenFileLimit()
{
    rlimit limit{};
    if (::getrlimit(RLIMIT_NOFILE, &limit) != 0)
        return;
    // A process may raise its soft limit up to the hard one without special rights. If either call
    // fails, the old limit simply stays.
    limit.rlim_cur = limit.rlim_max;
    ::setrlimit(RLIMIT_NOFILE, &limit);
}

} // namespace platform
