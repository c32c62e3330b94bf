/*
 * Runs an experiment file on a ModuLab through its library and passes the results on as data
 * points. The order is prepare, open, sweep: prepare forgets the old scaling factors, open creates
 * and connects the instrument, and sweep loads the file's details, starts it and asks for the
 * state until it is no longer running. Results arrive in onNewResults on another thread, which
 * shares the object and finds the factors through the atomic m_booster. StopIT also releases the
 * instrument, so the next open creates a new one.
 */
#include "engine/instruments/drivers/modulab/modulab.h"

#include "engine/base/events/safemessage.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/devices/fra/datapoint.h"
#include "engine/instruments/drivers/modulab/resultpath.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/position.h"

namespace engine::instruments {
namespace {

using namespace std::chrono_literals;
using devices::fra::Magnitude;

enum Event { NoFile = 804, CannotConnect = 920, NotStarted = 1015, NotPrepared = 1016 };

constexpr auto afterExperiment = 500ms;

InstrumentPoint pointOf(const ModuLabResult &result, const formats::ExternalBooster &booster)
{
    // The booster's factors turn what the instrument measured into what the cell had: 0.5 V with a
    // VScale of 2 is stored as 1.0 V. The point's own volts and amperes have the opposite sign,
    // here -1.0 V.
    const double volts = result.potential * booster.VScale;
    return {
        .stored = {.TestTime = wholeTime(result.time),
                   .StepTime = wholeTime(result.time),
                   .TestVoltage = float(volts),
                   .FRAFreq = float(result.frequency),
                   .fZreal = float(result.impedance[0]) * booster.ZScale,
                   .fZImag = float(result.impedance[1]) * booster.ZScale,
                   .fVSenseGain = float(result.voltageGain),
                   .fISenseGain = float(result.current),
                   .fVoltMag = float(Magnitude(result.acVoltage[1], result.acVoltage[0]) * booster.VScale),
                   .fCurrMag = float(Magnitude(result.acCurrent[1], result.acCurrent[0]) * booster.IScale)},
        .stepSeconds = result.time,
        .volts = -volts,
        .amperes = -result.current * booster.IScale,
        .range = pointRangeText(platform::roundTo<int>(result.rangeIndex).value_or(0), booster.IScale)};
}

} // namespace

TModuLabBox::TModuLabBox(const UnitContext &context, std::shared_ptr<InstrumentLibrary> library)
    : Analyzer(context),
      m_library(std::move(library)),
      m_isVirtual(base::ReadSystemIniBool(u"FRA_Settings", u"UseVirtualModulab", false)),
      TrevikPath(base::shared().paths.TrevikPath)
{}

void TModuLabBox::prepare(const Measurement &measurement)
{
    // Cleared first, so late results of the previous experiment are dropped and not scaled with
    // the wrong factors.
    m_booster = nullptr;
    Analyzer::prepare(measurement);
    DataFileName = platform::trimmedText(base::shared().positions[measurement.TestChan].DataFileName);
}

std::optional<SweepOutcome> TModuLabBox::open()
{
    const Result<void> opened = OpenModuLab();
    show(&InstrumentDisplay::ClearDataPoint);
    // An empty outcome means that nothing has been decided yet and the sweep can follow.
    if (opened)
        return std::nullopt;
    report(CannotConnect, 0, opened.error());
    return failed(FraProblem::CannotConnectSolartron, FraEvent::OpenFailed);
}

SweepOutcome TModuLabBox::sweep()
{
    if (!RunFRATest())
        return failed(FraProblem::StartFailed, FraEvent::StartFailed);

    Result<qint32> state = ModuLabRunning;
    // Ends when the state changes, the question fails or awaitTick returns false. Only
    // ModuLabFinished makes a good outcome; a run left while still going counts as failed too.
    while (state == ModuLabRunning && thread.awaitTick())
        state = m_library->ask<qint32>(LIBRARY_ENTRY(ModuLab_GetState), Instrument);
    if (state == ModuLabFinished)
        rests = true;
    else if (!state)
        stopExperiment(); // or it might go on with the next cell
    thread.pause(afterExperiment);
    return state == ModuLabFinished ? SweepOutcome() : failed(FraProblem::CannotConnect, FraEvent::RunFailed);
}

Result<void> TModuLabBox::OpenModuLab()
{
    InstrumentLibrary &library = *m_library;
    if (!Instrument) {
        // The mode is set before the instrument is created. The library gets this object as the
        // callback's box, so the object must outlive the instrument; the destructor sees to that
        // through CloseModulab.
        const auto created = library.call(LIBRARY_ENTRY(ModuLab_SetMode), 0, m_isVirtual).and_then([&] {
            return library.ask<ModuLabInstrument *>(LIBRARY_ENTRY(ModuLab_CreateInstrument),
                                                    wideText(m_unit.Modulab.IPAddr),
                                                    wideText(m_unit.Modulab.FRAIPAddr), &onNewResults, this);
        });
        // Instrument stays null here, so the next open tries the creation again.
        if (!created)
            return failure(created.error());
        Instrument = *created;
    }
    // An instrument kept from the previous measurement may still be connected, and then Connect is
    // left out.
    return library.ask<qint32>(LIBRARY_ENTRY(ModuLab_IsConnected), Instrument)
        .and_then([&](bool isConnected) {
            return isConnected ? Result<void>() : library.call(LIBRARY_ENTRY(ModuLab_Connect), Instrument);
        });
}

void TModuLabBox::CloseModulab()
{
    if (!Instrument)
        return;
    // A failed question counts as not connected. The instrument is released in either case, and
    // failures on the way are ignored because nothing more could be done with it.
    if (m_library->ask<qint32>(LIBRARY_ENTRY(ModuLab_IsConnected), Instrument).value_or(0))
        std::ignore = m_library->call(LIBRARY_ENTRY(ModuLab_Disconnect), Instrument);
    // The pointer is cleared as it is handed over, so a second call, such as that of the
    // destructor after StopIT, returns at once.
    std::ignore = m_library->call(LIBRARY_ENTRY(ModuLab_Release), std::exchange(Instrument, nullptr));
}

bool TModuLabBox::RunFRATest()
{
    if (!platform::fileExists(m_measurement.FRAProcName)) {
        report(NoFile);
        return false;
    }
    // LoadTestInfo has to succeed before a folder is made. It also sets the booster, which must be
    // known before the start, as onNewResults drops everything until then.
    const Result<QString> resultPath =
        LoadTestInfo().and_then([this] { return makeResultPath(m_measurement, DataFileName, TrevikPath); });
    if (!resultPath)
        report(NotPrepared, 0, resultPath.error());
    // Loading may have taken a while, so a cancellation is noticed here, before the experiment
    // starts.
    if (!resultPath || thread.isCancelled())
        return false;

    rests = false;
    const Result<void> started = m_library->call(LIBRARY_ENTRY(ModuLab_Start), Instrument,
                                                 wideText(platform::nativePath(m_measurement.FRAProcName)),
                                                 wideText(platform::nativePath(*resultPath)));
    if (!started) {
        report(NotStarted, 0, started.error());
        // It is uncertain how far the start got, so the experiment is stopped and the instrument
        // released.
        StopIT();
        return false;
    }
    show([unit = FRANum](InstrumentDisplay &window) { window.select(unit); });
    return true;
}

// Of an imported experiment only the booster matters; all else is between its author and the instrument.
Result<void> TModuLabBox::LoadTestInfo()
{
    const QString path = m_measurement.setUpPath;
    const auto document =
        platform::readFile(m_measurement.FRAProcName).and_then(formats::readModuLabDocument);
    if (!document)
        return failure(document.error());
    // Points into the table of boosters, so the other thread reads factors that do not change
    // under it.
    m_booster = &formats::externalBoosters[boosterIndexOf(document->experiment)];
    // Leaves before the checks and the display, but after the booster is set, which the results
    // need here as well.
    if (m_measurement.ExtFile)
        return {};
    if (!document->hasImpedanceStep) {
        base::ShowSafeMessage(
            document->steps == 0
                ? "invalid experiment (xml) file!"
                : "invalid experiment (xml) file: no galvanostatic|potentiostatic step found!");
        return {};
    }

    show([info = testInfoOf(*document, path)](InstrumentDisplay &window) {
        window.change([&](DisplayState &state) {
            state.texts.insert(info.texts);
            state.showsAdvanced = info.hasAdvancedOptions;
            state.isNoteWarning = info.wantsSavingAgain;
        });
    });
    return checkSweep(sweepOf(document->experiment), path);
}

void TModuLabBox::onNewResults(void *box, const ModuLabResult *results, qint32 count)
{
    auto &self = *static_cast<TModuLabBox *>(box);
    // Read once for the whole batch: prepare may clear the member meanwhile, and the loop would
    // otherwise meet a null pointer halfway.
    const formats::ExternalBooster *booster = self.m_booster;
    if (!booster || !results)
        return;
    // A negative count would become a huge size when converted; -1 gives an empty span instead.
    for (const ModuLabResult &result : std::span(results, std::size_t(std::max(count, 0)))) {
        if (std::isfinite(result.frequency))
            self.WriteDataPoint(pointOf(result, *booster));
    }
}

void TModuLabBox::stopExperiment()
{
    // The instrument counts as resting only if the library accepted the stop.
    rests = m_library->call(LIBRARY_ENTRY(ModuLab_Stop), Instrument).has_value();
}

void TModuLabBox::StopIT()
{
    if (!Instrument)
        return;
    // The pause gives the experiment 500 ms to end before the connection is taken away.
    stopExperiment();
    thread.pause(afterExperiment);
    CloseModulab();
}

} // namespace engine::instruments
