/*
 * Runs a noise or leakage test on a chosen channel from a small dialog. start hands the choices to
 * startQualityTest and raises a flag, and the callback given along lowers it when the test ends.
 * showState derives from that flag which controls can be used. Stop only asks the session's run to
 * stop; the controls change when the callback comes.
 */
#include "calibration/windows/calibrate/leakagenoiseform.h"

#include "calibration/core/current/quality.h"
#include "calibration/windows/messages.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/fields/stepbox.h"

#include <QComboBox>
#include <QPointer>
#include <QPushButton>
#include <QSpinBox>

namespace calibration {

// The entries of the test box must keep the order of QualityTest, since start casts the index to
// it. Channels appear by their shown numbers and are converted back in start.
TLeakageNoiseForm::TLeakageNoiseForm(Session &session, QWidget *parent)
    : Dialog("TLeakageNoiseForm", "Noise and Leakage Test", parent),
      m_session(session),
      m_test(widgets::choice("TestCombo", {"Current Noise", "Current Leakage", "Voltage Noise"})),
      m_channel(new widgets::StepBox("Channel", session.tester.shownNumber(0),
                                     session.tester.shownNumber(session.tester.channelCount() - 1),
                                     session.tester.shownNumber(session.channel))),
      m_position(widgets::spinBox("CalBoxIndex", 1, 8, 1))
{
    auto *fields = add(new widgets::Form);
    fields->add("&Test:", m_test);
    fields->add("&Channel:", m_channel);
    fields->add("Cal box &position:", m_position);
    m_start = addButton("StartBtn", "&Start", [this] { start(); });
    m_stop = addButton("StopBtn", "S&top", [this] { m_session.run.stop(); });
    setEscapeButton(addButton("CloseBtn", "C&lose", [this] { reject(); }));
    showState();
}

// Stops a run only if this window started it, as the session's run is shared with other users.
TLeakageNoiseForm::~TLeakageNoiseForm()
{
    if (*m_isRunning)
        m_session.run.stop();
}

void TLeakageNoiseForm::start()
{
    // The callback may come after the window is gone. It therefore holds a guarded pointer and its
    // own share of the flag, and doesn't touch this.
    const QPointer form = this;
    const auto started = startQualityTest(m_session, QualityTest(m_test->currentIndex()),
                                          m_session.tester.channelOfShown(m_channel->value()),
                                          m_position->value(), [form, isRunning = m_isRunning] {
                                              *isRunning = false;
                                              if (form)
                                                  form->showState();
                                          });
    // After a failed start the flag stays false, so the controls remain usable for another try.
    if (!started)
        return warn(started.error());
    *m_isRunning = true;
    showState();
}

void TLeakageNoiseForm::showState()
{
    const bool isRunning = *m_isRunning;
    for (QWidget *control : {static_cast<QWidget *>(m_test), static_cast<QWidget *>(m_channel),
                             static_cast<QWidget *>(m_position), static_cast<QWidget *>(m_start)})
        control->setEnabled(!isRunning);
    m_stop->setEnabled(isRunning);
}

} // namespace calibration
