/*
 * Declares a dialog for one channel that stores scales itself but leaves starting and stopping to
 * whoever receives its signals.
 */
#pragma once

#include "calibration/core/session.h"
#include "widgets/windows/dialog.h"

class QLineEdit;

namespace calibration {

// The scales of a channel's external power converter.
class TEPCmaintForm : public widgets::Dialog
{
    Q_OBJECT

public:
    TEPCmaintForm(Session &session, QWidget *parent);

    int channel() const { return m_channel; }

Q_SIGNALS:
    void started(double volts);
    void stopped();

private:
    void save(formats::RecordRange channels);

    Session &m_session;
    // Fixed at construction, whatever channel the session moves to.
    const int m_channel;
    std::array<QLineEdit *, 4> m_fields{};
    QLineEdit *m_volts;
};

} // namespace calibration
