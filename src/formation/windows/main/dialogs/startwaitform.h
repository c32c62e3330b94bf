#pragma once

#include "widgets/windows/dialog.h"

#include <QElapsedTimer>
#include <QTimer>

class QProgressBar;

namespace formation {

// The operator waits while the contacts of a tray move; the supervision doesn't.
class TStartWaitForm : public widgets::Dialog
{
    Q_OBJECT

public:
    explicit TStartWaitForm(QWidget *parent);

    // Returns at once. One that is open begins anew.
    void wait(int seconds);

private:
    void showProgress();

    QProgressBar *ProgressBar;
    QTimer WaitTimer;
    QElapsedTimer m_sinceStart;
    int m_seconds = 0;
};

} // namespace formation
