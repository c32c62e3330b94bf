#pragma once

#include "engine/calibration/runs/run.h"
#include "engine/calibration/windows/fields.h"
#include "engine/calibration/windows/promptwindows.h"

namespace engine::calibration {

// A window that shows a channel's readings and has one run at a time. It closes only when the channel has
// been halted.
class RunWindow : public widgets::Dialog
{
public:
    void reject() override;

protected:
    enum ReadingRow { ControlRow, IoutRow, IinRow, VinRow, IcalRow, VcalRow, AverageRow, channelRows };

    RunWindow(const QString &name, const QString &title, int channel, const QString &stopCaption,
              QWidget *parent = nullptr);

    // The last thing in a constructor, and the first in a destructor.
    void startReadings(std::function<void()> beforeEachRefresh = [] {});
    void dropRun() { m_run.reset(); }

    void begin(std::unique_ptr<Run> run);
    bool isBusy() const { return m_run || m_isClosing; }
    // With every readings tick, and when it becomes busy or free.
    virtual void refresh() = 0;
    virtual bool hasOpenChild() const { return false; }
    // Whether the window may close, now that the channel is off. It may ask the operator.
    virtual bool mayClose() { return true; }

    QString channelText() const;
    static QString readingName(int row);
    // `averaged` is the word that a run is after.
    QString readingText(int row, quint16 RawWords::*averaged) const;

    PromptWindows m_prompts;
    Station m_station;

private:
    void finishClosing();

    std::unique_ptr<Run> m_run;
    Sequence m_steps;
    bool m_isClosing = false;
};

} // namespace engine::calibration
