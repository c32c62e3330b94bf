#include "platform/sidebyside.h"

#include <atomic>
#include <exception>
#include <mutex>
#include <thread>
#include <vector>

namespace platform {

void forEachOf(std::size_t count, const std::function<void(std::size_t index)> &call)
{
    std::atomic<std::size_t> next = 0;
    std::exception_ptr thrown;
    std::once_flag hasThrown;
    const auto work = [&] {
        try {
            for (std::size_t index = next++; index < count; index = next++)
                call(index);
        } catch (...) {
            std::call_once(hasThrown, [&] { thrown = std::current_exception(); });
            next = count;
        }
    };
    {
        const std::size_t processors = std::max(std::thread::hardware_concurrency(), 1U);
        std::vector<std::jthread> helpers;
        for (std::size_t i = 1; i < std::min(count, processors); ++i)
            helpers.emplace_back(work);
        work();
    }
    if (thrown)
        std::rethrow_exception(thrown);
}

} // namespace platform
