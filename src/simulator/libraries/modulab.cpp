/*
 * Offers the functions of the ModuLab library on top of a simulated Potentiostat that is reached
 * over the network. A client creates an instrument, connects it, starts an experiment from a file
 * and then polls ModuLab_GetState(). Results arrive only during that poll, through the callback
 * given at creation and on the caller's thread. Each function returns null on success and
 * otherwise an error text.
 */
#include "formats/fra/modulab.h"

#include "platform/files/files.h"
#include "records/devices/modulabapi.h"
#include "simulator/libraries/remote.h"

using namespace simulator;

// The handle that clients hold. It is allocated by ModuLab_CreateInstrument() and belongs to the
// client until ModuLab_Release().
struct ModuLabInstrument {
    quint32 address;
    ModuLabNewResults *onNewResults;
    void *context;
    bool isConnected = false;
    // Also the index of the first point that the callback has not yet had.
    int delivered = 0;
};

namespace {

// Shared by all instruments and read only while connecting, so the mode must be set before
// ModuLab_Connect().
bool wantsVirtual = false;

ModuLabResult resultOf(const PointValues &point)
{
    using enum Potentiostat::Value;
    // The alternating voltage is purely real and the current purely imaginary: they carry
    // magnitudes, not the phase between them. The phase is in the impedance.
    return {.time = point[Seconds],
            .potential = point[Volts],
            .voltageGain = 1,
            .current = point[Amperes],
            .frequency = point[Hertz],
            .rangeIndex = point[Range],
            .impedance = {point[Real], point[Imaginary]},
            .acVoltage = {point[AcVolts], 0},
            .acCurrent = {0, point[AcAmperes]}};
}

// Each batch begins with a reading of the open circuit.
Result<void> deliverResults(ModuLabInstrument &instrument, int count)
{
    // With 3 points delivered and a count of 5, the batch has three entries: this one, whose
    // frequency is not a number, and points 3 and 4. Without new points it is sent alone.
    std::vector<ModuLabResult> results{{.frequency = std::nan("")}};
    for (int index = instrument.delivered; index < count; ++index) {
        const Result<PointValues> point = pointFrom(instrument.address, index);
        // Nothing has been handed over yet and the count has not moved, so the next poll fetches
        // the whole batch again.
        if (!point)
            return failure(point.error());
        results.push_back(resultOf(*point));
    }
    instrument.delivered = count;
    // The results live only until this function returns, so the callback must copy what it keeps.
    instrument.onNewResults(instrument.context, results.data(), int32_t(results.size()));
    return {};
}

QByteArray sweepRequest(const formats::ModuLabExperiment &experiment)
{
    // Gives for example "Sweep 1000,0.1,0.01,LOGARITHMIC,50": start, end, level, spacing and
    // number of points.
    return QString("Sweep %1,%2,%3,LOGARITHMIC,%4")
        .arg(experiment.StartFrequency, experiment.EndFrequency, experiment.AcLevel)
        .arg(experiment.NumPoints)
        .toUtf8();
}

} // namespace

const char *ModuLab_SetMode(int32_t, int32_t isVirtual)
{
    wantsVirtual = isVirtual;
    return nullptr;
}

const char *ModuLab_CreateInstrument(const char16_t *address, const char16_t *,
                                     ModuLabNewResults *onNewResults, void *context,
                                     ModuLabInstrument **instrument)
{
    // If the address cannot be parsed, the caller's pointer is not written.
    const std::optional<quint32> parsed = platform::parseAddress(QStringView(address));
    if (!parsed)
        return errorText("The instrument's address is none.");
    *instrument = new ModuLabInstrument{*parsed, onNewResults, context};
    return nullptr;
}

const char *ModuLab_Release(ModuLabInstrument *instrument)
{
    // Frees the handle without a word to the potentiostat, so ModuLab_Disconnect() has to come
    // first if the connection is to be closed there.
    delete instrument;
    return nullptr;
}

const char *ModuLab_Connect(ModuLabInstrument *instrument)
{
    // An answer of 0 is no error but leaves the instrument unconnected, which only
    // ModuLab_IsConnected() reveals.
    return deliver(numberFrom(instrument->address, wantsVirtual ? "Connect virtual" : "Connect"),
                   &instrument->isConnected);
}

const char *ModuLab_Disconnect(ModuLabInstrument *instrument)
{
    // Cleared first, so the instrument counts as disconnected even if the request fails.
    instrument->isConnected = false;
    return errorOf(askInstrument(instrument->address, "Close"));
}

const char *ModuLab_IsConnected(ModuLabInstrument *instrument, int32_t *connected)
{
    *connected = instrument->isConnected;
    return nullptr;
}

const char *ModuLab_Start(ModuLabInstrument *instrument, const char16_t *experimentFile,
                          const char16_t *resultPath)
{
    const auto ask = [&](const QByteArray &request) { return askInstrument(instrument->address, request); };
    // The points of a new run are counted from 0 again.
    instrument->delivered = 0;
    // Each step runs only if the one before succeeded, and the first error is returned. The sweep
    // must reach the potentiostat before the start.
    return errorOf(platform::readFile(QString::fromUtf16(experimentFile))
                       .and_then(formats::parseModuLabDocument)
                       .map(sweepRequest)
                       .and_then(ask)
                       .and_then([&](const QByteArray &) {
                           return ask("Start " + QString::fromUtf16(resultPath).toUtf8());
                       }));
}

const char *ModuLab_Stop(ModuLabInstrument *instrument)
{
    return errorOf(askInstrument(instrument->address, "Stop"));
}

const char *ModuLab_GetState(ModuLabInstrument *instrument, int32_t *state)
{
    // Lets the potentiostat's number be passed on without translation.
    static_assert(int(Potentiostat::Finished) == ModuLabFinished
                  && int(Potentiostat::Running) == ModuLabRunning);
    // The state is read before the count. If it already says finished, the count read afterwards
    // includes the last points, and a client that stops polling then misses none.
    if (const char *error = deliver(numberFrom(instrument->address, "State"), state))
        return error;
    return errorOf(numberFrom(instrument->address, "Count").and_then([&](int count) {
        return deliverResults(*instrument, count);
    }));
}
