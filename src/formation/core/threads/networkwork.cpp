/*
 * Runs one piece of work at a time in the background and keeps its future; the owner polls
 * isBusy() and calls start() once that is false.
 */
#include "formation/core/threads/networkwork.h"

#include "platform/patience.h"

namespace formation {

using namespace std::chrono_literals;

NetworkWork::~NetworkWork()
{
    if (m_outcome.valid())
        m_outcome.wait_for(2s);
}

bool NetworkWork::isBusy()
{
    if (!m_outcome.valid())
        return false;
    if (m_outcome.wait_for(0s) != std::future_status::ready)
        return true;
    const QString problem = m_outcome.get();
    // An empty result is stored too, so a problem that returns after a success is logged again.
    if (std::exchange(m_problem, problem) != problem && !problem.isEmpty())
        m_log(problem);
    return false;
}

void NetworkWork::start(std::function<QString()> work)
{
    m_outcome = platform::runDetached(std::move(work));
}

} // namespace formation
