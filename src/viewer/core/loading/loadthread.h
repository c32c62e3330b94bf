#pragma once

#include "viewer/core/loading/gridloader.h"

#include <atomic>
#include <future>
#include <mutex>

namespace viewer {

// Runs one load at a time on a thread of its own. The window's thread starts it and asks how far it is.
class LoadThread
{
public:
    ~LoadThread() { cancel(); }

    // In place of a load that still runs.
    void start(LoadRequest request);
    void cancel();

    bool isBusy() const { return m_outcome.valid(); } // until the outcome is taken
    int percentDone() const { return m_percent; }
    bool waitFor(std::chrono::milliseconds time) const; // whether it has ended
    GridPtr takeGridSoFar();                            // null without a new one
    std::optional<Result<GridPtr>> takeOutcome();       // nothing while it runs

private:
    Result<GridPtr> run(const LoadRequest &request);

    GridLoader m_loader; // belongs to the thread while a load runs
    std::future<Result<GridPtr>> m_outcome;
    std::atomic<bool> m_cancelled = false;
    std::atomic<int> m_percent = 0;
    std::mutex m_mutex; // of m_soFar
    GridPtr m_soFar;
};

} // namespace viewer
