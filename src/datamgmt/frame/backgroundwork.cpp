/*
 * Keeps the futures of threads that outlive their owner, because destroying the future of a
 * std::async thread blocks until that thread ends.
 */
#include "datamgmt/frame/backgroundwork.h"

namespace datamgmt {
namespace {

std::vector<std::future<void>> &threads()
{
    static std::vector<std::future<void>> left;
    return left;
}

} // namespace

void leaveRunning(std::future<void> thread)
{
    // Finished ones are dropped here without a wait, so the list doesn't grow with each window
    // that closes.
    std::erase_if(threads(), [](const std::future<void> &each) {
        return each.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
    });
    if (thread.valid())
        threads().push_back(std::move(thread));
}

void waitForThoseLeft()
{
    threads().clear();
}

} // namespace datamgmt
