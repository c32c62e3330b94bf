#pragma once

#include "engine/base/timing/sequence.h"
#include "engine/instruments/scheduler/assignment.h"
#include "engine/instruments/scheduler/driver.h"

namespace engine::instruments {

// The numbers reach the front end.
enum class QueueStatus : int { Idle, Queued, Running, Suspended, Left, Waiting };

// One pass of a channel through a step.
struct StepVisit {
    int Step = -1;
    quint64 loopcounts = 0;

    static StepVisit of(int channel);
    bool operator==(const StepVisit &) const = default;
};

struct TFRAQueue : Measurement {
    QueueStatus Status = QueueStatus::Idle;
    FraProblem Problem = FraProblem::None;
    quint64 turn = 0; // the lowest is next
    base::Stopwatch RequestTime;
    StepVisit visit;                // stays when the entry is cleared
    bool isVisitOver = false;       // what follows is only that its board goes on
    bool mayLackStepRecord = false; // since the program ended in the step
};

// One analyzer with the queue before it. It has one cell at a time, from the opening of the channel's
// isolation relay until the multiplexer is off again.
class FraUnit
{
public:
    // Without a driver it measures nothing.
    FraUnit(int FRANum, const TFRASettings &settings, std::unique_ptr<FraDriver> driver);

    const TFRASettings &settings() const { return m_settings; }
    FraDriver *driver() const { return m_driver.get(); }
    const std::vector<TFRAQueue> &queue() const { return FRAQueue; }
    bool holds(int MuxChan) const { return m_held == &FRAQueue.at(MuxChan); }
    bool hasActiveEntry() const; // one that runs, or waits after a problem
    bool isMeasuring() const;    // from the opening of the channel's relay
    // Only an entry that is idle, and whose cell is free, takes another channel.
    void assign(int MuxChan, int TestChan);

    void AddToQueue(int MuxChan, const QString &name);
    void ClearQueue(int MuxChan);
    void forgetVisit(int MuxChan) { FRAQueue.at(MuxChan).isVisitOver = false; }
    // Ends whatever is under way for it, and gives the cell back to its channel.
    void SuspendOrStopFRA(int MuxChan, QueueStatus next);
    void ResumeFRA(int MuxChan, const QString &name);
    void restore(int MuxChan, QueueStatus status);

    void tick(bool mayStart);

private:
    enum class Progress { Switching, Settling, Measuring, Over, Releasing };

    void step(bool mayStart);
    TFRAQueue *nextEntry(); // null when none is due
    void tellInQueue(TFRAQueue &entry, FraProblem problem, FraEvent event);
    void start(TFRAQueue &entry);
    void switchMux(TFRAQueue &entry);
    void refuse(TFRAQueue &entry, FraProblem problem, FraEvent event);
    void conclude(TFRAQueue &entry, const SweepOutcome &outcome);
    void release(std::function<void()> afterwards = {});
    void enqueue(TFRAQueue &entry);
    bool attempt(const std::function<void()> &work);
    void failAfterException();

    const TFRASettings &m_settings;
    std::unique_ptr<FraDriver> m_driver;
    std::vector<TFRAQueue> FRAQueue;
    quint64 m_turns = 0;
    base::Stopwatch m_lastReached;

    TFRAQueue *m_held = nullptr;
    Progress StartProgress = Progress::Over; // of the entry that is held
    base::Stopwatch StartDT;
    base::Sequence m_relays;
    QString m_lastException;
};

} // namespace engine::instruments
