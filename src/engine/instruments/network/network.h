#pragma once

#include "engine/base/unit.h"
#include "engine/instruments/network/iplink.h"

#include <functional>
#include <future>

// The thread on which the network devices are asked, one job after the other.
namespace engine::instruments {

Unit &networkUnit();
void enterNetworkCalls();

void postNetworkJob(std::function<void(IpLink &)> job);

// From any thread. The UI thread looks with isReady() and never waits.
template<typename Job>
auto askNetwork(Job job)
{
    using Task = std::packaged_task<std::invoke_result_t<Job, IpLink &>(IpLink &)>;
    const auto task = std::make_shared<Task>(std::move(job));
    auto answer = task->get_future().share();
    postNetworkJob([task](IpLink &link) { (*task)(link); });
    return answer;
}

template<typename T>
bool isReady(const std::shared_future<T> &answer)
{
    return answer.valid() && answer.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
}

} // namespace engine::instruments
