#pragma once

#include "engine/instruments/drivers/outside/display.h"
#include "engine/instruments/drivers/outside/sweepthread.h"
#include "engine/instruments/mux/multiplexer.h"
#include "engine/instruments/scheduler/fraunit.h"

namespace engine::instruments {

struct UnitContext {
    FraSettings &settings;
    int FRANum;
    std::shared_ptr<InstrumentDisplay> display;
};

enum class Switching { On, Off };

// The conversation with one analyzer of another maker. An OutsideDriver decides when it takes place.
class Analyzer
{
public:
    explicit Analyzer(const UnitContext &context);
    virtual ~Analyzer() = default;

    // On the UI thread, and never while a job runs: takes copies of what the sweep needs of the engine.
    virtual void prepare(const Measurement &measurement);
    void stopStoring() { m_visit.reset(); }
    virtual void beforeSwitching(Switching) {}
    virtual void afterSwitching(Switching, MuxFault, base::Sequence &) {}
    InstrumentDisplay &display() const { return *m_context.display; }
    void leaveDisplay() { m_context.display.reset(); } // once its last job is cancelled

    // The jobs of its thread.
    virtual void switchOn() {}
    virtual std::optional<SweepOutcome> open() = 0; // the failure, if it fails
    virtual SweepOutcome sweep() = 0; // after open(): starts the analyzer and follows it to the end
    virtual void StopIT() = 0;        // wherever those two were cancelled, and also without them
    virtual void switchOff() {}

    const int FRANum;
    SweepThread thread;
    bool rests = true;    // as its last job has left it, or fears to have; to be read between the jobs
    bool isQuiet = false; // for a job that nobody asked for, which sets it itself
    std::function<void()> ResetMux; // for a sweep that can't leave it to its end; on the UI thread

protected:
    static SweepOutcome failed(FraProblem problem, FraEvent event)
    {
        return {SweepOutcome::Failed, problem, event};
    }

    // All of these hand their work to the UI thread.
    void report(int event, int value = 0, const QString &text = {});
    void explain(const QString &sentence); // a failure that has no event of its own
    void WriteDataPoint(const InstrumentPoint &point);
    void show(std::function<void(InstrumentDisplay &)> change);
    template<typename Value>
    void storeSetting(Value TFRASettings::*member, const QString &key, const Value &value)
    {
        m_unit.*member = value;
        thread.onUi([=, this] {
            unitInForce().*member = value;
            storeKey(key, QVariant(value).toString());
        });
    }

    TFRASettings &unitInForce() const { return m_context.settings.FRASettings[FRANum]; } // on the UI thread

    const bool m_isOnlyUnit;
    TFRASettings m_unit;
    Measurement m_measurement;

private:
    void storeKey(const QString &key, const QString &value) const;

    UnitContext m_context;
    std::optional<StepVisit> m_visit; // to which the points belong
};

} // namespace engine::instruments
