#pragma once

#include "calibration/core/session.h"
#include "widgets/windows/dialog.h"

namespace calibration {

// Shown while the meter is being reached. Closing it gives the attempt up.
class TMeterConnectForm : public widgets::Dialog
{
    Q_OBJECT

public:
    // Opens the meter that is chosen, if there is one, and tells when it isn't available.
    static void connectMeter(Session &session, QWidget *parent, bool ForceIt = false);

private:
    TMeterConnectForm(Session &session, QWidget *parent);

    Session &m_session;
    Sequence m_steps;
};

} // namespace calibration
