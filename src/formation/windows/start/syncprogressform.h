#pragma once

#include "formation/core/settings.h"
#include "widgets/windows/dialog.h"

class QLabel;
class QProgressBar;

namespace formation {

// Brings the procedures up to date from their master folder. That may lie in a network that doesn't answer:
// the operator can then go on with what is here.
class TSyncProgressForm : public widgets::Dialog
{
    Q_OBJECT

public:
    explicit TSyncProgressForm(QWidget *parent);

    void update(const TShellSettings &settings);

private:
    QLabel *SyncLabel;
    QProgressBar *ProgressBar1;
    QString m_problem;
};

} // namespace formation
