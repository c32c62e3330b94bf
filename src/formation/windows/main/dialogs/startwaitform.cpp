/*
 * Shows a progress bar for a given number of seconds and then closes itself. The timer only
 * triggers redraws; the progress and the end come from the elapsed time, so late ticks don't
 * lengthen the wait.
 */
#include "formation/windows/main/dialogs/startwaitform.h"

#include <QProgressBar>

namespace formation {

TStartWaitForm::TStartWaitForm(QWidget *parent)
    : Dialog("StartWaitForm", "Please wait", parent), ProgressBar(add(new QProgressBar))
{
    setAttribute(Qt::WA_ShowWithoutActivating);
    setWindowFlags(Qt::Tool | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowStaysOnTopHint
                   | Qt::WindowDoesNotAcceptFocus);
    ProgressBar->setObjectName("ProgressBar");
    ProgressBar->setMinimumWidth(fontMetrics().averageCharWidth() * 50);
    WaitTimer.callOnTimeout(this, [this] { showProgress(); });
}

void TStartWaitForm::wait(int seconds)
{
    constexpr int steps = 50;
    // Set before showProgress(), which divides by it; seconds must be above 0.
    m_seconds = seconds;
    m_sinceStart.start();
    showProgress();
    WaitTimer.start(seconds * 1000 / steps);
    show();
}

void TStartWaitForm::showProgress()
{
    // Percent of the wait: after 4000 ms of 10 seconds, 4000 / 100 = 40.
    ProgressBar->setValue(int(m_sinceStart.elapsed() / (10 * m_seconds)));
    if (m_sinceStart.hasExpired(m_seconds * 1000)) {
        WaitTimer.stop();
        accept();
    }
}

} // namespace formation
