#pragma once

#include "widgets/windows/dialog.h"

#include <QElapsedTimer>
#include <QTimer>

class QProgressBar;

namespace formation {

// Shows how long the contacts of a tray still move. Commands for other trays, and scanned codes, go on.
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
