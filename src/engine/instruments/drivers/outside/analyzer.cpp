/*
 * Carries what an analyzer's job has to tell over to the UI thread, where the measurement, the
 * display and the shared channel status are used. prepare() copies the settings and notes the step
 * before a job starts; the job then works on those copies. Each message captures its values,
 * because it runs after the caller has gone on.
 */
#include "engine/instruments/drivers/outside/analyzer.h"

#include "engine/base/events/guard.h"
#include "engine/base/state/shared.h"
#include "engine/devices/fra/datapoint.h"
#include "records/vocabulary.h"

namespace engine::instruments {

Analyzer::Analyzer(const UnitContext &context)
    : FRANum(context.FRANum),
      m_isOnlyUnit(context.settings.FRASettings.size() == 1),
      m_unit(context.settings.FRASettings.at(context.FRANum)),
      m_context(context)
{}

void Analyzer::prepare(const Measurement &measurement)
{
    m_unit = unitInForce();
    m_measurement = measurement;
    m_visit = StepVisit::of(measurement.TestChan);
}

void Analyzer::report(int event, int value, const QString &text)
{
    // Read on the calling thread, before the message is posted: a quiet job may have reset the
    // flag by the time the UI thread gets to it.
    if (!isQuiet)
        thread.onUi([=, this] { m_measurement.report(event, value, text); });
}

void Analyzer::explain(const QString &sentence)
{
    if (!isQuiet)
        thread.onUi([=, this] { base::reportFailure(schedulerPlace, sentence, m_measurement.TestChan); });
}

// The point travels in a copy of the channel's status, which may have left the step a moment ago.
void Analyzer::WriteDataPoint(const InstrumentPoint &point)
{
    // The step is checked when the point arrives, not when it was measured. Points still queued
    // are thus dropped once stopStoring() has run or the channel has moved on.
    thread.onUi([=, this] {
        const int channel = m_measurement.TestChan;
        if (!m_visit || *m_visit != StepVisit::of(channel)
            || records::modeOf(base::shared().status[channel]) != records::Mode::NeedsPc)
            return;
        devices::fra::WriteDataPoint(channel, point.stored);
        display().ShowDataPoint(m_measurement, point);
    });
}

void Analyzer::show(std::function<void(InstrumentDisplay &)> change)
{
    if (!isQuiet)
        thread.onUi([this, change = std::move(change)] { change(display()); });
}

void Analyzer::storeKey(const QString &key, const QString &value) const
{
    base::guarded(schedulerPlace, [&] { return storeFraKey(FRANum, key, value); });
}

} // namespace engine::instruments
