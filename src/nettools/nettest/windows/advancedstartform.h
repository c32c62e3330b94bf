#pragma once

#include "widgets/windows/dialog.h"

class QCheckBox;
class QLineEdit;
class QSpinBox;

namespace nettest {

// Gathers the values of a restart.
class TAdvancedStartForm : public widgets::Dialog
{
public:
    TAdvancedStartForm(int channel, QWidget *parent);

    QByteArray restartRequest() const;

private:
    QWidget *testFields();
    QWidget *stateFields();
    bool eventFilter(QObject *field, QEvent *event) override;
    void chooseFor(QLineEdit *field);

    int m_channel;
    QLineEdit *TestNameEdit, *ProcEdit, *CommentEdit, *CRateEdit, *ArchivedTestName;
    QLineEdit *TestTimeEdit, *StepTimeEdit, *CapacityEdit, *EnergyEdit;
    QCheckBox *Option0CB, *Option1CB, *Option2CB;
    QSpinBox *EVChamberSE, *RemoveDPSE, *TestStepSE, *CycleSE;
    std::array<QSpinBox *, 4> LoopSE;
};

} // namespace nettest
