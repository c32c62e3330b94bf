#pragma once

#include <chrono>
#include <future>
#include <optional>
#include <thread>

// A server that hangs keeps whoever asks for its folders waiting, maybe for good. Nobody waits for these
// threads to end; what they work with is their own.
namespace platform {

template<typename Work>
std::future<std::invoke_result_t<Work>> runDetached(Work work)
{
    std::packaged_task<std::invoke_result_t<Work>()> task(std::move(work));
    auto outcome = task.get_future();
    std::thread(std::move(task)).detach();
    return outcome;
}

// Nothing when no answer comes in time.
template<typename Question>
std::optional<std::invoke_result_t<Question>> answerWithin(std::chrono::milliseconds patience,
                                                           Question question)
{
    auto answer = runDetached(std::move(question));
    if (answer.wait_for(patience) != std::future_status::ready)
        return std::nullopt;
    return answer.get();
}

} // namespace platform
