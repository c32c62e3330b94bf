/*
 * Connects a unit to its instrument, starts an experiment on it and stops it again, while the
 * window tells how far it has come. open makes the connection that sweep needs. In sweep,
 * RunFRATest reads and checks the set-up file, startExperiment sends it, and follow fetches the
 * points once the start has succeeded. A start that is refused comes back as false, a library call
 * that the sweep can't do without as an error, and sweep makes an outcome of either.
 */
#include "engine/instruments/drivers/parstat/parstat.h"

#include "engine/base/state/shared.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/instruments/drivers/parstat/errorwindow.h"
#include "engine/instruments/drivers/parstat/events.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/time/datetime.h"
#include "records/devices/versastatapi.h"

namespace engine::instruments {
namespace {

using namespace std::chrono_literals;

// Serial number 12 and "Connecting..." give "12: Connecting...". An empty text gives an empty line
// without the number, which is why a caller that clears the line may pass 0.
BoxTexts progressLine(int id, const QString &text)
{
    return {{"ProgressLbl", text.isEmpty() ? text : QString("%1: ").arg(id) + text}};
}

QString switchingText(Switching switching)
{
    return switching == Switching::On ? "Setting multiplexer channel..." : "Resetting multiplexer channel...";
}

const char *outcomeText(Switching switching, MuxFault fault)
{
    switch (fault) {
    case MuxFault::None:
        return " done!";
    case MuxFault::NoResponse:
        return " no response!";
    case MuxFault::Offline:
        return " offline!";
    default:
        return switching == Switching::On ? " failed!!!" : "failed";
    }
}

} // namespace

ParStat::ParStat(const UnitContext &context, std::shared_ptr<InstrumentLibrary> library)
    : Analyzer(context), m_library(std::move(library))
{}

void ParStat::prepare(const Measurement &measurement)
{
    // The setting is read anew for each measurement, and the job then looks at the folder alone. A
    // change in Debug.ini therefore counts from the next measurement.
    Analyzer::prepare(measurement);
    const bool dumps = base::ReadDebugIniBool(u"FRA", u"DumpParSTATStartData", false);
    m_dumpFolder = dumps ? base::systemFile(u"Dump") : QString();
}

void ParStat::beforeSwitching(Switching switching)
{
    display().setTexts(progressLine(unitInForce().SerialNumber, switchingText(switching)));
}

void ParStat::afterSwitching(Switching switching, MuxFault fault, base::Sequence &steps)
{
    display().setTexts(
        progressLine(unitInForce().SerialNumber, switchingText(switching) + outcomeText(switching, fault)));
    // After switching off, the line is cleared whatever the fault was. After switching on, it is
    // cleared only on success, so that a failure stays to be read.
    if (switching == Switching::Off || fault == MuxFault::None)
        steps.pause(250ms).then([this] { display().setTexts(progressLine(0, {})); });
}

void ParStat::progress(const QString &text)
{
    show([line = progressLine(m_unit.SerialNumber, text)](InstrumentDisplay &window) {
        window.setTexts(line);
    });
}

void ParStat::ShowInstrumentError(const QString &text)
{
    show([text](InstrumentDisplay &window) {
        window.showError([&](QRect bounds) { return instrumentErrorWindow(text, bounds); });
    });
}

// A tester with one unit finds an instrument that is new, or was replaced.
void ParStat::FindInstrument()
{
    constexpr int mostInstruments = 32;
    if (!m_isOnlyUnit)
        return;
    int first = 0;
    // With no stored number, the first instrument found ends the search. Otherwise the search goes
    // on for the stored one, and the first found replaces it only if it doesn't turn up. With 7
    // stored, finding 5 and 9 stores 5, while finding 5 and 7 changes nothing. An index that fails
    // counts as empty.
    for (int index = 0; index < mostInstruments && (first == 0 || m_unit.SerialNumber != 0); ++index) {
        const int id = m_library->ask<qint32>(LIBRARY_ENTRY(Instrument_FindNext), 0, index).value_or(0);
        if (id > 0 && id == m_unit.SerialNumber)
            return;
        if (id > 0 && first == 0)
            first = id;
    }
    if (first != 0)
        storeSetting(&TFRASettings::SerialNumber, "Serial_Number", first);
}

std::optional<SweepOutcome> ParStat::open()
{
    if (OpenParSTAT())
        return std::nullopt;
    return failed(FraProblem::CannotConnect, FraEvent::ParStatOpenFailed);
}

SweepOutcome ParStat::sweep()
{
    const Result<bool> started = RunFRATest();
    const Result<SweepOutcome> outcome = started.and_then([this](bool isStarted) -> Result<SweepOutcome> {
        // False isn't an error: RunFRATest has told the reason by then, and there is no experiment
        // to stop.
        return isStarted ? follow() : failed(FraProblem::StartFailed, FraEvent::ParStatStartFailed);
    });
    if (outcome)
        return *outcome;
    explain(outcome.error());
    StopIT();
    // An error in `started` means that the start itself failed; otherwise it came from follow,
    // with the experiment already started.
    return started ? failed(FraProblem::CannotConnect, FraEvent::RunFailed)
                   : failed(FraProblem::StartFailed, FraEvent::StartFailed);
}

bool ParStat::OpenParSTAT()
{
    constexpr int attempts = 2;
    progress("Connecting...");
    Result<qint32> connected = 0;
    // A failed attempt closes the unit again before the next one. An answer of 0 counts as a
    // failure just as an error does, but brings no text for the report.
    for (int attempt = 0; attempt < attempts && !connected.value_or(0); ++attempt) {
        connected = m_library->ask<qint32>(LIBRARY_ENTRY(Instrument_Connect), FRANum, m_unit.SerialNumber);
        if (!connected.value_or(0))
            std::ignore = m_library->call(LIBRARY_ENTRY(Instrument_Close), FRANum);
    }
    Connected = connected.value_or(0);
    progress(Connected ? "Connected!" : "Failed to connect!");
    if (!Connected) {
        report(ParStatEvent::CannotConnect, 0, connected ? QString() : connected.error());
        return false;
    }
    // A failure is shown and doesn't undo the connection; startExperiment clears again, and there
    // a failure ends the sweep.
    if (const Result<void> cleared = m_library->call(LIBRARY_ENTRY(Instrument_Experiment_Clear), FRANum);
        !cleared)
        ShowInstrumentError(cleared.error());
    show(&InstrumentDisplay::ClearDataPoint);
    return true;
}

Result<bool> ParStat::RunFRATest()
{
    progress("Parsing test...");
    const std::optional<SweepFile> file = readSweepFile(m_measurement);
    if (!file) {
        report(ParStatEvent::NoFile);
        return false;
    }
    // The window gets the file's values before they are checked, so they can be seen even when the
    // sweep is refused.
    show([unit = FRANum, texts = parStatSetupTexts(*file)](InstrumentDisplay &window) {
        window.select(unit);
        window.setTexts(texts);
        window.change([](DisplayState &state) { state.isOverloaded = false; });
    });
    if (file->FRAType != FraType::ParStat) {
        report(ParStatEvent::WrongFileType);
        return false;
    }
    if (const Result<void> checked = checkSweep(file->values, file->path); !checked) {
        explain(checked.error());
        return false;
    }

    // An error passes through map untouched and leaves Connected set, so that the StopIT in sweep
    // still reaches the instrument. After a plain false the unit is closed here, and a later
    // StopIT does nothing.
    return startExperiment(*file).map([this](bool isStarted) {
        progress(isStarted ? "Parsing sucessful!" : "Failed to parse test!");
        if (isStarted) {
            thread.pause(5s);
        } else {
            report(ParStatEvent::NotStarted);
            std::ignore = m_library->call(LIBRARY_ENTRY(Instrument_Close), FRANum);
            Connected = false;
        }
        return isStarted;
    });
}

Result<bool> ParStat::startExperiment(const SweepFile &file)
{
    InstrumentLibrary &library = *m_library;
    const Result<void> cleared =
        library.call(LIBRARY_ENTRY(Instrument_Immediate_UpdateStatus), FRANum).and_then([&] {
            return library.call(LIBRARY_ENTRY(Instrument_Experiment_Clear), FRANum);
        });
    if (!cleared)
        return failure(cleared.error());
    const Result<qint32> isPS4K = library.ask<qint32>(LIBRARY_ENTRY(Instrument_isPS4K), FRANum);
    // Without an answer the instrument is taken for another model, which gives ProcessData the
    // lower limit for the current range.
    if (!isPS4K)
        ShowInstrumentError(isPS4K.error());
    thread.pause(2s);

    const auto limited =
        library.call(LIBRARY_ENTRY(Instrument_Experiment_AddCommon), FRANum, wideText(commonParams(file)));
    if (!limited)
        report(ParStatEvent::NoCurrentLimit, 0, limited.error());
    const auto hasBooster =
        library.ask<qint32>(LIBRARY_ENTRY(Instrument_Immediate_GetBoosterEnabled), FRANum);
    if (!hasBooster)
        return failure(hasBooster.error());
    // ProcessData judges the ranges by these three, so they must be set before the first point is
    // fetched.
    FRAChanStat = {file.rangeName() == u"AUTO", *hasBooster != 0, isPS4K.value_or(0) != 0};

    const QString parameters =
        file.galvanostatic ? BuildGalvanostaticParams(file) : BuildPotentiostaticParams(file, *hasBooster);
    const auto add = file.galvanostatic ? LIBRARY_ENTRY(Instrument_Experiment_AddEISGalvanostatic)
                                        : LIBRARY_ENTRY(Instrument_Experiment_AddEISPotentiostatic);
    Result<qint32> started = library.ask<qint32>(add, FRANum, wideText(parameters));
    // The last look before the start: a job cancelled during the calls above must not set the
    // experiment going.
    if (thread.isCancelled())
        return failure("The measurement was stopped.");
    if (started.value_or(0)) {
        // Set ahead of the call, so that a start whose answer fails doesn't leave the instrument
        // counted as at rest.
        rests = false;
        started = library.ask<qint32>(LIBRARY_ENTRY(Instrument_Experiment_Start), FRANum);
    }
    if (!started)
        ShowInstrumentError(started.error());
    // follow needs these fresh for each sweep; an old LastIndex would skip the first points of the
    // new one.
    LastIndex = 0;
    m_points = PointsOfSweep(file.values);
    m_currentLimit = file.currentLimit;
    m_mayEndEarly = false;
    DumpStartData(file, parameters);
    return started.value_or(0) != 0;
}

void ParStat::DumpStartData(const SweepFile &file, const QString &parameters)
{
    if (m_dumpFolder.isEmpty())
        return;
    // The time is written with underscores, since Windows allows no colon in a file name.
    const QString path = QString("%1\\%2_%3.txt")
                             .arg(m_dumpFolder, platform::fileNameOf(file.path),
                                  platform::formatDateTime(u"yyyy-MM-dd hh_mm_ss", platform::now()));
    const QStringList lines{"FRAProcName: " + file.path, "Mode: " + QString::number(file.galvanostatic),
                            "Parameters: " + parameters};
    const Result<void> written =
        platform::makeFolders(m_dumpFolder).and_then([&] { return platform::replaceLines(path, lines); });
    // A dump that can't be written is explained but doesn't hold up the sweep.
    if (!written)
        explain(written.error());
}

void ParStat::StopIT()
{
    if (!Connected)
        return;
    const Result<void> stopped =
        m_library->call(LIBRARY_ENTRY(Instrument_Experiment_Stop), FRANum).and_then([this] {
            return m_library->call(LIBRARY_ENTRY(Instrument_Experiment_Clear), FRANum);
        });
    // Clear is called only after a stop that succeeded, and the instrument counts as at rest only
    // when both did.
    rests = stopped.has_value();
    if (!stopped)
        ShowInstrumentError(stopped.error());
    thread.pause(1s);
}

} // namespace engine::instruments
