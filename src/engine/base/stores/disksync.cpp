#include "engine/base/stores/disksync.h"

#include "platform/time/clock.h"

#include <condition_variable>

namespace engine::base {
namespace {

Q_LOGGING_CATEGORY(lcDisk, "trevik.engine.disk")

class DiskSync
{
public:
    void request(std::shared_ptr<const platform::File> file, int channel)
    {
        const std::lock_guard lock(m_mutex);
        // One request a file is enough, which bounds the queue however slow the disk is.
        const auto waiting = std::ranges::find_if(m_requests, [&](const Request &other) {
            return other.channel == channel && other.file->path() == file->path();
        });
        if (waiting != m_requests.end())
            waiting->file = std::move(file);
        else
            m_requests.push_back({std::move(file), channel});
        m_requested.notify_one();
    }

    std::vector<FinishedSync> takeFinished()
    {
        const std::lock_guard lock(m_mutex);
        return std::exchange(m_finished, {});
    }

private:
    struct Request {
        std::shared_ptr<const platform::File> file;
        int channel;
        qint64 since = platform::counterUs();
    };

    // None once the thread is to end.
    std::optional<Request> nextRequest(const std::stop_token &stop)
    {
        constexpr qint64 longestWaitUs = 30'000'000; // a slow disk may never be done with all data files
        std::unique_lock lock(m_mutex);
        if (!m_requested.wait(lock, stop, [this] { return !m_requests.empty(); }))
            return std::nullopt;
        // A stored position leads into its data file, which would lack that place after a power cut.
        auto next = std::ranges::find_if(m_requests, [](const Request &each) { return each.channel >= 0; });
        if (next == m_requests.end() || platform::counterUs() - m_requests.front().since > longestWaitUs)
            next = m_requests.begin();
        Request request = std::move(*next);
        m_requests.erase(next);
        return request;
    }

    void run(const std::stop_token &stop)
    {
        while (const auto request = nextRequest(stop)) {
            const qint64 start = platform::counterUs();
            const Result<void> outcome = request->file->sync();
            const qint64 duration = platform::counterUs() - start;
            if (!outcome)
                qCWarning(lcDisk).noquote() << outcome.error();
            if (request->channel >= 0) {
                const std::lock_guard lock(m_mutex);
                m_finished.push_back({request->channel, duration, outcome});
            }
        }
    }

    std::mutex m_mutex;
    std::condition_variable_any m_requested;
    std::vector<Request> m_requests;
    std::vector<FinishedSync> m_finished;
    std::jthread m_thread{[this](const std::stop_token &stop) { run(stop); }};
};

constinit UnitOf<DiskSync> state;

} // namespace

Unit &diskSyncUnit()
{
    return state;
}

void syncLater(std::shared_ptr<const platform::File> file, int channel)
{
    state->request(std::move(file), channel);
}

std::vector<FinishedSync> takeFinishedSyncs()
{
    return state->takeFinished();
}

} // namespace engine::base
