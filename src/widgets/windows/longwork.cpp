/*
 * Shows progress and a Cancel button for long work, either on a thread of its own or on the UI
 * thread. Both ways share one Progress: the work's side writes `done` and reads `cancelled`, the
 * window does the reverse. Cancelling is only a request, so pressing the button doesn't close the
 * window.
 */
#include "widgets/windows/longwork.h"

#include "widgets/fields/controls.h"
#include "widgets/windows/dialog.h"

#include <QApplication>
#include <QProgressBar>
#include <QTimer>

#include <future>

namespace widgets {

using namespace std::chrono_literals;

// Short enough for a window and for the boards; what is done by then needs no progress.
constexpr auto patience = 20ms;
constexpr int barSteps = 1000;

class ProgressWindow final : public Dialog
{
public:
    ProgressWindow(QWidget *parent, const QString &caption, Progress &progress)
        : Dialog("progressWindow", QApplication::applicationDisplayName(), parent), m_progress(progress)
    {
        add(label("caption", caption));
        m_bar = add(new QProgressBar);
        m_bar->setRange(0, barSteps);
        m_bar->setMinimumWidth(fontMetrics().averageCharWidth() * 45);
        setEscapeButton(addButton(
            "CancelBtn", "Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole));
    }

    // Clamped first, so that the bar stays in its range: 0.5 gives 500, 1.2 gives 1000.
    void refresh() { m_bar->setValue(qRound(std::clamp(m_progress.done.load(), 0.0, 1.0) * barSteps)); }

    // The window stays until the work has noticed.
    void reject() override { m_progress.cancelled = true; }

private:
    Progress &m_progress;
    QProgressBar *m_bar;
};

void runInBackground(QWidget *parent, const QString &caption, const std::function<void(Progress &)> &work)
{
    Progress progress;
    // Declared after `progress` and so destroyed before it: the destructor waits for the thread,
    // which still uses `progress`.
    std::future<void> outcome = std::async(std::launch::async, work, std::ref(progress));
    if (outcome.wait_for(patience) != std::future_status::ready) {
        ProgressWindow window(parent, caption, progress);
        QTimer timer;
        timer.callOnTimeout([&] {
            window.refresh();
            if (outcome.wait_for(0s) == std::future_status::ready)
                window.accept();
        });
        timer.start(patience);
        if (!runModal(window)) // the program is ending
            progress.cancelled = true;
    }
    // Blocks until the thread has ended, even where the modal loop was left early.
    outcome.get();
}

ProgressBox::ProgressBox(QWidget *parent, const QString &caption) : m_parent(parent), m_caption(caption)
{
    m_sinceStart.start();
    m_sinceServed.start();
}

ProgressBox::~ProgressBox() = default;

bool ProgressBox::goOn(double done)
{
    constexpr qint64 untilShown = 300; // ms
    m_progress.done = done;
    // Within 20 ms of the last serving a call only stores the value, so the work may call at every
    // small step.
    if (m_sinceServed.elapsed() < patience.count())
        return !m_progress.cancelled;
    if (!m_window && m_sinceStart.elapsed() >= untilShown) {
        m_window = std::make_unique<ProgressWindow>(m_parent, m_caption, m_progress);
        m_window->setWindowModality(Qt::ApplicationModal);
        m_window->show();
    }
    if (m_window)
        m_window->refresh();
    // Until the window is up, clicks and keys stay queued, or they could start something else in
    // the middle of the work. Afterwards they have to come through for Cancel.
    QCoreApplication::processEvents(m_window ? QEventLoop::AllEvents : QEventLoop::ExcludeUserInputEvents);
    m_sinceServed.restart();
    return !m_progress.cancelled;
}

} // namespace widgets
