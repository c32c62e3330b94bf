/*
 * Connects a shunt or a voltage to a calibration position and brings the equipment back to rest,
 * with whichever kind of equipment the settings name. The work is queued on the caller's Sequence
 * and its outcome comes back through a callback, also when there is nothing to do. Network devices
 * are opened by openThen just before use. Two memories tie the calls together: m_usesSource tells
 * rest() that SelectVoltageSource has used the separate source, and m_switchedOn tells
 * switchOffLeft() what was left on.
 */
#include "calibration/core/equipment/calibrationequipment.h"

#include "platform/texts/numbers.h"

namespace calibration {

using namespace std::chrono_literals;

namespace {

// Keys in m_switchedOn, so noting and asking must use the same ones. switchOffLeft also hands them
// to its caller as names.
constexpr char sourceName[] = "Auto V Source", relaysName[] = "AutoCalibrator";

} // namespace

CalibrationEquipment::CalibrationEquipment(const EquipmentSettings &settings, BoardLink &link,
                                           SwitchedOn &switchedOn)
    : relays(link), m_settings(settings), m_switchedOn(switchedOn)
{
    // These callbacks keep this object's address, so it must stay where it was constructed. The
    // modular calibrator isn't noted.
    source.switched = [this](bool isOn) { m_switchedOn.note(sourceName, isOn); };
    relays.switched = [this](bool isOn) { m_switchedOn.note(relaysName, isOn); };
}

// A voltage source alone doesn't count, as it can't connect shunts.
bool CalibrationEquipment::isAutoCalibrator() const
{
    return m_settings.equipment == Equipment::AutoCalibrator
           || m_settings.equipment == Equipment::ModularAutoCalibrator;
}

// The device is opened when the step is reached, not when it is queued. If that fails, done gets
// the error and next is never called; otherwise next has to see to it that done is called.
void CalibrationEquipment::openThen(Sequence &steps, JsonDevice &device, const QString &address, Done done,
                                    std::function<void()> next)
{
    steps.then([=, &device, next = std::move(next)] {
        if (const auto opened = device.open(address); !opened)
            return done(opened);
        next();
    });
}

void CalibrationEquipment::prepare(Sequence &steps, Done done)
{
    switch (m_settings.equipment) {
    case Equipment::None:
        break;
    case Equipment::AutoCalibrator:
        return relays.prepare(steps, std::move(done));
    case Equipment::ModularAutoCalibrator:
        return openThen(steps, modules, m_settings.TVK_IPAddr, done, [=, this, &steps] {
            // The same setting that rest() and release() send.
            modules.SetModAutoCal(steps, {{ModularCalibrator::Supply, 1}}, done);
        });
    case Equipment::AutoVSource:
        return openThen(steps, source, m_settings.VSource_IPAddr, done,
                        [=, this, &steps] { source.SetVolt(steps, 0, done); });
    }
    // Queued even with no equipment, so that done keeps its place after the steps before it.
    steps.then([done = std::move(done)] { done({}); });
}

void CalibrationEquipment::SelectShunt(Sequence &steps, bool charges, int position, double amperes,
                                       Take<Result<RunShunt>> take)
{
    steps.then([=, this, &steps] {
        // Loaded inside the step, so the table is the one in force when the shunt is needed.
        const auto table = LoadShuntTable(m_settings);
        if (!table)
            return take(failure(table.error()));
        const auto shunt = shuntFor(*table, amperes);
        if (!shunt)
            return take(failure(QString("No shunt can carry %1 A. Check the shunts' values and their Max "
                                        "Vdrop in the tab \"Calibration Settings\".")
                                    .arg(platform::localized(platform::formatGeneral(amperes, 5)))));
        // The devices report only success or failure. This adds the shunt to a success, since the
        // caller needs its ohms to turn volts into amperes.
        const Done done = [=](const Result<void> &connected) { take(connected.map([&] { return *shunt; })); };
        const bool hasSupply = charges || !m_settings.noDischargeSupply;
        // The relays find a shunt by its row in the table, the modules by its location, which has
        // to be set up first.
        if (m_settings.equipment != Equipment::ModularAutoCalibrator)
            return relays.connectShunt(steps, shunt->row, position, hasSupply, done);
        if (shunt->location < 1)
            return take(failure("Shunt locations have not been defined. Please set up\r\nModular AutoCal "
                                "under File > Scan new equipment."));
        openThen(steps, modules, m_settings.TVK_IPAddr, done, [=, this, &steps] {
            modules.connectShunt(steps, shunt->location, position, hasSupply, done);
        });
    });
}

void CalibrationEquipment::SelectVoltageSource(Sequence &steps, int position, double volts, Done done,
                                               bool hasSupply)
{
    using enum ModularCalibrator::Function;
    constexpr int sourceModule = 8;
    if (m_settings.equipment == Equipment::AutoCalibrator)
        return relays.connectSource(steps, position, volts, std::move(done), hasSupply);
    // Goes on only after each device has obeyed.
    const auto ifDone = [done](std::function<void()> next) -> Done {
        // A failure goes straight to done and the chain ends there, so done is called once
        // whichever device fails.
        return [=](const Result<void> &outcome) { outcome ? next() : done(outcome); };
    };
    const auto setVoltage = [=, this, &steps](const Done &then) {
        openThen(steps, source, m_settings.VSource_IPAddr, done, [=, this, &steps] {
            // Set before the voltage is, so that rest() switches the source off even if setting it
            // reports a failure.
            m_usesSource = true;
            source.SetVolt(steps, volts, then);
        });
    };
    if (m_settings.equipment != Equipment::ModularAutoCalibrator)
        return setVoltage(done);
    openThen(steps, modules, m_settings.TVK_IPAddr, done, [=, this, &steps] {
        // The order matters: the modules are set, then the source gets its voltage, and only after
        // another 100 ms is the position selected. The channel thus isn't connected to a voltage
        // that is still changing.
        modules.SetModAutoCal(
            steps, {{Supply, 1}, {Module2, sourceModule}, {Module1, sourceModule}, {Path, 0}},
            ifDone([=, this, &steps] {
                setVoltage(ifDone([=, this, &steps] {
                    steps.pause(100ms);
                    // Positions count from 1 for the callers and from 0 here: position 1 is sent
                    // as 0.
                    modules.SetModAutoCal(
                        steps, {{Position2, position - 1}, {Position1, position - 1, 100ms}}, done);
                }));
            }));
    });
}

void CalibrationEquipment::rest(Sequence &steps, Done done)
{
    switch (m_settings.equipment) {
    case Equipment::None:
        break;
    case Equipment::AutoCalibrator:
        return relays.rest(steps, std::move(done));
    case Equipment::ModularAutoCalibrator:
        // A calibrator that was never opened has nothing to undo, so this ends as a success.
        if (!modules.isOpen())
            break;
        return modules.SetModAutoCal(
            steps, {{ModularCalibrator::Supply, 1}}, [=, this, &steps](const Result<void> &rested) {
                // Clears the flag as it reads it, so one use of the source is followed by one
                // switching off. If both devices fail, the calibrator's error is the one reported.
                if (!std::exchange(m_usesSource, false))
                    return done(rested);
                // The voltage goes off even if the calibrator is silent.
                source.SetVolt(steps, 0, [=](const Result<void> &isOff) { done(rested ? isOff : rested); });
            });
    case Equipment::AutoVSource:
        if (source.isOpen())
            return source.SetVolt(steps, 0, std::move(done));
        break;
    }
    steps.then([done = std::move(done)] { done({}); });
}

// Goes by what was noted as on, not by the equipment now chosen. Returns how many outcomes the
// caller has to expect through take: 2 when both the source and the relays are on, 0 when neither
// is.
int CalibrationEquipment::switchOffLeft(
    Sequence &steps, const std::function<void(const QString &name, const Result<void> &isOff)> &take)
{
    // Both are read before anything is queued, because switching a device off changes what
    // m_switchedOn holds.
    const bool hasSource = m_switchedOn.holds(sourceName), hasRelays = m_switchedOn.holds(relaysName);
    if (hasSource) {
        const Done done = [take](const Result<void> &isOff) { take(sourceName, isOff); };
        // The source is opened again if need be, as it may have been left on without a connection.
        openThen(steps, source, m_settings.VSource_IPAddr, done,
                 [=, this, &steps] { source.SetVolt(steps, 0, done); });
    }
    if (hasRelays)
        relays.rest(steps, [take](const Result<void> &isOff) { take(relaysName, isOff); });
    return int(hasSource) + int(hasRelays);
}

// Leaves the separate voltage source alone; setting that to 0 V is the work of rest(). Where there
// is nothing to release, done still comes as a step of its own.
void CalibrationEquipment::release(Sequence &steps, Done done)
{
    if (m_settings.equipment == Equipment::AutoCalibrator)
        relays.PortOutput(steps, {{RelayCalibrator::Control, 11}}, std::move(done));
    else if (m_settings.equipment == Equipment::ModularAutoCalibrator && modules.isOpen())
        modules.SetModAutoCal(steps, {{ModularCalibrator::Supply, 1}}, std::move(done));
    else
        steps.then([done = std::move(done)] { done({}); });
}

} // namespace calibration
