#include "platform/largeblock.h"

#include <sys/mman.h>

#include <thread>

namespace platform {

std::shared_ptr<void> largeBlock(std::size_t bytes)
{
    // Mapped, so that it goes back to the system at once; and with room to begin at the border of a page.
    const std::size_t mapped = bytes + largePageSize;
    void *const start = ::mmap(nullptr, mapped, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (start == MAP_FAILED)
        throw std::bad_alloc();
    void *block = start;
    std::size_t room = mapped;
    std::align(largePageSize, bytes, block, room);
    ::madvise(block, bytes, MADV_HUGEPAGE);
    return {block, [start, mapped](void *) { ::munmap(start, mapped); }};
}

void fetchPagesAhead(const std::shared_ptr<void> &block, std::size_t bytes)
{
    for (std::size_t offset = largePageSize; offset + largePageSize <= bytes; offset += largePageSize) {
        std::thread([block, offset] {
            ::madvise(static_cast<char *>(block.get()) + offset, largePageSize, MADV_POPULATE_WRITE);
        }).detach();
    }
}

} // namespace platform
