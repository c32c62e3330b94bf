/*
 * Runs the update from the master folder on a detached thread while a modal window shows its step
 * and percentage. The thread posts each change to the UI thread and leaves the window itself
 * alone. Whether the work ends or the operator cancels first, update() returns and its caller can
 * go on.
 */
#include "formation/windows/start/syncprogressform.h"

#include "formation/core/files/mastersync.h"
#include "platform/messages.h"
#include "platform/uithread.h"
#include "widgets/fields/controls.h"

#include <QPointer>
#include <QProgressBar>

#include <thread>

namespace formation {

TSyncProgressForm::TSyncProgressForm(QWidget *parent)
    : Dialog("SyncProgressForm", "Connection", parent),
      SyncLabel(add(widgets::label("SyncLabel"))),
      ProgressBar1(add(new QProgressBar))
{
    ProgressBar1->setObjectName("ProgressBar1");
    ProgressBar1->setMinimumWidth(fontMetrics().averageCharWidth() * 50);
    setEscapeButton(addButton(
        "CancelBtn", "Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole));
}

void TSyncProgressForm::update(const TShellSettings &settings)
{
    // Nobody can end a thread that waits for a network folder, so nobody waits for it.
    std::thread([settings, window = QPointer(this)] {
        // The window is looked up within the posted work, on the thread that also destroys it, so
        // it can't vanish between the check and its use.
        const auto onWindow = [window](auto work) {
            platform::postToUi([=] {
                if (window)
                    work(*window);
            });
        };
        const auto updated = UpdateFromMaster(settings, [&](const QString &step, int percent) {
            onWindow([=](TSyncProgressForm &form) {
                form.SyncLabel->setText(step);
                form.ProgressBar1->setValue(percent);
            });
        });
        onWindow([error = updated ? QString() : updated.error()](TSyncProgressForm &form) {
            form.m_problem = error;
            form.accept();
        });
    }).detach();
    // After Cancel m_problem is still empty, so no warning follows.
    widgets::runModal(*this);
    if (!m_problem.isEmpty())
        platform::ask({.text = m_problem, .severity = platform::Severity::Warning});
}

} // namespace formation
