#include "widgets/windows/longwork.h"

#include "widgets/fields/controls.h"
#include "widgets/windows/dialog.h"

#include <QApplication>
#include <QProgressBar>
#include <QTimer>

#include <future>

namespace widgets {
namespace {

using namespace std::chrono_literals;

// Short enough for a window and for the boards; what is done by then needs no progress.
constexpr auto patience = 20ms;
constexpr int barSteps = 1000;

class ProgressWindow final : public Dialog
{
public:
    ProgressWindow(QWidget *parent, const QString &caption, Progress &progress, std::future<void> &outcome)
        : Dialog("progressWindow", QApplication::applicationDisplayName(), parent), m_progress(progress)
    {
        add(label("caption", caption));
        auto *bar = add(new QProgressBar);
        bar->setRange(0, barSteps);
        bar->setMinimumWidth(fontMetrics().averageCharWidth() * 45);
        setEscapeButton(addButton(
            "CancelBtn", "Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole));

        m_timer.callOnTimeout([this, bar, &outcome] {
            bar->setValue(qRound(std::clamp(m_progress.done.load(), 0.0, 1.0) * barSteps));
            if (outcome.wait_for(0s) == std::future_status::ready)
                accept();
        });
        m_timer.start(patience);
    }

    // The window stays until the work has noticed.
    void reject() override { m_progress.cancelled = true; }

private:
    Progress &m_progress;
    QTimer m_timer;
};

} // namespace

void runInBackground(QWidget *parent, const QString &caption, const std::function<void(Progress &)> &work)
{
    Progress progress;
    std::future<void> outcome = std::async(std::launch::async, work, std::ref(progress));
    if (outcome.wait_for(patience) != std::future_status::ready) {
        ProgressWindow window(parent, caption, progress, outcome);
        if (!runModal(window)) // the program is ending
            progress.cancelled = true;
    }
    outcome.get();
}

} // namespace widgets
