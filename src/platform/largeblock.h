#pragma once

#include <cstddef>
#include <memory>

namespace platform {

inline constexpr std::size_t largePageSize = 2 << 20;

// Memory in large pages where the system grants them: filling hundreds of megabytes is otherwise mostly page
// faults. A page costs nothing until it is touched. Throws std::bad_alloc.
std::shared_ptr<void> largeBlock(std::size_t bytes);

// Has other threads fetch the block's pages while the caller fills it. Its content stays as it is.
void fetchPagesAhead(const std::shared_ptr<void> &block, std::size_t bytes);

} // namespace platform
