/*
 * Starts the calibration devices around one Wiring, which the calibrators switch and the meter
 * reads. The relay calibrator joins only if an adapter is named, and any failure gives up the
 * whole rig.
 */
#include "simulator/calibrators/rig.h"

namespace simulator {

Result<std::unique_ptr<CalibrationRig>> CalibrationRig::start(std::vector<SimulatedBoard *> boards,
                                                              const QString &adapter, double shuntOhms,
                                                              std::vector<SimulatedAuxBoard *> auxBoards)
{
    constexpr quint32 meterAddress = Meter::usualAddress + 15; // 192.168.127.215
    // The devices keep references into the rig, so it lives on the heap from the start; moving the
    // pointer leaves them valid.
    std::unique_ptr<CalibrationRig> rig(
        new CalibrationRig(std::move(boards), shuntOhms, std::move(auxBoards)));
    Wiring &wiring = rig->wiring;
    if (!adapter.isEmpty()) {
        auto wire = openEthernetWire(adapter);
        if (!wire)
            return failure(wire.error());
        rig->relays.emplace(std::make_unique<RelayCalibrator>(wiring), std::move(*wire));
    }
    // Since no answer tells when the relays have obeyed, the meter lets them catch up before each
    // reading.
    const auto leads = [&wiring, &relays = rig->relays] {
        if (relays)
            relays->catchUp(); // they obey without an answer
        return wiring.input();
    };
    // Stores a started device and returns nothing, so the next and_then() takes no argument.
    const auto keep = [](auto &place) { return [&place](auto &&device) { place = std::move(device); }; };
    // The first failure skips the devices after it.
    const auto started = SimulatedMeter::start(leads, meterAddress)
                             .map(keep(rig->meter))
                             .and_then([&] { return SimulatedModularCalibrator::start(wiring); })
                             .map(keep(rig->modules))
                             .and_then([&] { return SimulatedVoltageSource::start(wiring); })
                             .map(keep(rig->source));
    return started.map([&] { return std::move(rig); });
}

} // namespace simulator
