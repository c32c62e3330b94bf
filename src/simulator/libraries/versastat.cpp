/*
 * Offers the functions of the VersaSTAT library by sending requests to simulated potentiostats at
 * consecutive addresses. Instrument_Connect() finds one by its id and ties its address to a slot,
 * through which later calls reach it. An experiment is cleared, described and started, and its
 * points are then read one value at a time. Results go through the last pointer, while the return
 * value is null or an error text.
 */
#include "records/devices/versastatapi.h"
#include "simulator/libraries/remote.h"

#include <numbers>

using namespace simulator;

namespace {

// Instrument_Connect() searches the indices 0 to 31.
constexpr int mostInstruments = 32;

std::map<int32_t, quint32> addressOfSlot; // 0 where nothing is connected

int idAt(int index)
{
    // An address where nothing answers gives id 0, so a gap among the instruments is no error.
    return numberFrom(Potentiostat::firstUsbAddress + index, "Id").value_or(0);
}

Result<int> ask(int32_t slot, const QByteArray &word, const char16_t *text = nullptr)
{
    // With a text, the word and the text are joined by a space, as in "Sweep 1,2"; without one the
    // word goes alone. Looking up an unknown slot adds it with address 0.
    return numberFrom(addressOfSlot[slot], text ? word + ' ' + QString::fromUtf16(text).toUtf8() : word);
}

// Each call fetches the whole point again and picks one value from it, so reading five values of a
// point takes five requests.
const char *valueOf(int32_t slot, int32_t point, Potentiostat::Value which, double *value)
{
    return deliver(
        pointFrom(addressOfSlot[slot], point).map([&](const PointValues &all) { return all[which]; }), value);
}

Result<std::complex<double>> impedanceOf(int32_t slot, int32_t point)
{
    return pointFrom(addressOfSlot[slot], point).map([](const PointValues &all) {
        return std::complex(all[Potentiostat::Real], all[Potentiostat::Imaginary]);
    });
}

// The gain is 1 for whatever slot and point, and no instrument is asked.
const char *gain(double *value)
{
    *value = 1;
    return nullptr;
}

} // namespace

const char *Instrument_FindNext(int32_t, int32_t index, int32_t *id)
{
    *id = idAt(index);
    return nullptr;
}

const char *Instrument_Connect(int32_t slot, int32_t id, int32_t *connected)
{
    *connected = false;
    // The id must be positive because empty addresses yield 0: an id of 0 would otherwise match
    // the first gap.
    for (int index = 0; index < mostInstruments && id > 0; ++index) {
        if (idAt(index) == id) {
            // Must be stored before the request, since ask() finds the address through the slot.
            // It stays even if the connection is refused.
            addressOfSlot[slot] = Potentiostat::firstUsbAddress + index;
            return deliver(ask(slot, "Connect"), connected);
        }
    }
    // An id that was not found is no error either; the caller has to look at the connected flag,
    // which was cleared at the start.
    return nullptr;
}

const char *Instrument_Close(int32_t slot)
{
    // The outcome is ignored so that the slot is freed even if the instrument no longer answers.
    std::ignore = ask(slot, "Close");
    addressOfSlot.erase(slot);
    return nullptr;
}

const char *Instrument_isPS4K(int32_t slot, int32_t *isParStat4000)
{
    return deliver(ask(slot, "Model"), isParStat4000);
}

const char *Instrument_Immediate_UpdateStatus(int32_t slot)
{
    // The number in the answer is dropped; only a failure is reported. Later calls ask the
    // instrument afresh.
    return errorOf(ask(slot, "Status"));
}

const char *Instrument_Immediate_GetBoosterEnabled(int32_t slot, int32_t *enabled)
{
    return deliver(ask(slot, "Booster"), enabled);
}

const char *Instrument_Experiment_Clear(int32_t slot)
{
    return errorOf(ask(slot, "Clear"));
}

const char *Instrument_Experiment_AddCommon(int32_t slot, const char16_t *text)
{
    return errorOf(ask(slot, "Common", text));
}

const char *Instrument_Experiment_AddEISPotentiostatic(int32_t slot, const char16_t *text, int32_t *accepted)
{
    // The mode goes first, and the sweep follows only if that request succeeded. What the caller
    // gets is the answer to the sweep; the number returned for the mode is not looked at.
    return deliver(ask(slot, "Potentiostatic").and_then([&](int) { return ask(slot, "Sweep", text); }),
                   accepted);
}

const char *Instrument_Experiment_AddEISGalvanostatic(int32_t slot, const char16_t *text, int32_t *accepted)
{
    // Takes the same two steps as the potentiostatic sweep, with only the mode changed.
    return deliver(ask(slot, "Galvanostatic").and_then([&](int) { return ask(slot, "Sweep", text); }),
                   accepted);
}

const char *Instrument_Experiment_Start(int32_t slot, int32_t *started)
{
    return deliver(ask(slot, "Start"), started);
}

const char *Instrument_Experiment_Stop(int32_t slot)
{
    return errorOf(ask(slot, "Stop"));
}

const char *Instrument_Experiment_IsSequenceRunning(int32_t slot, int32_t *running)
{
    // Every state other than Running gives 0, be it finished or not yet started. If the request
    // fails, the caller's value stays as it was.
    return deliver(ask(slot, "State").map([](int state) { return state == Potentiostat::Running; }), running);
}

const char *Instrument_Experiment_GetNumPointsAvailable(int32_t slot, int32_t *count)
{
    // Points are numbered from 0, so with a count of 5 the last one is 4.
    return deliver(ask(slot, "Count"), count);
}

const char *Instrument_Experiment_GetDataImpedanceMagnitude(int32_t slot, int32_t point, double *value)
{
    // For 3 + 4i ohms the magnitude is 5.
    return deliver(impedanceOf(slot, point).map([](auto ohms) { return std::abs(ohms); }), value);
}

const char *Instrument_Experiment_GetDataImpedancePhase(int32_t slot, int32_t point, double *value)
{
    // arg() gives radians from -pi to pi, which become degrees: 1 - 1i ohms gives -45.
    return deliver(
        impedanceOf(slot, point).map([](auto ohms) { return std::arg(ohms) * 180 / std::numbers::pi; }),
        value);
}

const char *Instrument_Experiment_GetDataEGain(int32_t, int32_t, double *value)
{
    return gain(value);
}

const char *Instrument_Experiment_GetDataIGain(int32_t, int32_t, double *value)
{
    return gain(value);
}

const char *Instrument_Experiment_GetDataElapsedTime(int32_t slot, int32_t point, double *value)
{
    return valueOf(slot, point, Potentiostat::Seconds, value);
}

const char *Instrument_Experiment_GetDataPotential(int32_t slot, int32_t point, double *value)
{
    return valueOf(slot, point, Potentiostat::Volts, value);
}

const char *Instrument_Experiment_GetDataCurrent(int32_t slot, int32_t point, double *value)
{
    return valueOf(slot, point, Potentiostat::Amperes, value);
}

const char *Instrument_Experiment_GetDataCurrentRange(int32_t slot, int32_t point, double *value)
{
    // The range is an index, handed out as a double like the other values.
    return valueOf(slot, point, Potentiostat::Range, value);
}

const char *Instrument_Experiment_GetDataFrequency(int32_t slot, int32_t point, double *value)
{
    return valueOf(slot, point, Potentiostat::Hertz, value);
}

const char *Instrument_Experiment_GetDataVACMagnitude(int32_t slot, int32_t point, double *value)
{
    // The point already holds this magnitude, so unlike the impedance it needs no calculation.
    return valueOf(slot, point, Potentiostat::AcVolts, value);
}

const char *Instrument_Experiment_GetDataIACMagnitude(int32_t slot, int32_t point, double *value)
{
    return valueOf(slot, point, Potentiostat::AcAmperes, value);
}
