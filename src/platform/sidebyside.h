#pragma once

#include <cstddef>
#include <functional>

namespace platform {

// Runs `call` for each index, on as many threads as there are processors, and returns when all are done. What
// a call throws is thrown on, and no further ones begin.
void forEachOf(std::size_t count, const std::function<void(std::size_t index)> &call);

} // namespace platform
