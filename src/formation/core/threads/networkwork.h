#pragma once

#include <QString>

#include <chrono>
#include <functional>
#include <future>
#include <optional>
#include <thread>

// A server that hangs keeps whoever asks for its folders waiting, maybe for good. Nobody waits for these
// threads to end; what they work with is their own.
namespace formation {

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

// Carries files to a network folder, again and again until they are there. Used by one thread.
class NetworkWork
{
public:
    explicit NetworkWork(std::function<void(const QString &)> log) : m_log(std::move(log)) {}
    ~NetworkWork();
    Q_DISABLE_COPY_MOVE(NetworkWork)

    bool isBusy(); // logs what went wrong last, unless it is what went wrong before
    void start(std::function<QString()> work); // returns what went wrong

private:
    const std::function<void(const QString &)> m_log;
    std::future<QString> m_outcome; // nothing is valid before the first work
    QString m_problem;
};

} // namespace formation
