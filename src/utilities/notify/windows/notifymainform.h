#pragma once

#include "utilities/notify/core/notifier.h"

#include "platform/processes/broadcast.h"
#include "platform/processes/instancelock.h"

#include <QMainWindow>
#include <QTimer>

class QPlainTextEdit;
class QProgressBar;

namespace notify {

// Shows the report that is being sent.
class TNotifyMainForm : public QMainWindow
{
    Q_OBJECT

public:
    TNotifyMainForm(Settings settings, const QStringList &remarks);

    // To the tester. The lock goes when the window no longer listens: its last reports may take minutes, and
    // another notifier must hear what comes meanwhile.
    Result<void> listen(std::optional<platform::InstanceLock> lock = {});

private:
    void tick();
    void setUp();

    QPlainTextEdit *m_memo;
    QProgressBar *m_progress;
    Notifier m_notifier;
    QTimer m_timer;
    // The last members: they end before the notifier, which waits for its reports.
    std::optional<platform::InstanceLock> m_lock;
    std::vector<platform::BroadcastListener> m_listeners;
};

} // namespace notify
