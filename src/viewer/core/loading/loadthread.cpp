/*
 * Runs one load at a time in a thread of its own, while the loader stays between loads so that its
 * data can be used again. start ends the load before it and waits, so that two runs do not share
 * the loader. Meanwhile goOn publishes the progress and a grid so far, which is exchanged under
 * the mutex.
 */
#include "viewer/core/loading/loadthread.h"

#include <QDeadlineTimer>

namespace viewer {

using namespace std::chrono_literals;

void LoadThread::start(LoadRequest request)
{
    cancel();
    m_cancelled = false;
    m_percent = 0;
    m_outcome = std::async(std::launch::async, &LoadThread::run, this, std::move(request));
}

void LoadThread::cancel()
{
    // The flag must be set before the wait, or the wait would last for the whole load.
    m_cancelled = true;
    m_outcome = {}; // waits for the thread
    m_soFar.reset();
}

Result<GridPtr> LoadThread::run(const LoadRequest &request)
{
    constexpr auto betweenGrids = 200ms;
    // A deadline of 0 has already expired, so the first batch is shown at once.
    QDeadlineTimer nextGrid(0);
    const auto goOn = [&] {
        m_percent = m_loader.percentDone();
        if (nextGrid.hasExpired()) {
            nextGrid.setRemainingTime(betweenGrids);
            const std::lock_guard lock(m_mutex);
            m_soFar = m_loader.gridSoFar();
        }
        return !m_cancelled;
    };
    try {
        return m_loader.LoadRecordsIntoGrid(request, goOn);
    } catch (const std::bad_alloc &) {
        // Memory may have run out halfway through an update, so what was read is dropped and the
        // next load starts afresh.
        m_loader.forget();
        return failure("There is not enough memory for this file. Show fewer columns or scope traces.");
    }
}

bool LoadThread::waitFor(std::chrono::milliseconds time) const
{
    return m_outcome.wait_for(time) == std::future_status::ready;
}

GridPtr LoadThread::takeGridSoFar()
{
    const std::lock_guard lock(m_mutex);
    return std::exchange(m_soFar, nullptr);
}

std::optional<Result<GridPtr>> LoadThread::takeOutcome()
{
    if (!isBusy() || !waitFor(0ms))
        return std::nullopt;
    m_soFar.reset();
    // get() empties the future, so an outcome can be taken only once.
    return m_outcome.get();
}

} // namespace viewer
