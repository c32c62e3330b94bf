#pragma once

#include "calibration/core/session.h"

#include <QGroupBox>
#include <QTimer>

namespace widgets {
class TableModel;
}

namespace calibration {

// How many channels of each board may be combined. For five minutes after the master password.
class CombinedLimitsPanel : public QGroupBox
{
    Q_OBJECT

public:
    explicit CombinedLimitsPanel(Session &session);

    void LoadCmbAllowedSettings();
    void EnterPasswordClick();

private:
    void ShowCombined(bool isShown);
    void CmbSaveButtonClick();

    Session &m_session;
    QStringList m_limits;
    widgets::TableModel *m_model;
    QWidget *m_content;
    QTimer m_PswdTimer;
};

} // namespace calibration
