#pragma once

#include <QString>

#include <functional>
#include <future>

namespace formation {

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
