/*
 * A dialog that starts one noise or leakage test at a time and can stop it, and that stops its own
 * test when it is destroyed.
 */
#pragma once

#include "calibration/core/session.h"
#include "widgets/windows/dialog.h"

class QSpinBox;

namespace calibration {

// "Noise and Leakage Test"
class TLeakageNoiseForm final : public widgets::Dialog
{
    Q_OBJECT

public:
    TLeakageNoiseForm(Session &session, QWidget *parent);
    ~TLeakageNoiseForm() override;

private:
    void start();
    void showState();

    Session &m_session;
    QComboBox *m_test;
    QSpinBox *m_channel, *m_position;
    QPushButton *m_start, *m_stop;
    std::shared_ptr<bool> m_isRunning = std::make_shared<bool>(false); // a test of this window
};

} // namespace calibration
