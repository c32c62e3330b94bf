/*
 * A dialog that works on a Firing owned elsewhere. It keeps a plain reference, so the Firing must
 * outlive the window; StopFiringControl() therefore closes the window before it destroys the
 * Firing.
 */
#pragma once

#include "engine/dialogs/firing/calibration.h"
#include "engine/dialogs/firing/statuspanel.h"
#include "widgets/fields/choicelist.h"
#include "widgets/fields/controls.h"
#include "widgets/windows/dialog.h"

namespace engine::dialogs::firing {

// "Firing Control". Only its buttons close it.
class TFiringControlForm : public widgets::Dialog
{
public:
    explicit TFiringControlForm(Firing &firing);

    // QDialog turns Escape and the close button of the title bar into reject(), so the empty body
    // is what leaves the window open on both.
    void reject() override {}

protected:
    bool eventFilter(QObject *receiver, QEvent *event) override;

private:
    QWidget *inputPanel();
    const SupplyKind *chosenSupply() const;
    void enableControls();

    void start();
    void startDebugFiring();
    void abort();
    void tryLockString();
    void comeToFront();
    void setCalibrating(bool isCalibrating);
    void startCalibration(Quantity quantity);
    void offerCalibration(const SupplyKind &supply, Quantity quantity, const SupplyCalibration &found);

    Firing &m_firing;
    bool m_isCalibrating = false;
    QString LockString;
    QTimer m_typingPause, m_returnTimer;

    widgets::ChoiceList *PSCombo;
    QLineEdit *VoltageEdit, *ThresholdEdit;
    QSpinBox *DurationEdit;
    StatusPanel *m_status;
    QPushButton *StartBtn, *AbortBtn, *CloseBtn, *VCalBtn, *ICalBtn, *DebugFiringBtn;
};

} // namespace engine::dialogs::firing
