/*
 * Fetches the points of a running experiment and decides how the sweep ends. At each tick follow
 * asks whether the experiment still runs, then ProcessData takes the points from LastIndex on,
 * reads them through pointAt and stores them. The sweep is good once the experiment has ended with
 * its points whole, or when an early end was to be expected. A current range that is too high
 * stops it and asks for another go. startExperiment must have reset the counters before.
 */
#include "engine/instruments/drivers/parstat/parstat.h"

#include "engine/base/events/safemessage.h"
#include "engine/instruments/drivers/parstat/events.h"
#include "platform/texts/numbers.h"
#include "records/devices/versastatapi.h"

#include <numbers>

// The ParSTAT from the start of its experiment to the end.
namespace engine::instruments {
namespace {

using namespace std::chrono_literals;

// To the hundredth of a milliampere, as the window shows it.
bool CheckOverload(const InstrumentPoint &point)
{
    // The current is compared as rounded: 3995.004 mA shows as 3995.00 and passes, 3995.01 is an
    // overload.
    constexpr double mostMilliamperes = 3995;
    const QString shown = platform::formatMask(u"0.00", point.stored.fCurrMag * 1000.0);
    return platform::parseFloat(shown).value_or(0) > mostMilliamperes;
}

// The point that would pass the limit is never told.
bool isNearLimit(const InstrumentPoint &point, double limit)
{
    // The steady and the alternating current are added. With a limit of 1 A, 0.4 A and 0.2 A make
    // 0.6 A, which is past half and so counts as near.
    return limit > 0 && std::abs(point.amperes) + std::abs(point.stored.fCurrMag) >= limit / 2;
}

} // namespace

Result<SweepOutcome> ParStat::follow()
{
    while (thread.awaitTick()) {
        // Asked before the points are fetched: when the answer is no, the fetch that follows still
        // gets the last ones. The other way round, points that came in between would be lost.
        const Result<bool> isRunning = TestRunning();
        const Result<Fetched> fetched = isRunning.and_then([this](bool) { return ProcessData(); });
        // A failed TestRunning ends up in `fetched` too, so `isRunning` holds a value below.
        if (!fetched)
            return failure(fetched.error());
        if (!*isRunning) {
            // One that has lost its power in between stands too.
            const bool isComplete = *fetched != Fetched::Error && (m_mayEndEarly || m_points.areWhole());
            return isComplete ? SweepOutcome() : failed(FraProblem::CannotConnect, FraEvent::RunFailed);
        }
        if (*fetched == Fetched::BadRange) {
            // The experiment is stopped before the multiplexer is reset, and the reset gets three
            // seconds before the connection is closed. The next go must connect anew.
            StopIT();
            thread.onUi(ResetMux);
            thread.pause(3s);
            return Reset().map([] { return SweepOutcome{SweepOutcome::Again}; });
        }
    }
    return failed(FraProblem::CannotConnect, FraEvent::RunFailed);
}

Result<bool> ParStat::TestRunning()
{
    return m_library->ask<qint32>(LIBRARY_ENTRY(Instrument_Experiment_IsSequenceRunning), FRANum)
        .map([this](bool runs) {
            // Follows the instrument's own answer, so an experiment that ends by itself needs no
            // StopIT to count as at rest.
            rests = !runs;
            if (!runs) {
                progress("Experiment concluded");
                thread.pause(250ms);
            } else if (const auto done =
                           m_library->call(LIBRARY_ENTRY(Instrument_Immediate_UpdateStatus), FRANum);
                       !done) {
                ShowInstrumentError("Instrument_Immediate_UpdateStatus FAILED\n" + done.error());
            }
            return runs;
        });
}

// After an error it goes on next time with the point that failed.
Result<ParStat::Fetched> ParStat::ProcessData()
{
    const auto count =
        m_library->ask<qint32>(LIBRARY_ENTRY(Instrument_Experiment_GetNumPointsAvailable), FRANum);
    if (!count)
        return failure(count.error());
    if (LastIndex < *count)
        progress(QString("Fetched datapoint(s) [%1]").arg(*count));

    const double highestRange = FRAChanStat.PS4k ? 6 : 4;
    while (LastIndex < *count && !thread.isCancelled()) {
        double CurrentRange = 0;
        const Result<InstrumentPoint> point = pointAt(LastIndex, CurrentRange);
        if (!point) {
            ShowInstrumentError(point.error());
            return Fetched::Error;
        }
        // Checked before the point is stored and counted, so a point in such a range isn't kept.
        // With a fixed range or a booster the range isn't judged.
        if (FRAChanStat.AutoCurr && !FRAChanStat.HasBooster && CurrentRange > highestRange)
            return Fetched::BadRange;
        // LastIndex moves on here, after the point was read. With 3 points done and 5 available,
        // the texts say "3 of 4" and "4 of 4", counted from 0.
        progress(QString("Processing datapoint [%1 of %2]").arg(LastIndex++).arg(*count - 1));
        WriteDataPoint(*point);
        m_points.add(point->stored.FRAFreq);
        m_mayEndEarly |= isNearLimit(*point, m_currentLimit);
        if (CheckOverload(*point)) {
            stopForOverload();
            // The point with the overload is kept; those behind it in this batch are skipped.
            LastIndex = *count;
        }
    }
    return Fetched::All;
}

Result<InstrumentPoint> ParStat::pointAt(int index, double &CurrentRange)
{
    Result<void> outcome;
    const auto value = [&](auto entry) {
        double read = 0;
        // After the first failure the entries that follow aren't called and give 0. The error
        // stays in `outcome`, and the half-filled point is dropped at the end.
        outcome = outcome.and_then([&] { return m_library->call(entry, FRANum, index, &read); });
        return read;
    };
    InstrumentPoint point;
    records::TFRADataPoint &stored = point.stored;
    point.stepSeconds = value(LIBRARY_ENTRY(Instrument_Experiment_GetDataElapsedTime));
    point.volts = value(LIBRARY_ENTRY(Instrument_Experiment_GetDataPotential));
    point.amperes = value(LIBRARY_ENTRY(Instrument_Experiment_GetDataCurrent));
    CurrentRange = value(LIBRARY_ENTRY(Instrument_Experiment_GetDataCurrentRange));
    stored.FRAFreq = float(value(LIBRARY_ENTRY(Instrument_Experiment_GetDataFrequency)));
    const double ohms = value(LIBRARY_ENTRY(Instrument_Experiment_GetDataImpedanceMagnitude));
    const double radians =
        value(LIBRARY_ENTRY(Instrument_Experiment_GetDataImpedancePhase)) * std::numbers::pi / 180;
    stored.fVSenseGain = float(value(LIBRARY_ENTRY(Instrument_Experiment_GetDataEGain)));
    stored.fISenseGain = float(value(LIBRARY_ENTRY(Instrument_Experiment_GetDataIGain)));
    stored.fVoltMag = float(value(LIBRARY_ENTRY(Instrument_Experiment_GetDataVACMagnitude)));
    stored.fCurrMag = float(value(LIBRARY_ENTRY(Instrument_Experiment_GetDataIACMagnitude)));

    stored.TestTime = stored.StepTime = wholeTime(point.stepSeconds * 10); // tenths of a second
    stored.TestVoltage = float(point.volts);
    // 100 ohms at 60 degrees give 50 real and 86.6 imaginary.
    stored.fZreal = float(ohms * std::cos(radians));
    stored.fZImag = float(ohms * std::sin(radians));
    point.range = ampereText(CurrentRange);
    return outcome.map([&] { return point; });
}

void ParStat::stopForOverload()
{
    // Lets follow accept the sweep although frequencies are missing. It keeps polling until the
    // instrument says that the experiment has ended.
    m_mayEndEarly = true;
    show([](InstrumentDisplay &window) {
        window.change([](DisplayState &state) { state.isOverloaded = true; });
    });
    report(ParStatEvent::Overload);
    if (const Result<void> stopped = m_library->call(LIBRARY_ENTRY(Instrument_Experiment_Stop), FRANum);
        !stopped)
        ShowInstrumentError(stopped.error());
    progress("Overload detected!!!");
    base::ShowSafeMessage(QString("Current overload! Test stopped on FRA %1").arg(FRANum));
}

Result<void> ParStat::Reset()
{
    progress("Closing...");
    const std::pair<LibraryEntry<decltype(Instrument_Close)>, std::chrono::milliseconds> stages[] = {
        {LIBRARY_ENTRY(Instrument_Experiment_Stop), 100ms},
        {LIBRARY_ENTRY(Instrument_Experiment_Clear), 100ms},
        {LIBRARY_ENTRY(Instrument_Close), 3s}};
    for (const auto &[entry, pause] : stages) {
        // The first failure ends the closing with Connected still set, so the StopIT in sweep can
        // try once more.
        if (const Result<void> done = m_library->call(entry, FRANum); !done)
            return done;
        thread.pause(pause);
    }
    Connected = false;
    progress({});
    return {};
}

} // namespace engine::instruments
