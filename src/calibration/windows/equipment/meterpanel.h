/*
 * Declares a widget that works on a session held elsewhere and tells its owner of changes through
 * two signals, one for the meter and one for a flag. The private makers split the building of its
 * parts.
 */
#pragma once

#include "calibration/windows/equipment/livesettings.h"

#include <QWidget>

class QButtonGroup;
class QDateEdit;

namespace widgets {
class Form;
}

namespace calibration {

// The laboratory meter, and who reads it.
class MeterPanel : public QWidget
{
    Q_OBJECT

public:
    explicit MeterPanel(Session &session);

    void showSettings();

Q_SIGNALS:
    void meterChanged(); // its model, or where it is
    void isoChanged(bool isISO);

private:
    QWidget *makeMeter();
    QWidget *makeUncertainties();
    QWidget *makeOperator();
    void choose(MeterModel model);
    void showModel();
    void changePort(int number);
    void IsoCalClick(bool isISO);

    // Held by reference, so the session has to outlive the panel.
    Session &m_session;
    LiveSettings m_live;
    QButtonGroup *m_models;
    widgets::Form *m_form;
    QLineEdit *m_IP, *m_NPLC;
    QSpinBox *m_port;
    std::vector<QWidget *> m_details;
    QWidget *m_uncertainties, *m_operator;
    QDateEdit *m_date;
    QCheckBox *m_ISO;
};

} // namespace calibration
