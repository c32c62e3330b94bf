/*
 * Shows a window while the meter is being opened, and gives up the attempt if the window is
 * rejected. The window holds the sequence of steps; when these end, well or badly, it is accepted,
 * so only a rejection closes the meter.
 */
#include "calibration/windows/equipment/meterconnectform.h"

#include "calibration/windows/messages.h"
#include "widgets/fields/controls.h"

#include <QProgressBar>

namespace calibration {

TMeterConnectForm::TMeterConnectForm(Session &session, QWidget *parent)
    : Dialog("TMeterConnectForm", "Connecting to Meter", parent), m_session(session)
{
    // Nobody keeps a pointer to the window, so it has to delete itself.
    setAttribute(Qt::WA_DeleteOnClose);
    add(widgets::label("ConnectingLabel", "Connecting to the meter..."));
    auto *progress = add(new QProgressBar);
    progress->setObjectName("ProgressBar1");
    // An empty range makes the bar show activity without a percentage.
    progress->setRange(0, 0);
    setEscapeButton(addButton("CancelBtn", "&Cancel", [this] { reject(); }));
    connect(this, &QDialog::rejected, this, [this] {
        m_steps.clear();
        m_session.meter.close();
    });
}

void TMeterConnectForm::connectMeter(Session &session, QWidget *parent, bool ForceIt)
{
    // Must come before the test of IsOpen(), which would otherwise return early. With no meter
    // chosen, the old one is still closed.
    if (ForceIt)
        session.meter.close();
    if (session.settings.meter.model == MeterModel::None || session.meter.IsOpen())
        return;
    auto *form = new TMeterConnectForm(session, parent);
    form->show();
    session.meter.OpenMasterCommPort(form->m_steps, false, [form](const Result<void> &opened) {
        // Closed before the warning, so the message doesn't appear over a window that still says
        // "Connecting".
        form->accept();
        if (!opened)
            warn(opened.error());
    });
}

} // namespace calibration
