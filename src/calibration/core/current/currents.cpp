/*
 * Brings a known current to a channel and turns what the operator types back into amperes.
 * connectShunt() comes first and hands on the shunt to read, or nothing if the meter shows
 * amperes; holdCurrent() sets the output and waits; typeCurrent() needs the same shunt to convert
 * the entry.
 */
#include "calibration/core/current/currents.h"

#include "calibration/core/run/readings.h"
#include "calibration/core/session.h"

namespace calibration {
namespace {

using namespace std::chrono_literals;

Result<MaybeShunt> shuntByHand(const EquipmentSettings &equipment, int range, double amperes, bool isRead)
{
    // The external shunt must bear the current even if its voltage isn't read, so the check comes
    // before `isRead` is looked at.
    if (equipment.usesExtShunt)
        return GetExternalShunt(equipment).and_then([&](const RunShunt &shunt) {
            return CheckExternalShunt(shunt, amperes).map([&] {
                return isRead ? MaybeShunt(shunt) : std::nullopt;
            });
        });
    if (!isRead)
        return std::nullopt;
    return shuntOfRow(equipment, range).map([](RunShunt shunt) {
        shunt.offset = 0; // that of an auto-calibrator's relays
        return MaybeShunt(shunt);
    });
}

} // namespace

void connectShunt(Run &run, const Target &target, int position, double amperes, Take<MaybeShunt> take)
{
    const EquipmentSettings &equipment = run.session.settings.equipment;
    // Ranges count from 1 and the rows of shunts from 0; at() throws for a range without a row.
    const bool isRead = equipment.shunts.at(std::size_t(target.range - 1)).readsShunt;
    if (run.session.equipment.isAutoCalibrator())
        return run.session.equipment.SelectShunt(run.steps, target.charges, position, amperes,
                                                 run.orFail<RunShunt>([=](const RunShunt &shunt) {
                                                     take(isRead ? MaybeShunt(shunt) : std::nullopt);
                                                 }));
    // In a step, so that a failure comes up in its turn and the settings are looked at only then.
    run.steps.then([=, &run, &equipment] {
        run.orFail<MaybeShunt>(take)(shuntByHand(equipment, target.range, amperes, isRead));
    });
}

void holdCurrent(Run &run, const Target &target, const HeldCurrent &held)
{
    const OperatorPrompts &prompts = run.session.settings.prompts;
    run.setOutput(target, held.amperes, held.control);
    // The pauses add up. For range 1, 2.5 s become 2500 ms, and parts of a millisecond are
    // dropped.
    if (target.range == 1)
        run.steps.pause(std::chrono::milliseconds(qint64(held.range1Seconds * 1000)));
    if (held.attempt > 0)
        run.steps.pause(500ms);
    run.steps.pause(std::chrono::milliseconds(prompts.currentMeasureDelay));
    pauseForDebugging(run);
    if (prompts.currentOn)
        run.tell("Channel Output has been set.");
    run.steps.pause(held.settleTime);
}

void typeCurrent(Run &run, const Target &target, int point, double amperes, const MaybeShunt &shunt,
                 Take<double> take)
{
    InputMeterReading(run, target, point, amperes, [=](double typed) {
        // The offset is in volts and has to go before the division: -0.0502 V typed, with an
        // offset of -0.0002 V and 0.01 ohms, makes -0.05 / 0.01, and so 5 A.
        take(std::abs(shunt ? (typed - shunt->offset) / shunt->ohms : typed));
    });
}

} // namespace calibration
