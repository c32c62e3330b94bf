#pragma once

#include "utilities/notify/core/notifier.h"

#include "platform/processes/broadcast.h"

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

    Result<void> listen(); // to the tester

private:
    void tick();
    void setUp();

    QPlainTextEdit *m_memo;
    QProgressBar *m_progress;
    Notifier m_notifier;
    QTimer m_timer;
    std::vector<platform::BroadcastListener> m_listeners;
};

} // namespace notify
