#pragma once

#include "calibration/windows/equipment/livesettings.h"

namespace widgets {
class RadioGroup;
}

namespace calibration {

// What a run is to do. Its settings follow at once.
class OptionsPanel : public QWidget
{
    Q_OBJECT

public:
    explicit OptionsPanel(Session &session);

    void showSettings();
    // What the shown channel and the equipment allow.
    void showPossible();

Q_SIGNALS:
    void typeChanged();

private:
    QWidget *makeTicks();
    QWidget *makeSelection();
    void chooseType(int type);
    CalibrateOptions &options() const { return m_session.settings.calibrate; }

    Session &m_session;
    LiveSettings m_live;
    widgets::RadioGroup *m_type, *m_input, *m_task;
    QCheckBox *m_charge = nullptr, *m_discharge = nullptr;
    std::array<QRadioButton *, 3> m_selection{};
    QWidget *m_readings; // of an ISO calibration
};

} // namespace calibration
