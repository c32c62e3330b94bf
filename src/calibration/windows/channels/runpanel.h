#pragma once

#include "calibration/core/channels/readinglog.h"
#include "calibration/core/session.h"

#include <QGroupBox>

class QCheckBox;
class QLabel;
class QLineEdit;
class QPushButton;

namespace widgets {
class RadioGroup;
}

namespace calibration {

// Runs the shown channel by hand, and shows what it measures.
class RunPanel : public QWidget
{
    Q_OBJECT

public:
    // `mayStart` asks about settings of the channel that were typed and don't hold yet.
    RunPanel(Session &session, std::function<bool()> mayStart);

    void showChannel();
    void showSettings(const ChannelOptions &options);
    void storeSettings(ChannelOptions &options) const;

    void setReading(bool wanted) { m_run.setReading(wanted); }
    bool isRunning() const { return m_run.isRunning(); }
    bool hasController() const { return m_run.hasController(); }
    // In ECC, for the EPC window.
    void startECC(double volts);
    void StartStopMaintenanceClick();

Q_SIGNALS:
    void statusChanged(int panel, const QString &text);
    void runningChanged(bool isRunning);

private:
    QWidget *makeOptions();
    QWidget *makeValues();
    ManualSetting setting(double value) const;
    Result<void> checkStart() const;
    void start(const ManualSetting &setting);
    void showRunning(bool isRunning);
    void showReadings(const ManualRun::Readings &readings);
    void clearReadings();
    void followChoices();
    void showUnit();
    void showAutoCal(bool hasShunt);
    void AutoCalOnOffClick();
    void btnLogDataClick();
    void endLog();
    void releaseEquipment();

    Session &m_session;
    const std::function<bool()> m_mayStart;
    ManualRun m_run;
    widgets::RadioGroup *m_mode, *m_control, *m_range;
    QWidget *m_options;
    QLineEdit *m_command, *m_setValue;
    ControlType m_commandType = ControlType::ConstantCurrent; // of the command
    QLabel *m_unit;
    QCheckBox *m_ignoresSafeties;
    QPushButton *m_startStop, *m_autoCal, *m_log;
    bool m_saysStop = false; // the first of them
    QLabel *m_accuracy;      // of a meter that reads the current
    ReadingLog m_readingLog;
    bool m_hasShunt = false; // the auto-calibrator is on
    Equipment m_shuntOf = Equipment::None;
    std::array<QLineEdit *, 3> m_raw{};
    std::array<QLineEdit *, 4> m_adjusted{}; // current, voltage, power, resistance
};

} // namespace calibration
