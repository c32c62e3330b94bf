#pragma once

#include "engine/calibration/runs/station.h"
#include "platform/messages.h"

namespace engine::calibration {

// A calibration or verification, as steps on timers. A derived class lists its steps in its constructor.
// However the run ends, a channel that it took is halted before the operator hears of it.
class Run
{
public:
    virtual ~Run();
    Q_DISABLE_COPY_MOVE(Run)

    // Ends it without a word.
    void cancel() { end({}); }
    bool isOver() const { return m_hasEnded && m_steps.isIdle(); }

protected:
    Run(Station &station, const char *abortedText);

    void then(std::function<void()> step);
    // The run is aborted meanwhile when the operator cancels, or channel or meter fail it.
    void until(std::function<bool()> condition);
    void pause(std::chrono::milliseconds time) { m_steps.pause(time); }
    // Any answer but OK aborts the run. The box goes when the run ends.
    void confirm(const platform::Message &message);

    void connectMeter(const QString &address, bool hasSecondDisplay);
    void take();
    void prepare() { prepareChannel(m_steps, channel()); }
    void awaitIdleChannel() { awaitIdle(m_steps, channel()); }
    // Asks for the voltage of that part of the channel's span.
    void askForVoltageSource(double percent);
    void awaitAverage(std::function<bool(const Average &)> isUsable = {});
    // The operator's value; it can't be given before this point has its own average.
    void awaitValueAndAverage(const QString &prompt, const QString &preset);

    // An empty text says nothing.
    void end(const QString &text);
    void abort(const QString &reason = {});
    // Before the halt. A class that has one cancels in its own destructor.
    virtual void windUp() {}

    int channel() const { return m_station.channel; }
    double voltageAt(double percent) const;

    Station &m_station;
    Average m_average;        // of the last point
    double m_value = 0;       // last typed
    bool m_isDriving = false; // then a channel that stops aborts the run

private:
    Sequence m_steps;
    const char *m_abortedText;
    bool m_holdsChannel = false;
    bool m_hasEnded = false;
};

} // namespace engine::calibration
