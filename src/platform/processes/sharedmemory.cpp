#include "platform/processes/sharedmemory.h"

#include "platform/posix.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

namespace platform {
namespace {

// Locks on two bytes of the block's file: one lets a single program open it at a time,
// the other is shared by all that have it open.
constexpr off_t gateByte = 0;
constexpr off_t usersByte = 1;

bool lock(int file, int command, short type, off_t byte)
{
    flock range{.l_type = type, .l_start = byte, .l_len = 1};
    return posix::retry([&] { return ::fcntl(file, command, &range); }) == 0;
}

// On a full disk, a page without room behind it would end the process when it is first written.
bool reserve(int file, qsizetype size)
{
    errno = ::posix_fallocate(file, 0, size);
    return errno == 0;
}

} // namespace

Result<SharedMemory> SharedMemory::open(const QString &name, qsizetype size)
{
    const auto cannotOpen = [&] { return posix::cannot("open the shared memory", name); };
    const QByteArray path = posix::meetingPlace("memory", name);
    if (!posix::makeFolders(posix::parentOf(path)))
        return cannotOpen();
    const auto owner = std::make_shared<posix::Descriptor>(
        ::open(path.constData(), O_RDWR | O_CREAT | O_CLOEXEC, posix::fileMode));
    const int file = owner->get();
    if (file < 0 || !lock(file, F_OFD_SETLKW, F_WRLCK, gateByte))
        return cannotOpen();

    SharedMemory memory;
    memory.m_size = size_t(size);
    memory.m_isNew = lock(file, F_OFD_SETLK, F_WRLCK, usersByte);
    if ((memory.m_isNew && ::ftruncate(file, 0) != 0) || !reserve(file, size)
        || !lock(file, F_OFD_SETLK, F_RDLCK, usersByte) || !lock(file, F_OFD_SETLK, F_UNLCK, gateByte))
        return cannotOpen();

    void *start = ::mmap(nullptr, memory.m_size, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
    if (start == MAP_FAILED)
        return cannotOpen();
    memory.m_start.reset(static_cast<char *>(start),
                         [owner, size](char *block) { ::munmap(block, size_t(size)); });
    return memory;
}

} // namespace platform
