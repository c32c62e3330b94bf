#pragma once

#include "formation/core/traycells.h"
#include "widgets/windows/dialog.h"

class QCheckBox;
class QLineEdit;

namespace formation {

// As texts, in the order in which the window shows them.
struct CellReadings {
    QString voltage, current, capacity, energy, step, mode, stepTime, testTime, state, cycle, faultState;
    bool isFaultCleared = false;
};

// One cell of a tray location, above the window that shows them all. That window fills it.
class TCellDetailForm : public widgets::Dialog
{
    Q_OBJECT

public:
    TCellDetailForm(const TrayData &tray, QWidget *parent);

    void showChannel(int relative);
    void showReadings(const CellReadings &readings);

    int Channel() const { return m_channel; }

Q_SIGNALS:
    void channelChanged(int relative);

private:
    const TrayData m_tray;
    int m_channel = 1;
    std::vector<QLineEdit *> m_edits;
    QCheckBox *FaultClearCheckBox;
};

} // namespace formation
