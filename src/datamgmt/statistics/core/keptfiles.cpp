/*
 * Spreads calls over the processors: the calling thread and its helpers draw indices from one
 * atomic counter, so each index is called once, in no fixed order.
 */
#include "datamgmt/statistics/core/keptfiles.h"

#include <atomic>
#include <thread>

namespace datamgmt {

void forEachOf(size_t count, const std::function<void(size_t index)> &call)
{
    std::atomic<size_t> next = 0;
    const auto work = [&] {
        for (size_t index = next++; index < count; index = next++)
            call(index);
    };
    const size_t processors = std::max(std::thread::hardware_concurrency(), 1U);
    // Declared last, so that the threads are joined before `work` and `next` go.
    std::vector<std::jthread> helpers;
    for (size_t i = 1; i < std::min(count, processors); ++i)
        helpers.emplace_back(work);
    work();
}

} // namespace datamgmt
