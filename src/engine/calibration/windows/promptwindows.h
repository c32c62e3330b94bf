/*
 * Declares the on-screen form of RunPrompts, through which a run asks, reports progress and learns
 * of a cancellation without handling the windows itself.
 */
#pragma once

#include "engine/calibration/runs/station.h"
#include "engine/prompts/calinputform.h"

class QProgressBar;

namespace engine::calibration {

class PromptWindows final : public RunPrompts
{
public:
    PromptWindows(QWidget *owner, const QString &stopCaption);

    void askValue(const QString &prompt, const QString &preset) override;
    void allowValue(bool allowed) override { m_input.setOkEnabled(allowed); }
    std::optional<double> value() const override;
    void showAveraging() override { m_averaging.show(); }
    void showProcedureProgress(int ticks, int of) override;
    bool wasCancelled() const override { return m_wasCancelled; }
    void hide() override;

private:
    prompts::TCalInputForm m_input;
    widgets::Dialog m_averaging, m_procedure;
    // Must stay declared after m_procedure, whose add call supplies it.
    QProgressBar *m_progress;
    // Stays set after the rejected window has gone, until hide().
    bool m_wasCancelled = false;
};

} // namespace engine::calibration
