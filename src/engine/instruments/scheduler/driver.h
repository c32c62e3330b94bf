#pragma once

#include "engine/instruments/scheduler/problems.h"
#include "engine/instruments/scheduler/profile.h"

#include <optional>

namespace engine::instruments {

struct Measurement : Profile {
    int FRANum = -1, MuxChan = -1, TestChan = -1;

    // A system event about it: one of FraEvent, or a driver's own.
    void report(int event, int P3 = 0, const QString &text = {}) const;
};

struct SweepOutcome {
    enum Kind {
        Complete,
        Failed, // the entry waits with the problem, and holds the unit
        Again,  // it goes to the end of the queue
    };

    Kind kind = Complete;
    FraProblem problem = FraProblem::None;
    std::optional<FraEvent> event;
};

// Drives one analyzer. Every call comes on the thread that polls the boards and must return at once: the work
// goes on in a base::Sequence, or on a thread of the driver's own. Points go to fra::WriteDataPoint.
// A call that throws fails the measurement.
class FraDriver
{
public:
    virtual ~FraDriver() = default;

    // Called once a second, before anything else is asked.
    virtual void Update() {}
    // Whether a measurement may begin.
    virtual bool isReady() const { return true; }
    // Whether the analyzer is out of reach, as far as that is known without a measurement.
    virtual bool isOutOfReach() const { return false; }
    // Whether it doesn't answer, though it should: not while it is getting its programs, which may take
    // minutes.
    virtual bool isSilent() const { return isOutOfReach(); }
    // Whether no measurement may begin on any unit.
    virtual bool holdsBackAllUnits() const { return false; }

    // Begins to connect the cell. pollMux() is called until it has a result; after false the driver is left
    // to switch its multiplexer off.
    virtual void SetMux(const Measurement &measurement) = 0;
    virtual std::optional<bool> pollMux() = 0;
    virtual SweepOutcome whyNotSwitched() const
    {
        return {SweepOutcome::Failed, FraProblem::MuxNotWorking, FraEvent::MuxNotWorking};
    }

    // Called once a second from the end of the settling time, until there is an outcome: opens, loads, starts
    // and follows the sweep. By then it has closed the analyzer and switched the multiplexer off, or isBusy()
    // doing so; only a failure may leave the cell connected until StopIT() or recover().
    virtual std::optional<SweepOutcome> measure() = 0;

    // May be called at any moment, also in the middle of an exchange or after a failure. No point is stored
    // after it.
    virtual void StopIT() = 0;
    // Called when a failed measurement is resumed.
    virtual void recover() {}
    // A channel of the unit was found at an FRA step: the last program may have died with its cell connected.
    virtual void afterRestart(int /*MuxChan*/) {}
    // Whether it is still letting go of the cell; the channel's relay is closed only afterwards.
    virtual bool isBusy() const = 0;

    virtual void Show() = 0;
    // Called at the shutdown, before the driver is destroyed. This one may wait.
    virtual void CloseIt() {}
};

} // namespace engine::instruments
