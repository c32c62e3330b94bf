#pragma once

#include "formats/formation/systemlayout.h"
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
    TCellDetailForm(const formats::TTrayPos &place, QWidget *parent);

    void showChannel(int relative);
    void showReadings(const CellReadings &readings);

    int Channel() const { return m_channel; }
    int AbsChannel() const { return m_place.StartChannel + m_channel - 1; }

Q_SIGNALS:
    void channelChanged(int relative);

private:
    const formats::TTrayPos m_place;
    int m_channel = 1;
    std::vector<QLineEdit *> m_edits;
    QCheckBox *FaultClearCheckBox;
};

} // namespace formation
