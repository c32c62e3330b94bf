#pragma once

#include "engine/link/polling/waiting.h"
#include "engine/link/supervision/alarms.h"

#include <future>

namespace engine::link {

// Runs `work` on a thread of its own, and polls and supervises the boards until its value is there. For a
// folder or a file that may be large, or on a share that hangs; the work must not touch the engine's state.
template<typename Work>
auto whilePolling(Work work)
{
    auto value = std::async(std::launch::async, std::move(work));
    while (value.wait_for(std::chrono::milliseconds(2)) != std::future_status::ready) {
        WaitPolling(0.005);
        superviseMeanwhile();
    }
    return value.get();
}

} // namespace engine::link
