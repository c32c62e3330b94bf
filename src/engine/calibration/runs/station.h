#pragma once

#include "engine/calibration/runs/averager.h"

namespace engine::calibration {

// The operator's part of a run. None of these waits.
class RunPrompts
{
public:
    virtual ~RunPrompts() = default;

    virtual void askValue(const QString &prompt, const QString &preset) = 0;
    virtual void allowValue(bool allowed) = 0;
    // Nothing until the operator has given it.
    virtual std::optional<double> value() const = 0;

    virtual void showAveraging() = 0;
    virtual void showProcedureProgress(int ticks, int of) = 0;

    // The operator has left the last prompt by its way out.
    virtual bool wasCancelled() const = 0;
    virtual void hide() = 0;
};

// What a window lends to its runs.
struct Station {
    int channel;
    RunPrompts &prompts;
    metrology::MeterLink meter{};
    Averager readings{channel};
};

} // namespace engine::calibration
