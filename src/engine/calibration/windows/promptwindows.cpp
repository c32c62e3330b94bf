/*
 * Gives a run its three windows: one to ask for a value, one shown during averaging and one with a
 * progress bar. Rejecting any of them sets a single shared flag, which the run reads through
 * wasCancelled, and hide clears it again.
 */
#include "engine/calibration/windows/promptwindows.h"

#include <QProgressBar>

namespace engine::calibration {

PromptWindows::PromptWindows(QWidget *owner, const QString &stopCaption)
    : m_input(owner),
      m_averaging("TCalMeterForm", "Calibrating.....", owner),
      m_procedure("TGetdsPICreadingForm", "Getting dsPIC DAC reading.....", owner),
      m_progress(m_procedure.add(new QProgressBar))
{
    const int titleWidth = owner->fontMetrics().averageCharWidth() * 50;
    m_averaging.setMinimumWidth(titleWidth);
    m_averaging.addButton("StopBtn", stopCaption, [this] { m_averaging.reject(); });
    m_procedure.setMinimumWidth(titleWidth);
    m_procedure.setWindowFlag(Qt::WindowStaysOnTopHint);
    m_progress->setObjectName("ProgressBar");
    for (QDialog *window : std::initializer_list<QDialog *>{&m_input, &m_averaging, &m_procedure})
        QObject::connect(window, &QDialog::rejected, window, [this] { m_wasCancelled = true; });
}

void PromptWindows::askValue(const QString &prompt, const QString &preset)
{
    m_input.setOkEnabled(true);
    m_input.ask(prompt, preset);
}

std::optional<double> PromptWindows::value() const
{
    // Empty until the input form reports OK, so a run can tell "no answer yet" from an answer of
    // zero.
    return m_input.OK ? std::optional(m_input.Value) : std::nullopt;
}

void PromptWindows::showProcedureProgress(int ticks, int of)
{
    // The maximum goes first, because QProgressBar ignores a value beyond its range: 150 of 200
    // would be lost while the maximum was still 100.
    m_progress->setMaximum(of);
    m_progress->setValue(ticks);
    m_procedure.show();
}

void PromptWindows::hide()
{
    m_input.hide();
    m_averaging.hide();
    m_procedure.hide();
    // A cancellation counts until this point; the next prompt starts without it.
    m_wasCancelled = false;
}

} // namespace engine::calibration
