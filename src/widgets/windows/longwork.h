#pragma once

#include <QElapsedTimer>
#include <QString>

#include <atomic>
#include <functional>
#include <memory>
#include <optional>

class QWidget;

namespace widgets {

// Shared between the work's thread and its window.
struct Progress {
    std::atomic<double> done = 0; // from 0 to 1
    std::atomic<bool> cancelled = false;
};

// Runs `work` on a thread of its own and returns when it has. Unless it is done at once, a modal window shows
// the progress and offers Cancel, which the work answers by returning early. An exception is thrown on here.
void runInBackground(QWidget *parent, const QString &caption, const std::function<void(Progress &)> &work);

// The same for work that has a value; nothing when it was cancelled.
template<typename Work>
auto runLongWork(QWidget *parent, const QString &caption, Work &&work)
{
    std::optional<std::invoke_result_t<Work, Progress &>> value;
    runInBackground(parent, caption, [&](Progress &progress) {
        value = work(progress);
        if (progress.cancelled)
            value.reset();
    });
    return value;
}

// The same window for work that has to stay on the UI thread.
class ProgressBox
{
public:
    ProgressBox(QWidget *parent, const QString &caption);
    ~ProgressBox();
    // To be called often: serves the program's events now and then. False once the operator has cancelled.
    bool goOn(double done);

private:
    QWidget *const m_parent;
    const QString m_caption;
    Progress m_progress;
    QElapsedTimer m_sinceStart, m_sinceServed;
    std::unique_ptr<class ProgressWindow> m_window;
};

} // namespace widgets
